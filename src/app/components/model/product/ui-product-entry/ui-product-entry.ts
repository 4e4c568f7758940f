import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Product } from '../../../../modules/model/product';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';

/** A product or group that an offer or supplement names, as a row of its editor. */
@Component({
    selector: 'ui-product-entry',
    imports: [UiAmount, UiImage],
    template: `
        <ui-image class="photo" [src]="product.avatar || 'assets/image/product.png'" />
        <span class="what">
            @if (product.isgroup) {
                <b>{{ tr('@place_product_select_any_from', [product.name || '']) }}</b>
                <small>{{ tr('@place_product_select_from_group') }}</small>
            } @else {
                <b>{{ tr('@place_product_select_from', [product.name || '']) }}</b>
                <small>{{ tr('@place_product_select_from_product') }}</small>
            }
        </span>
        @if (!product.isgroup && product.Price) {
            <ui-amount [amount]="product.price" />
        }
    `,
    host: { class: 'zb-entry' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductEntry extends languageSupport {
    @Input({ required: true }) product!: Product;

    constructor() {
        super();
        this.FollowHeld(
            () => this.product,
            product => product.OnRefresh,
        );
    }
}
