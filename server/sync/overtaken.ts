import type { TableName } from '@wire/tables';
import type { Fields } from '../rights/writing';
import type { Row, Store } from '../store/store';
import { rowOf, unchanged, type Change } from './records';
import type { Rules } from './rules';

/** What is never edited: it is deleted, and an edited copy joins the venue in its place. */
export const SAVED_ANEW: readonly TableName[] = ['PRODUCT', 'OFFER', 'EXTRA', 'PRINTER'];

/**
 * When two devices save an offer at once, each has a copy of it, and the venue would sell both. The second one finds the old
 * record deleted already: its copy then joins the first, with what was changed in it.
 */
export class Overtaken {
    private readonly _old: readonly Row[];
    private readonly _deleted: ReadonlySet<string>;
    private readonly _joined = new Map<string, Row>();

    constructor(
        changes: readonly Change[],
        private readonly _store: Store,
    ) {
        const deleted = changes.filter(({ table, entry }) => SAVED_ANEW.includes(table) && entry.status === 'DE');
        const rows = deleted.flatMap(change => rowOf(change, _store) ?? []);
        this._old = rows.filter(({ status }) => status === 'DE');
        this._deleted = new Set(rows.map(({ table, objid }) => `${table}${objid}`));
    }

    /** The first copy of the record that a new one is a second copy of. */
    firstCopy(table: TableName, values: Fields): Row | null {
        const old = this._old.find(row => row.table === table && row.name === values.name);
        if (!old || values.status === 'DE') return null;
        const by = table === 'PRINTER' ? 'rasppi' : 'place';
        const copies = this._store.find(table, { [by]: values[by] ?? null, name: values.name ?? null, status: 'AC' });
        const copy = copies.findLast(({ objid }) => {
            return Number(objid) > Number(old.objid) && !this._deleted.has(table + objid);
        });
        if (copy) this._joined.set(table + copy.objid, old);
        return copy ?? null;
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
    prepare: (values, before, _change, { overtaken }) => (before ? overtaken.changed(before, values) : values),
});

export const partOf = (table: TableName, by: string): Rules => ({
    same: (values, { overtaken }) => overtaken.samePart(table, by, values),
    prepare: values => values,
});
