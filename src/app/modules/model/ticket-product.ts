import { DataObject, describe } from './data-object';
import type { Product } from './product';
import type { Ticket } from './ticket';
import type { TicketOffer } from './ticket-offer';
import type { TicketOption } from './ticket-option';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface TicketProductData {
    status: string | null;
    product: Product | null;
    offer: TicketOffer | null;
    ticket: Ticket | null;
    price: number | null;
    charge: number | null;
    fixed: boolean;
    market: number | null;
    weight: number | null;
    flags: string | null;
    comments: string | null;
    readonly options: readonly TicketOption[];
}

export class TicketProductData extends DataObject {
    static {
        describe(this, 'TICKETPRODUCT');
    }
}

export class TicketProduct extends TicketProductData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETPRODUCT', objid, data, options);
    }
}
