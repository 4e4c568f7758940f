/*
 * Shows a place's menu and turns taps, long presses and code searches into units on the current
 * order or into requests for the options panel. What can be taken as it comes ends in `_add`; what
 * needs a choice, a price or a weight ends in `OnProduct`, which only asks the host to open a
 * panel. The `ticket` input drives the rest: `ngOnChanges` closes the order that leaves, opens the
 * one that comes and resets the menu when there is none. While an order is held, it is
 * recalculated at each new minute.
 */
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    OnDestroy,
    Output,
    SimpleChanges,
    inject,
} from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { FormsModule } from '@angular/forms';
import { GenericUtils } from '../../../../modules/common/generic-utils';
import { OneAtATime } from '../../../../modules/common/one-at-a-time';
import { overlayService } from '../../../../modules/common/overlay-service';
import { IonMenuButton } from '../../../../modules/common/toolkit';
import { dataService } from '../../../../modules/data-service';
import { Product } from '../../../../modules/model/product';
import type { ProductOption } from '../../../../modules/model/product-option';
import { ProductSelect } from '../../../../modules/model/product-select';
import type { Ticket } from '../../../../modules/model/ticket';
import { isEdited } from '../../../../modules/model/orders/ticket-copy';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/staff-icons';
import { UiHeard } from '../../../common/ui-heard/ui-heard';
import { UiHidden } from '../../../common/ui-hidden/ui-hidden';
import { UiSearch } from '../../../common/ui-search/ui-search';
import { UiSearchNote } from '../../../common/ui-search/ui-search-note';
import { UiSoon } from '../../../common/ui-soon/ui-soon';
import { ProductMenu } from '../../product/menu/product-menu';
import { UiWayBack } from '../../product/menu/ui-way-back';
import { askAmount } from '../../product/ui-amount-modal/ask-amount';
import { UiProductThumbnail } from '../../product/ui-product-thumbnail/ui-product-thumbnail';
import { nameOfOrder } from '../heard-order';
import { newMinutes } from '../new-minutes';
import { UiTicketFooter } from '../ui-ticket-footer/ui-ticket-footer';

/** So many cards fill the largest screen. Those behind them are made when somebody scrolls there. */
const FIRST_CARDS = 40;

/**
 * The dialog's code is loaded when somebody first searches by code, not with the menu.
 */
const loadSearch = () =>
    import('../../place/ui-modal-searchno/ui-modal-searchno').then(file => file.UiSearchNumberModal);

