import { seconds } from './logins';
import type { Store } from './store';

/** Orders that somebody has sent who was no longer allowed to, until the owner has decided about them. */
export interface RefusedOrders {
    readonly id: string;
    /** The SESSION row of their sender. */
    readonly session: number;
    /** When they came, in seconds since 1970. */
    readonly at: number;
    /** The change records, as JSON text. */
    readonly records: string;
}

/** What comes again takes its own place. */
export function addRefused(store: Store, venue: string, { id, session, records }: Omit<RefusedOrders, 'at'>): void {
    const sql = `INSERT OR REPLACE INTO refused_order VALUES (?, ?, ?, ?, ?)`;
    store.sql(sql).run(id, Number(venue), session, seconds(), records);
}

export function refusedOrders(store: Store, venue: string): RefusedOrders[] {
    const sql = `SELECT id, session, at, records FROM refused_order WHERE venue = ? ORDER BY at, id`;
    return store.sql(sql).all(Number(venue)) as RefusedOrders[];
}

export function dropRefused(store: Store, venue: string, id: string): void {
    store.sql(`DELETE FROM refused_order WHERE venue = ? AND id = ?`).run(Number(venue), id);
}
