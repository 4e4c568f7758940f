import type { RowStatus } from '@wire/statuses';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { Offer } from './offer';
import type { OfferProductOption } from './offer-product-option';
import type { Product } from './product';
import type { OptionMap } from './catalogue/product-links';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface OfferProductData {
    status: RowStatus | null;
    offer: Offer | null;
    product: Product | null;
    /** The number of the group that the product belongs to. */
    grouped: number | null;
    readonly options: readonly OfferProductOption[];
}

export class OfferProductData extends DataObject {
    static {
        describe(this, 'OFFERPRODUCT', {
            missing: { grouped: 0 },
            initial: { grouped: null },
            owns: ['options'],
            parent: 'offer',
            touchesParent: true,
        });
    }

    AddOption(option: OfferProductOption): void {
        this.AddChild('options', option);
    }

    DelOption(option: OfferProductOption): void {
        this.DelChild('options', option);
    }
}

/** A product or group that fills one group of an offer. */
export class OfferProduct extends OfferProductData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('OFFERPRODUCT', objid, data, options);
    }

    get IsValid(): boolean {
        return isLive(this.status) && (this.product?.IsValid ?? false);
    }

    /** Names the product's new record, and the new records of the options that the offer includes. */
    Follow(product: Product, options: OptionMap): void {
        this.product = product;
        for (const link of this.options) {
            const option = link.prodopt && options.get(link.prodopt);
            if (option) link.prodopt = option;
            else link.status = 'DE';
        }
    }
}
