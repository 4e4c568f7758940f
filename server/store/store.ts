import { TABLES, TABLE_NAMES, type TableName } from '@wire/tables';
import type { Database, Statement } from 'better-sqlite3';
import { randomBytes, randomInt } from 'node:crypto';
import { fileMark, markBeside, marksBeside, openDatabase } from './database';
import { HOME, homeOf, LISTED_BY, LONG_LISTS, TICKET_FAMILY, type Belonging } from './family';
import { noteNumber } from './numbers';
import { grown, type PlantedRow } from './planting';
import { newRow, renewed, withValues, type Row, type Values } from './row';
import { columnsOf, migrate } from './schema';

export type { Row, Values } from './row';

export interface Origin {
    /** The identifier that its device gave it: it makes a repeated insert known. */
    uuid?: string | null;
    /** The id of the SESSION row that made the row. */
    maker?: string | null;
    objid?: string;
}

/** Whose rows a write has changed. `shared` are rows that belong to no single venue. */
export interface Change {
    readonly venues: ReadonlySet<string>;
    readonly shared: boolean;
}

/** A row that has joined a list of its parent, or left it. */
interface Move {
    readonly list: string;
    readonly objid: string;
    readonly joins: boolean;
}

interface Parent {
    readonly table: TableName;
    readonly objid: string;
    readonly moves: Move[];
}

type Hidden = Belonging & { uuid: string | null; maker: number | null; stamp: number };

/**
 * How far the ids of a restored backup begin above its own, at least and at most: by more rows than anybody writes before it
 * is restored, and each time elsewhere, for the same backup may be restored twice.
 */
const BEYOND = [1_000_000, 1_000_000_000_000] as const;

/**
 * The rows of all tables. Each is kept as the JSON text that answers are made of, beside the columns that searches need.
 * Every change gets a stamp, by which the next synchronisation answers find it.
 */
export class Store {
    readonly db: Database;
    private readonly _statements = new Map<string, Statement>();
    private readonly _listeners = new Set<(change: Change) => void>();
    private _highest: number;
    private _answered: number;
    private _stamp = 0;
    /** Below this all ids may have been given before a backup was restored. */
    private readonly _floor: number;
    private readonly _given = new Map<TableName, number>();
    private _venues = new Set<string>();
    private _shared = false;
    private _isChanged = false;
    /** What has still to be written into the lists of each parent, and the parents in the order of that. */
    private readonly _parents = new Map<string, Parent>();
    private readonly _moved: string[] = [];

    constructor(private readonly _path: string) {
        this.db = openDatabase(_path);
        migrate(this.db);
        this._highest = (this._meta('stamp') as number | undefined) ?? 0;
        // Devices may have heard of all that is stored, and ask only for what comes after it.
        this._answered = this._highest;
        this._notice();
        this._floor = (this._meta('floor') as number | undefined) ?? 0;
    }

    /** When this database began. Another value tells the devices that their stored rows belong to another one. */
    get founded(): string {
        return this._meta('founded') as string;
    }

    /**
     * A restored backup begins anew, and far above its ids: devices may still send changes of later rows, which would
     * fall on somebody else's.
     */
    private _notice(): void {
        const [file, known] = [fileMark(this._path), this._meta('file')];
        const marks = marksBeside(this._path);
        const own = [this._meta('mark'), this._meta('former')];
        const fits = marks.every(mark => own.includes(mark)) && (marks.length > 0 || !own[0]);
        if (known !== file || !fits) {
            this.write(() => {
                const counted = TABLE_NAMES.filter(table => table !== 'QRCODE');
                const before = (this._meta('floor') as number | undefined) ?? 0;
                const last = Math.max(before, ...counted.map(table => this._lastId(table)));
                if (known) this._setMeta('floor', last + randomInt(...BEYOND));
                this._setMeta('file', file);
                this._setMeta('founded', new Date().toISOString());
            });
        }
        this.mark();
    }

