import { DataObject, describe } from './data-object';
import type { Business } from './business';
import type { Ticket } from './ticket';
import type { TicketBAI } from './ticket-bai';
import type { TicketSII } from './ticket-sii';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface TicketChangeData {
    ticket: Ticket | null;
    prev: TicketChange | null;
    reason: string | null;
    series: string | null;
    invoice: string | null;
    total: number | null;
    base: number | null;
    rate: number | null;
    taxes: number | null;
    client: Business | null;
    readonly ticketbai: readonly TicketBAI[];
    readonly ticketsii: readonly TicketSII[];
}

export class TicketChangeData extends DataObject {
    static {
        describe(this, 'TICKETCHANGE');
    }
}

export class TicketChange extends TicketChangeData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETCHANGE', objid, data, options);
    }
}
