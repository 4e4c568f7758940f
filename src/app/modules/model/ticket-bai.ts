import { DataObject, describe } from './data-object';
import type { TicketChange } from './ticket-change';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface TicketBAIData {
    tckchg: TicketChange | null;
    id: string | null;
    qr: string | null;
    xml: string | null;
    sign: string | null;
    error: string | null;
    valid: string | null;
}

export class TicketBAIData extends DataObject {
    static {
        describe(this, 'TICKETBAI');
    }
}

export class TicketBAI extends TicketBAIData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETBAI', objid, data, options);
    }
}
