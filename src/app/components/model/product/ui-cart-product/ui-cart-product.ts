import { ChangeDetectionStrategy, Component } from '@angular/core';
import type { Product } from '../../../../modules/model/product';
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
            () => this.product.product,
            product => product.OnRefresh,
            product => this._warn(product),
        );
    }

    /** What has run out meanwhile unfolds, with its warning, while the order can still be changed. */
    private _warn(product: Product): void {
        if (this.ticket && !product.IsVarious && !product.IsAvailable) this.ShowOptions.set(true);
    }

    protected get CanAdd(): boolean {
        const { product, options } = this.product;
        if (!this.ticket || !product) return false;
        return product.IsVarious || (product.IsAvailable && options.every(option => option?.IsAvailable));
    }

    protected OnShowProduct(): void {
        this.onPanel.emit({ scnd: 'opts', args: { ticketproduct: this.first } });
    }

    protected OnAddProduct(): void {
        const { product, options, fixed, charge, market, weight, comments } = this.product;
        const chosen = options.flatMap(option => option ?? []);
        const info = { fixedp: fixed ? charge : null, market, weight };
        this.ticket!.CartAdd(this.ticket!.ToCart(product!, chosen, info, comments));
    }

    protected OnDelProduct(): void {
        this.ticket!.CartDel(this.product.requested.at(-1)!);
    }
}
