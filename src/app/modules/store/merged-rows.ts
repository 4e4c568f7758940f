import type { TimeSlice } from './time-slice';

const STEP_ROWS = 5000;

/** A server row as the caches see it. */
export interface CachedRow {
    readonly table: string;
    readonly objid: string;
    readonly _actn?: string;
    readonly [field: string]: unknown;
}

/** The stored row, updated in place: new values replace old ones, and lists of ids grow. */
export function mergeItem<T extends object>(stored: T | null | undefined, row: T): T {
    if (!stored) return row;
    const merged = stored as Record<string, unknown>;
    for (const [field, value] of Object.entries(row)) {
        const old = merged[field];
        merged[field] = Array.isArray(value) && Array.isArray(old) ? unite(old, value) : value;
    }
    return stored;
}

function unite(old: readonly unknown[], added: readonly unknown[]): unknown[] {
    const seen = new Set<string>();
    return [...old, ...added].filter(id => !seen.has(String(id)) && seen.add(String(id)));
}

/** The rows of one table by server id. Ids are kept as numbers, whose sorting holds the page least. */
class TableRows {
    private readonly _rows = new Map<number | string, CachedRow>();
    private readonly _ids: number[] = [];
    private _ascending = true;
    private _numeric = true;

    Add(row: CachedRow): void {
        const id = toKey(row.objid);
        const stored = this._rows.get(id);
        if (stored) {
            mergeItem(stored, row);
            return;
        }
        this._rows.set(id, row);
        if (typeof id === 'string') {
            this._numeric = false;
            return;
        }
        if (id <= (this._ids.at(-1) ?? -1)) this._ascending = false;
        this._ids.push(id);
    }

    Delete(objid: string): void {
        this._rows.delete(toKey(objid));
    }

    *List(): Iterable<CachedRow> {
        if (this._ascending || !this._numeric) {
            yield* this._rows.values();
            return;
        }
        let last = -1;
        for (const id of Float64Array.from(this._ids).sort()) {
            // A row that was deleted and came back has its id twice.
            const row = id === last ? undefined : this._rows.get(id);
            last = id;
            if (row) yield row;
        }
    }
}

function toKey(objid: string): number | string {
    const id = Number(objid);
    return Number.isSafeInteger(id) ? id : objid;
}

/** Rows by table and server id, as they come together from the pieces of a cache. */
export class MergedRows {
    private readonly _tables = new Map<string, TableRows>();
    private readonly _deleted = new Map<string, CachedRow>();

    /** With `dropDeleted` a row that the server deleted leaves the cache. */
    constructor(private readonly _dropDeleted: boolean) {}

    Add(row: CachedRow): void {
        let table = this._tables.get(row.table);
        if (!table) this._tables.set(row.table, (table = new TableRows()));
        if (this._dropDeleted && row._actn === 'do_delete') {
            table.Delete(row.objid);
            this._deleted.set(`${row.table} ${row.objid}`, row);
        } else {
            table.Add(row);
        }
    }

    /** They still act on the rows of earlier pieces, where only a part of a cache is put together. */
    get Deleted(): CachedRow[] {
        return [...this._deleted.values()];
    }

    /** Table by table in the order of their first rows, each by ascending server id. */
    async List(slice: TimeSlice): Promise<CachedRow[]> {
        const rows: CachedRow[] = [];
        for (const table of this._tables.values()) {
            for (const row of table.List()) {
                rows.push(row);
                if (rows.length % STEP_ROWS === 0) await slice.Rest();
            }
        }
        return rows;
    }
}
