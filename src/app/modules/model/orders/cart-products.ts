import type { ItemStatus } from '@wire/statuses';
import { UnitEvents } from '@wire/flags';
import { Subject } from 'rxjs';
import { groupLike, mergeRows, timeOf } from '../values/cart-rows';
import type { Offer } from '../offer';
import { sumCents } from '../values/price-parts';
import type { Product } from '../product';
import type { ProductOption } from '../product-option';
import type { TicketEvents, TicketProduct } from '../ticket-product';

/** One row of a cart: the units of a ticket that are alike. */
export interface CartProduct {
    readonly product: Product | null;
    readonly offer: Offer | null;
    readonly fixed: boolean;
    /** Of the first unit, not a sum. */
    readonly charge: number | null;
    readonly market: number | null;
    readonly weight: number | null;
    readonly status: ItemStatus | null;
    readonly comments: string | null;
    readonly events: TicketEvents;
    readonly options: readonly (ProductOption | null)[];
    /** The units, the oldest first. */
    requested: readonly TicketProduct[];
    fixedprice: number;
    totalprice: number;
    offerprice: number;
    /** Fires when other units belong to the row. */
    readonly onRefresh: Subject<void>;
}

/** The options that were chosen with a unit. */
export const optionsOf = (item: TicketProduct) => item.options.map(({ option }) => option);

/** What units have to share to stand in one row. A cancellation alone does not part them. */
function likeness(item: TicketProduct): string {
    const { product, fixed, market, weight, status, comments } = item;
    // A unit whose product is not known yet is like no other.
    if (!product) return item.objref;
    const options = optionsOf(item).map(option => option?.objref);
    const events = UnitEvents.names.filter(code => code !== 'CC' && item.HasEvent(code));
    const offer = item.offer?.offer?.objref;
    return JSON.stringify([product.objref, fixed, market, weight, status, comments, offer, options.sort(), events]);
}

function newRow(items: readonly TicketProduct[]): CartProduct {
    const [first] = items;
    const { product, fixed, charge, market, weight, status, comments, events } = first;
    const offer = first.offer?.offer ?? null;
    const kept = { product, offer, fixed, charge, market, weight, status, comments, events, options: optionsOf(first) };
    const row = {
        ...kept,
        requested: items,
        fixedprice: 0,
        totalprice: 0,
        offerprice: 0,
        onRefresh: new Subject<void>(),
    };
    addUp(row);
    return row;
}

function addUp(row: CartProduct): void {
    row.fixedprice = sumCents(row.requested, item => item.FixedPrice);
    row.totalprice = sumCents(row.requested, item => item.TotalPrice);
    row.offerprice = sumCents(row.requested, item => item.OfferPrice);
}

/** Whether two rows stand for the same thing, though units may have come or gone. */
function isSameRow(one: CartProduct, other: CartProduct): boolean {
    const fields = ['product', 'market', 'weight', 'offer', 'fixed', 'fixedprice', 'comments'] as const;
    return (
        fields.every(field => one[field] === other[field]) &&
        UnitEvents.names.every(code => one.events[code] === other.events[code]) &&
        one.requested.some(item => other.requested.includes(item))
    );
}

function update(known: CartProduct, { requested }: CartProduct): void {
    const before = new Set(known.requested);
    known.requested = requested;
    addUp(known);
    if (before.size !== requested.length || requested.some(item => !before.has(item))) known.onRefresh.next();
}

/** The rows of a ticket's units. */
export class CartProducts {
    readonly Products: CartProduct[] = [];

    OnRefresh(items: readonly TicketProduct[]): void {
        const sorted = [...items].sort((one, other) => timeOf(one) - timeOf(other));
        mergeRows(this.Products, groupLike(sorted, likeness).map(newRow), isSameRow, update);
    }
}
