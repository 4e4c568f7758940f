import { DataObject, describe } from './data-object';
import type { Offer } from './offer';
import type { Ticket } from './ticket';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface TicketOfferData {
    status: string | null;
    offer: Offer | null;
    ticket: Ticket | null;
    charge: number | null;
    refund: number | null;
    fixed: boolean;
    price: number | null;
}

export class TicketOfferData extends DataObject {
    static {
        describe(this, 'TICKETOFFER');
    }
}

export class TicketOffer extends TicketOfferData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETOFFER', objid, data, options);
    }
}
