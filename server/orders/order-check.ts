import type { Ticket } from '../../src/app/modules/model/ticket';
import { TicketCommit } from '../../src/app/modules/model/ticket-commit';
import type { Services } from '../answer';
import { Caller, type Role } from '../rights/caller';
import { markChecked } from '../store/guest-orders';
import type { Store } from '../store/store';
import { applyChanges } from '../sync/apply';
import { StoreSurroundings } from './store-surroundings';

/** The server itself, which works out what guests owe. */
class House extends Caller {
    override roleAt(): Role {
        return 'owner';
    }
}

/** Documents are signed one after the other, since each names the one before it. */
let signing: Promise<void> = Promise.resolve();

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

async function check(id: string, isFilled: boolean, services: Services): Promise<void> {
    const { store, books } = services;
    const row = store.get('TICKET', id);
    if (!row?.place || row.status === 'PA') return;
    const session = store.makerOf('TICKET', id) ?? (row.session as string);
    const house = new House(session, '', 'server', null, null, store);
    const data = new StoreSurroundings(services, row.place as string, id, records => {
        const { refused, after } = applyChanges(records, house, services);
        if (refused.length) console.error(`[ORDERS] ticket ${id}: refused`, refused);
        for (const task of after) services.afterwards.run(task);
    });
    const ticket = data.storage.GetByRef('TICKET', id) as Ticket;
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
    const turn = signing.then(() => sign(ticket, data, store));
    signing = turn.catch(() => undefined);
    services.afterwards.run(() => turn);
}

async function sign(ticket: Ticket, data: StoreSurroundings, store: Store): Promise<void> {
    const { prepareNodeXml } = await import('../../src/app/modules/model/node-xml');
    prepareNodeXml();
    await data.documents.Sign(data.place);
    if (ticket.changes.every(({ ticketbai }) => ticketbai)) markChecked(store, ticket.objid!);
}
