import type { Store } from './store';

/** Notes that nobody but the guest's own device has worked out what this ticket costs. */
export function markUnchecked(store: Store, ticket: string): void {
    store.sql(`INSERT OR IGNORE INTO guest_order VALUES (?)`).run(Number(ticket));
}

/** The tickets that wait for their price. */
export function unchecked(store: Store): string[] {
    return store.sql(`SELECT CAST(ticket AS TEXT) FROM guest_order ORDER BY ticket`).pluck().all() as string[];
}

export function markChecked(store: Store, ticket: string): void {
    store.sql(`DELETE FROM guest_order WHERE ticket = ?`).run(Number(ticket));
}
