import { DataObject, describe } from './data-object';
import type { Offer } from './offer';
import type { OfferProductOption } from './offer-product-option';
import type { Product } from './product';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface OfferProductData {
    status: string | null;
    offer: Offer | null;
    product: Product | null;
    grouped: number | null;
    readonly options: readonly OfferProductOption[];
}

export class OfferProductData extends DataObject {
    static {
        describe(this, 'OFFERPRODUCT');
    }
}

export class OfferProduct extends OfferProductData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('OFFERPRODUCT', objid, data, options);
    }
}
