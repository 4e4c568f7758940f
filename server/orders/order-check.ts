import { isClosed } from '@wire/statuses';
import { setImmediate as pause } from 'node:timers/promises';
import { Ticket } from '../../src/app/modules/model/ticket';
import { TicketCommit } from '../../src/app/modules/model/orders/ticket-commit';
import type { Services } from '../http/answer';
import { markPriced } from '../store/guest-orders';
import { signOrders } from './document-signing';
import type { GuestOrder } from './guest-orders';
import { takeNewUnits } from './new-orders';
import { noteUnsigned } from './owed-documents';
import { printNewUnits } from './slips';
import { openTicket } from './stored-ticket';

/**
 * Prices, numbers and records orders of guests by the application's own rules. Other requests are served between two
 * orders: a phone sends one at a time, and whoever sends more lets nobody wait for all of them.
 */
export async function checkOrders(
    orders: Iterable<[id: string, order: GuestOrder]>,
    services: Services,
    author?: string,
): Promise<void> {
    let count = 0;
    for (const [id, order] of orders) {
        if (count++ > 0) await pause();
        try {
            await checkOrder(id, order, services, author);
        } catch (error) {
            console.error(`[ORDERS] could not check ticket ${id}`, error);
        }
    }
}

/** Works out what an order costs, and records it. */
export async function checkOrder(
    id: string,
    { isFilled, seen }: GuestOrder,
    services: Services,
    by?: string,
): Promise<void> {
    const { store, books } = services;
    const row = store.get('TICKET', id);
    if (!row?.place || row.status === 'PA') return;
    const { ticket, data, author } = openTicket(row, services, by);
    ticket.isopen = isFilled && !isClosed(row.status);
    if (!row.taxrate) {
        ticket.taxrate = data.place.TaxRate;
        // Also when it is the rate that a ticket without one reads as.
        ticket.FieldChanged('taxrate');
    }
    for (const item of ticket.products) item.price ??= item.TotalPrice;
    ticket.Recalculate();
    takeNewUnits(ticket, seen, store);
    if (isSale(ticket)) await new TicketCommit(ticket).LogTicketChange();
    else ticket.Recalculate();
    data.PushChange(ticket.Commit);
    await data.CommitChanges();
    books.keep([{ table: 'TICKET', objid: id }], author);
    printNewUnits(ticket, services);
    markPriced(store, id);
    if (noteUnsigned(id, store) === 0) signOrders(row.place as string, services);
}

/** What was never ordered needs no invoice. Where guests pay first, theirs is numbered before they pay. */
function isSale({ status, change, place }: Ticket): boolean {
    return change !== null || (status === 'PR' ? (place?.IsPrepay ?? false) : status !== 'DE');
}
