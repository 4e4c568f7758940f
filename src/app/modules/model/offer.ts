import type { BaseObject } from './base-object';
import { DataObject, describe } from './data-object';
import type { OfferPeriod } from './offer-period';
import type { OfferProduct } from './offer-product';
import type { Place } from './place';
import { PriceParts, pricedParts, toCents } from './price-parts';
import type { Product } from './product';
import { OptionMap, mapOptions, takesIn } from './product-links';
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

const priceOf = (item: OfferItem) => (item.fixed ? item.FixedPrice : item.TotalPrice);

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
     * Whether the items fill the offer and the customer pays no more for it. The dearest items come first, each into the
     * first open group that takes it. The caller's list is put into that order, and `applyinfo` tells what was found.
     */
    Check<T extends OfferItem>(items: T[], applyinfo: OfferMatch<T> = { applied: [], savings: 0 }): boolean {
        items.sort((one, other) => priceOf(other) - priceOf(one));
        const groups = this._Groups();
        const placed = new Map<number, T>();
        for (const item of items) {
            const group = groups.find(([number, list]) => !placed.has(number) && takesIn(list, item.product));
            if (group) placed.set(group[0], item);
        }
        if (!groups.length || placed.size < groups.length) return false;
        applyinfo.applied = groups.map(([number]) => placed.get(number)!);
        const worth = applyinfo.applied.reduce((sum, item) => sum + priceOf(item) - item._OfferPrice(this), 0);
        applyinfo.savings = toCents(worth - (this.price ?? 0));
        return applyinfo.savings >= 0;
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

    /** The products of each group, by its number. */
    private _Groups(): [number, (Product | null)[]][] {
        const groups = new Map<number, (Product | null)[]>();
        for (const { grouped, product } of this.products) {
            const number = grouped ?? 0;
            const group = groups.get(number);
            if (group) group.push(product);
            else groups.set(number, [product]);
        }
        return [...groups].sort(([one], [other]) => one - other);
    }
}
