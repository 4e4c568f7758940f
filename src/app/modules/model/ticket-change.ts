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
}

export class TicketChangeData extends DataObject {
    static {
        describe(this, 'TICKETCHANGE', { names: { ticketbai: 'ticketbais', ticketsii: 'ticketsiis' } });
    }

    /** The signed document of the record. */
    get ticketbai(): TicketBAI | null {
        return (this.GetChildren('ticketbais')[0] as TicketBAI | undefined) ?? null;
    }

    /** What became of the record at the tax office. */
    get ticketsii(): TicketSII | null {
        return (this.GetChildren('ticketsiis')[0] as TicketSII | undefined) ?? null;
    }
}

export class TicketChange extends TicketChangeData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETCHANGE', objid, data, options);
    }
}
