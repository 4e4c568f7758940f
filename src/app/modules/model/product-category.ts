import { CatalogObject } from './catalog-object';
import { describe } from './data-object';
import type { Product } from './product';
import type { ProductDepend } from './product-depend';
import type { ProductOption } from './product-option';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface ProductCategoryData {
    product: Product | null;
    name: string | null;
    sort: number | null;
    type: string | null;
    fxmin: number | null;
    fxmax: number | null;
    readonly options: readonly ProductOption[];
    readonly depends: readonly ProductDepend[];
}

export class ProductCategoryData extends CatalogObject {
    static {
        describe(this, 'CATEGORY');
    }
}

export class ProductCategory extends ProductCategoryData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('CATEGORY', objid, data, options);
    }
}
