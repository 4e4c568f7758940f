import { TABLES, type TableName } from '@wire/tables';
import { fromServerTime } from '@wire/time';
import type { Fields } from '../rights/writing';
import { homeOf } from '../store/family';
import type { Row, Store } from '../store/store';
import { rowOf, unchanged, type Change } from './records';
import type { Rules } from './rules';

/** What is never edited: it is deleted, and an edited copy joins the venue in its place. */
const SAVED_ANEW: readonly TableName[] = ['PRODUCT', 'OFFER', 'EXTRA', 'PRINTER'];

/** Rows that one save has written may name seconds that follow each other. */
const SAVE_MS = 2000;

/** Whether a copy has only followed a product that was saved: nothing of its own is new. */
function isFollower(copy: Fields | Row, old: Row): boolean {
    const names = Object.keys(TABLES[old.table].fields).filter(name => name !== 'status' && name in copy);
    return names.every(name => copy[name] === old[name]);
}

function removalOf({ table, objid }: Row): Change {
    const changed = ['status'];
    return { table, objid, uuid: null, entry: { status: 'DE' }, requires: {}, changed, touched: changed, seen: null };
}

const timeOf = (text: string): number => Number(fromServerTime(text));

/**
 * When two devices save an offer at once, each has a copy of it, and the venue would sell both. The second one finds the old
 * record deleted already: its copy then joins the first, with what was changed in it. When one of them has removed the
 * offer, and the other one has only saved a product of it, it stays removed.
 */
export class Overtaken {
    private readonly _old: readonly Row[];
    private readonly _deleted: ReadonlySet<string>;
    private readonly _joined = new Map<string, Row>();

    constructor(
        private readonly _changes: readonly Change[],
        private readonly _store: Store,
    ) {
        const deleted = _changes.filter(({ table, entry }) => SAVED_ANEW.includes(table) && entry.status === 'DE');
        const rows = deleted.flatMap(change => rowOf(change, _store) ?? []);
        this._old = rows.filter(({ status }) => status === 'DE');
        this._deleted = new Set(rows.map(({ table, objid }) => `${table}${objid}`));
    }

    /** The first copy of the record that a new one is a second copy of. */
    firstCopy(table: TableName, values: Fields): Row | null {
        const old = this._old.find(row => row.table === table && row.name === values.name);
        const copy = old && values.status !== 'DE' ? this._copyOf(old, values) : undefined;
        if (old && copy) this._joined.set(table + copy.objid, old);
        return copy ?? null;
    }

    private _copyOf({ table, objid, name }: Row, home: Fields | Row): Row | undefined {
        const by = homeOf(table, home);
        if (!by) return undefined;
        const copies = this._store.find(table, { [by]: home[by] as string, name, status: 'AC' });
        return copies.findLast(copy => Number(copy.objid) > Number(objid) && !this._deleted.has(table + copy.objid));
    }

    /** A new record as it is to be stored. */
    added(table: TableName, values: Fields): Fields {
        const old = this._old.find(row => row.table === table && isFollower(values, row));
        return old && !this._isRenamed(old) ? { ...values, status: 'DE' } : values;
    }

    /** Whether a name came up when a record ended: somebody has given it that, and not removed it. */
    private _isRenamed(old: Row): boolean {
        const by = homeOf(old.table, old)!;
        const names = new Set<unknown>();
        return this._store.find(old.table, { [by]: old[by] as string }).some(({ name, created }) => {
            const isNew = !names.has(name);
            names.add(name);
            return isNew && Math.abs(timeOf(created) - timeOf(old.updated)) <= SAVE_MS;
        });
    }

    /** The removals of copies that have taken the place of what the sender removes. */
    get removals(): readonly Change[] {
        const isRemoved = (old: Row) =>
            this._changes.every(({ table, objid, entry, touched }) => {
                if (table !== old.table) return true;
                return entry.status === 'DE' && (objid !== old.objid || touched.includes('status'));
            });
        return this._old.filter(isRemoved).flatMap(old => {
            const copy = old.table !== 'PRODUCT' && this._copyOf(old, old);
            return copy && isFollower(copy, old) ? removalOf(copy) : [];
        });
    }

    /** What the sender itself has changed. */
    changed({ table, objid }: Row, values: Fields): Fields {
        const old = this._joined.get(table + objid);
        return old ? Object.fromEntries(Object.entries(values).filter(([name, value]) => old[name] !== value)) : values;
    }

    /**
     * Orders may name the first copy of a product already, which then has to stay as it is: the second one takes its place,
     * with what was changed in either.
     */
    replaced(values: Fields): Fields {
        const first = this.firstCopy('PRODUCT', values);
        if (!first) return values;
        this._store.update('PRODUCT', first.objid, { status: 'DE' });
        const known = Object.keys(values).map(name => [name, first[name] as string | null]);
        return { ...Object.fromEntries(known), ...this.changed(first, values) };
    }

    /** A part that the first copy has as well. */
    samePart(table: TableName, by: string, values: Fields): Row | null {
        if (!this._joined.size || !values[by]) return null;
        return this._store.find(table, { [by]: values[by] }).find(row => unchanged(row, values)) ?? null;
    }
}

export const savedAnew = (table: TableName): Rules => ({
    same: (values, { overtaken }) => overtaken.firstCopy(table, values),
    prepare: (values, before, _change, { overtaken }) =>
        before ? overtaken.changed(before, values) : overtaken.added(table, values),
});

export const partOf = (table: TableName, by: string): Rules => ({
    same: (values, { overtaken }) => overtaken.samePart(table, by, values),
    prepare: values => values,
});
