import type { TableName } from '@wire/tables';
import { isStaff, type Caller } from '../rights/caller';
import { markUnchecked } from '../store/guest-orders';
import { noteNewUnit } from '../store/new-units';
import type { Row, Store } from '../store/store';

export interface GuestOrder {
    /** What is on it has changed: its offers are chosen anew. */
    readonly isFilled: boolean;
    /** The sums that its guest has seen: the one that was sent, and the one with which the order came back before, or 0. */
    readonly seen: readonly number[];
}

/** The tickets of guests by id. */
export type GuestOrders = ReadonlyMap<string, GuestOrder>;

export interface GuestChange {
    readonly table: TableName;
    readonly objid: string;
    readonly sent: Readonly<Record<string, unknown>>;
    readonly before: Row | null;
    readonly inserted: boolean;
}

/**
 * Notes the orders that guests and customers have changed, once all parts of them are stored. Their devices may show any
 * price: `checkOrders` works out the one that counts.
 */
export function takeGuestOrders(changed: readonly GuestChange[], caller: Caller, store: Store): GuestOrders {
    const orders = new Map<string, GuestOrder>();
    for (const change of changed) {
        const { table, objid, inserted } = change;
        if (table === 'TICKET' && !isSentAgain(change, store)) continue;
        const id = store.ticketOf(table, objid);
        const place = id && store.venueOf('TICKET', id);
        if (!place || isStaff(caller.roleAt(place))) continue;
        markUnchecked(store, id);
        if (inserted && table === 'TICKETPRODUCT') noteNewUnit(store, objid);
        const known = orders.get(id);
        const isFilled = known?.isFilled || isOther(change, store);
        orders.set(id, { isFilled, seen: known?.seen ?? sumsOf(changed.filter(({ objid }) => objid === id)) });
    }
    return orders;
}

/** It came back to its guest, who wants it all the same. */
const isSentAgain = ({ objid, before }: GuestChange, store: Store): boolean =>
    before?.status === 'PR' && store.get('TICKET', objid)?.status !== 'PR';

/** Something has come onto the order or off it. Who only asks for the bill pays what was ordered. */
function isOther({ table, objid, before }: GuestChange, store: Store): boolean {
    if (table === 'TICKET' || table === 'TICKETINVOICE') return false;
    return !before || before.status !== store.get(table, objid)?.status;
}

function sumsOf(changed: readonly GuestChange[]): number[] {
    const tickets = changed.filter(({ table, sent }) => table === 'TICKET' && sent.price);
    return tickets.flatMap(({ sent, before }) => [sent.price, before?.status === 'PR' && before.price].map(Number));
}
