import type { ItemStatus } from '@wire/statuses';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { Offer } from './offer';
import { shareOut, sumCents } from './values/price-parts';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { Ticket } from './ticket';
import type { TicketProduct } from './ticket-product';

export interface TicketOfferData {
    status: ItemStatus | null;
    offer: Offer | null;
    ticket: Ticket | null;
    charge: number | null;
    refund: number | null;
    /** The price was set by hand; 0 is on the house. */
    fixed: boolean;
    price: number | null;
}

export class TicketOfferData extends DataObject {
    static {
        describe(this, 'TICKETOFFER', { parent: 'ticket', whole: true });
    }
}

/** An offer or menu that a ticket's units make up. */
export class TicketOffer extends TicketOfferData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETOFFER', objid, data, options);
    }

    override UpRefresh(): void {
        this.ticket?.DoRefresh(this.table);
    }

    get IsValid(): boolean {
        return isLive(this.status);
    }

    /** The units of the ticket that belong to it, whatever became of them. */
    get products(): readonly TicketProduct[] {
        const { ticket } = this;
        // Read for every unit of a ticket: its own `products` would look at all of them twice.
        const items = (ticket?.GetChildren('products') ?? []) as readonly TicketProduct[];
        return items.filter(item => item.offer === this && item.ticket === ticket);
    }

    /** Whether it counts: on a valid ticket, or on one that is being composed. */
    private get _counts(): boolean {
        return this.IsValid && (this.ticket?.IsCharged ?? false);
    }

    get OnTheHouse(): boolean {
        return this.fixed && !this.price;
    }

    /** A unit's part of the offer's price, by the catalogue prices of all its units. */
    ShareOf(item: TicketProduct, offerprice?: number | null): number {
        // Others may still believe one to be in it that was taken off before it was paid.
        const units = this.products.filter(({ IsValid }) => IsValid);
        const price =
            offerprice ?? (this.fixed ? this.price : Math.min(this.offer?.price ?? 0, this._worth(units))) ?? 0;
        return (
            shareOut(
                price,
                units.map(({ product }) => product?.price ?? 0),
            )[units.indexOf(item)] ?? 0
        );
    }

    /**
     * What the units cost without the offer. It never costs more, also when another device has taken a unit into an offer
     * of its own meanwhile.
     */
    private _worth(units: readonly TicketProduct[]): number {
        return sumCents(units, item => item.TotalPrice - item._OfferPrice(this.offer));
    }

    /** The catalogue's price. */
    get OfferPrice(): number {
        return this._counts ? (this.offer?.price ?? 0) : 0;
    }

    /** What its units cost that nobody has given back. */
    get TotalPrice(): number {
        if (!this._counts) return 0;
        return sumCents(
            this.products.filter(({ status }) => status === 'AC'),
            item => item.ChargePrice,
        );
    }

    get FixedPrice(): number {
        return this.fixed && !this.OnTheHouse ? this.TotalPrice : 0;
    }

    get ChargePrice(): number {
        return this.fixed ? this.FixedPrice : this.TotalPrice;
    }

    get RefundPrice(): number {
        if (!this.IsValid || !this.ticket?.IsPaid || this.OnTheHouse) return 0;
        return sumCents(
            this.products.filter(({ ToRefund }) => ToRefund),
            item => item.OfferCharge(),
        );
    }
}
