import type { BaseObject } from './base-object';
import { DataObject, describe } from './data-object';
import type { OfferPeriod } from './offer-period';
import type { OfferProduct } from './offer-product';
import type { Place } from './place';
import { OfferMatcher, priced } from './offer-matcher';
import { PriceParts, pricedParts } from './price-parts';
import type { Product } from './product';
import { OptionMap, mapOptions } from './product-links';
import type { ProductOption } from './product-option';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface OfferData {
    status: string | null;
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

export class OfferData extends DataObject {
    static {
        describe(this, 'OFFER', { names: { photo64: 'base64' }, parent: 'place' });
    }

    AddPeriod(period: OfferPeriod): void {
        this.AddChild('periods', period);
    }

    DelPeriod(period: OfferPeriod): void {
        this.DelChild('periods', period);
    }

    AddProduct(product: OfferProduct): void {
        this.AddChild('products', product);
    }

    DelProduct(product: OfferProduct): void {
        this.DelChild('products', product);
    }
}

/** An ordered item, as far as an offer has to know it. */
export interface OfferItem {
    readonly product: Product | null;
    readonly fixed: boolean;
    readonly FixedPrice: number;
    readonly TotalPrice: number;
    /** What the item's options cost on top of the offer. */
    _OfferPrice(offer: Offer): number;
}

export interface OfferMatch<T extends OfferItem = OfferItem> {
    applied: T[];
    savings: number;
}

/** A bundle of products with a price of its own: one item out of each of its groups. */
export class Offer extends OfferData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('OFFER', objid, data, options);
    }

    override get products(): readonly OfferProduct[] {
        return (this.GetChildren('products') as readonly OfferProduct[]).filter(link => link.IsValid);
    }

    override get Children(): readonly BaseObject[] {
        return [...this.periods, ...this.products];
    }

    get avatar(): string | null {
        return this.photo ?? this.avatarPhoto(this.name);
    }

    get hasPhoto(): boolean {
        return Boolean(this.photo) && !this.isAvatarPhoto(this.photo);
    }

    get IsValid(): boolean {
        return Boolean(this.status) && this.status !== 'DE';
    }

    get IsActive(): boolean {
        return this.status === 'AC' && (this.allday || this.periods.some(period => period.IsActive));
    }

    get Price(): PriceParts | null {
        return pricedParts(this.price);
    }

    /**
     * Whether the items fill the offer and the customer pays no more for it. The caller's list is put in order of price,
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
        return this.products.some(({ options }) => options.some(link => link.IsValid && link.prodopt === option));
    }

    /**
     * Lets the offer follow a product that was saved as a new record. Answers the offer that takes this one's place, or
     * null where it is not concerned or its links could be changed in place.
     */
    SetProduct(oldproduct: Product, newproduct: Product, options?: OptionMap): Offer | null {
        if (!this.IsValid || !this.products.some(({ product }) => product === oldproduct)) return null;
        const map = options ?? mapOptions(oldproduct, newproduct);
        const offer = oldproduct.isgroup ? this : this.Copy();
        for (const link of offer.products) if (link.product === oldproduct) link.Follow(newproduct, map);
        if (offer === this) return null;
        offer.CopyOf = null;
        return offer;
    }
}
