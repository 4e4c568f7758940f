/*
 * Keeps a choice of products and groups apart from the host's array until it is accepted. The
 * array is read once on init and refilled in OnAccept, while cancelling only emits an event. A tap
 * on a group enters it through the inherited screen; a tap on a product toggles it, or in an offer
 * opens its options first. Ticked options wait in a set of their own, and OnAcceptOptions hands
 * them to the choice. The list of products is cached and dropped at each product refresh.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, OnInit, Output, inject } from '@angular/core';
import { alertService } from '../../../../modules/common/alert-service';
import { backCloses } from '../../../../modules/common/back-service';
import { GenericUtils } from '../../../../modules/common/generic-utils';
import { dataService } from '../../../../modules/data-service';
import type { Extra } from '../../../../modules/model/extra';
import { ExtraProduct } from '../../../../modules/model/extra-product';
import type { Offer } from '../../../../modules/model/offer';
import { OfferProduct } from '../../../../modules/model/offer-product';
import type { Place } from '../../../../modules/model/place';
import type { PrintDevice } from '../../../../modules/model/print-device';
import { PrintProduct } from '../../../../modules/model/print-product';
import type { Product } from '../../../../modules/model/product';
import type { ProductCategory } from '../../../../modules/model/product-category';
import type { ProductOption } from '../../../../modules/model/product-option';
import { askToLose } from '../../../common/ask-to-lose';
import { IonIcon } from '../../../common/staff-icons';
import { UiHidden } from '../../../common/ui-hidden/ui-hidden';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';
import { UiSoon } from '../../../common/ui-soon/ui-soon';
import { GroupScreen } from '../../product/menu/group-screen';
import { UiWayBack } from '../../product/menu/ui-way-back';
import { UiProductThumbnail } from '../../product/ui-product-thumbnail/ui-product-thumbnail';
import { PickedProducts, ProductLink } from './picked-products';

/**
 * Chooses products and whole groups: those of an offer, a supplement or a printer. Its host makes it when it opens, and
 * gets its own list back, filled with what was chosen.
 */
