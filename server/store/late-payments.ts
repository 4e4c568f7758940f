import type { Store } from './store';

/** A payment that was heard of only after the till of its time had been closed, until the owner knows of it. */
export interface LatePayment {
    readonly id: number;
    readonly ticket: string;
    readonly closing: string;
}

export function addLate(store: Store, venue: string, { ticket, closing }: Omit<LatePayment, 'id'>): void {
    const sql = `INSERT INTO late_payment (venue, ticket, closing) VALUES (?, ?, ?)`;
    store.sql(sql).run(Number(venue), Number(ticket), Number(closing));
}

/** The oldest first. */
export function latePayments(store: Store, venue: string): LatePayment[] {
    const sql = `SELECT id, CAST(ticket AS TEXT) ticket, CAST(closing AS TEXT) closing
        FROM late_payment WHERE venue = ? ORDER BY id`;
    return store.sql(sql).all(Number(venue)) as LatePayment[];
}

/** The owner knows of them up to this one. */
export function dropLate(store: Store, venue: string, last: number): void {
    store.sql(`DELETE FROM late_payment WHERE venue = ? AND id <= ?`).run(Number(venue), last);
}
