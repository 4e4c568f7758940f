import { ChangeDetectionStrategy, Component, EventEmitter, Input, OnChanges, Output, inject } from '@angular/core';
import { filter } from 'rxjs';
import { alertService } from '../../../../modules/common/alert-service';
import { GenericUtils } from '../../../../modules/common/generic-utils';
import { languageSupport } from '../../../../modules/common/language-support';
import { isSame } from '../../../../modules/model/catalogue/product-links';
import type { Product } from '../../../../modules/model/product';
import type { ProductSelect } from '../../../../modules/model/product-select';
import type { Ticket } from '../../../../modules/model/ticket';
import type { TicketProduct } from '../../../../modules/model/ticket-product';
import { viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiPress } from '../../../common/ui-press/ui-press';
import { orderableIn, unitsInCart } from './card-counts';

/** What the host does with the card. */
export type CardTarget = 'ticket' | 'direct' | 'create' | 'select' | 'sort' | 'other' | 'prdno';

/** The cards without a product. */
const TOOLS: Partial<Record<CardTarget, { id: string; icon: string; title: string }>> = {
    create: { id: 'create', icon: 'add-circle-outline', title: '@place_product_create' },
    sort: { id: 'levelup', icon: 'arrow-up-circle-outline', title: '@place_product_levelup' },
    other: { id: 'other', icon: 'pricetag-outline', title: '@place_product_various' },
    prdno: { id: 'prdno', icon: 'keypad-outline', title: '@place_product_search_by_code' },
};

const NOTHING: readonly TicketProduct[] = [];

/**
 * The card of a product, a group, a ready-made choice, or a tool, in every grid of products. A tap on a product draws
 * only the cards whose count it changes: a large grid would keep the waiter waiting.
 */
@Component({
    selector: 'ui-product-thumbnail',
    imports: [IonIcon, UiAmount, UiImage, UiPress],
    templateUrl: './ui-product-thumbnail.html',
    styleUrl: './ui-product-thumbnail.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductThumbnail extends languageSupport implements OnChanges {
    @Input() product: Product | null = null;
    /** One of the product's ready-made choices; without it a card of the target "direct" stands for all its options. */
    @Input() direct: ProductSelect | null = null;
    /** A card that is not in sight follows nothing. */
    @Input() active = true;
    /** The order whose units the card counts. */
    @Input() ticket: Ticket | null = null;
    @Input() target: CardTarget | null = null;
    @Input() checked = false;

    @Output() readonly onSelect = new EventEmitter<Product | ProductSelect | null>();
    @Output() readonly onPressed = new EventEmitter<Product | ProductSelect>();
    @Output() readonly onEdit = new EventEmitter<Product>();
    @Output() readonly onCheck = new EventEmitter<Product>();

    private readonly _alert = inject(alertService);
    private readonly _view = inject(viewService);
    protected readonly normalize = GenericUtils.Normalize;
    private _units: readonly TicketProduct[] | null = null;
    private _orderable: number | null = null;

    constructor() {
        super();
        const active = <T>(held: T) => (this.active ? held : null);
        this.FollowHeld(
            () => active(this.product),
            product => product.OnRefresh,
        );
        this.FollowHeld(
            () => active(this.product?.isgroup && this.target !== 'sort' ? this.product.place : null),
            place => place.OnTargetRefresh('PRODUCT'),
            () => (this._orderable = null),
        );
        this.FollowHeld(
            () => active(this.ticket),
            ticket => ticket.OnRefresh.pipe(filter(() => this._hasOtherUnits())),
        );
    }

    /** The units of the last order must not be shown, or even removed, on the next one. */
    ngOnChanges(): void {
        this._units = this._orderable = null;
    }

    protected get tool() {
        return this.product || !this.target ? undefined : TOOLS[this.target];
    }

    protected get id(): string {
        const { product, direct } = this;
        const kind = direct ? 'direct' : product!.isgroup ? 'group' : 'product';
        return `${kind}-${this.normalize((direct ?? product!).name)}-thumb`;
    }

    /** The card that leads to all options of a product whose ready-made choices are shown. */
    protected get isOptions(): boolean {
        return this.target === 'direct' && !this.direct;
    }

    protected get item(): Product | ProductSelect {
        return this.direct ?? this.product!;
    }

    /** None where the price is typed with the order. */
    protected get price(): number | null {
        const { product, direct, target } = this;
        const parts = direct
            ? direct.Price
            : target === 'ticket' && product!.Price
              ? product!.Starting
              : product!.Price;
        return parts && Number(parts.Str);
    }

    /** How many products the group holds that can be ordered. */
    protected get Purchased(): number {
        return (this._orderable ??= orderableIn(this.product!, this._view.Access));
    }

    /** The units in the order that the card stands for. */
    protected get inCart(): readonly TicketProduct[] {
        return (this._units ??= this._count());
    }

    protected get canHold(): boolean {
        const { product, target } = this;
        if (!this.onPressed.observed) return false;
        return target === 'direct' || (target === 'ticket' && !product!.isgroup && !product!.HasDirects);
    }

    protected OnSelect(): void {
        this.onSelect.emit(this.direct ?? this.product);
    }

    protected OnPressed(): void {
        this.onPressed.emit(this.item);
    }

    protected async OnRemove(): Promise<void> {
        const units = this.inCart;
        const { ticket, product } = this;
        if (units.length > 1) {
            const [title, message] = [
                '@ticket_remove_products_confirm_tittle',
                '@ticket_remove_products_confirm_message',
            ];
            const count = [this.item.name ?? '', units.length];
            if (!(await this._alert.Ask(this.tr(title), this.tr(message, count)))) return;
        }
        ticket!.CartClear(units.filter(unit => isSame(unit.product, product)));
    }

    private _count(): readonly TicketProduct[] {
        const { product, ticket, target, direct } = this;
        return product && ticket ? unitsInCart(ticket, product, target === 'direct' ? { direct } : null) : NOTHING;
    }

    private _hasOtherUnits(): boolean {
        const before = this.inCart;
        const now = (this._units = this._count());
        return before.length !== now.length || before.some((unit, at) => unit !== now[at]);
    }
}
