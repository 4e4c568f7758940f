import { DataObject, describe } from './data-object';
import type { TicketChange } from './ticket-change';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface TicketSIIData {
    tckchg: TicketChange | null;
    region: string | null;
    sent: Date | null;
    valid: string | null;
}

export class TicketSIIData extends DataObject {
    static {
        describe(this, 'TICKETSII');
    }
}

export class TicketSII extends TicketSIIData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETSII', objid, data, options);
    }

    /** The tax office has accepted it. */
    get IsValid(): boolean {
        return this.valid !== null;
    }
}
