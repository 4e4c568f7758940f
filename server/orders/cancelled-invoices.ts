import type { Changed } from '../books/books';
import { markUnsigned } from '../store/guest-orders';
import type { Store } from '../store/store';
import { unsignedRecords } from '../store/unsigned';

/**
 * The venues for which cancellations are to be signed here: a device could not do it, or the invoice that they end has only
 * now been signed.
 */
export function takeCancelled(changed: readonly Changed[], store: Store): ReadonlySet<string> {
    const venues = new Set<string>();
    const records = changed.filter(({ table }) => table === 'TICKETCHANGE' || table === 'TICKETBAI');
    for (const id of new Set(records.map(({ table, objid }) => store.ticketOf(table, objid)))) {
        const ticket = store.get('TICKET', id);
        if (!unsignedRecords(store, ticket).some(({ reason }) => reason === 'C')) continue;
        markUnsigned(store, id!);
        venues.add(ticket!.place as string);
    }
    return venues;
}
