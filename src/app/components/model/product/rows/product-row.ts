import { Directive, EventEmitter, Input, Output, signal } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { CartProduct } from '../../../../modules/model/orders/cart-products';
import { kilograms } from '../../../../modules/model/values/kilograms';
import type { Ticket } from '../../../../modules/model/ticket';
import type { TicketProduct } from '../../../../modules/model/ticket-product';
import type { PanelRequest } from '../../../../modules/view-service';

/** Base class of the rows that show like units of an order as one. The product of a unit may not have come yet. */
@Directive()
export abstract class ProductRow extends languageSupport {
    @Input() ticket: Ticket | null = null;
    @Input({ required: true }) product!: CartProduct;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    /** What the units are made of is unfolded. */
    readonly ShowOptions = signal(false);

    protected get first(): TicketProduct {
        return this.product.requested[0];
    }

    protected get picture(): string {
        const { product } = this.product;
        if (product?.IsVarious && !product.photo) return 'assets/image/various.png';
        return product?.avatar || 'assets/image/product.png';
    }

    protected get Amount(): string {
        const { product, requested } = this.product;
        if (!product?.IsWeighted) return String(requested.length);
        return kilograms(requested.length * (this.first.weight ?? 0)) + this.tr('@kilograms');
    }

    /** Guests and staff know a ready-made choice by its own name. */
    protected get name(): string {
        const { product } = this.product;
        return product?.selects.find(select => select.IsChosen(this.first))?.name ?? product?.name ?? '';
    }

    OnShowOptions(): void {
        this.ShowOptions.update(isOpen => !isOpen);
    }
}
