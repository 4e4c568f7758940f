import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { presentChoice, presentOf } from '../../../../modules/model/catalogue/product-links';
import type { CartProduct } from '../../../../modules/model/orders/cart-products';
import type { ProductOption } from '../../../../modules/model/product-option';
import { kilograms } from '../../../../modules/model/values/kilograms';
import { IonIcon } from '../../../common/icons';
import { moneyText } from '../../../common/money-texts';
import { UiAmount } from '../../../common/ui-amount/ui-amount';

/** What stands under the name in a row of an order: its notes, what it is made of, and how its price comes about. */
@Component({
    selector: 'ui-product-sums',
    imports: [IonIcon, UiAmount],
    templateUrl: './ui-product-sums.html',
    styles: `
        :host {
            display: contents;
        }
        .notes {
            white-space: pre-line;
        }
        .made {
            grid-column: 2 / -1;
            margin: -6px 0 6px;
            color: var(--zb-text-2);
        }
        .missing {
            color: var(--zb-red-ink);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductSums extends languageSupport {
    /** How each `data-id` begins. */
    @Input({ required: true }) name = '';
    @Input({ required: true }) row!: CartProduct;
    @Input() open = false;

    constructor() {
        super();
        this.FollowHeld(
            () => this.row,
            row => row.onRefresh,
        );
        // What it was saved anew as may run out, too.
        this.FollowHeld(
            () => this.row.product?.place,
            place => place.OnTargetRefresh('PRODUCT'),
        );
    }

    protected get first() {
        return this.row.requested[0];
    }

    /** What tells two of one product apart before they are unfolded. A ready-made choice says it by its name. */
    protected get made(): string {
        const { product, options } = this.row;
        if (product?.selects.some(select => select.IsChosen(this.first))) return '';
        return options.flatMap(option => option?.name ?? []).join(', ');
    }

    protected get isAvailable(): boolean {
        const { product } = this.row;
        return (product && presentOf(product)?.IsAvailable) ?? false;
    }

    /** The menu may have the product without it by now. */
    protected canChoose(option: ProductOption): boolean {
        const { product } = this.row;
        if (!product || !presentOf(product)) return option.IsAvailable;
        return option.IsAvailable && (presentChoice(product, [option])?.options[0].IsAvailable ?? false);
    }

    protected get unitTotal(): string {
        return moneyText(this.first.TotalPrice) + this.tr('@currency');
    }

    /** Of a piece or a kilogram; none while it is not known. */
    protected get unitPrice(): number | null {
        const { product, market } = this.row;
        return (product?.MarketPrice ? market : product?.price) ?? null;
    }

    protected get weight(): string | null {
        if (!this.row.product?.IsWeighted) return null;
        return kilograms(this.first.weight) + this.tr('@kilograms');
    }
}
