import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    Output,
    SimpleChanges,
    inject,
} from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { IonMenuButton } from '../../../../modules/common/toolkit';
import { isServed } from '../../../../modules/model/orders/guest-order';
import type { Place } from '../../../../modules/model/place';
import type { Product } from '../../../../modules/model/product';
import type { ProductOption } from '../../../../modules/model/product-option';
import type { Ticket } from '../../../../modules/model/ticket';
import type { TicketProduct } from '../../../../modules/model/ticket-product';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiHeard } from '../../../common/ui-heard/ui-heard';
import { ProductDraft } from './product-draft';
import { UiProductOptions } from './ui-product-options';
import { UiProductVarious } from './ui-product-various';

const CLOSED = {
    BAR: { title: '@ticket_product_bar_closed_title', message: '@ticket_product_bar_closed_message' },
    KIT: { title: '@ticket_product_kit_closed_title', message: '@ticket_product_kit_closed_message' },
};

/** Turns a product and what is chosen for it into units of an order, or changes one that is there already. */
@Component({
    selector: 'ui-product-view',
    imports: [IonIcon, IonMenuButton, UiAmount, UiHeard, UiProductOptions, UiProductVarious],
    templateUrl: './ui-product-view.html',
    styleUrl: './ui-product-view.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductView extends languageSupport implements OnChanges {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) ticket!: Ticket;
    @Input() product?: Product;
    /** The unit to change. */
    @Input() ticketproduct?: TicketProduct;
    @Input() amount = 1;
    /** Options that are chosen already. */
    @Input() options: readonly ProductOption[] = [];
    /** The bar or the kitchen that prepares the product takes orders. */
    @Input() canadd = true;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();
    @Output() readonly onClose = new EventEmitter<void>();

    protected readonly view = inject(viewService);
    /** Made anew for each order of a product: nothing of the last one may come onto the next. */
    protected draft!: ProductDraft;

    constructor() {
        super();
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
        );
        this.FollowHeld(
            () => this.draft.product,
            product => product.OnRefresh,
        );
    }

    ngOnChanges({ product, ticketproduct, options }: SimpleChanges): void {
        if (!product && !ticketproduct && !(options && isOther(options.previousValue, this.options))) return;
        const unit = this.ticketproduct ?? null;
        const chosen = unit ? unit.options.map(({ option }) => option) : this.options;
        this.draft = new ProductDraft((this.product ?? unit?.product)!, chosen, unit);
    }

    /** Why nobody takes an order of it now. What has run out says so itself. */
    protected get refusal(): { title: string; message: string } | null {
        const { product } = this.draft;
        if (this.canadd || isServed(product)) return null;
        if (!this.place.AcceptQR) return { title: '@place_qr_disabled_title', message: '@place_qr_disabled_message' };
        const { type } = product;
        return type === 'BAR' || type === 'KIT' ? CLOSED[type] : null;
    }

    /** Of a unit with its options, once they are chosen. */
    protected get price(): number | null {
        const { product, Price } = this.draft;
        return product.IsProduct ? (Price ?? product.price) : product.price;
    }

    protected Close(): void {
        this.onPanel.emit({ scnd: null, args: null });
        this.onClose.emit();
    }
}

function isOther(before: readonly ProductOption[] = [], now: readonly ProductOption[]): boolean {
    return before.length !== now.length || before.some((option, at) => option !== now[at]);
}
