/*
 * Shows one group of a venue's products at a time and lets them be searched, sorted, created,
 * imported and exported. News of PRODUCT rows leads to _refresh, which settles pending moves,
 * drops the cached levels, checks the group that is shown and searches again, in that order. What
 * is visible is worked out on each read from the levels, the search result and the two flags for
 * showing all and for sorting. These are partly plain fields under OnPush, so the code that
 * changes them asks for a redraw itself. Editing and creating end in a panel request to the
 * parent.
 */
import { CdkScrollable } from '@angular/cdk/scrolling';
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    Output,
    inject,
    signal,
} from '@angular/core';
import { FormsModule } from '@angular/forms';
import { merge } from 'rxjs';
import { alertService } from '../../../../../modules/common/alert-service';
import { GenericUtils } from '../../../../../modules/common/generic-utils';
import { toastService } from '../../../../../modules/common/toast-service';
import { dataService } from '../../../../../modules/data-service';
import { catalogueFile } from '../../../../../modules/jobs/catalogue-file';
import type { Place } from '../../../../../modules/model/place';
import { Product } from '../../../../../modules/model/product';
import { settleCatalogue } from '../../../../../modules/model/catalogue/shared-catalogue';
import type { User } from '../../../../../modules/model/user';
import { PanelRequest, viewService } from '../../../../../modules/view-service';
import { IonIcon } from '../../../../common/staff-icons';
import { UiHeard } from '../../../../common/ui-heard/ui-heard';
import { UiHidden } from '../../../../common/ui-hidden/ui-hidden';
import { UiMenu } from '../../../../common/ui-menu/ui-menu';
import { UiPanelBar } from '../../../../common/ui-panel-bar/ui-panel-bar';
import { UiSearch } from '../../../../common/ui-search/ui-search';
import { UiSearchNote } from '../../../../common/ui-search/ui-search-note';
import { UiSoon } from '../../../../common/ui-soon/ui-soon';
import { GroupScreen } from '../../../../model/product/menu/group-screen';
import { UiWayBack } from '../../../../model/product/menu/ui-way-back';
import { UiProductThumbnail } from '../../../../model/product/ui-product-thumbnail/ui-product-thumbnail';
import { CatalogueLevels } from './catalogue-levels';
import { ProductSorting } from './product-sorting';
import { UiProductSort } from './ui-product-sort/ui-product-sort';

