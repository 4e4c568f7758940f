import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Injector,
    Input,
    OnChanges,
    OnDestroy,
    Output,
    SimpleChanges,
    afterNextRender,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { FormsModule } from '@angular/forms';
import { IonMenuButton } from '@ionic/angular/ion-menu-button';
import { GenericUtils } from '../../../../modules/common/generic-utils';
import { languageSupport } from '../../../../modules/common/language-support';
import { overlayService } from '../../../../modules/common/overlay-service';
import type { Place } from '../../../../modules/model/place';
import { Product } from '../../../../modules/model/product';
import type { ProductOption } from '../../../../modules/model/product-option';
import { ProductSelect } from '../../../../modules/model/product-select';
import type { Ticket } from '../../../../modules/model/ticket';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/staff-icons';
import { UiHidden } from '../../../common/ui-hidden/ui-hidden';
import { UiSearch } from '../../../common/ui-search/ui-search';
import { UiProductThumbnail } from '../../product/ui-product-thumbnail/ui-product-thumbnail';
import { UiTicketFooter } from '../ui-ticket-footer/ui-ticket-footer';
import { Level, ProductLevels } from './product-levels';

/** So many cards fill the largest screen. Those behind them are made when somebody scrolls there. */
const FIRST_CARDS = 40;

const loadAmount = () => import('../../product/ui-amount-modal/ui-amount-modal').then(file => file.UiAmountModal);

interface Step {
    readonly parent: Product | null;
    /** How far the level below was scrolled when this one was opened. */
    readonly scroll: number;
}
const HOME: readonly Step[] = [{ parent: null, scroll: 0 }];

