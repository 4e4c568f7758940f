import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { PayAccount } from './pay-account';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface AccountInvoiceData {
    account: PayAccount | null;
    /** When the first and the last of its tickets were made. */
    since: Date | null;
    until: Date | null;
    readonly series: string | null;
    readonly invoice: string | null;
    amount: number | null;
}

export class AccountInvoiceData extends DataObject {
    static {
        describe(this, 'ACCOUNTINVOICE');
    }

    override get updated(): Date | null {
        return super.updated ?? this.created;
    }
}

/** One invoice over many tickets of an account. */
export class AccountInvoice extends AccountInvoiceData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('ACCOUNTINVOICE', objid, data, options);
    }

    /** False when no number was to be had: then nothing may be settled with the invoice. */
    async SetInvoiceNumber(): Promise<boolean> {
        const invoice = await this.data.NextInvoice('A');
        if (!invoice) return false;
        this.Data = { series: `S${this.data.serial}`, invoice };
        return true;
    }
}
