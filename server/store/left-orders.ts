import type { Store } from './store';

/** Longer than anybody sits at a table with a page that has slept. */
const KEPT_S = 8 * 3600;

/** Notes that an order leaves the table that it names, whose row is being sent anew for that. */
export function noteLeft(store: Store, ticket: string, table: string): void {
    const sql = `INSERT OR REPLACE INTO left_order SELECT objid, ?, stamp FROM QRCODE WHERE objid = ?`;
    store.sql(sql).run(Number(ticket), Number(table));
    store.sql(`DELETE FROM left_order WHERE stamp < ?`).run(Math.floor(Date.now() / 1000) - KEPT_S);
}

/** The orders that have left a table after the stamp `since`. */
export function leftSince(store: Store, table: string, since: number): string[] {
    const sql = `SELECT CAST(ticket AS TEXT) FROM left_order WHERE qrcode = ? AND stamp > ?`;
    return store.sql(sql).pluck().all(Number(table), since) as string[];
}
