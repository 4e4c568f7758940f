import type { ProductStatus } from '@wire/statuses';
import { CatalogObject } from './base/catalog-object';
import { describe } from './base/describe';
import { PriceParts, pricedParts } from './values/price-parts';
import type { Product } from './product';
import type { ProductCategory } from './product-category';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface ProductOptionData {
    status: ProductStatus | null;
    product: Product | null;
    readonly catalog: boolean;
    category: ProductCategory | null;
    name: string | null;
    description: string | null;
    /** Added to the product's price; may be below zero. */
    price: number | null;
    sort: number;
}

export class ProductOptionData extends CatalogObject {
    static {
        describe(this, 'PRODUCTOPT', { missing: { sort: 0 } });
    }
}

/** One choice of a category. */
export class ProductOption extends ProductOptionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRODUCTOPT', objid, data, options);
    }

    /** Who shows the menu shows what has run out, and the ready-made choices with it. */
    override UpRefresh(): void {
        super.UpRefresh();
        this.product?.place?.DoRefresh(this.table);
    }

    /** The item of the shared catalogue; no server row carries it. */
    override get ctgref(): string | null {
        return (this.Record['ctgref'] as string | undefined) ?? null;
    }

    override get status(): ProductStatus | null {
        return this.Record.status as ProductStatus | null;
    }

    override set status(value: ProductStatus | null) {
        if (this.status === 'DE' || value === this.status) return;
        if (this.patchValue(this.Record, 'status', value)) this.FieldChanged('status');
        if (value === 'DE') this.category?.DelOption(this);
        this.product?.DoRefresh(this.table, true);
    }

    /** Whether an editor has the option switched on. One that is off is sent as deleted. */
    get active(): boolean {
        const set = this.Record['active'] as boolean | undefined;
        return set ?? ((this._isLoaded || this._isSent) && this.status !== 'DE');
    }

    set active(value: boolean) {
        this.Record['active'] = value;
    }

    override get Change(): Record<string, unknown> {
        if (!this.active) this.status = 'DE';
        return super.Change;
    }

    get available(): boolean {
        return this.status === 'AC';
    }

    set available(value: boolean) {
        this.status = value ? 'AC' : 'UN';
    }

    get IsAvailable(): boolean {
        return this.available;
    }

    get IsValid(): boolean {
        return this.status === 'AC' || this.status === 'UN';
    }

    get Price(): PriceParts | null {
        return pricedParts(this.price);
    }
}
