import { ChangeDetectionStrategy, Component } from '@angular/core';
import { canHaveAnother, presentChoice } from '../../../../modules/model/catalogue/product-links';
import { IonIcon } from '../../../common/icons';
import { UiImage } from '../../../common/ui-image/ui-image';
import { ProductRow } from '../rows/product-row';
import { UiProductSums } from '../rows/ui-product-sums';

/** A row of the order being taken. Without its ticket it only shows. */
@Component({
    selector: 'ui-cart-product',
    imports: [IonIcon, UiImage, UiProductSums],
    templateUrl: './ui-cart-product.html',
    styleUrl: '../rows/product-row.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCartProduct extends ProductRow {
    constructor() {
        super();
        this.FollowHeld(
            () => this.product,
            product => product.onRefresh,
        );
        this.FollowHeld(
            () => this.product.product?.place,
            place => place.OnTargetRefresh('PRODUCT'),
            () => this._warn(),
        );
    }

    /** What has run out meanwhile unfolds, with its warning, while the order can still be changed. */
    private _warn(): void {
        if (this.ticket && !this.CanAdd) this.ShowOptions.set(true);
    }

    /** One more comes from the menu as it is now. */
    private get _another() {
        const { product, options } = this.product;
        return product && presentChoice(product, options);
    }

    protected get CanAdd(): boolean {
        const { product, options } = this.product;
        return Boolean(this.ticket && product && canHaveAnother(product, options));
    }

    protected OnShowProduct(): void {
        this.onPanel.emit({ scnd: 'opts', args: { ticketproduct: this.first } });
    }

    protected OnAddProduct(): void {
        const { fixed, charge, market, weight, comments } = this.product;
        const { product, options } = this._another!;
        const info = { fixedp: fixed ? charge : null, market, weight };
        this.ticket!.CartAdd(this.ticket!.ToCart(product, options, info, comments));
    }

    protected OnDelProduct(): void {
        this.ticket!.CartDel(this.product.requested.at(-1)!);
    }
}
