/*
 * Models the INVOICEBUSINESS record: BusinessData joins an interface with the fields to a class
 * that describes the table, and Business adds two checks computed from those fields.
 */
import type { RowStatus } from '@wire/statuses';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface BusinessData {
    place: Place | null;
    status: RowStatus | null;
    name: string | null;
    taxid: string | null;
    region: string | null;
    address: string | null;
    postalcode: string | null;
    /** When it was last invoiced. */
    last: Date | null;
}

export class BusinessData extends DataObject {
    static {
        describe(this, 'INVOICEBUSINESS', { names: { postal: 'postalcode' } });
    }
}

/** A customer to whom the venue writes invoices. */
export class Business extends BusinessData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('INVOICEBUSINESS', objid, data, options);
    }

    get IsValid(): boolean {
        return this.status === 'AC';
    }

    /**
     * Compares by identity: a valid pay account of the place must have this very object as its
     * client. Without a place it is false.
     */
    get IsPayAccount(): boolean {
        return this.place?.payaccounts.some(account => account.IsValid && account.client === this) ?? false;
    }
}
