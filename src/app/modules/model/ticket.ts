import { RECENT_MS } from '@wire/time';
import { DataObject, describe } from './data-object';
import type { AccountInvoice } from './account-invoice';
import type { PayAccount } from './pay-account';
import type { Payment } from './payment';
import type { Place } from './place';
import type { QrCode } from './qr-code';
import type { Session } from './session';
import type { TicketChange } from './ticket-change';
import type { TicketExtra } from './ticket-extra';
import type { TicketInvoice } from './ticket-invoice';
import type { TicketOffer } from './ticket-offer';
import type { TicketProduct } from './ticket-product';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface TicketData {
    status: string | null;
    place: Place | null;
    session: Session | null;
    paidby: Session | null;
    paidon: Date | null;
    qrcode: QrCode | null;
    price: number | null;
    refund: number | null;
    given: number | null;
    taxrate: number | null;
    orderno: string | null;
    series: string | null;
    invceno: string | null;
    comments: string | null;
    payment: string | null;
    account: PayAccount | null;
    invceac: AccountInvoice | null;
    paypal: Payment | null;
    elapsed: number | null;
    tmcommit: Date | null;
    flags: string | null;
    client: string | null;
    sentto: string | null;
    readonly products: readonly TicketProduct[];
    readonly offers: readonly TicketOffer[];
    readonly extras: readonly TicketExtra[];
    readonly changes: readonly TicketChange[];
    readonly invoice: readonly TicketInvoice[];
}

export class TicketData extends DataObject {
    static {
        describe(this, 'TICKET');
    }
}

export class Ticket extends TicketData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKET', objid, data, options);
    }

    get IsPaid(): boolean {
        return this.status === 'PD' || this.account !== null || this.flags?.[4] === '1';
    }

    get IsReady(): boolean {
        return this.status === 'RD' || this.flags?.[2] === '1';
    }

    get IsCancelled(): boolean {
        return (this.status === 'CC' || this.status === 'DE') && !this.refund;
    }

    get IsRecent(): boolean {
        const since = Date.now() - RECENT_MS;
        return (this.created?.getTime() ?? 0) > since || (this.paidon?.getTime() ?? 0) > since;
    }

    get IsValid(): boolean {
        if (!this.IsLoaded && !this.ToCommit) return false;
        return this.status === 'CC' ? Boolean(this.refund) : this.status !== 'PR' && this.status !== 'DE';
    }

    get ToPrepare(): boolean {
        const followed = this.place !== null && !this.place.IsDirect && (!this.place.IsPrepay || this.IsPaid);
        return this.IsValid && !this.IsReady && followed;
    }

    get ToPayment(): boolean {
        return this.IsValid && !this.IsPaid;
    }
}
