import type { Ticket } from '../../src/app/modules/model/ticket';
import { TicketCommit } from '../../src/app/modules/model/ticket-commit';
import type { Services } from '../answer';
import { Caller, type Role } from '../rights/caller';
import { markChecked } from '../store/guest-orders';
import type { Row, Store } from '../store/store';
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

/** Works out again what tickets cost to which several devices have added something. Their offers stay as they are. */
export async function addUp(tickets: readonly string[], services: Services): Promise<void> {
    for (const id of tickets) {
        try {
            const { ticket, data } = load(services.store.get('TICKET', id)!, services);
            ticket.FieldChanged('price');
            ticket.Recalculate();
            data.PushChange(ticket.Commit);
            await data.CommitChanges();
        } catch (error) {
            console.error(`[ORDERS] could not add up ticket ${id}`, error);
        }
    }
}

/** A ticket as the application's own object. What it commits is stored like the changes of a device. */
function load({ objid: id, place, session: opener }: Row, services: Services) {
    const { store, afterwards } = services;
    const session = store.makerOf('TICKET', id) ?? (opener as string);
    const house = new House(session, '', 'server', null, null, store);
    const data = new StoreSurroundings(services, place as string, id, records => {
        const { refused, after } = applyChanges(records, house, services);
        if (refused.length) console.error(`[ORDERS] ticket ${id}: refused`, refused);
        for (const task of after) afterwards.run(task);
    });
    return { ticket: data.storage.GetByRef('TICKET', id) as Ticket, data, session };
}

async function check(id: string, isFilled: boolean, services: Services): Promise<void> {
    const { store, books } = services;
    const row = store.get('TICKET', id);
    if (!row?.place || row.status === 'PA') return;
    const { ticket, data, session } = load(row, services);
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
