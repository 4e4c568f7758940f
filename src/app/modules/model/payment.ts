import { DataObject, describe } from './data-object';
import type { Place } from './place';
import type { Ticket } from './ticket';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface PaymentData {
    status: string | null;
    source: Place | null;
    ticket: Ticket | null;
    payer: string | null;
    reason: string | null;
    amount: number | null;
    currency: string | null;
    txnid: string | null;
}

export class PaymentData extends DataObject {
    static {
        describe(this, 'PAYMENT');
    }
}

export class Payment extends PaymentData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PAYMENT', objid, data, options);
    }
}
