/*
 * Links an option to a product of a supplement, with the product link as its parent in the table's
 * description.
 */
import type { RowStatus } from '@wire/statuses';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { ExtraProduct } from './extra-product';
import type { ProductOption } from './product-option';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface ExtraProductOptionData {
    status: RowStatus | null;
    product: ExtraProduct | null;
    prodopt: ProductOption | null;
}

export class ExtraProductOptionData extends DataObject {
    static {
        describe(this, 'EXTRAPRODUCTOPT', { parent: 'product', touchesParent: true });
    }
}

/** An option noted with a product of a supplement; it changes no charge. */
export class ExtraProductOption extends ExtraProductOptionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('EXTRAPRODUCTOPT', objid, data, options);
    }

    /**
     * The option stands and falls with its product link, which in turn needs a valid product.
     * Without a link it is not valid.
     */
    get IsValid(): boolean {
        return isLive(this.status) && (this.product?.IsValid ?? false);
    }
}
