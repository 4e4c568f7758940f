import type { Ticket } from '../../src/app/modules/model/ticket';
import type { Services } from '../http/answer';
import { Caller, type Role } from '../rights/caller';
import type { Row, Store } from '../store/store';
import { applyChanges } from '../sync/apply';
import { StoreSurroundings } from './store-surroundings';

class House extends Caller {
    override readonly isHouse = true;

    constructor(
        session: string,
        private readonly _author: string,
        store: Store,
    ) {
        super(session, '', 'server', null, null, store);
    }

    override get author(): string {
        return this._author;
    }

    override roleAt(): Role {
        return 'owner';
    }
}

/**
 * A stored ticket as the application's own object. What it commits is stored like the changes of a device, and logged in the
 * name of `author`: the session that made this necessary, or else the one that made the ticket.
 */
export function openTicket({ objid: id, place, session: opener }: Row, services: Services, author?: string) {
    const { store, afterwards } = services;
    const session = store.makerOf('TICKET', id) ?? (opener as string);
    const house = new House(session, author ?? session, store);
    const data = new StoreSurroundings(services, place as string, id, records => {
        const { refused, after } = applyChanges(records, house, services);
        if (refused.length) console.error(`[ORDERS] ticket ${id}: refused`, refused);
        for (const task of after) afterwards.run(task);
    });
    const ticket = data.storage.GetByRef('TICKET', id) as Ticket;
    // A device that knows of no units may not have loaded them yet; here there are none.
    ticket.AddChild('products', null);
    return { ticket, data, author: house.author };
}
