/*
 * Holds the fields of a PAYMENT row and derives validity, price parts and a currency sign from
 * them. The interface and the class named PaymentData merge, which types the described fields
 * without declaring them in the class.
 */
import type { PaymentStatus } from '@wire/statuses';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Place } from './place';
import { PriceParts, priceParts } from './values/price-parts';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { Ticket } from './ticket';

export interface PaymentData {
    /** "DN" completed, "ER" failed; none until its row has come. */
    status: PaymentStatus | null;
    /** The venue that was paid. */
    place: Place | null;
    ticket: Ticket | null;
    payer: string | null;
    reason: string | null;
    amount: number | null;
    currency: string | null;
    txnid: string | null;
}

export class PaymentData extends DataObject {
    static {
        const missing = { amount: 0 };
        // The row's source is kept as place, which is also the parent.
        describe(this, 'PAYMENT', { names: { source: 'place' }, missing, initial: { amount: null }, parent: 'place' });
    }
}

const SYMBOLS: Readonly<Record<string, string>> = { EUR: '€', USD: '$' };

/** An online payment, as the server has recorded it. */
export class Payment extends PaymentData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PAYMENT', objid, data, options);
    }

    override get updated(): Date | null {
        return super.updated ?? this.created;
    }

    /**
     * True for a failed payment too, as soon as it has a status.
     */
    get IsValid(): boolean {
        return this.status !== null;
    }

    get Amount(): PriceParts {
        return priceParts(this.amount);
    }

    get Currency(): string | null {
        // EUR gives €, a code without a symbol such as GBP stays as it is, and null stays null.
        return SYMBOLS[this.currency ?? ''] ?? this.currency;
    }
}
