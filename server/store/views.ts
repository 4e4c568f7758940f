import { TABLES, type TableName } from '@wire/tables';
import { toServerTime } from '@wire/time';
import { LONG_LISTS } from './family';
import { FIRST_STAFF_SCOPE, RECENT, STAFF_SCOPE, VISITED, VISITOR_SCOPE, type Scope } from './scopes';
import type { Row, Store } from './store';

/** Who reads, within one answer. Ids that do not apply are null. */
export interface Reader {
    readonly scope: Scope;
    readonly place: string | null;
    readonly qrcode: string | null;
    readonly user: string | null;
    readonly session: string;
    readonly device: string;
}

type Parameters = Record<string, string | number | null>;

const HOUR = 3600_000;

/** Reads the rows of a scope as ready JSON texts. */
export class Views {
    /** The tickets of a reader's answer. */
    private readonly _tickets = new WeakMap<Reader, string>();

    constructor(private readonly _store: Store) {}

    /** The rows of one table that were changed after the stamp `since`. */
    read(reader: Reader, table: TableName, since: number): string[] {
        const scope = reader.scope === STAFF_SCOPE && since === 0 ? FIRST_STAFF_SCOPE : reader.scope;
        const where = scope[table];
        if (!where) return [];
        const bound = this._parameters(reader, scope, since);
        const rows = this._store.sql(`SELECT json FROM "${table}" WHERE ${where}`).pluck().all(bound) as string[];
        return rows.length > 0 && LONG_LISTS.has(table) ? this._withLists(scope, table, rows, bound) : rows;
    }

    /** One row, when the reader may have it. */
    one(reader: Reader, table: TableName, objid: string): Row | null {
        const where = reader.scope[table];
        if (!where) return null;
        // Any stamp but 0: the bounds of a first load do not count here.
        const bound = { ...this._parameters(reader, reader.scope, 1), objid: Number(objid) };
        const sql = `SELECT json FROM "${table}" WHERE objid = @objid AND ${where}`;
        const json = this._store.sql(sql).pluck().get(bound) as string | undefined;
        return json ? (JSON.parse(json) as Row) : null;
    }

    /** Adds the lists that are not stored with their parents: they name the children that go out with them. */
    private _withLists(scope: Scope, table: TableName, rows: string[], bound: Parameters): string[] {
        const added = new Map<string, string>();
        for (const [name, list] of Object.entries(TABLES[table].lists)) {
            const where = scope[list.table];
            if (!where) continue;
            // A device keeps one object for such a list, and a list that lacks it would clear it.
            const params = list.single ? { ...bound, since: 0 } : bound;
            const sql = `SELECT "${list.by}", json_group_array(CAST(objid AS TEXT)) FROM "${list.table}"
                WHERE ${where} AND "${list.by}" IS NOT NULL GROUP BY "${list.by}"`;
            for (const [parent, ids] of this._store.sql(sql).raw().all(params) as [number, string][]) {
                added.set(String(parent), `${added.get(String(parent)) ?? ''},"${name}":${ids}`);
            }
        }
        return rows.map(json => {
            const { objid } = JSON.parse(json) as Row;
            return json.slice(0, -1) + (added.get(objid) ?? '') + '}';
        });
    }

    private _parameters(reader: Reader, scope: Scope, since: number): Parameters {
        const [place, qrcode, user, session] = [reader.place, reader.qrcode, reader.user, reader.session].map(Number);
        const now = Date.now();
        const times = { week: toServerTime(now - 168 * HOUR), evening: toServerTime(now - 8 * HOUR) };
        const bound = { place, qrcode, user, session, since, ...times };
        if (scope === FIRST_STAFF_SCOPE) return { ...bound, recent: this._ticketsOf(reader, RECENT, bound) };
        if (scope !== VISITOR_SCOPE) return bound;
        const arrived = this._store.get('SESSION', reader.session)?.created ?? null;
        return { ...bound, visited: this._ticketsOf(reader, VISITED, { ...bound, arrived }) };
    }

    /** As a JSON text. All tables of an answer go by the same tickets. */
    private _ticketsOf(reader: Reader, sql: string, bound: Parameters): string {
        let found = this._tickets.get(reader);
        if (!found) this._tickets.set(reader, (found = JSON.stringify(this._store.sql(sql).pluck().all(bound))));
        return found;
    }
}
