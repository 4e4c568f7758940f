/*
 * Declares the record of a venue's PayPal account: the interface gives the fields their types, and
 * the merged class of the same name registers with describe under 'PAYPAL', the same table name
 * that the constructor passes to DataObject.
 */
import type { RowStatus } from '@wire/statuses';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface PaypalInfoData {
    place: Place | null;
    status: RowStatus | null;
    firstname: string | null;
    lastname: string | null;
    email: string | null;
}

export class PaypalInfoData extends DataObject {
    static {
        describe(this, 'PAYPAL');
    }
}

/** The account that receives what guests pay online. */
export class PaypalInfo extends PaypalInfoData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PAYPAL', objid, data, options);
    }
}
