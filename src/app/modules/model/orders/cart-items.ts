import { CartOffer, CartOffers } from './cart-offers';
import { CartProduct, CartProducts } from './cart-products';
import { timeOf } from '../values/cart-rows';
import type { TicketOffer } from '../ticket-offer';
import type { TicketProduct } from '../ticket-product';

/** A row of the cart: one of the two. */
export interface CartItem {
    readonly product?: CartProduct;
    readonly offer?: CartOffer;
}

const recordOf = (item: CartItem) => item.product ?? item.offer;

/** Products before offers; among each, what was ordered last comes first. */
function compare(one: CartItem, other: CartItem): number {
    if (Boolean(one.product) !== Boolean(other.product)) return one.product ? -1 : 1;
    const oldest = ({ product, offer }: CartItem) => timeOf(product ? product.requested[0] : offer!.requested.at(-1)!);
    return oldest(other) - oldest(one);
}

/** Brings a list that a screen shows up to date, in place: what stays is the same object. */
export class CartItems {
    constructor(private readonly _list: CartItem[] = []) {}

    Merge(entries: readonly CartItem[]): CartItem[] {
        const list = this._list;
        const wanted = new Set(entries.map(recordOf));
        for (let at = list.length - 1; at >= 0; at--) if (!wanted.has(recordOf(list[at]))) list.splice(at, 1);
        const known = new Set(list.map(recordOf));
        for (const entry of entries) {
            if (known.has(recordOf(entry))) continue;
            const at = list.findIndex(other => compare(other, entry) >= 0);
            list.splice(at < 0 ? list.length : at, 0, entry);
        }
        return list.sort(compare);
    }
}

/** The rows of a whole ticket. */
export class TicketItems {
    readonly Items: CartItem[] = [];
    private readonly _products = new CartProducts();
    private readonly _offers = new CartOffers();
    private readonly _items = new CartItems(this.Items);

    OnRefresh(items: readonly TicketProduct[], offers: readonly TicketOffer[]): void {
        this._products.OnRefresh(items);
        this._offers.OnRefresh(offers);
        const products = this._products.Products.map(product => ({ product }));
        this._items.Merge([...products, ...this._offers.Offers.map(offer => ({ offer }))]);
    }
}
