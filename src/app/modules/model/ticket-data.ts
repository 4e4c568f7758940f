import { FlagText, TicketFlags } from '@wire/flags';
import type { TicketStatus } from '@wire/statuses';
import { DEFAULT_TAX_RATE } from '@wire/taxes';
import type { AccountInvoice } from './account-invoice';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { PayAccount } from './pay-account';
import type { Payment } from './payment';
import type { Place } from './place';
import type { QrCode } from './qr-code';
import type { Session } from './session';
import { sharedTime } from './values/shared-clock';
import type { TicketChange } from './ticket-change';
import type { TicketExtra } from './ticket-extra';
import type { TicketInvoice } from './ticket-invoice';
import type { TicketOffer } from './ticket-offer';
import type { TicketProduct } from './ticket-product';

type TicketFlag = (typeof TicketFlags.names)[number];

const SentTo = new FlagText(['TICKETSII', 'TICKETBAI'] as const);

export interface TicketData {
    status: TicketStatus | null;
    place: Place | null;
    session: Session | null;
    /** The session that took the payment. */
    paidby: Session | null;
    paidon: Date | null;
    /** None at the bar. */
    qrcode: QrCode | null;
    price: number | null;
    refund: number;
    given: number | null;
    taxrate: number;
    readonly orderno: string | null;
    series: string | null;
    invceno: string | null;
    comments: string | null;
    payment: string | null;
    /** Tells the payment, or the charge on an account, from every other one of the ticket. */
    payid: string | null;
    /** The money that went back, and for what. */
    refunds: string | null;
    account: PayAccount | null;
    /** The summary invoice that settled the ticket. */
    invceac: AccountInvoice | null;
    readonly transaction: Payment | null;
    elapsed: number;
    tmcommit: Date | null;
    flags: string | null;
    readonly client: string | null;
    readonly products: readonly TicketProduct[];
    readonly offers: readonly TicketOffer[];
    readonly extras: readonly TicketExtra[];
    readonly changes: readonly TicketChange[];
    readonly invoices: readonly TicketInvoice[];
}

/** The record of an order and its bill. */
export class TicketData extends DataObject {
    static {
        const missing = { refund: 0, taxrate: DEFAULT_TAX_RATE, elapsed: 0 };
        const names = { paypal: 'transaction', invoice: 'invoices' };
        describe(this, 'TICKET', { names, missing, loose: ['paidby'] });
    }

    override get updated(): Date | null {
        return super.updated ?? this.created;
    }

    override get created(): Date | null {
        return super.created;
    }

    /** No time means now. */
    override set created(value: Date | null) {
        super.created = value ?? new Date(sharedTime());
        this.FieldChanged('created');
    }

    /** The tax services that have the ticket. */
    get sentto(): readonly string[] {
        return SentTo.names.filter(service => SentTo.has(this.Record.sentto as string | null, service));
    }

    /** An editor has the ticket open: only then are offers and supplements chosen anew. */
    isopen = false;

    /** Somebody is being asked for the sum that is shown: offers and supplements that begin or end now don't change it. */
    isagreed = false;

    /** A copy whose changes were made on the order itself. */
    isplaced = false;

    /** Everything that makes up its price is here: sums made of less would be wrong. */
    get IsComplete(): boolean {
        // Asked for every ticket of every table that is drawn: nothing is put together first.
        const items = this.GetChildren('products') as readonly TicketProduct[];
        if (this._lists['products'] === undefined && this.IsLoaded && !this.isopen) return false;
        const isHere = (part: DataObject | null) => !part || part.IsLoaded || part.ToCommit;
        return (
            items.every(
                item =>
                    isHere(item) &&
                    isHere(item.product) &&
                    item.options.every(chosen => isHere(chosen) && isHere(chosen.option)),
            ) &&
            this.offers.every(applied => isHere(applied) && isHere(applied.offer)) &&
            this.extras.every(applied => isHere(applied) && isHere(applied.extra))
        );
    }

    /** Its order slip was made on this device, and may still wait for its printer. */
    istold = false;

    /** The order slip has been printed. */
    get printed(): boolean {
        return this._GetFlagValue('NewTicketPrinted');
    }

    set printed(value: boolean) {
        this._SetFlagValue('NewTicketPrinted', value);
    }

    /** The guest has been told that the order is ready. */
    get ready(): boolean {
        return this._GetFlagValue('TicketReadyNotified');
    }

    set ready(value: boolean) {
        this._SetFlagValue('TicketReadyNotified', value);
    }

    _GetFlagValue(flag: TicketFlag): boolean {
        return TicketFlags.has(this.flags, flag);
    }

    _SetFlagValue(flag: TicketFlag, value: boolean): void {
        this.flags = TicketFlags.with(this.flags, { [flag]: value });
    }

    override get Change(): Record<string, unknown> {
        const { taxrate, refund, qrcode, ...change } = super.Change;
        return {
            ...change,
            qrcode: qrcode ?? 0,
            refund: refund ?? 0,
            taxrate: taxrate ?? DEFAULT_TAX_RATE,
        };
    }

    AddProduct(product: TicketProduct): void {
        this.AddChild('products', product);
    }

    DelProduct(product: TicketProduct): void {
        this.DelChild('products', product);
    }

    AddOffer(offer: TicketOffer): void {
        this.AddChild('offers', offer);
    }

    DelOffer(offer: TicketOffer): void {
        this.DelChild('offers', offer);
    }

    AddExtra(extra: TicketExtra): void {
        this.AddChild('extras', extra);
    }

    DelExtra(extra: TicketExtra): void {
        this.DelChild('extras', extra);
    }

    AddChange(change: TicketChange): void {
        this.AddChild('changes', change);
    }

    DelChange(change: TicketChange): void {
        this.DelChild('changes', change);
    }

    AddInvoice(invoice: TicketInvoice): void {
        this.AddChild('invoices', invoice);
    }
}
