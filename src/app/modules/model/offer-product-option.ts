/*
 * Links a product option to a product inside an offer. The data class registers the record with
 * 'product' as its parent, and the derived class adds a validity that depends on that parent.
 */
import type { RowStatus } from '@wire/statuses';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { OfferProduct } from './offer-product';
import type { ProductOption } from './product-option';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface OfferProductOptionData {
    status: RowStatus | null;
    product: OfferProduct | null;
    prodopt: ProductOption | null;
}

export class OfferProductOptionData extends DataObject {
    static {
        describe(this, 'OFFERPRODUCTOPT', { parent: 'product', touchesParent: true });
    }
}

/** An option that costs nothing extra in an offer. */
export class OfferProductOption extends OfferProductOptionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('OFFERPRODUCTOPT', objid, data, options);
    }

    /**
     * Needs a live status and a valid parent. A link whose product is null counts as invalid, and
     * prodopt is not looked at.
     */
    get IsValid(): boolean {
        return isLive(this.status) && (this.product?.IsValid ?? false);
    }
}