/** The menu from which a waiter fills an order. */
@Component({
    selector: 'ui-ticket-select',
    imports: [
        FormsModule,
        IonIcon,
        IonMenuButton,
        NgTemplateOutlet,
        UiHeard,
        UiHidden,
        UiProductThumbnail,
        UiSearch,
        UiSearchNote,
        UiSoon,
        UiTicketFooter,
        UiWayBack,
    ],
    templateUrl: './ui-ticket-select.html',
    styleUrl: './ui-ticket-select.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketSelect extends ProductMenu implements OnChanges, OnDestroy {
    @Input() ticket: Ticket | null = null;
    @Input() active = false;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    private readonly _overlays = inject(overlayService);

    protected readonly normalize = GenericUtils.Normalize;
    protected readonly first = FIRST_CARDS;
    protected readonly nameOfOrder = nameOfOrder;
    /**
     * Shared by the amount dialog and the code search, so that the two also exclude each other.
     */
    private readonly _dialogs = new OneAtATime();

    constructor() {
        super();
        const minutes = newMinutes(inject(dataService).Clock);
        // The stream is made once in the constructor, where `inject` is allowed, and is followed
        // anew for whichever order is held.
        this.FollowHeld(
            () => this.ticket,
            () => minutes,
            ticket => ticket.DoUpdate(),
        );
    }

    /** Offers and supplements are worked out on an order that somebody works on. */
    ngOnChanges({ ticket }: SimpleChanges): void {
        // A change of `place` or `active` alone must not close and reopen the order.
        if (!ticket) return;
        this.isShown.set(this.ticket !== null);
        const before = ticket.previousValue as Ticket | null | undefined;
        // The old order is left before anything else, so it is closed also when no other follows.
        // On the first change there is no previous value.
        if (before) this._leave(before);
        if (!this.ticket) return this._startOver();
        this.ticket.isopen = true;
        // While the menu was hidden it could not scroll.
        if (!before) this.MoveHome();
    }

    ngOnDestroy(): void {
        // Angular does not call `ngOnChanges` when a component is destroyed, so the mark has to be
        // taken back here.
        if (this.ticket) this.ticket.isopen = false;
    }

    /** The next order begins with the whole menu. */
    private _startOver(): void {
        this.OnProductSearch('');
        this.MoveHome();
    }

    /** A copy on which nothing was changed must not become the table's next order. */
    private _leave(order: Ticket): void {
        order.isopen = false;
        // A copy that was sent or dropped has left the cart already, and one with changes stays
        // there, so only an untouched copy still in the cart is removed.
        if (order.CopyOf && this.place.cart.includes(order) && !isEdited(order)) this.place.DelCart(order);
    }

    /**
     * The normalized name makes the id: 'Caña' gives `tabselect-product-cana-thumb`.
     */
    protected idOf(product: Product): string {
        return `tabselect-product-${this.normalize(product.name)}-thumb`;
    }

    protected IsShown(product: Product): boolean {
        return product.IsAvailable && this.IsFound(product);
    }

    // Orders

    protected OnSelect(product: Product): void {
        // The order of the cases matters: a product with ready-made choices opens its own level
        // even if it could be added directly.
        if (product.isgroup || product.HasDirects) this._enter(product);
        else if (product.IsDirect) this.OnDirect(product);
        else this.OnProduct(product);
    }

    /** Adds units without asking, except for what only a person can know: a price or a weight. */
    protected OnDirect(item: Product | ProductSelect, amount = 1): void {
        const product = productOf(item);
        const options = item instanceof ProductSelect ? item.options.filter(({ IsValid }) => IsValid) : [];
        // Entries without an option behind them drop out here, as an empty array adds nothing in
        // `flatMap`.
        const chosen = options.flatMap(({ option }) => option ?? []);
        // The options already chosen go along to the panel, but the amount falls back to 1: of
        // something weighed, "3" says nothing.
        if (product.MarketPrice || product.IsWeighted) this.OnProduct(product, 1, chosen);
        else this._add(product, chosen, amount);
    }

    protected OnProduct(product: Product, amount = 1, options: readonly ProductOption[] = []): void {
        this.onPanel.emit({ scnd: 'opts', args: { product, amount, options } });
    }

    protected async OnPressed(item: Product | ProductSelect): Promise<void> {
        const product = productOf(item);
        if (product.MarketPrice || product.IsWeighted) return;
        const amount = await this._dialogs.Do(() => askAmount(this._overlays));
        // No amount, or 0, means that nothing is ordered.
        if (amount) this._order(item, amount);
    }

    /** Finds a product by its code. Whoever knows it by heart wants it as it comes, where nothing has to be chosen. */
    protected async OnNoSearch(): Promise<void> {
        const options = { cssClass: 'modal-searchno', backdropDismiss: false };
        const inputs = { place: this.place, target: 'prd' } as const;
        const found = await this._dialogs.Do(() => this._overlays.Ask(loadSearch, inputs, options));
        const item = found?.product;
        if (!item) return;
        // For a product that is not direct, its `Direct` is taken if it has one. Otherwise the
        // product itself goes on, and `_order` opens the options panel for it.
        const plain = item instanceof Product && !item.IsDirect ? item.Direct : null;
        this._order(plain ?? item, found.amount ?? 1);
    }

    /** A product that is on no menu: its price is typed with the order. */
    protected OnCreate(): void {
        // Made without an id and given its place by hand, as it comes from no row of the data.
        const product = new Product(null, this.place.data);
        product.place = this.place;
        product.status = 'OT';
        product.name = this.tr('@place_product_various');
        this.OnProduct(product);
    }

    private _order(item: Product | ProductSelect, amount: number): void {
        // A ready-made choice brings its options with it, so it is treated like a direct product.
        if (item instanceof ProductSelect || item.IsDirect) this.OnDirect(item, amount);
        else this.OnProduct(item, amount);
    }

    private _add(product: Product, options: readonly ProductOption[], amount: number): void {
        const { ticket } = this;
        if (!ticket) return;
        // Each unit becomes an entry of its own: an amount of 3 makes three, all added in a single
        // `CartAdd`.
        ticket.CartAdd(...Array.from({ length: amount }, () => ticket.ToCart(product, options)));
        // The order stands beside the menu, unless the options of another product cover it.
        if (this.view.Desktop && this.view.Panel?.scnd === 'opts')
            this.onPanel.emit({ scnd: 'cart', args: { ticket } });
    }
}

function productOf(item: Product | ProductSelect): Product {
    return item instanceof ProductSelect ? item.product! : item;
}
