import { DataObject, describe } from './data-object';
import type { PayAccount } from './pay-account';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface AccountInvoiceData {
    account: PayAccount | null;
    since: Date | null;
    until: Date | null;
    series: string | null;
    invoice: string | null;
    amount: number | null;
}

export class AccountInvoiceData extends DataObject {
    static {
        describe(this, 'ACCOUNTINVOICE');
    }
}

export class AccountInvoice extends AccountInvoiceData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('ACCOUNTINVOICE', objid, data, options);
    }
}
