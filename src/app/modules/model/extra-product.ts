import { DataObject, describe } from './data-object';
import type { Extra } from './extra';
import type { ExtraProductOption } from './extra-product-option';
import type { Product } from './product';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface ExtraProductData {
    status: string | null;
    extra: Extra | null;
    product: Product | null;
    readonly options: readonly ExtraProductOption[];
}

export class ExtraProductData extends DataObject {
    static {
        describe(this, 'EXTRAPRODUCT');
    }
}

export class ExtraProduct extends ExtraProductData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('EXTRAPRODUCT', objid, data, options);
    }
}