/** The menu from which a waiter fills an order. */
@Component({
    selector: 'ui-ticket-select',
    imports: [
        FormsModule,
        IonIcon,
        IonMenuButton,
        NgTemplateOutlet,
        UiHidden,
        UiProductThumbnail,
        UiSearch,
        UiTicketFooter,
    ],
    templateUrl: './ui-ticket-select.html',
    styleUrl: './ui-ticket-select.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketSelect extends languageSupport implements OnChanges, OnDestroy {
    @Input({ required: true }) place!: Place;
    @Input() ticket: Ticket | null = null;
    @Input() active = false;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    private readonly _overlays = inject(overlayService);
    private readonly _injector = inject(Injector);
    private readonly _content = viewChild.required<ElementRef<HTMLElement>>('content');

    protected readonly normalize = GenericUtils.Normalize;
    protected readonly first = FIRST_CARDS;
    protected readonly searched = signal('');
    private _found: ReadonlySet<Product> | null = null;
    private _menu = new ProductLevels(null);
    private _path = HOME;
    /** What was opened once stays drawn: the way back is short. */
    private readonly _levels = new Map<Product | null, Level>();
    private _asking = false;

    constructor() {
        super();
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('PRODUCT'),
            () => this._refresh(),
        );
    }

    /** Offers and supplements are worked out on an order that somebody works on. */
    ngOnChanges({ ticket }: SimpleChanges): void {
        if (!ticket) return;
        const before = ticket.previousValue as Ticket | null | undefined;
        if (before) before.isopen = false;
        if (this.ticket) this.ticket.isopen = true;
        else this.MoveHome();
    }

    ngOnDestroy(): void {
        if (this.ticket) this.ticket.isopen = false;
    }

    // The menu

    protected get levels(): Iterable<Level> {
        return this._levels.values();
    }

    protected get level(): Level {
        return this._levels.get(this._path[0].parent)!;
    }

    protected get isEmpty(): boolean {
        return this._menu.IsEmpty;
    }

    protected idOf(product: Product): string {
        return `tabselect-product-${this.normalize(product.name)}-thumb`;
    }

    protected IsShown(product: Product): boolean {
        return product.IsAvailable && (this._found?.has(product) ?? true);
    }

    /** A search has left nothing of the level on show. */
    protected get hasNoResults(): boolean {
        const { products, directs } = this.level;
        return this._found !== null && !directs.length && !products.some(product => this.IsShown(product));
    }

    private _refresh(): void {
        this._menu = new ProductLevels(this.place);
        if (this.searched()) this._search();
        for (const parent of [null, ...this._levels.keys()]) {
            const level = this._menu.Open(parent);
            if (level) this._levels.set(parent, level);
            else this._levels.delete(parent);
        }
        const path = this._path.filter(({ parent }) => this._levels.has(parent));
        this._path = path.length ? path : HOME;
    }

    MoveBack(): void {
        if (this._path.length < 2) return;
        const [{ scroll }, ...path] = this._path;
        this._path = path;
        this._scrollTo(scroll);
    }

    MoveHome(): void {
        this._path = HOME;
        this._scrollTo(0);
    }

    private _enter(parent: Product): void {
        const level = this._menu.Open(parent);
        if (!level) return;
        this._levels.set(parent, level);
        this._path = [{ parent, scroll: this._content().nativeElement.scrollTop }, ...this._path];
        this._scrollTo(0);
    }

    /** Once the other level is drawn: the one before may be too short. */
    private _scrollTo(top: number): void {
        const scroll = () => (this._content().nativeElement.scrollTop = top);
        afterNextRender({ write: scroll }, { injector: this._injector });
        this.Redraw();
    }

    // Search

    protected OnProductSearch(text: string): void {
        if (text === this.searched()) return;
        this.searched.set(text);
        this._search();
        this.Redraw();
    }

    private _search(): void {
        const text = this.searched();
        this._found = text ? new Set(this.place.ProductSearch(text)) : null;
    }

    // Orders

    protected OnSelect(product: Product): void {
        if (product.isgroup || product.HasDirects) this._enter(product);
        else if (product.IsDirect) this.OnDirect(product);
        else this.OnProduct(product);
    }

    /** Adds units without asking, except for what only a person can know: a price or a weight. */
    protected OnDirect(item: Product | ProductSelect, amount = 1): void {
        const product = productOf(item);
        const options = item instanceof ProductSelect ? item.options.filter(({ IsValid }) => IsValid) : [];
        const chosen = options.flatMap(({ option }) => option ?? []);
        if (product.MarketPrice || product.IsWeighted) this.OnProduct(product, 1, chosen);
        else this._add(product, chosen, amount);
    }

    protected OnProduct(product: Product, amount = 1, options: readonly ProductOption[] = []): void {
        this.onPanel.emit({ scnd: 'opts', args: { product, amount, options } });
    }

    protected async OnPressed(item: Product | ProductSelect): Promise<void> {
        const product = productOf(item);
        if (product.MarketPrice || product.IsWeighted) return;
        const answer = await this._once(() =>
            this._overlays.Ask(loadAmount, {}, { cssClass: 'modal-amount', backdropDismiss: false }),
        );
        if (answer) this._order(item, answer.amount);
    }

    /** A product that is on no menu: its price is typed with the order. */
    protected OnCreate(): void {
        const product = new Product(null, this.place.data);
        product.place = this.place;
        product.status = 'OT';
        product.name = this.tr('@place_product_various');
        this.OnProduct(product);
    }

    private _order(item: Product | ProductSelect, amount: number): void {
        if (item instanceof ProductSelect || item.IsDirect) this.OnDirect(item, amount);
        else this.OnProduct(item, amount);
    }

    private _add(product: Product, options: readonly ProductOption[], amount: number): void {
        const { ticket } = this;
        if (!ticket) return;
        ticket.CartAdd(...Array.from({ length: amount }, () => ticket.ToCart(product, options)));
        // The order stands beside the menu, unless the options of another product cover it.
        if (this.view.Desktop && this.view.Panel?.scnd === 'opts')
            this.onPanel.emit({ scnd: 'cart', args: { ticket } });
    }

    /** One dialog at a time: a second tap comes before the first one shows. */
    private async _once<T>(ask: () => Promise<T>): Promise<T | undefined> {
        if (this._asking) return undefined;
        this._asking = true;
        try {
            return await ask();
        } finally {
            this._asking = false;
        }
    }
}

function productOf(item: Product | ProductSelect): Product {
    return item instanceof ProductSelect ? item.product! : item;
}
