/*
 * Keeps the ids of the demo venues as one JSON list in a single row of meta, so each call of
 * markDemo replaces the former list.
 */
import type { Store } from './store';

/** Notes which venues only serve for trying things out. */
export function markDemo(store: Store, venues: readonly string[]): void {
    store.sql(`INSERT OR REPLACE INTO meta VALUES ('demo', ?)`).run(JSON.stringify(venues));
}

export function isDemo(store: Store, venue: string): boolean {
    // Before the first marking there is no row, and no venue counts as demo.
    const venues = store.sql(`SELECT value FROM meta WHERE name = 'demo'`).pluck().get() as string | undefined;
    return venues !== undefined && (JSON.parse(venues) as string[]).includes(venue);
}
