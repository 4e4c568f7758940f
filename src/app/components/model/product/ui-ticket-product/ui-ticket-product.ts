import { ChangeDetectionStrategy, Component, Input, OnChanges } from '@angular/core';
import { presentOf } from '../../../../modules/model/catalogue/product-links';
import type { TicketProduct } from '../../../../modules/model/ticket-product';
import { IonIcon } from '../../../common/icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';
import { ProductRow } from '../rows/product-row';
import { UiProductSums } from '../rows/ui-product-sums';

/** A row of a saved order. While some of its units are to be chosen, each has a box: the choice stands on the units. */
@Component({
    selector: 'ui-ticket-product',
    imports: [IonIcon, UiAmount, UiImage, UiProductSums],
    templateUrl: './ui-ticket-product.html',
    styleUrls: ['../rows/product-row.css', './ui-ticket-product.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketProduct extends ProductRow implements OnChanges {
    /** Units are to be chosen. */
    @Input() expand = false;

    constructor() {
        super();
        this.FollowHeld(
            () => this.product.product,
            product => product.OnRefresh,
        );
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
        );
    }

    /** What was ticked for one purpose must not join the next. */
    ngOnChanges(): void {
        if (!this.expand) this._select(false);
    }

    protected get IsAvailable(): boolean {
        const { product } = this.product;
        if (!product || !this.first.options.every(({ IsAvailable }) => IsAvailable)) return false;
        return presentOf(product)?.IsOnSale ?? false;
    }

    protected get HasRefund(): boolean {
        return this.product.requested.some(({ ToRefund }) => ToRefund);
    }

    protected get isDirect(): boolean {
        return this.ticket?.place?.IsDirect ?? false;
    }

    protected get isDone(): boolean {
        return !this.isDirect && this.product.events.RD;
    }

    protected get paid(): 'PD' | 'PP' | null {
        const { PD, PP } = this.product.events;
        return PD ? 'PD' : PP ? 'PP' : null;
    }

    /** The box for all is ticked with the first unit, and then takes back every tick. */
    protected get isAnySelected(): boolean {
        return this.product.requested.some(({ isSelected }) => isSelected);
    }

    protected OnSelectAll(): void {
        this._select(!this.isAnySelected);
    }

    protected OnSelect(unit: TicketProduct): void {
        unit.isSelected = !unit.isSelected;
    }

    protected OnShowProduct(): void {
        const { product } = this.product;
        if (product && !product.IsVarious) this.onPanel.emit({ args: { product } });
    }

    private _select(isSelected: boolean): void {
        for (const unit of this.product.requested) unit.isSelected = isSelected;
    }
}
