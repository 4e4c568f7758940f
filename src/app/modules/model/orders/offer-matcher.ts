import type { Offer, OfferItem, OfferMatch } from '../offer';
import { sumCents, toCents } from '../values/price-parts';
import type { Product } from '../product';
import { takesIn } from '../catalogue/product-links';

/** A unit with the price that offers compare, worked out once. */
export interface PricedItem<T extends OfferItem = OfferItem> {
    readonly item: T;
    readonly price: number;
}

/** The units with their prices, dearest first; units of one price keep their order. */
export function priced<T extends OfferItem>(items: readonly T[]): PricedItem<T>[] {
    return items
        .map(item => ({ item, price: item.fixed ? item.FixedPrice : item.TotalPrice }))
        .sort((one, other) => other.price - one.price);
}

/** Finds what fills an offer. It remembers which products its groups take, for the many questions of one ticket. */
export class OfferMatcher {
    private readonly _groups: (Product | null)[][];
    private readonly _taken = new Map<Product | null, readonly boolean[]>();

    constructor(readonly offer: Offer) {
        this._groups = offer.Courses.map(course => course.map(({ product }) => product));
    }

    /**
     * The units that fill the offer: each in turn, the dearest first, takes the first open group that wants it. Null when
     * a group stays empty.
     */
    Match<T extends OfferItem>(items: readonly PricedItem<T>[]): OfferMatch<T> | null {
        const count = this._groups.length;
        const placed: PricedItem<T>[] = new Array(count);
        let open = count;
        for (const entry of items) {
            if (!open) break;
            const wanted = this._wanted(entry.item.product);
            const group = wanted.findIndex((wants, at) => wants && !placed[at]);
            if (group < 0) continue;
            placed[group] = entry;
            open--;
        }
        if (!count || open) return null;
        const worth = sumCents(placed, ({ item, price }) => price - item._OfferPrice(this.offer));
        return { applied: placed.map(({ item }) => item), savings: toCents(worth - (this.offer.price ?? 0)) };
    }

    private _wanted(product: Product | null): readonly boolean[] {
        let wanted = this._taken.get(product);
        if (!wanted) this._taken.set(product, (wanted = this._groups.map(group => fills(group, product))));
        return wanted;
    }
}

/** What has its price typed with the order fills an offer only when the offer names it, not with the group that it is in. */
function fills(group: readonly (Product | null)[], product: Product | null): boolean {
    const isTyped = product && (product.IsVarious || product.generic || product.MarketPrice || product.IsWeighted);
    return isTyped ? group.includes(product) : takesIn(group, product);
}
