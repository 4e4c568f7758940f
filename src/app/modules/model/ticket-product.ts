import { UnitEvents, type UnitEvent } from '@wire/flags';
import type { ItemStatus, TicketStatus } from '@wire/statuses';
import type { BaseObject } from './base/base-object';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Offer } from './offer';
import { sumCents, toCents } from './values/price-parts';
import type { Product } from './product';
import type { ProductOption } from './product-option';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { Ticket } from './ticket';
import type { TicketOffer } from './ticket-offer';
import { TicketOption } from './ticket-option';

export type TicketEvents = Readonly<Record<UnitEvent, boolean>>;

export interface TicketProductData {
    status: ItemStatus | null;
    product: Product | null;
    /** The applied offer that the unit belongs to. */
    offer: TicketOffer | null;
    ticket: Ticket | null;
    /** The full price when it was ordered. */
    price: number | null;
    charge: number | null;
    /** The charge was typed by hand. */
    fixed: boolean;
    /** The price typed for a product sold at market price. */
    market: number | null;
    /** Grams. */
    weight: number | null;
    flags: string | null;
    comments: string | null;
    readonly options: readonly TicketOption[];
}

export class TicketProductData extends DataObject {
    static {
        describe(this, 'TICKETPRODUCT', { whole: true });
    }

    AddOption(option: TicketOption): void {
        this.AddChild('options', option);
    }

    DelOption(option: TicketOption): void {
        this.DelChild('options', option);
    }
}

const isEvent = (code: ItemStatus | TicketStatus | null): code is UnitEvent =>
    UnitEvents.names.includes(code as UnitEvent);

/** One unit of one product on a ticket: three coffees are three of them. */
export class TicketProduct extends TicketProductData {
    /** Marked by the screens of the ticket; never sent. */
    isSelected = false;

    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETPRODUCT', objid, data, options);
    }

    override get updated(): Date | null {
        return super.updated ?? this.created;
    }

    override get Children(): readonly BaseObject[] {
        return this.offer ? [...this.options, this.offer] : this.options;
    }

    /** A changed unit redraws its ticket, and neither the catalogue nor the offer. */
    override UpRefresh(): void {
        this.ticket?.DoRefresh(this.table);
    }

    // Events and status

    get events(): TicketEvents {
        return Object.fromEntries(UnitEvents.names.map(code => [code, this.HasEvent(code)])) as Record<
            UnitEvent,
            boolean
        >;
    }

    HasEvent(code: UnitEvent): boolean {
        return UnitEvents.has(this.flags, code);
    }

    AddEvent(code: UnitEvent): void {
        this._mark(code, true);
    }

    DelEvent(code: UnitEvent): void {
        this._mark(code, false);
    }

    override get status(): ItemStatus | null {
        return this.Record.status as ItemStatus | null;
    }

    /**
     * The ticket hands its own status to its units. Only "AC", "UN" and "DE" become the unit's status; all that happens
     * is kept as an event. "DE" is final.
     */
    override set status(value: ItemStatus | TicketStatus | null) {
        const before = this.status;
        if (before === 'DE' || before === value) return;
        if (value === 'PR' || value === 'AC') {
            this.DelEvent('PP');
            this.DelEvent('PD');
        }
        if (isEvent(value)) this.AddEvent(value);
        // Only what was paid can be given back, also when it came onto a ticket while another device took the money.
        if (value === 'UN') this.AddEvent('PD');
        if (value === 'CC') {
            this.status = this.EndStatus;
            return;
        }
        if (value !== 'AC' && value !== 'UN' && value !== 'DE') {
            this.ticket?.DoRefresh(this.table);
            return;
        }
        this.WriteStatus(value, this.ticket, 'products');
    }

    /** What it becomes when it is taken off. What came while another device took the money has cost nobody anything. */
    get EndStatus(): 'UN' | 'DE' {
        return this.ticket?.IsSettled && this.HasEvent('PD') ? 'UN' : 'DE';
    }

    /** A unit that was paid and then refunded still counts on its ticket. */
    get IsValid(): boolean {
        if (!this.status) return false;
        return this.status !== 'DE' || (this.HasEvent('PD') && this.HasEvent('UN'));
    }

    /** Bar and kitchen are done with it. Where nobody follows the preparation, only its payment marks it as ready. */
    get IsServed(): boolean {
        return this.HasEvent('RD') && !this.ticket?.place?.IsDirect;
    }

    get ToRefund(): boolean {
        return this.status === 'UN';
    }

    // Prices

    /** The full price of the unit with its options. */
    get TotalPrice(): number {
        const { product } = this;
        let price = (product?.MarketPrice ? this.market : product?.price) ?? 0;
        if (product?.IsWeighted) price = toCents((price * (this.weight ?? 0)) / 1000);
        return toCents(price + sumCents(this.options, ({ option }) => option?.price ?? 0));
    }

    /** What the unit's options cost on top of an offer. */
    _OfferPrice(offer: Offer | null): number {
        const added = this.options.filter(({ option }) => !offer?.IncludesOption(option));
        return sumCents(added, ({ option }) => Math.max(option?.price ?? 0, 0));
    }

    /** The offer that the unit is charged in. One that has been moved has left the offer of its old ticket. */
    get InOffer(): TicketOffer | null {
        const { offer } = this;
        return offer?.IsValid && offer.ticket === this.ticket ? offer : null;
    }

    get OfferPrice(): number {
        const { InOffer } = this;
        return InOffer ? this._OfferPrice(InOffer.offer) : 0;
    }

    get FixedPrice(): number {
        return this.fixed ? (this.charge ?? 0) : 0;
    }

    /**
     * What the unit costs: its own price, or its share of the offer that it belongs to. One that is paid costs what it did
     * then. What a guest has ordered may be paid before anybody has worked that out.
     */
    OfferCharge(offerprice?: number | null): number {
        const { InOffer, charge } = this;
        if (InOffer?.OnTheHouse && !offerprice) return 0;
        // In an offer, a price that was set by hand waits for the day on which the unit leaves it.
        const isShared = InOffer && (this.fixed || offerprice);
        if (this.ticket?.IsPaid && charge !== null && !isShared) return charge;
        if (InOffer) return toCents(this.OfferPrice + InOffer.ShareOf(this, offerprice));
        return this.fixed ? (charge ?? 0) : this.TotalPrice;
    }

    get ChargePrice(): number {
        return this.status === 'DE' ? 0 : this.OfferCharge();
    }

    /** What was given back for the unit: just what it had been charged. */
    get RefundPrice(): number {
        return this.status === 'DE' && this.HasEvent('PD') ? (this.charge ?? 0) : 0;
    }

    CartAdd(option: ProductOption): void {
        const chosen = new TicketOption(null, this.data, this._options);
        chosen.product = this;
        chosen.option = option;
        this.AddOption(chosen);
    }

    private _mark(code: UnitEvent, value: boolean): void {
        if (this.HasEvent(code) !== value || !this.flags) {
            this.flags = UnitEvents.with(this.flags, { [code]: value });
        }
    }
}
