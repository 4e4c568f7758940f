import { ChangeDetectionStrategy, Component, Input, inject } from '@angular/core';
import { alertService } from '../../../../../modules/common/alert-service';
import { GenericUtils } from '../../../../../modules/common/generic-utils';
import { languageSupport } from '../../../../../modules/common/language-support';
import { inOrder } from '../../../../../modules/model/catalogue/in-order';
import type { Product } from '../../../../../modules/model/product';
import type { ProductOption } from '../../../../../modules/model/product-option';
import { IonIcon } from '../../../../common/staff-icons';
import { UiAmount } from '../../../../common/ui-amount/ui-amount';

/** The options of a product, each of which can run out. */
@Component({
    selector: 'ui-category-view',
    imports: [IonIcon, UiAmount],
    templateUrl: './ui-category-view.html',
    styleUrl: './ui-category-view.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCategoryView extends languageSupport {
    @Input({ required: true }) product!: Product;

    private readonly _alert = inject(alertService);
    protected readonly normalize = GenericUtils.Normalize;
    protected readonly inOrder = inOrder;

    constructor() {
        super();
        this.FollowHeld(
            () => this.product,
            product => product.OnRefresh,
        );
    }

    protected optionsOf(options: readonly ProductOption[]): readonly ProductOption[] {
        return inOrder(options.filter(({ IsValid }) => IsValid));
    }

    /** Written at once, and without a new record of the product. */
    async OnOptionAvailable(option: ProductOption, available: boolean): Promise<void> {
        const [title, message] = ['@place_product_unavailable_title', '@place_product_unavailable_message'];
        if (!available && !(await this._alert.Ask(this.tr(title), this.tr(message, [option.name ?? ''])))) return;
        option.available = available;
        void option.DoCommit();
        this.Redraw();
    }
}
