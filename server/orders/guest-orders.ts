import type { TableName } from '@wire/tables';
import { isStaff, type Caller } from '../rights/caller';
import { markUnchecked } from '../store/guest-orders';
import type { Store } from '../store/store';

/**
 * Takes the orders that guests and customers have changed, once all parts of them are stored. Their devices have worked
 * out the prices by themselves, so they are marked as unchecked.
 */
export function takeGuestOrders(
    changed: readonly { table: TableName; objid: string }[],
    caller: Caller,
    store: Store,
): void {
    const tickets = new Set(changed.map(({ table, objid }) => store.ticketOf(table, objid)));
    for (const id of tickets) {
        const place = store.get('TICKET', id)?.place as string | undefined;
        if (id && place && !isStaff(caller.roleAt(place))) markUnchecked(store, id);
    }
}
