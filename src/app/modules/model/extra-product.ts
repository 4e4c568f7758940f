/*
 * Links a supplement to a product and owns the options noted with that product. The supplement
 * reads these links to decide what it applies to, and moves them on when a product gets a new
 * record.
 */
import type { RowStatus } from '@wire/statuses';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { Extra } from './extra';
import type { ExtraProductOption } from './extra-product-option';
import type { Product } from './product';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface ExtraProductData {
    status: RowStatus | null;
    extra: Extra | null;
    product: Product | null;
    readonly options: readonly ExtraProductOption[];
}

export class ExtraProductData extends DataObject {
    static {
        describe(this, 'EXTRAPRODUCT', { owns: ['options'], parent: 'extra', touchesParent: true });
    }

    AddOption(option: ExtraProductOption): void {
        this.AddChild('options', option);
    }

    DelOption(option: ExtraProductOption): void {
        this.DelChild('options', option);
    }
}

/** A product or group that a supplement is limited to. */
export class ExtraProduct extends ExtraProductData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('EXTRAPRODUCT', objid, data, options);
    }

    /**
     * A live link is not enough: once its product is no longer valid, the link isn't either.
     */
    get IsValid(): boolean {
        return isLive(this.status) && (this.product?.IsValid ?? false);
    }

    /** Names the product's new record. */
    Follow(product: Product): void {
        // Reached from SetProduct of the supplement. Only the product changes here; the options of
        // the link are left as they are.
        this.product = product;
    }
}
