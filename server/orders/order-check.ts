import { TicketCommit } from '../../src/app/modules/model/ticket-commit';
import type { Services } from '../answer';
import { markChecked, markPriced } from '../store/guest-orders';
import { signOrders } from './document-signing';
import { openTicket } from './stored-ticket';

/**
 * Prices, numbers and records orders of guests by the application's own rules. It waits for nothing from outside, so no
 * other request is served between an order and its price.
 */
export async function checkOrders(
    orders: Iterable<[id: string, isFilled: boolean]>,
    services: Services,
): Promise<void> {
    for (const [id, isFilled] of orders) {
        try {
            await check(id, isFilled, services);
        } catch (error) {
            console.error(`[ORDERS] could not check ticket ${id}`, error);
        }
    }
}

/** Works out again what tickets cost to which several devices have added something. Their offers stay as they are. */
export async function addUp(tickets: readonly string[], services: Services): Promise<void> {
    for (const id of tickets) {
        try {
            const { ticket, data } = openTicket(services.store.get('TICKET', id)!, services);
            ticket.FieldChanged('price');
            ticket.Recalculate();
            data.PushChange(ticket.Commit);
            await data.CommitChanges();
        } catch (error) {
            console.error(`[ORDERS] could not add up ticket ${id}`, error);
        }
    }
}

async function check(id: string, isFilled: boolean, services: Services): Promise<void> {
    const { store, books } = services;
    const row = store.get('TICKET', id);
    if (!row?.place || row.status === 'PA') return;
    const { ticket, data, session } = openTicket(row, services);
    ticket.isopen = isFilled && !['PD', 'CC', 'DE'].includes(row.status as string);
    if (!row.taxrate) {
        ticket.taxrate = data.place.TaxRate;
        // Also when it is the rate that a ticket without one reads as.
        ticket.FieldChanged('taxrate');
    }
    for (const item of ticket.products) item.price ??= item.TotalPrice;
    await new TicketCommit(ticket).LogTicketChange();
    data.PushChange(ticket.Commit);
    await data.CommitChanges();
    books.keep([{ table: 'TICKET', objid: id }], session);
    if (!data.place.SendBAIEnabled) return markChecked(store, id);
    markPriced(store, id);
    signOrders(row.place as string, services);
}
