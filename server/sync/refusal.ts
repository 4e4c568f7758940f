import { TABLES } from '@wire/tables';
import type { Caller } from '../rights/caller';
import type { Row, Store } from '../store/store';
import type { Change } from './records';

/** Who may not do what, for whoever is asked why: which fields of which row, but nothing that stands in them. */
export function refusalOf(
    { table, entry, touched }: Change,
    before: Row | null,
    caller: Caller,
    store: Store,
    barred: string | null,
): string {
    const sent = touched.length ? touched : Object.keys(entry);
    const fields = Object.keys(TABLES[table].fields).filter(name => sent.includes(name));
    const venue = barred ?? (before && store.venueOf(table, before.objid));
    const who = caller.user ? `user ${caller.user}` : `session ${caller.session}`;
    const role = venue ? `${caller.roleAt(venue)} of venue ${venue}` : 'no venue';
    return `${table} ${before?.objid ?? '(new)'} by ${who}, ${role} [${fields.join(', ')}]`;
}
