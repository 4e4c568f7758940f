import type { Store } from './store';

/** What changed the takings of a till after it had been closed, until the owner knows of it. */
export interface LatePayment {
    readonly id: number;
    readonly ticket: string;
    readonly closing: string;
    /** What was given back; 0 for a payment that came late. */
    readonly back: number;
    /** The cash that there is more or less since another method stands on the payment; 0 for anything else. */
    readonly cash: number;
}

export function addLate(store: Store, venue: string, late: Omit<LatePayment, 'id'>): void {
    const { ticket, closing, back, cash } = late;
    const sql = `INSERT INTO late_payment (venue, ticket, closing, back, cash) VALUES (?, ?, ?, ?, ?)`;
    store.sql(sql).run(Number(venue), Number(ticket), Number(closing), back, cash);
}

/** The oldest first. */
export function latePayments(store: Store, venue: string): LatePayment[] {
    const sql = `SELECT id, CAST(ticket AS TEXT) ticket, CAST(closing AS TEXT) closing, back, cash
        FROM late_payment WHERE venue = ? ORDER BY id`;
    return store.sql(sql).all(Number(venue)) as LatePayment[];
}

/** The owner knows of them up to this one. */
export function dropLate(store: Store, venue: string, last: number): void {
    store.sql(`DELETE FROM late_payment WHERE venue = ? AND id <= ?`).run(Number(venue), last);
}
