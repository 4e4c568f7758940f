import type { Store } from './store';

/** Notes that nobody but the guest's own device has worked out what this ticket costs. */
export function markUnchecked(store: Store, ticket: string): void {
    store.sql(`INSERT OR IGNORE INTO guest_order VALUES (?)`).run(Number(ticket));
}