    /**
     * Writes a new mark into the database and beside it. A backup that is copied over this file is the same one to the
     * system, but brings an older mark.
     */
    mark(): void {
        const mark = randomBytes(8).toString('hex');
        this.write(() => {
            // A server that is killed before the last line still knows the file that lies there.
            this._setMeta('former', marksBeside(this._path)[0] ?? '');
            this._setMeta('mark', mark);
        });
        // The database's own file has to hold it first: what beside it has not been written there yet is known by that.
        const [{ busy }] = this.db.pragma('wal_checkpoint(FULL)') as [{ busy: number }];
        if (!busy) markBeside(this._path, mark);
    }

    /** Uploaded files are named by their whole address, which changes with that of the server. */
    moveTo(root: string): void {
        const known = this._meta('root') as string | undefined;
        if (known === root) return;
        this.write(() => {
            for (const { objid, url } of known ? this.find('PLACELINK', {}) : []) {
                const isStored = typeof url === 'string' && url.startsWith(`${known}upload/`);
                if (isStored) this.update('PLACELINK', objid, { url: root + url.slice(known!.length) });
            }
            this._setMeta('root', root);
        });
    }

    close(): void {
        this.db.close();
    }

    get(table: TableName, objid: string | null | undefined): Row | null {
        if (!objid) return null;
        const json = this.sql(`SELECT json FROM "${table}" WHERE objid = ?`).pluck().get(Number(objid));
        return json ? this._read(json) : null;
    }

    has(table: TableName, objid: string): boolean {
        return this._hidden(table, objid) !== undefined;
    }

    byUuid(table: TableName, uuid: string): Row | null {
        return this.get(table, this.idOf(table, uuid));
    }

    /** The id of the row that a device's own identifier for it means, or null. */
    idOf(table: TableName, uuid: string): string | null {
        const id =
            this.sql(`SELECT objid FROM "${table}" WHERE uuid = ?`).pluck().get(uuid) ??
            this.sql(`SELECT objid FROM alias WHERE tbl = ? AND uuid = ?`).pluck().get(table, uuid);
        return id ? String(id) : null;
    }

    /** Lets a device's own identifier mean a row that somebody else has made. */
    alias(table: TableName, uuid: string, objid: string): void {
        this.sql(`INSERT OR REPLACE INTO alias VALUES (?, ?, ?)`).run(table, uuid, Number(objid));
    }

    /** The rows whose fields have these values, oldest id first; a list means one of its values. */
    find(table: TableName, where: Readonly<Record<string, string | null | readonly string[]>>): Row[] {
        const columns = new Set(columnsOf(table));
        const values: string[] = [];
        const tests = Object.entries(where).map(([name, wanted]) => {
            if (name !== 'objid' && !columns.has(name) && !Object.hasOwn(TABLES[table].fields, name)) {
                throw new Error(`${table} has no field ${name}`);
            }
            const column = name === 'objid' || columns.has(name) ? `"${name}"` : `json ->> '$.${name}'`;
            if (wanted === null) return `${column} IS NULL`;
            const list = typeof wanted === 'string' ? [wanted] : wanted;
            values.push(...list);
            return `${column} IN (${list.map(() => '?').join()})`;
        });
        const sql = `SELECT json FROM "${table}" WHERE ${tests.join(' AND ') || '1'} ORDER BY objid`;
        return this.sql(sql)
            .pluck()
            .all(...values)
            .map(json => this._read(json));
    }

    /** The venue that a row belongs to, or null. */
    venueOf(table: TableName, objid: string): string | null {
        const venue = this._hidden(table, objid)?.venue;
        return venue ? String(venue) : null;
    }

    /** The venue that a new row with these values would belong to. */
    venueFor(table: TableName, values: Readonly<Record<string, string | null>>): string | null {
        const { venue } = this._placeOf(table, { ...values, objid: '0' } as unknown as Row);
        return venue ? String(venue) : null;
    }

