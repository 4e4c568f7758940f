import type { Services } from '../answer';
import { markSigned, unsigned } from '../store/guest-orders';
import { openTicket } from './stored-ticket';

/** Documents are signed one after the other, since each names the one before it. */
let signing: Promise<void> = Promise.resolve();

/** Signs what guests have ordered at a venue, the oldest first. What can't be signed now waits for the next order. */
export function signOrders(venue: string, services: Services): void {
    const turn = signing.then(() => signAll(venue, services));
    signing = turn.catch(() => undefined);
    services.afterwards.run(() => turn);
}

async function signAll(venue: string, services: Services): Promise<void> {
    const { store } = services;
    const { prepareNodeXml } = await import('../../src/app/modules/model/node-xml');
    prepareNodeXml();
    for (const id of unsigned(store, venue)) {
        const { ticket, data } = openTicket(store.get('TICKET', id)!, services);
        const known = ticket.changes.length;
        await data.documents.Repair(data.place);
        if (!data.documents.IsComplete || !data.IsStored) return;
        // Meanwhile the guest may have ordered more, which the next turn signs.
        if (store.find('TICKETCHANGE', { ticket: id }).length === known) markSigned(store, id);
    }
}
