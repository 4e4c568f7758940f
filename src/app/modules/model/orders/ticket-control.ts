/*
 * Works out from a ticket's units, offers and supplements what is left to prepare, deliver, pay or
 * give back. The cart rows are built at the first read and rebuilt when the ticket has changed
 * since; each named list is then filtered from them once, when it is read. The ticket has to
 * report its changes through `Invalidate` or `OnUpdate`, or the lists stay as they were. Answers
 * about supplements, payment and the refund amount bypass the rows and are read from the ticket
 * each time.
 */
import { CartItem, CartItems, TicketItems } from './cart-items';
import { sumCents, toCents } from '../values/price-parts';
import type { Ticket } from '../ticket';
import type { TicketExtra } from '../ticket-extra';
import type { TicketProduct } from '../ticket-product';

type ItemList =
    | 'ProductsToPrepare'
    | 'ProductsToRefund'
    | 'ProductsDelivered'
    | 'ProductsCancelled'
    | 'OffersToRefund'
    | 'OffersToDeliver';

/** Sorts what is on a ticket into what is still to be done. */
export class TicketControl {
    /**
     * Stays null until somebody reads a list, so a ticket that no screen shows costs nothing on an
     * update.
     */
    private _items: TicketItems | null = null;
    private _stale = true;
    /** The lists that somebody has read since the ticket changed. */
    private readonly _current = new Set<ItemList>();
    /**
     * The arrays outlive a refresh and are merged in place, so a reader keeps the same array.
     */
    private readonly _lists = new Map<ItemList, CartItem[]>();

    constructor(private readonly _ticket: Ticket) {}

    /** Something on the ticket changed. */
    Invalidate(): void {
        // Only marks the rows; many changes in a row cost a single rebuild at the next read.
        this._stale = true;
    }

    /** Tells the rows of the cart, when a screen has asked for them, what became of them. */
    OnUpdate(): void {
        this._stale = true;
        if (this._items) this._refresh();
    }

    get Items(): readonly CartItem[] {
        if (this._stale) this._refresh();
        return this._items!.Items;
    }

    get ProductsToPrepare(): readonly CartItem[] {
        // The first requested unit decides for the whole row, so a row with a product needs at
        // least one.
        return this._products('ProductsToPrepare', ([first]) => this._isActive(first) && !this._isDelivered(first));
    }

    get ProductsDelivered(): readonly CartItem[] {
        return this._products('ProductsDelivered', ([first]) => this._isActive(first) && this._isDelivered(first));
    }

    get ProductsToRefund(): readonly CartItem[] {
        return this._products('ProductsToRefund', ([first]) => first.ToRefund);
    }

    get ProductsCancelled(): readonly CartItem[] {
        // Here one unit is enough to list the row, and it needs the event CC besides its status.
        const cancelled = (item: TicketProduct) => item.status === 'DE' && item.HasEvent('CC');
        return this._products('ProductsCancelled', items => items.some(cancelled));
    }

    get OffersToRefund(): readonly CartItem[] {
        return this._list(
            'OffersToRefund',
            ({ offer }) => offer?.products.some(({ refund }) => refund.length) ?? false,
        );
    }

    get OffersToDeliver(): readonly CartItem[] {
        return this._list(
            'OffersToDeliver',
            ({ offer }) => offer?.products.some(({ active }) => active.length) ?? false,
        );
    }

    get ExtrasToPrepare(): readonly TicketExtra[] {
        return this._ticket.extras.filter(({ status, charge }) => status === 'AC' && (charge ?? 0) > 0);
    }

    get ExtrasToRefund(): readonly TicketExtra[] {
        // Starts from the wider list, so supplements with status UN are included.
        return this.ExtrasToDeliver.filter(({ refund }) => (refund ?? 0) > 0);
    }

    get ExtrasToDeliver(): readonly TicketExtra[] {
        return this._ticket.extras.filter(({ status }) => status === 'AC' || status === 'UN');
    }

    get ToPrepare(): boolean {
        const ticket = this._ticket;
        const { place } = ticket;
        if (!place || place.IsDirect || !ticket.IsValid) return false;
        return (!place.IsPrepay || ticket.IsPaid) && !ticket.IsReady;
    }

    get ToPayment(): boolean {
        return this._ticket.IsValid && !this._ticket.IsPaid;
    }

    /** The amount to give back as text, or null. */
    get ToRefund(): string | null {
        const ticket = this._ticket;
        // Nothing was paid, so nothing can go back, whatever was taken off.
        if (!ticket.IsPaid) return null;
        const units = ticket.products.filter(item => item.ToRefund);
        // Units in an offer are left out, as the refund of their offer covers them; counting both
        // would give the money back twice.
        const single = units.filter(item => !item.InOffer);
        // What a colleague takes off may be known of a supplement before it is of its units: it all goes back at once.
        const added = [...ticket.offers, ...ticket.extras].filter(
            ({ IsValid, status }) => IsValid && (units.length > 0 || status === 'UN'),
        );
        const amount = toCents(sumCents(single, item => item.charge) + sumCents(added, ({ refund }) => refund));
        // A sum of zero answers null, not `0.00`.
        return amount > 0 ? amount.toFixed(2) : null;
    }

    private _isActive(item: TicketProduct): boolean {
        return item.status !== 'UN' && item.status !== 'DE';
    }

    /** Where nobody follows the preparation, what is paid is delivered. */
    private _isDelivered(item: TicketProduct): boolean {
        return item.HasEvent(this._ticket.place?.IsDirect ? 'PD' : 'RD');
    }

    private _products(name: ItemList, belongs: (items: readonly TicketProduct[]) => boolean): readonly CartItem[] {
        return this._list(name, ({ product }) => product !== undefined && belongs(product.requested));
    }

    private _list(name: ItemList, belongs: (item: CartItem) => boolean): readonly CartItem[] {
        // Has to come first: reading `Items` may refresh, which empties `_current`. Checked
        // earlier, a list could pass for current and be handed out with old rows.
        const items = this.Items;
        let list = this._lists.get(name);
        if (!list) this._lists.set(name, (list = []));
        if (!this._current.has(name)) {
            this._current.add(name);
            new CartItems(list).Merge(items.filter(belongs));
        }
        return list;
    }

    private _refresh(): void {
        this._stale = false;
        // Forgets which lists are current but keeps their arrays; each is filled again when it is
        // next read.
        this._current.clear();
        this._items ??= new TicketItems();
        this._items.OnRefresh(this._ticket.products, this._ticket.offers);
    }
}