    /** The ticket that a row is or belongs to, or null. */
    ticketOf(table: TableName, objid: string): string | null {
        const root = table === 'TICKET' ? objid : this._hidden(table, objid)?.root;
        return root ? String(root) : null;
    }

    makerOf(table: TableName, objid: string): string | null {
        const maker = this._hidden(table, objid)?.maker;
        return maker ? String(maker) : null;
    }

    /** Runs all writes of one request in one transaction: afterwards either all of them stand, or none. */
    write<T>(work: () => T): T {
        if (this.db.inTransaction) return work();
        this._stamp = Math.max(now(), this._answered + 1, this._highest);
        this._venues = new Set();
        this._shared = false;
        this._isChanged = false;
        const result = this.db
            .transaction(() => {
                try {
                    const done = work();
                    this._writeLists();
                    this._setMeta('stamp', this._stamp);
                    return done;
                } finally {
                    this._forgetMoves(0);
                }
            })
            .immediate();
        const change = { venues: this._venues, shared: this._shared };
        if (this._isChanged) {
            this._highest = this._stamp;
            for (const listener of this._listeners) listener(change);
        }
        return result;
    }

    /** Undoes what `work` has written when it throws, and nothing else of the request. */
    attempt<T>(work: () => T): T {
        const { length } = this._moved;
        try {
            return this.db.transaction(work)();
        } catch (error) {
            this._forgetMoves(length);
            throw error;
        }
    }

    /** Tells of every committed change; the result ends that. */
    onChange(listener: (change: Change) => void): () => void {
        this._listeners.add(listener);
        return () => this._listeners.delete(listener);
    }

    /**
     * The time up to which an answer given now is complete. Changes made later get a later stamp, even within the same
     * second, so no device misses a row or gets it twice.
     */
    answered(): number {
        this._answered = Math.max(this._highest, now() - 1, this._answered);
        return this._answered;
    }

    insert(table: TableName, values: Values, origin: Origin = {}): Row {
        return this.write(() => {
            const row = newRow(table, origin.objid ?? this.nextId(table), values);
            const hidden = { uuid: origin.uuid ?? null, maker: origin.maker ? Number(origin.maker) : null };
            this._save(row, { ...this._placeOf(table, row), ...hidden, stamp: this._stamp }, true);
            this._link(row, null);
            return row;
        });
    }

    /** Inserts many new rows at once; they may name each other in any order. */
    plant(rows: readonly PlantedRow[]): void {
        this.write(() => {
            for (const [row, place] of grown(rows, row => this._placeOf(row.table, row))) {
                this._save(row, { ...place, uuid: null, maker: null, stamp: this._stamp }, true);
            }
        });
    }

    update(table: TableName, objid: string, values: Values): Row {
        return this.write(() => {
            const before = this.get(table, objid);
            if (!before) throw new Error(`${table} ${objid} does not exist`);
            const row = withValues(before, values);
            const hidden = this._hidden(table, objid)!;
            const moved = { ...hidden, ...this._placeOf(table, row) };
            this._save(renewed(row), { ...moved, stamp: this._stamp }, false);
            if (moved.root !== hidden.root) this._moveFamily(table, objid, moved.root);
            this._link(row, before.status === 'PA' && table === 'TICKET' ? null : before);
            return this.get(table, objid)!;
        });
    }

    /** Sends a row again to everybody who may read it, although nothing in it has changed. */
    touch(table: TableName, objid: string | null): void {
        this.write(() => {
            const row = this.get(table, objid);
            const hidden = row && this._hidden(table, row.objid);
            if (!hidden || hidden.stamp === this._stamp) return;
            this._save(renewed(row), { ...hidden, stamp: this._stamp }, false);
        });
    }

