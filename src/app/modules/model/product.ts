import { CatalogObject } from './catalog-object';
import { describe } from './data-object';
import type { Place } from './place';
import type { ProductCategory } from './product-category';
import type { ProductSelect } from './product-select';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface ProductData {
    status: string | null;
    place: Place | null;
    name: string | null;
    code: string | null;
    price: number | null;
    photo: string | null;
    photo64: string | null;
    description: string | null;
    isgroup: boolean;
    generic: boolean;
    type: string | null;
    parent: Product | null;
    sort: number | null;
    flags: string | null;
    readonly categories: readonly ProductCategory[];
    readonly selects: readonly ProductSelect[];
}

export class ProductData extends CatalogObject {
    static {
        describe(this, 'PRODUCT');
    }
}

export class Product extends ProductData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRODUCT', objid, data, options);
    }
}
