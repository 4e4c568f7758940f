import { CatalogObject } from './catalog-object';
import { describe } from './data-object';
import type { Product } from './product';
import type { SelectOption } from './select-option';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface ProductSelectData {
    product: Product | null;
    name: string | null;
    code: string | null;
    sort: number | null;
    photo: string | null;
    photo64: string | null;
    description: string | null;
    readonly options: readonly SelectOption[];
}

export class ProductSelectData extends CatalogObject {
    static {
        describe(this, 'PRESELECT');
    }
}

export class ProductSelect extends ProductSelectData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRESELECT', objid, data, options);
    }
}