    /** Sends everything below a ticket again, and what lists it: whoever sees it for the first time needs all of that. */
    touchFamily(ticket: string): void {
        this.write(() => {
            const row = this.get('TICKET', ticket);
            for (const { parent, by } of LISTED_BY.get('TICKET')!) this.touch(parent, row?.[by] as string | null);
            for (const table of TICKET_FAMILY) {
                this.sql(`UPDATE "${table}" SET stamp = ? WHERE root = ?`).run(this._stamp, Number(ticket));
            }
        });
    }

    nextId(table: TableName): string {
        // The picture of a table's code is open to everybody who knows its address, so that must not be guessable.
        if (table === 'QRCODE') return String(randomInt(1e13, 1e14)) + randomInt(10);
        return String(Math.max(this._lastId(table), this._floor, this._given.get(table) ?? 0) + 1);
    }

    /** Whether an id may have been given before a backup was restored. New rows never get it. */
    wasGiven(objid: string): boolean {
        return Number(objid) <= this._floor;
    }

    /** An id for a row that will be stored later. */
    reserveId(table: TableName): string {
        const id = this.nextId(table);
        this._given.set(table, Number(id));
        return id;
    }

    private _lastId(table: TableName): number {
        return (this.sql(`SELECT max(objid) FROM "${table}"`).pluck().get() as number | null) ?? 0;
    }

    /** A prepared statement, kept for its next use. Only files of this folder write SQL. */
    sql(text: string): Statement {
        let statement = this._statements.get(text);
        if (!statement) this._statements.set(text, (statement = this.db.prepare(text)));
        return statement;
    }

    private _meta(name: string): unknown {
        return this.sql(`SELECT value FROM meta WHERE name = ?`).pluck().get(name);
    }

    private _setMeta(name: string, value: string | number): void {
        this.sql(`INSERT OR REPLACE INTO meta VALUES (?, ?)`).run(name, value);
    }

    private _hidden(table: TableName, objid: string): Hidden | undefined {
        const sql = `SELECT venue, root, maker, uuid, stamp FROM "${table}" WHERE objid = ?`;
        return this.sql(sql).get(Number(objid)) as Hidden | undefined;
    }

    private _placeOf(table: TableName, row: Row): Belonging {
        if (table === 'PLACE') return { venue: Number(row.objid), root: null };
        const by = homeOf(table, row);
        if (!by) return { venue: null, root: null };
        const [to, id] = [TABLES[table].fields[by].to!, row[by]];
        if (to === 'PLACE') return { venue: Number(id), root: null };
        const above = this._hidden(to, id as string);
        return { venue: above?.venue ?? null, root: to === 'TICKET' ? Number(id) : (above?.root ?? null) };
    }

    private _save(row: Row, hidden: Hidden, isNew: boolean): void {
        const columns = columnsOf(row.table);
        const all = ['uuid', 'venue', 'root', 'maker', 'stamp', 'json', ...columns].map(name => `"${name}"`);
        const { uuid, venue, root, maker, stamp } = hidden;
        const bound = [uuid, venue, root, maker, stamp, JSON.stringify(row), ...columns.map(name => row[name])];
        const sql = isNew
            ? `INSERT INTO "${row.table}" (${all.join()}, objid) VALUES (${all.map(() => '?').join()}, ?)`
            : `UPDATE "${row.table}" SET ${all.map(name => `${name} = ?`).join()} WHERE objid = ?`;
        this.sql(sql).run(...bound, Number(row.objid));
        if (venue && row.series) noteNumber(this, venue, row);
        // Nobody sees a ticket that is only reserved, so nobody is woken for it.
        if (row.table === 'TICKET' && row.status === 'PA') return;
        this._isChanged = true;
        const venues = venue ? [venue] : this._venuesOf(row);
        for (const id of venues ?? []) this._venues.add(String(id));
        if (!venues) this._shared = true;
    }

