/*
 * Turns a ticket's applied offers into cart rows. On a refresh the valid ones are ordered by time,
 * grouped by a likeness key and built into new rows, which are then merged into the one Offers
 * array. A row that is matched with a known one hands over its values, while the known object and
 * its Subject stay, so listeners remain subscribed.
 */
import type { ItemStatus } from '@wire/statuses';
import { Subject } from 'rxjs';
import { groupLike, mergeRows, timeOf } from '../values/cart-rows';
import type { Offer } from '../offer';
import { sumCents } from '../values/price-parts';
import type { Product } from '../product';
import type { TicketOffer } from '../ticket-offer';
import type { TicketProduct } from '../ticket-product';

/** The units of one product inside a row of offers. */
export interface CartOfferProduct {
    readonly product: Product | null;
    readonly active: TicketProduct[];
    readonly refund: TicketProduct[];
    chargeprice: number;
    refundprice: number;
}

/** One row of a cart: the applied offers of a ticket that are alike. */
export interface CartOffer {
    offer: Offer | null;
    fixed: boolean;
    status: ItemStatus | null;
    /** The applied offers, the newest first. */
    requested: readonly TicketOffer[];
    products: readonly CartOfferProduct[];
    offerprice: number;
    /** The price of one offer, when it was set by hand. */
    fixedprice: number | null;
    totalprice: number;
    chargeprice: number;
    refundprice: number;
    readonly onRefresh: Subject<void>;
}

/**
 * Entries come in the order in which their products first appear, and units without a product
 * share the entry under null. A unit that is neither 'AC' nor 'UN' still creates its entry but
 * lands in neither list, so it adds to neither price.
 */
function productsOf(offers: readonly TicketOffer[]): CartOfferProduct[] {
    const products = new Map<Product | null, CartOfferProduct>();
    for (const item of offers.flatMap(applied => applied.products)) {
        const { product } = item;
        let entry = products.get(product);
        if (!entry)
            products.set(product, (entry = { product, active: [], refund: [], chargeprice: 0, refundprice: 0 }));
        if (item.status === 'AC') entry.active.push(item);
        if (item.status === 'UN') entry.refund.push(item);
    }
    for (const entry of products.values()) {
        entry.chargeprice = sumCents(entry.active, item => item.OfferPrice);
        entry.refundprice = sumCents(entry.refund, item => item.OfferPrice);
    }
    return [...products.values()];
}

function newRow(requested: readonly TicketOffer[]): CartOffer {
    // Needs at least one applied offer, since an empty list would throw here. The first one speaks
    // for the row: offer, fixed and status are part of the likeness key, and the price is simply
    // that of the first.
    const [{ offer, fixed, status, price }] = requested;
    return {
        offer,
        fixed,
        status,
        requested,
        products: productsOf(requested),
        fixedprice: price,
        offerprice: sumCents(requested, applied => applied.OfferPrice),
        totalprice: sumCents(requested, applied => applied.TotalPrice),
        chargeprice: sumCents(requested, applied => applied.ChargePrice),
        refundprice: sumCents(requested, applied => applied.refund),
        onRefresh: new Subject<void>(),
    };
}

/**
 * Order does not matter but membership does: [A, B] matches [B, A], and not [A]. A row of units in
 * cart-products.ts is looser and needs just one unit in common.
 */
const isSameRow = (one: CartOffer, other: CartOffer) =>
    one.offer === other.offer &&
    one.requested.length === other.requested.length &&
    one.requested.every(applied => applied.IsValid && other.requested.includes(applied));

/**
 * The key of an applied offer without an offer record is its own objref, so it is not grouped by
 * the values that the others are compared on.
 */
function likeness({ offer, fixed, status, charge, objref }: TicketOffer): string {
    return offer ? JSON.stringify([offer.objref, fixed, status, charge]) : objref;
}

/**
 * The new row's Subject is left out, as copying it would cut off whoever listens to the known one.
 * The signal comes after the values, so listeners read the new state.
 */
function update(known: CartOffer, { onRefresh: _, ...values }: CartOffer): void {
    Object.assign(known, values);
    known.onRefresh.next();
}

/** The rows of a ticket's applied offers. */
export class CartOffers {
    readonly Offers: CartOffer[] = [];

    OnRefresh(offers: readonly TicketOffer[]): void {
        const valid = offers.filter(applied => applied.IsValid);
        // Reversing an ascending stable sort also turns ties round: times 3, 5 (a), 5 (b) become
        // b, a, 3. The filter has made a new array, so the caller's list keeps its order.
        valid.sort((one, other) => timeOf(one) - timeOf(other)).reverse();
        mergeRows(this.Offers, groupLike(valid, likeness).map(newRow), isSameRow, update);
    }
}
