import { TABLES, TABLE_NAMES, type TableName } from '@wire/tables';
import type { Store } from './store';

/**
 * A row of generated data. `objid` is a number of the data's own, counted within its table; references to other rows name
 * those numbers. The store gives the real ids, so the same data can be planted more than once.
 */
export interface SeedRow {
    readonly objid: number;
    readonly created?: string;
    readonly updated?: string;
    readonly [field: string]: unknown;
}

export type Seed = Partial<Record<TableName, readonly SeedRow[]>>;

/** Plants a whole generated venue, and answers the real id of each row. */
export function plant(store: Store, seed: Seed): (table: TableName, id: number) => string {
    const ids = new Map<TableName, Map<number, string>>();
    const idOf = (table: TableName, id: number): string => {
        const found = ids.get(table)?.get(id);
        if (!found) throw new Error(`the data names ${table} ${id}, which it does not have`);
        return found;
    };
    for (const table of TABLE_NAMES) {
        const random = table === 'QRCODE';
        let next = random ? 0 : Number(store.nextId(table));
        const known = seed[table]?.map(({ objid }) => [objid, random ? store.nextId(table) : String(next++)] as const);
        ids.set(table, new Map(known));
    }
    const rows = TABLE_NAMES.flatMap(table =>
        (seed[table] ?? []).map(({ objid, ...given }) => {
            const values: Record<string, unknown> = given;
            for (const [name, { type, to }] of Object.entries(TABLES[table].fields)) {
                if (type === 'ref' && values[name] != null) values[name] = idOf(to!, values[name] as number);
            }
            return { table, objid: idOf(table, objid), values };
        }),
    );
    store.plant(rows);
    return idOf;
}
