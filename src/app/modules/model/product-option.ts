import { CatalogObject } from './catalog-object';
import { describe } from './data-object';
import type { Product } from './product';
import type { ProductCategory } from './product-category';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface ProductOptionData {
    status: string | null;
    product: Product | null;
    catalog: boolean;
    category: ProductCategory | null;
    name: string | null;
    description: string | null;
    price: number | null;
    sort: number | null;
}

export class ProductOptionData extends CatalogObject {
    static {
        describe(this, 'PRODUCTOPT');
    }
}

export class ProductOption extends ProductOptionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRODUCTOPT', objid, data, options);
    }

    /** The item of the shared catalogue; no server row carries it. */
    override get ctgref(): string | null {
        return (this.Record['ctgref'] as string | undefined) ?? null;
    }
}
