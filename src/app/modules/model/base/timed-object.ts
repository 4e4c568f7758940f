import type { RowStatus } from '@wire/statuses';
import { DataObject, isLive } from './data-object';
import type { PeriodData } from '../period-data';
import { PriceParts, pricedParts } from '../values/price-parts';
import type { Product } from '../product';

interface ProductLink extends DataObject {
    status: RowStatus | null;
    product: Product | null;
    readonly IsValid: boolean;
}

export interface TimedObject {
    status: RowStatus | null;
    name: string | null;
    price: number | null;
    photo: string | null;
    allday: boolean;
    readonly periods: readonly PeriodData[];
}

/** What offers and supplements share: a price, a picture, the products that they list, and the hours when they apply. */
export abstract class TimedObject extends DataObject {
    AddPeriod(period: PeriodData): void {
        this.AddChild('periods', period);
    }

    DelPeriod(period: PeriodData): void {
        this.DelChild('periods', period);
    }

    AddProduct(product: ProductLink): void {
        this.AddChild('products', product);
    }

    DelProduct(product: ProductLink): void {
        this.DelChild('products', product);
    }

    get avatar(): string | null {
        return this.photo ?? this.avatarPhoto(this.name);
    }

    get hasPhoto(): boolean {
        return Boolean(this.photo) && !this.isAvatarPhoto(this.photo);
    }

    get IsValid(): boolean {
        return isLive(this.status);
    }

    get IsActive(): boolean {
        return this.IsActiveAt(new Date());
    }

    IsActiveAt(time: Date): boolean {
        return this.status === 'AC' && (this.allday || this.periods.some(period => period.IsActiveAt(time)));
    }

    get Price(): PriceParts | null {
        return pricedParts(this.price);
    }

    protected get _links(): readonly ProductLink[] {
        return (this.GetChildren('products') as readonly ProductLink[]).filter(link => this._Stands(link));
    }

    /**
     * Saving a product, or the object itself, leaves the old record to the orders that were taken before: there a link counts
     * though its product is an old record too.
     */
    protected _Stands(link: { readonly status: RowStatus | null; readonly IsValid: boolean }): boolean {
        return this.status === 'DE' ? isLive(link.status) : link.IsValid;
    }

    /** Whether the object would be another one without the link, also when its product is gone. */
    protected _IsNeeded(_link: ProductLink): boolean {
        return false;
    }

    /**
     * Turns the links to a product that was saved as a new record, or ends them when that is deleted. Answers the object
     * that takes this one's place, or null where it is not concerned or its links could be changed in place.
     */
    protected _Follow(oldproduct: Product, newproduct: Product, turn: (link: ProductLink) => void): this | null {
        const isGone = newproduct.status === 'DE';
        const linksOf = (holder: TimedObject) =>
            holder._links.filter(link => link.product === oldproduct && !(isGone && holder._IsNeeded(link)));
        if (!this.IsValid || !linksOf(this).length) return null;
        const next = oldproduct.isgroup ? this : this.Copy();
        for (const link of linksOf(next)) {
            if (isGone) link.status = 'DE';
            else turn(link);
        }
        if (next === this) return null;
        next.CopyOf = null;
        return next;
    }
}
