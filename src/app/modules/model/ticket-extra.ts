import { DataObject, describe } from './data-object';
import type { Extra } from './extra';
import type { Ticket } from './ticket';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface TicketExtraData {
    status: string | null;
    extra: Extra | null;
    ticket: Ticket | null;
    charge: number | null;
    refund: number | null;
}

export class TicketExtraData extends DataObject {
    static {
        describe(this, 'TICKETEXTRA');
    }
}

export class TicketExtra extends TicketExtraData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETEXTRA', objid, data, options);
    }
}
