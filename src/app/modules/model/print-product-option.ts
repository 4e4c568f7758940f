/*
 * Ties an option of a product to a printer's link for that product, and is valid only while that
 * link is.
 */
import type { RowStatus } from '@wire/statuses';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { PrintProduct } from './print-product';
import type { ProductOption } from './product-option';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface PrintProductOptionData {
    status: RowStatus | null;
    /**
     * The printer's link, not the product itself.
     */
    product: PrintProduct | null;
    prodopt: ProductOption | null;
}

export class PrintProductOptionData extends DataObject {
    static {
        describe(this, 'PRINTERPRODUCTOPT', { parent: 'product', touchesParent: true });
    }
}

export class PrintProductOption extends PrintProductOptionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRINTERPRODUCTOPT', objid, data, options);
    }

    /**
     * A live status is not enough: without a parent link, or under one whose printer is no longer
     * valid, this is false.
     */
    get IsValid(): boolean {
        return isLive(this.status) && (this.product?.IsValid ?? false);
    }
}
