import type { TableName } from '@wire/tables';
import { isStaff, type Caller } from '../rights/caller';
import { markUnchecked } from '../store/guest-orders';
import { noteNewUnit } from '../store/new-units';
import type { Store } from '../store/store';

/** The tickets of guests by id, and whether what is on them has changed, so that their offers are chosen anew. */
export type GuestOrders = ReadonlyMap<string, boolean>;

/**
 * Notes the orders that guests and customers have changed, once all parts of them are stored. Their devices may show any
 * price: `checkOrders` works out the one that counts.
 */
export function takeGuestOrders(
    changed: readonly { table: TableName; objid: string; inserted: boolean }[],
    caller: Caller,
    store: Store,
): GuestOrders {
    const orders = new Map<string, boolean>();
    for (const { table, objid, inserted } of changed) {
        const id = table === 'TICKET' ? null : store.ticketOf(table, objid);
        const place = id && store.venueOf('TICKET', id);
        if (!place || isStaff(caller.roleAt(place))) continue;
        markUnchecked(store, id);
        if (inserted && table === 'TICKETPRODUCT') noteNewUnit(store, objid);
        orders.set(id, orders.get(id) || table !== 'TICKETINVOICE');
    }
    return orders;
}
