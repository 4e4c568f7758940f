import type { AccountInvoice } from './account-invoice';
import type { Business } from './business';
import { DataObject, describe } from './data-object';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface PayAccountData {
    place: Place | null;
    status: string | null;
    name: string | null;
    isbusiness: boolean;
    client: Business | null;
    readonly invoice: readonly AccountInvoice[];
}

export class PayAccountData extends DataObject {
    static {
        describe(this, 'PAYACCOUNT', { set: ['isbusiness'] });
    }
}

export class PayAccount extends PayAccountData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PAYACCOUNT', objid, data, options);
    }

    get IsValid(): boolean {
        return Boolean(this.status) && this.status !== 'DE';
    }

    get IsBlocked(): boolean {
        return this.status === 'BL';
    }
}
