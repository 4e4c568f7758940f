import type { RowStatus } from '@wire/statuses';
import type { BaseObject } from './base/base-object';
import { isLive } from './base/data-object';
import { describe } from './base/describe';
import type { OfferPeriod } from './offer-period';
import type { OfferProduct } from './offer-product';
import type { Place } from './place';
import { OfferMatcher, priced } from './orders/offer-matcher';
import type { Product } from './product';
import { OptionMap, isSameOption, mapOptions } from './catalogue/product-links';
import type { ProductOption } from './product-option';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import { TimedObject } from './base/timed-object';

export interface OfferData {
    status: RowStatus | null;
    place: Place | null;
    name: string | null;
    price: number | null;
    photo: string | null;
    base64: string | null;
    description: string | null;
    ismenu: boolean;
    allday: boolean;
    readonly periods: readonly OfferPeriod[];
    readonly products: readonly OfferProduct[];
}

export class OfferData extends TimedObject {
    static {
        describe(this, 'OFFER', { names: { photo64: 'base64' }, parent: 'place' });
    }
}

/** An ordered unit, as far as an offer has to know it. */
export interface OfferItem {
    readonly product: Product | null;
    readonly fixed: boolean;
    readonly FixedPrice: number;
    readonly TotalPrice: number;
    /** What the unit's options cost on top of the offer. */
    _OfferPrice(offer: Offer): number;
}

export interface OfferMatch<T extends OfferItem = OfferItem> {
    applied: T[];
    savings: number;
}

/** A bundle of products with a price of its own: one unit out of each of its groups. */
export class Offer extends OfferData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('OFFER', objid, data, options);
    }

    override get products(): readonly OfferProduct[] {
        return this._links as readonly OfferProduct[];
    }

    /** What has left the catalogue is still named: without it the rest of the offer would be sold for its price. */
    private get _named(): readonly OfferProduct[] {
        return (this.GetChildren('products') as readonly OfferProduct[]).filter(({ status }) => isLive(status));
    }

    /** The groups of products of which a customer gets one each. One is empty when all that stood there is gone. */
    get Courses(): readonly (readonly OfferProduct[])[] {
        const courses = new Map<number, OfferProduct[]>();
        for (const link of this._named) {
            const at = link.grouped ?? 0;
            const course = courses.get(at) ?? [];
            if (this._Stands(link)) course.push(link);
            courses.set(at, course);
        }
        return [...courses].sort(([one], [other]) => one - other).map(([, course]) => course);
    }

    /** Nobody gets it any longer. One of which a product was saved anew has another record, under its name. */
    get IsGone(): boolean {
        return !this.IsValid && !this.place?.offers.some(({ IsValid, name }) => IsValid && name === this.name);
    }

    /** An offer with an empty course rests until somebody edits it. */
    get IsComplete(): boolean {
        return this.Courses.every(({ length }) => length > 0);
    }

    override get Children(): readonly BaseObject[] {
        return [...this.periods, ...this._named];
    }

    protected override _IsNeeded(link: OfferProduct): boolean {
        return this.Courses.some(course => course.length === 1 && course[0] === link);
    }

    /**
     * Whether the units fill the offer and the customer pays no more for it. The caller's list is put in order of price,
     * dearest first, and `applyinfo` tells what was found.
     */
    Check<T extends OfferItem>(items: T[], applyinfo: OfferMatch<T> = { applied: [], savings: 0 }): boolean {
        const list = priced(items);
        list.forEach(({ item }, at) => (items[at] = item));
        const match = new OfferMatcher(this).Match(list);
        if (!match) return false;
        Object.assign(applyinfo, match);
        return match.savings >= 0;
    }

    /** Whether the option costs nothing in this offer. */
    IncludesOption(option: ProductOption | null): boolean {
        return this.products.some(({ options }) =>
            options.some(link => this._Stands(link) && isSameOption(link.prodopt, option)),
        );
    }

    /**
     * Lets the offer follow a product that was saved as a new record. Answers the offer that takes this one's place, or
     * null where it is not concerned or its links could be changed in place.
     */
    SetProduct(oldproduct: Product, newproduct: Product, options?: OptionMap): Offer | null {
        const map = options ?? mapOptions(oldproduct, newproduct);
        return this._Follow(oldproduct, newproduct, link => (link as OfferProduct).Follow(newproduct, map));
    }
}
