/*
 * Draws one row with the photo, a text and, for a single product, its price. A group is worded as
 * a choice of any of its products and shows no amount, nor does a product without a Price. The row
 * has no events of its own and redraws when the product reports a refresh.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Product } from '../../../../modules/model/product';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';

/** A product or group that an offer, a supplement or a printer names, as a row of its editor. */
@Component({
    selector: 'ui-product-entry',
    imports: [UiAmount, UiImage],
    template: `
        <ui-image
            class="photo"
            [attr.data-id]="id('image-photo')"
            [src]="product.avatar"
            spare="assets/image/product.png"
        />
        <span class="what" [attr.data-id]="id('brief-info')">
            @if (product.isgroup) {
                <b>{{ tr('@place_product_select_any_from', [product.name || '']) }}</b>
                <small>{{ tr('@place_product_select_from_group') }}</small>
            } @else {
                <b>{{ tr('@place_product_select_from', [product.name || '']) }}</b>
                <small>{{ tr('@place_product_select_from_product') }}</small>
            }
        </span>
        @if (!product.isgroup && product.Price) {
            <ui-amount [attr.data-id]="id('price-info')" [amount]="product.price" />
        }
    `,
    host: { class: 'zb-entry' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductEntry extends languageSupport {
    /**
     * Has to be set before the first drawing, since the template reads it without a check.
     */
    @Input({ required: true }) product!: Product;
    /** How its parts are named, where somebody has to find them. */
    @Input() name = '';

    /**
     * Inputs are still unset here, so the product is looked up through a function later.
     */
    constructor() {
        super();
        this.FollowHeld(
            () => this.product,
            product => product.OnRefresh,
        );
    }

    /**
     * With the name "offer" the photo gets "offer-image-photo". Without a name the result is null,
     * which makes Angular leave the attribute out instead of writing "-image-photo".
     */
    protected id(part: string): string | null {
        return this.name ? `${this.name}-${part}` : null;
    }
}