@Component({
    selector: 'ui-product-select',
    imports: [IonIcon, UiHidden, UiImage, UiPanelBar, UiProductThumbnail, UiSoon, UiWayBack],
    templateUrl: './ui-product-select.html',
    styleUrl: './ui-product-select.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductSelect extends GroupScreen implements OnInit {
    @Input({ required: true }) place!: Place;
    @Input() offer: Offer | null = null;
    @Input() extra: Extra | null = null;
    @Input() print: PrintDevice | null = null;
    /**
     * Read into the choice in ngOnInit and refilled in place by OnAccept, so a host that keeps its
     * reference sees the result.
     */
    @Input({ required: true }) products!: ProductLink[];

    @Output() readonly onAccept = new EventEmitter<ProductLink[]>();
    @Output() readonly onCancel = new EventEmitter<void>();

    private readonly _alert = inject(alertService);
    private readonly _data = inject(dataService);
    protected readonly normalize = GenericUtils.Normalize;

    /** The choice holds changes that would be lost. */
    IsChanged = false;
    /**
     * Stands in until ngOnInit: inputs are not set yet when fields are initialised.
     */
    private _picked = new PickedProducts([]);
    /**
     * Null means that the list has to be worked out at the next read.
     */
    private _active: readonly Product[] | null = null;
    private _selected: Product | null = null;
    private readonly _included = new Set<ProductOption>();
    /**
     * Outlasts the product it was set on: the next one that is not chosen yet opens with all its
     * options ticked.
     */
    private _all = false;

    constructor() {
        super();
        // The base class takes Back only inside a group. This condition holds everywhere, so at
        // the top of the menu Back cancels the screen.
        backCloses(
            () => true,
            () => this.OnCancel(),
        );
    }

    ngOnInit(): void {
        this._picked = new PickedProducts(this.products);
        this.Follow(this.place.OnTargetRefresh('PRODUCT'), () => (this._active = null));
    }

    /**
     * An offer goes before a supplement, and the printer is what remains. An empty name counts as
     * a new one.
     */
    protected get title(): string {
        if (this.offer) return this.offer.name || this.tr('@place_offer_newoffer');
        if (this.extra) return this.extra.name || this.tr('@place_extra_newextra');
        return this.print?.name || this.tr('@place_print_newprint');
    }

    // The catalogue, one group at a time

    get ActiveProducts(): readonly Product[] {
        return (this._active ??= this._listable());
    }

    ViewProducts(group: Product | null): readonly Product[] {
        return this.ActiveProducts.filter(({ parent }) => parent === group);
    }

    IsActive(product: Product): boolean {
        return this.ActiveProducts.includes(product);
    }

    /**
     * Groups are judged by the sold products inside them, not by other groups: one that holds
     * nothing but empty groups is left out.
     */
    private _listable(): readonly Product[] {
        const sold = this.place.products.filter(({ IsPurchased }) => IsPurchased);
        const products = sold.filter(({ isgroup }) => !isgroup);
        return sold.filter(product => {
            if (product.isgroup) return products.some(inside => inside.IsChild(product));
            // An offer has one price: what is weighed or priced by the day can't be part of it.
            return !this.offer || !(product.IsGeneric || product.MarketPrice || product.IsWeighted);
        });
    }

    // What is chosen

    get SelectionType(): 'none' | 'product' | 'group' | 'custom' {
        // Nothing chosen gives 'none', a single entry its own kind, and two or more 'custom', even
        // if all of them are groups.
        const [first, ...others] = this._picked.products;
        if (!first) return 'none';
        if (others.length) return 'custom';
        return first.isgroup ? 'group' : 'product';
    }

    get SelectionName(): string {
        const { products } = this._picked;
        return products.length === 1 ? (products[0].name ?? '') : '';
    }

    protected get selectionMessage(): string {
        const kind = this.SelectionType;
        const isNamed = kind === 'product' || kind === 'group';
        return this.tr(`@place_products_select_message_${kind}`, isNamed ? [this.SelectionName] : []);
    }

    IsChecked(product: Product): boolean {
        return this._picked.Has(product);
    }

    /**
     * A tap never chooses a group. To choose it as a whole, OnCheck has to be called with it.
     */
    OnSelect(product: Product): void {
        if (product.isgroup) this._enter(product);
        else this.OnCheck(product);
    }

    /** In an offer, a product with options asks first which of them the price includes. */
    OnCheck(product: Product): void {
        if (this.offer && product.categories.some(({ options }) => options.length)) {
            // Nothing is picked yet: the setter loads the ticks, and OnAcceptOptions or
            // OnRemoveOptions makes the change.
            this.Selected = product;
            return;
        }
        this._picked.Toggle(product);
        this._changed();
    }

    OnAccept(): void {
        const links = this._picked.Links(() => this._CreateLink());
        // Infinity removes whatever the array held, so two old links and three new ones leave
        // three, in the same array object.
        this.products.splice(0, Infinity, ...links);
        this.onAccept.emit(this.products);
    }

    async OnCancel(): Promise<void> {
        // Nothing here resets the flag, so a product ticked and unticked again still leads to the
        // question.
        if (this.IsChanged) {
            console.log('[EDIT PRODUCTS] confirm changes lost');
            if (!(await askToLose(this._alert, this))) return;
        }
        this.onCancel.emit();
    }

    /**
     * Passed to Links as a factory. The order of the tests matches that of the title.
     */
    private _CreateLink(): ProductLink {
        if (this.offer) return new OfferProduct(null, this._data);
        return this.extra ? new ExtraProduct(null, this._data) : new PrintProduct(null, this._data);
    }

    private _changed(): void {
        // The choice is plain state and not a signal, so the view has to be told to draw again.
        this.IsChanged = true;
        this.Redraw();
    }

    // The options that an offer includes

    get Selected(): Product | null {
        return this._selected;
    }

    set Selected(product: Product | null) {
        this._selected = product;
        this._included.clear();
        const isChosen = product !== null && this._picked.Has(product);
        const options = product?.categories.flatMap(category => category.options) ?? [];
        // A chosen product shows the options stored with it. Another with three options starts
        // with three ticks when all are wanted, otherwise with none. Null has no options, so
        // closing leaves the set empty.
        const included = isChosen ? this._picked.Included(product) : this._all ? options : [];
        for (const option of included) this._included.add(option);
        this.Redraw();
    }

    get IsSelectAll(): boolean {
        return this._all;
    }

    IsSelectOption(option: ProductOption): boolean {
        return this._included.has(option);
    }

    /** A category with conditions shows once one of the options that it depends on is included. */
    ShowCategory(category: ProductCategory): boolean {
        return category.IsOffered(this._included);
    }

    OnSelectOption(option: ProductOption): void {
        // Set.delete tells whether the option was there: if it was, it is now unticked, and if
        // not, it gets added.
        if (!this._included.delete(option)) this._included.add(option);
        this.Redraw();
    }

    /**
     * Needs a selected product. Ticks made by hand are lost either way: the set is emptied first
     * and refilled only when the switch is now on.
     */
    OnSelectAll(): void {
        this._all = !this._all;
        this._included.clear();
        const options = this._selected!.categories.flatMap(category => category.options);
        if (this._all) for (const option of options) this._included.add(option);
        this.Redraw();
    }

    OnAcceptOptions(): void {
        // Has to come before OnCancelOptions, which sets the product to null and empties the set.
        // For that reason the options are handed over as an array of their own.
        this._picked.Include(this._selected!, [...this._included]);
        this.OnCancelOptions();
        this._changed();
    }

    OnRemoveOptions(): void {
        this._picked.Remove(this._selected!);
        this.OnCancelOptions();
        this._changed();
    }

    OnCancelOptions(): void {
        // Goes through the setter, so the ticks are cleared too. What was picked before stays as
        // it is.
        this.Selected = null;
    }

    /**
     * An option without a price reads 0.00, and one of 0.5 reads 0.50.
     */
    protected optionText(option: ProductOption): string {
        const key = this.IsSelectOption(option) ? '@place_product_options_do_apply' : '@place_product_options_no_apply';
        return this.tr(key, [(option.price ?? 0).toFixed(2), this.tr('@currency')]);
    }
}
