import type { Store } from './store';

/** Notes that nobody but the guest's own device has worked out what this ticket costs. */
export function markUnchecked(store: Store, ticket: string): void {
    const sql = `INSERT INTO guest_order (ticket, priced) VALUES (?, 0) ON CONFLICT DO UPDATE SET priced = 0`;
    store.sql(sql).run(Number(ticket));
}

/** The tickets that wait for their price. */
export function unchecked(store: Store): string[] {
    const sql = `SELECT CAST(ticket AS TEXT) FROM guest_order WHERE priced = 0 ORDER BY ticket`;
    return store.sql(sql).pluck().all() as string[];
}

/** Notes that staff have changed this ticket on several devices, and that nobody has added it up since. */
export function markMerged(store: Store, ticket: string): void {
    const sql = `INSERT INTO guest_order (ticket, priced) VALUES (?, 2) ON CONFLICT DO UPDATE SET priced = 2 WHERE priced`;
    store.sql(sql).run(Number(ticket));
}

/** The tickets that wait for that. */
export function unsummed(store: Store): string[] {
    const sql = `SELECT CAST(ticket AS TEXT) FROM guest_order WHERE priced = 2 ORDER BY ticket`;
    return store.sql(sql).pluck().all() as string[];
}

/** Notes that signed documents of the ticket are missing, and from when on the server sees to that, in milliseconds since 1970. */
export function markUnsigned(store: Store, ticket: string, due: number): void {
    const sql = `INSERT INTO guest_order VALUES (?, 1, ?) ON CONFLICT DO UPDATE SET due = excluded.due`;
    store.sql(sql).run(Number(ticket), due);
}

/** The price stands, and only the signed documents are missing. */
export function markPriced(store: Store, ticket: string): void {
    store.sql(`UPDATE guest_order SET priced = 1, due = 0 WHERE ticket = ?`).run(Number(ticket));
}

const UNSIGNED = `FROM guest_order JOIN TICKET ON TICKET.objid = guest_order.ticket WHERE priced = 1 AND due <= ?`;

/** The tickets of a venue that wait for their documents, the oldest first. A long row is worked off in parts. */
export function unsigned(store: Store, venue: string): string[] {
    const sql = `SELECT CAST(ticket AS TEXT) ${UNSIGNED} AND TICKET.venue = ? ORDER BY ticket LIMIT 50`;
    return store.sql(sql).pluck().all(Date.now(), Number(venue)) as string[];
}

export function venuesToSign(store: Store): string[] {
    return store.sql(`SELECT DISTINCT CAST(TICKET.venue AS TEXT) ${UNSIGNED}`).pluck().all(Date.now()) as string[];
}

/** Its documents are there. What its guest has added meanwhile still waits for its price. */
export function markSigned(store: Store, ticket: string): void {
    store.sql(`DELETE FROM guest_order WHERE ticket = ? AND priced = 1`).run(Number(ticket));
}