/** What the venue sells: its owner opens, adds and sorts it, and everybody may look a thing up. */
@Component({
    selector: 'ui-tab-products',
    imports: [
        CdkScrollable,
        FormsModule,
        IonIcon,
        UiHeard,
        UiHidden,
        UiMenu,
        UiPanelBar,
        UiProductSort,
        UiProductThumbnail,
        UiSearch,
        UiSearchNote,
        UiSoon,
        UiWayBack,
    ],
    templateUrl: './tab-products.html',
    styleUrl: './tab-products.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TabProducts extends GroupScreen implements OnChanges {
    @Input() active = false;
    @Input({ required: true }) user!: User;
    @Input({ required: true }) place!: Place;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    private readonly _alert = inject(alertService);
    private readonly _data = inject(dataService);
    private readonly _toast = inject(toastService);
    private readonly _file = inject(catalogueFile);
    protected readonly view = inject(viewService);
    protected readonly normalize = GenericUtils.Normalize;

    protected readonly menu = signal(false);
    protected readonly searched = signal('');
    /** Outlives the sorting, for what was refused at its end. */
    protected readonly moves = new ProductSorting(this._data);
    /**
     * Null means out of date: the next read of levels builds them anew. Since the lists inside are
     * sorted once, when they are built, whoever changes a parent or a sort has to set this to
     * null.
     */
    private _levels: CatalogueLevels | null = null;
    /**
     * Counts only while there is a search text; without one it is empty and IsVisible doesn't look
     * at it.
     */
    private _found: ReadonlySet<Product> = new Set();
    private _showAll = false;
    private _sorting = false;

    constructor() {
        super();
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('PRODUCT'),
            () => this._refresh(),
        );
        this.Follow(merge(this.view.OnOnline, this.view.OnTheme));
    }

    /** Whoever goes elsewhere has sorted enough. */
    ngOnChanges(): void {
        this.isShown.set(this.active);
        if (!this.active) this.Sorting = false;
    }

    get IsOwner(): boolean {
        return this.place.IsOwner(this.user);
    }

    get levels(): CatalogueLevels {
        return (this._levels ??= new CatalogueLevels(this.place));
    }

    private _refresh(): void {
        // Must run before the levels are built again, because it can hand the sort and parent of a
        // moved product to a newer record, and the levels read both.
        this.moves.Follow(this.place.products);
        settleCatalogue(this.place);
        this._levels = null;
        // A group that was saved or removed meanwhile can't be stood in any longer.
        this._keep(group => this.levels.Has(group));
        // Comes last, since it reads Visible and so needs the new levels and a group that still
        // exists.
        this._search();
    }

    // Groups

    protected get title(): string {
        const count = this.levels.CountUnder(this.Parent);
        if (this.Parent) return this.tr('@place_products_group', [this.Parent.name ?? '', count]);
        return this.tr('@place_products_title', [count]);
    }

    /**
     * The search text plays no part here, so a search without a result doesn't make the tab empty.
     * A purchased group is enough to fill it, although the title doesn't count groups.
     */
    protected get isEmpty(): boolean {
        return (
            !this._showAll && !this.levels.products.some(product => product.IsPurchased && product.IsChild(this.Parent))
        );
    }

    get Visible(): readonly Product[] {
        return this.VisibleIn(this.Parent);
    }

    protected VisibleIn(group: Product | null): readonly Product[] {
        return this.levels.Of(group).filter(product => this.IsVisible(product));
    }

    IsVisible(product: Product): boolean {
        // A product that the venue hasn't purchased shows only with ShowAll on and Sorting off.
        // While sorting, Visible thus holds purchased products alone, the only ones that
        // ProductSorting gives a number.
        if (!product.IsPurchased && (!this._showAll || this._sorting)) return false;
        return !this.searched() || this._found.has(product);
    }

    OnSelect(product: Product): void {
        if (product.isgroup) this._enter(product);
        else this.OnEdit(product);
    }

    // Searching

    OnProductSearch(text: string): void {
        // The text is stored before the search runs, because _search reads it from the signal. The
        // same text again changes nothing, so it also doesn't move the screen to another group.
        if (text === this.searched()) return;
        this.searched.set(text);
        this._search();
    }

    ClearSearchResults(): void {
        this.OnProductSearch('');
    }

    private _search(): void {
        const text = this.searched();
        this._found = new Set(text ? this.place.ProductSearch(text) : []);
        // What was found lies in other groups: the way to it begins at the top.
        if (this._found.size && !this.Visible.length) this.MoveHome();
        this.Redraw();
    }

    // The shared catalogue

    get ShowAll(): boolean {
        return this._showAll;
    }

    /**
     * Only switches the view; loading is left to OnShowCatalog.
     */
    set ShowAll(shown: boolean) {
        this._showAll = shown;
        this.Redraw();
    }

    /** From the empty list. */
    protected OnOfferCatalog(): Promise<void> {
        // The flag has to be set first, as OnShowCatalog returns without loading while it is off.
        this.ShowAll = true;
        return this.OnShowCatalog();
    }

    async OnShowCatalog(): Promise<void> {
        const { catalog } = this._data;
        if (!this._showAll || catalog.IsLoaded) return;
        this._toast.ShowWait();
        await catalog.DoLoad(this.place);
        // The levels may have been built before the shared products arrived, so they are made
        // again before the wait note goes.
        this._refresh();
        this._toast.HideWait();
    }

    // The whole catalogue as a file

    OnExportProducts(): Promise<void> {
        // Takes the levels and not Visible: neither the search nor the group that is shown narrows
        // the file.
        return this._file.Export(this.place, this.levels.Groups);
    }

    /** The same file can be chosen again. */
    async OnImportProducts(chooser: HTMLInputElement): Promise<void> {
        // The file is taken out before the value is emptied, which clears the chooser's files too.
        // If nothing was chosen, file is undefined and the import is skipped without a question.
        const [file] = chooser.files ?? [];
        chooser.value = '';
        this.menu.set(false);
        if (file && (await this._mayAdd())) await this._file.Import(this.place, file);
    }

    /** A file adds all of its products, also those that the venue has already, and nothing takes them back. */
    private async _mayAdd(): Promise<boolean> {
        // Counts purchased products at any depth but no groups, so a venue that has nothing but
        // groups isn't asked.
        const count = this.levels.CountUnder(null);
        if (!count) return true;
        return this._alert.Ask(this.tr('@place_import_add_title'), this.tr('@place_import_add_message', [count]));
    }

    // Sorting

    get Sorting(): boolean {
        return this._sorting;
    }

    /** The sorting grid sends what it has moved when it ends. */
    set Sorting(sorting: boolean) {
        // ngOnChanges sets false at every input change while the tab is inactive; without this
        // check each of them would cause a redraw.
        if (sorting === this._sorting) return;
        this._sorting = sorting;
        this.Redraw();
    }

    OnSortEnd(): void {
        this.Sorting = false;
    }

    /** A product was taken along into this group: the tab shows where it went. */
    protected OnMoved(group: Product | null): void {
        // A move changes sort and parent on the products themselves, which the cached lists don't
        // notice. Without this the old order would still show, even after a move within the same
        // group.
        this._levels = null;
        if (group === this.Parent) this.Redraw();
        else this._enter(group);
    }

    // Editing

    OnEdit(product: Product): void {
        this.onPanel.emit({ scnd: 'product', args: { product } });
    }

    async OnCreate(): Promise<void> {
        // The first one is the answer that the dialog proposes.
        const kinds = {
            product: '@place_create_product',
            group: '@place_create_group',
            various: '@place_create_various',
        };
        const options = {
            header: this.tr('@place_product_select_title'),
            message: this.tr('@place_product_select_message'),
        };
        // Each button answers with its key, and Object.entries keeps the order of the keys above,
        // so the product stays first.
        const kind = await this._alert.Choose(
            options,
            Object.entries(kinds).map(([kind, text]) => ({ text: this.tr(text), answer: () => kind })),
        );
        // Without a choice no product is made and no panel asked for.
        if (!kind) return;
        const product = new Product(null, this._data);
        const fields = { place: this.place, parent: this.Parent, status: 'AC' };
        // The new product starts in the group that is shown. The choice of group sets isgroup,
        // that of various sets generic, and a plain product has both false. It isn't sent from
        // here, only passed to the panel.
        this.OnEdit(Object.assign(product, { ...fields, isgroup: kind === 'group', generic: kind === 'various' }));
    }
}
