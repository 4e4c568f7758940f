import type { TableName } from '@wire/tables';
import type { Fields } from '../rights/writing';
import { isUnheard } from '../store/last-change';
import type { Row, Store } from '../store/store';
import { rowOf, unchanged, type Change } from '../sync/records';
import type { Rules } from '../sync/rules';

/** What is never edited: it is deleted, and an edited copy joins the venue in its place. */
export const SAVED_ANEW: readonly TableName[] = ['PRODUCT', 'OFFER', 'EXTRA', 'PRINTER'];

/** What has run out is still the venue's. */
const CURRENT = ['AC', 'UN'];

/**
 * A product that was only renamed stands where it stood. All that is new has the place 0, which tells nothing, and offers
 * have none.
 */
const isSameButName = (one: Row, other: Row | Fields, fields: readonly string[]): boolean =>
    Boolean(Number(one.sort)) &&
    fields.every(field => field === 'name' || field === 'status' || one[field] === other[field]);

/**
 * When two devices save an offer at once, each has a copy of it, and the venue would sell both. The second one finds the old
 * record deleted already: its copy then joins the first, with what was changed in it.
 */
export class Overtaken {
    private readonly _old: readonly Row[];
    private readonly _deleted: ReadonlySet<string>;
    private readonly _names: ReadonlySet<string>;
    private readonly _joined = new Map<string, Row>();
    /** The products whose place new ones take, with what had run out of them that the sender had not heard of. */
    private readonly _replaced: { readonly product: Row; readonly soldOut: readonly Row[] }[] = [];

    /** The sender has heard of what happened until `since`. */
    constructor(
        changes: readonly Change[],
        private readonly _store: Store,
        private readonly _since: number,
    ) {
        const deleted = changes.filter(({ table, entry }) => SAVED_ANEW.includes(table) && entry.status === 'DE');
        const rows = deleted.flatMap(change => rowOf(change, _store) ?? []);
        this._old = rows.filter(({ status }) => status === 'DE');
        for (const product of rows.filter(({ table, status }) => table === 'PRODUCT' && status !== 'DE')) {
            const soldOut = this._soldOut(product).filter(row => isUnheard(_store, row, _since));
            if (soldOut.length) this._replaced.push({ product, soldOut });
        }
        this._deleted = new Set(rows.map(({ table, objid }) => `${table}${objid}`));
        const added = changes.filter(({ objid, entry }) => !objid && typeof entry.name === 'string');
        this._names = new Set(added.map(({ table, entry }) => `${table}${entry.name as string}`));
    }

    /** The first copy of the record that a new one is a second copy of. */
    firstCopy(table: TableName, values: Fields): Row | null {
        const old = this._oldOf(table, values);
        if (!old || values.status === 'DE') return null;
        const by = table === 'PRINTER' ? 'rasppi' : 'place';
        const newer = this._store
            .find(table, { [by]: values[by] ?? null, status: CURRENT })
            .filter(({ objid }) => Number(objid) > Number(old.objid) && !this._deleted.has(table + objid));
        const isRenamed = (row: Row) =>
            isUnheard(this._store, row, this._since) && isSameButName(old, row, Object.keys(values));
        const copy = newer.findLast(({ name }) => name === old.name) ?? newer.findLast(isRenamed);
        if (copy) this._joined.set(table + copy.objid, old);
        return copy ?? null;
    }

    /** The record of which a new one is a copy, perhaps under another name. */
    private _oldOf(table: TableName, values: Fields): Row | null {
        const rows = this._old.filter(row => row.table === table);
        const isRenamed = (row: Row) =>
            !this._names.has(`${table}${row.name as string}`) && isSameButName(row, values, Object.keys(values));
        return rows.find(({ name }) => name === values.name) ?? rows.find(isRenamed) ?? null;
    }

    /** What the sender itself has changed. */
    changed({ table, objid }: Row, values: Fields): Fields {
        const old = this._joined.get(table + objid);
        // The old record is deleted by now: whether it had run out, the first copy knows.
        const isChanged = ([name, value]: [string, string | null]) =>
            name === 'status' ? value === 'UN' : old![name] !== value;
        return old ? Object.fromEntries(Object.entries(values).filter(isChanged)) : values;
    }

    /**
     * Orders may name the first copy of a product already, which then has to stay as it is: the second one takes its place,
     * with what was changed in either.
     */
    replaced(values: Fields): Fields {
        const first = this.firstCopy('PRODUCT', values);
        if (!first) return this._isSoldOut('PRODUCT', values, values) ? { ...values, status: 'UN' } : values;
        this._replaced.push({ product: first, soldOut: this._soldOut(first) });
        this._store.update('PRODUCT', first.objid, { status: 'DE' });
        const known = Object.keys(values).map(name => [name, first[name] as string | null]);
        return { ...Object.fromEntries(known), ...this.changed(first, values) };
    }

    /** An option of a product that has taken the place of another one. */
    option(values: Fields): Fields {
        const product = this._replaced.length ? this._store.get('PRODUCT', values.product) : null;
        return product && this._isSoldOut('PRODUCTOPT', values, product) ? { ...values, status: 'UN' } : values;
    }

    /** The product itself and its options, as far as they have run out. */
    private _soldOut(product: Row): readonly Row[] {
        const options = this._store.find('PRODUCTOPT', { product: product.objid, status: 'UN' });
        return product.status === 'UN' ? [product, ...options] : options;
    }

    /** Only names and places tell what a new record stands for. */
    private _isSoldOut(table: TableName, values: Fields, { name, parent, sort }: Fields | Row): boolean {
        if (values.status !== 'AC') return false;
        const isSame = ({ product }: { product: Row }) => product.parent === parent && product.name === name;
        const isThere = ({ product }: { product: Row }) => product.parent === parent && product.sort === sort;
        const replaced = this._replaced.find(isSame) ?? this._replaced.find(isThere);
        const group = (row: Fields | Row) => this._store.get('CATEGORY', row.category as string | null)?.name;
        return Boolean(
            replaced?.soldOut.some(row => {
                if (row.table !== table) return false;
                return table === 'PRODUCT' || (row.name === values.name && group(row) === group(values));
            }),
        );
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

export const productOptionRules: Rules = {
    prepare: (values, before, _change, { overtaken }) => (before ? values : overtaken.option(values)),
};
