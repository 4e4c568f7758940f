import type { TimeSlice } from './time-slice';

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

/** Rows by table and server id, as they come together from the pieces of a cache. */
export class MergedRows {
    private readonly _tables = new Map<string, Map<string, CachedRow>>();
    private readonly _deleted = new Map<string, CachedRow>();

    /** With `dropDeleted` a row that the server deleted leaves the cache. */
    constructor(private readonly _dropDeleted: boolean) {}

    Add(row: CachedRow): void {
        let table = this._tables.get(row.table);
        if (!table) this._tables.set(row.table, (table = new Map<string, CachedRow>()));
        const id = String(row.objid);
        if (this._dropDeleted && row._actn === 'do_delete') {
            table.delete(id);
            this._deleted.set(`${row.table} ${id}`, row);
            return;
        }
        const stored = table.get(id);
        if (stored) mergeItem(stored, row);
        else table.set(id, row);
    }

    /** The deletions first: in a part of a cache they still act on the rows of earlier pieces. */
    get Deleted(): CachedRow[] {
        return [...this._deleted.values()];
    }

    /** Table by table in the order of their first rows, each by ascending server id. */
    async List(slice: TimeSlice): Promise<CachedRow[]> {
        const rows: CachedRow[] = [];
        for (const table of this._tables.values()) {
            for (const row of ascending(table)) rows.push(row);
            await slice.Rest();
        }
        return rows;
    }
}

/** Sorts plain numbers, which takes a tenth of the time of comparing rows. */
function ascending(table: ReadonlyMap<string, CachedRow>): CachedRow[] {
    const ids = Array.from(Float64Array.from(table.keys(), Number).sort(), String);
    const rows = ids.flatMap(id => table.get(id) ?? []);
    return rows.length === table.size ? rows : [...table.values()];
}