    /** The venues that hold an address or somebody who works there: the others need not hear of it. */
    private _venuesOf(row: Row): number[] | null {
        const user = row.table === 'USER' ? row.objid : row.user;
        const [sql, id] =
            row.table === 'ADDRESS'
                ? [
                      `SELECT objid FROM PLACE WHERE address = @id UNION SELECT objid FROM PLACE WHERE fiscal = @id`,
                      row.objid,
                  ]
                : [`SELECT objid FROM PLACE WHERE user = @id UNION SELECT place FROM STAFF WHERE user = @id`, user];
        return id
            ? (this.sql(sql)
                  .pluck()
                  .all({ id: Number(id) }) as number[])
            : null;
    }

    /** Brings the lists of the parents up to date. A child joins a device's list only with its parent's row. */
    private _link(row: Row, before: Row | null): void {
        if (row.table === 'TICKET' && row.status === 'PA') return;
        for (const { parent, list, by } of LISTED_BY.get(row.table)!) {
            const [from, to] = [before?.[by] as string | null | undefined, row[by] as string | null];
            if (from === to) continue;
            if (from) this._move(parent, from, { list, objid: row.objid, joins: false });
            if (to) this._move(parent, to, { list, objid: row.objid, joins: true });
        }
    }

    /** Makes the lists of a row anew from the rows that name it. */
    relist(table: TableName, objid: string): void {
        this.write(() => {
            const lists = Object.entries(TABLES[table].lists).map(([name, { table: child, by }]) => {
                const sql = `SELECT CAST(objid AS TEXT) FROM "${child}" WHERE "${by}" = ? ORDER BY objid`;
                return [name, this.sql(sql).pluck().all(Number(objid)) as string[]];
            });
            const row = { ...this.get(table, objid)!, ...Object.fromEntries(lists) } as Row;
            this._save(renewed(row), { ...this._hidden(table, objid)!, stamp: this._stamp }, false);
        });
    }

    private _move(table: TableName, objid: string, move: Move): void {
        if (LONG_LISTS.has(table)) return this.touch(table, objid);
        const key = table + objid;
        const parent = this._parents.get(key);
        if (parent) parent.moves.push(move);
        else this._parents.set(key, { table, objid, moves: [move] });
        this._moved.push(key);
    }

    /** A parent is written once for all of its new children: everybody waits for that. */
    private _writeLists(): void {
        for (const { table, objid } of this._parents.values()) {
            const row = this.get(table, objid);
            if (row) this._save(renewed(row), { ...this._hidden(table, objid)!, stamp: this._stamp }, false);
        }
    }

    private _forgetMoves(from: number): void {
        for (const key of this._moved.splice(from)) {
            const { moves } = this._parents.get(key)!;
            moves.pop();
            if (moves.length === 0) this._parents.delete(key);
        }
    }

    /** A stored row, with its lists as they will be written. */
    private _read(json: unknown): Row {
        const row = JSON.parse(json as string) as Row;
        const parent = this._parents.size > 0 && this._parents.get(row.table + row.objid);
        if (!parent) return row;
        const lists: Record<string, Set<string>> = {};
        for (const { list, objid, joins } of parent.moves) {
            const ids = (lists[list] ??= new Set((row[list] as string[] | undefined) ?? []));
            ids.delete(objid);
            if (joins) ids.add(objid);
        }
        return { ...row, ...Object.fromEntries(Object.entries(lists).map(([list, ids]) => [list, [...ids]])) };
    }

    private _moveFamily(table: TableName, objid: string, root: number | null): void {
        for (const child of TICKET_FAMILY) {
            const [by] = HOME[child]!;
            if (TABLES[child].fields[by].to !== table) continue;
            const sql = `UPDATE "${child}" SET root = ?, stamp = ? WHERE "${by}" = ?`;
            this.sql(sql).run(root, this._stamp, Number(objid));
        }
    }
}

const now = (): number => Math.floor(Date.now() / 1000);
