import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { TicketChange } from './ticket-change';

export interface TicketSIIData {
    change: TicketChange | null;
    region: string | null;
    sent: Date | null;
    valid: string | null;
}

export class TicketSIIData extends DataObject {
    static {
        describe(this, 'TICKETSII', { names: { tckchg: 'change' } });
    }
}

/** How the tax agency took a change of a ticket. Only the server writes it. */
export class TicketSII extends TicketSIIData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETSII', objid, data, options);
    }

    /** The tax agency has accepted it. */
    get IsValid(): boolean {
        return this.valid !== null;
    }
}
