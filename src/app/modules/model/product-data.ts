import { ProductFlags } from '@wire/flags';
import type { ProductStatus } from '@wire/statuses';
import { CatalogObject } from './base/catalog-object';
import { describe } from './base/describe';
import type { Place } from './place';
import type { Product } from './product';
import type { ProductCategory } from './product-category';
import type { ProductSelect } from './product-select';
import type { Row } from './base/surroundings';

export interface ProductData {
    status: ProductStatus | null;
    place: Place | null;
    name: string | null;
    code: string | null;
    /** With tax; for a kilogram when the product is weighed; none when its price is typed with each order. */
    price: number | null;
    photo: string | null;
    base64: string | null;
    description: string | null;
    isgroup: boolean;
    /** A template whose price and name are typed when it is ordered. */
    generic: boolean;
    /** Where it is prepared. */
    type: 'BAR' | 'KIT' | 'UNK' | null;
    parent: Product | null;
    sort: number;
    flags: string | null;
    readonly categories: readonly ProductCategory[];
    readonly selects: readonly ProductSelect[];
}

type ProductFlag = (typeof ProductFlags.names)[number];

/** The record of a product or group, and its flags. */
export class ProductData extends CatalogObject {
    static {
        describe(this, 'PRODUCT', {
            names: { photo64: 'base64' },
            missing: { sort: 0, isgroup: false, generic: false },
            set: ['isgroup', 'generic'],
            quiet: ['place'],
            owns: ['categories', 'selects'],
        });
    }

    AddCategory(category: ProductCategory): void {
        this.AddChild('categories', category);
    }

    DelCategory(category: ProductCategory): void {
        this.DelChild('categories', category);
    }

    AddSelect(select: ProductSelect): void {
        this.AddChild('selects', select);
    }

    DelSelect(select: ProductSelect): void {
        this.DelChild('selects', select);
    }

    /** Hidden from guests at the table. */
    get HideApp(): boolean {
        return this._flag('HideApp');
    }

    set HideApp(value: boolean) {
        this._setFlag('HideApp', value);
    }

    /** Left out of the printed menu. */
    get HidePdf(): boolean {
        return this._flag('HidePdf');
    }

    set HidePdf(value: boolean) {
        this._setFlag('HidePdf', value);
    }

    /** Hidden from delivery customers. */
    get HideWeb(): boolean {
        return this._flag('HideWeb');
    }

    set HideWeb(value: boolean) {
        this._setFlag('HideWeb', value);
    }

    /** The price is typed with each order. */
    get MarketPrice(): boolean {
        return this._flag('MarketPrice');
    }

    set MarketPrice(value: boolean) {
        this._setFlag('MarketPrice', value);
    }

    /** Sold by weight. */
    get IsWeighted(): boolean {
        return this._flag('Weighted');
    }

    set IsWeighted(value: boolean) {
        this._setFlag('Weighted', value);
    }

    /** Items of the shared catalogue that were never saved do not stay under a product that the server has sent. */
    protected override _OnUpdate(row: Row): void {
        super._OnUpdate(row);
        for (const category of this.categories) if (category.IsCatalog) this.DelCategory(category);
        for (const select of this.selects) if (select.IsCatalog) this.DelSelect(select);
    }

    private _flag(flag: ProductFlag): boolean {
        return ProductFlags.has(this.flags, flag);
    }

    private _setFlag(flag: ProductFlag, value: boolean): void {
        this.flags = ProductFlags.with(this.flags, { [flag]: value });
    }
}
