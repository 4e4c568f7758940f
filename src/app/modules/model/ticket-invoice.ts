import { DataObject, describe } from './data-object';
import type { Business } from './business';
import type { Ticket } from './ticket';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface TicketInvoiceData {
    status: string | null;
    ticket: Ticket | null;
    client: Business | null;
}

export class TicketInvoiceData extends DataObject {
    static {
        describe(this, 'TICKETINVOICE');
    }
}

export class TicketInvoice extends TicketInvoiceData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETINVOICE', objid, data, options);
    }
}
