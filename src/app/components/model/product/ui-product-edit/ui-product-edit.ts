/*
 * Shows what a venue sells in a panel and lets the owner change it through one form. `_show` takes
 * in the product given, and `_Fill` loads `_item` into the fields, with `editable` as a draft for
 * a product and as the item itself for a group or template. `_ApplyFormData` carries the fields
 * back into `editable`, which has to happen before a part view opens and before a save. The part
 * views for options and ready-made choices work on that same `editable` and report back through
 * `OnPartClosed`. A save goes through `ProductSaver`, and its answer decides whether the panel
 * moves on or the refused copy becomes the next starting point.
 */
import { CdkScrollable } from '@angular/cdk/scrolling';
import { ChangeDetectionStrategy, Component, ElementRef, Input, ViewChild, inject } from '@angular/core';
import {
    AbstractControl,
    FormControl,
    FormGroup,
    ReactiveFormsModule,
    ValidationErrors,
    Validators,
} from '@angular/forms';
import { toastService } from '../../../../modules/common/toast-service';
import { dataService } from '../../../../modules/data-service';
import { ProductSaver, Saved } from '../../../../modules/jobs/save-product';
import type { Product } from '../../../../modules/model/product';
import { ProductCategory } from '../../../../modules/model/product-category';
import { adoptDraft, draftOf } from '../../../../modules/model/catalogue/product-draft';
import { ProductSelect } from '../../../../modules/model/product-select';
import { hasName } from '../../../common/has-name';
import { PanelForm } from '../../../common/panel-form';
import { IonIcon } from '../../../common/staff-icons';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiInput } from '../../../common/ui-input/ui-input';
import { priceText } from '../../../common/ui-keyboard/entry-text';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';
import { UiTextarea } from '../../../common/ui-textarea/ui-textarea';
import { UiCategoryEdit } from './ui-category-edit/ui-category-edit';
import { UiCategoryRows } from './ui-category-rows/ui-category-rows';
import { UiCategoryView } from './ui-category-view/ui-category-view';
import { UiProductStatus } from './ui-product-status/ui-product-status';
import { UiReadyMadeEdit } from './ui-ready-made-edit/ui-ready-made-edit';
import { UiReadyMade } from './ui-ready-made/ui-ready-made';

const NO_PHOTO = 'assets/image/product.png';
const CODE_LENGTH = 8;

type Kind = 'group' | 'generic' | 'product';

/** Where an item is prepared; a template may leave that for later. */
const TYPES = {
    group: [],
    generic: ['bar', 'kitchen', 'unk'],
    product: ['bar', 'kitchen'],
} as const;

/** Options that stay have names, and are enough for what an order has to choose. */
function canBeOrdered({ type, fxmin, options }: ProductCategory): boolean {
    const kept = options.filter(({ active }) => active);
    // The minimum counts only for a FIXED category that still has active options. With `fxmin` 2,
    // one active option fails and two pass, while none at all passes too, since nothing is left to
    // choose from.
    const isEnough = type !== 'FIXED' || !kept.length || kept.length >= (fxmin ?? 0);
    return isEnough && kept.every(({ name }) => name);
}

/** What the venue sells, to look at and, for its owner, to change: a product, a group, or a template for various items. */
@Component({
    selector: 'ui-product-edit',
    imports: [
        CdkScrollable,
        IonIcon,
        ReactiveFormsModule,
        UiCategoryEdit,
        UiCategoryRows,
        UiCategoryView,
        UiImage,
        UiInput,
        UiPanelBar,
        UiProductStatus,
        UiReadyMadeEdit,
        UiReadyMade,
        UiTextarea,
    ],
    templateUrl: './ui-product-edit.html',
    styleUrl: './ui-product-edit.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductEdit extends PanelForm {
    @Input({ required: true }) product!: Product;

    @ViewChild('body') private readonly _body?: ElementRef<HTMLElement>;
    @ViewChild('name') private readonly _name?: UiInput;
    @ViewChild('price') private readonly _price?: UiInput;
    /**
     * Set only while a part view is drawn, so `IsChanged` has to allow for its absence; `OnClose`
     * reads it only when `isInside` holds.
     */
    @ViewChild('part') private readonly _part?: UiCategoryEdit | UiReadyMadeEdit;
    private readonly _data = inject(dataService);
    private readonly _toast = inject(toastService);
    private readonly _saver = new ProductSaver(this._data);

    /**
     * Angular runs the validators while these controls are being built, before `editable` has a
     * value. That is why both `_checkPrice` and `ValidateProductForm` begin by testing `editable`.
     */
    readonly ProductForm = new FormGroup(
        {
            photo: new FormControl<string | null>(null),
            name: new FormControl<string | null>(null, hasName),
            code: new FormControl<string | null>(null, Validators.maxLength(CODE_LENGTH)),
            market: new FormControl(false, { nonNullable: true }),
            weight: new FormControl(false, { nonNullable: true }),
            price: new FormControl<string | null>(null, control => this._checkPrice(control)),
            description: new FormControl<string | null>(null),
            type: new FormControl<Product['type']>(null),
        },
        () => this.ValidateProductForm(),
    );
    protected readonly _form = this.ProductForm;
    protected readonly codelength = CODE_LENGTH;
    /** The working copy of a product. Groups and templates are changed in place. */
    editable!: Product;
    /** What is edited in a view of its own. */
    category: ProductCategory | null = null;
    oneclick: ProductSelect | null = null;
    /**
     * The last product taken in by `_show`. Comparing with it tells a refresh of the same product
     * from a switch to another.
     */
    private _given: Product | null = null;
    /**
     * The same as `_given` until a product's save is refused; from then on it is the refused copy,
     * and `_item` with everything derived from it follows.
     */
    private _shown: Product | null = null;
    /** What the fields held before anybody changed them. */
    private _filled!: UiProductEdit['_values'];
    private _editing = false;
    private _offset = 0;

    constructor() {
        super();
        // The product is handed over as a function because an input has no value yet while the
        // constructor runs.
        this.FollowHeld(
            () => this.product,
            product => product.OnRefresh,
            product => this._show(product),
        );
        this.Follow(this.view.OnTheme);
    }

    protected get newTitle(): string {
        return {
            group: '@place_group_newgroup',
            generic: '@place_product_newgeneric',
            product: '@place_product_newproduct',
        }[this.kind];
    }

    /**
     * Read from `_item` and not from the input, so it describes the same record that the form was
     * filled from.
     */
    get kind(): Kind {
        if (this._item.isgroup) return 'group';
        return this._item.generic ? 'generic' : 'product';
    }

    /** What a save replaces: after a refused one, the copy that was refused. */
    protected get _item(): Product {
        return this._shown ?? this.product;
    }

    get IsOwner(): boolean {
        return this.place.IsOwner(this.user);
    }

    /**
     * New items and catalogue items are open to the owner at once, and so is a purchased group. A
     * purchased product or template stays read-only until `OnEnableEdition` sets `_editing`.
     */
    get EditMode(): boolean {
        const { ToInsert, IsCatalog, IsPurchased } = this._item;
        if (!this.IsOwner) return false;
        if (ToInsert || IsCatalog) return true;
        return IsPurchased && (this.kind === 'group' || this._editing);
    }

    /** The state of what is shown, as a colour. */
    get HeaderColor(): string | null {
        // An item not yet inserted, or one without a status, gets the same colour as OT and CT, so
        // the table below is only asked about a stored status.
        const { ToInsert, status } = this._item;
        if (ToInsert || !status) return 'to-pay';
        return { AC: 'ready', UN: 'calling', OT: 'to-pay', CT: 'to-pay', DE: 'danger' }[status];
    }

    protected get types() {
        return TYPES[this.kind].map(type => ({ type, value: { bar: 'BAR', kitchen: 'KIT', unk: 'UNK' }[type] }));
    }

    protected get isInside(): boolean {
        return this.category !== null || this.oneclick !== null;
    }

    /**
     * Changes in an open part are not in this form yet, so they are counted here; otherwise
     * `_FollowOthers` could refill the form and close the part in the middle of an edit.
     */
    override get IsChanged(): boolean {
        return super.IsChanged || (this._part?.IsChanged ?? false);
    }

    OnEnableEdition(): void {
        this._editing = true;
        // Options may have run out since the working copy was made.
        this.Refill();
        this.Redraw();
    }

    /** The cross and the cancel button lead one step back: out of a part, out of editing, out of the panel. */
    override async OnClose(): Promise<void> {
        if (this.isInside) {
            if (await this._part!.MayClose()) this.OnPartClosed();
        } else if (await this.MayClose()) {
            // Passing true makes `_show` go on although the product is the same one. It drops the
            // edited copy and leaves editing mode, and a second cross then closes the panel.
            if (this._editing) this._show(this.product, true);
            else this.ClosePanel();
        }
    }

    // The form

    protected _Fill(): void {
        const item = this._item;
        this.editable = this.kind === 'product' ? draftOf(item) : item;
        // An open part belongs to the previous working copy, so it is closed whenever a new one is
        // made.
        this.category = this.oneclick = null;
        this._filled = this._values;
        // Comes after `editable` is set, because the reset runs the validators and these read the
        // new copy's kind and categories.
        this.ProductForm.reset(this._filled);
    }

    private get _values() {
        const { avatar, name, code, MarketPrice, IsWeighted, price, description, type } = this._item;
        const flags = { market: MarketPrice, weight: IsWeighted };
        // The price becomes text with two decimals, 3.5 turning into '3.50', while a missing price
        // stays null and does not turn into zero.
        return { photo: avatar ?? NO_PHOTO, name, code, ...flags, price: price?.toFixed(2) ?? null, description, type };
    }

    /** Others change the same group: the fields that nobody has touched here follow them, or a save would undo it. */
    private _FollowOthers(): void {
        if (!this.IsChanged) return this.Refill();
        const [before, now] = [Object.entries(this._filled), this._values];
        for (const [name, value] of before) {
            const field = this.ProductForm.get(name)!;
            // A field follows when it still holds its old value. If the name was 'Tea' and is now
            // 'Iced tea', a field with 'Tea' is updated, but one where 'Green tea' was typed
            // stays. Empty text and null count as equal, because an emptied input may hold either.
            const next = now[name as keyof typeof now];
            if (next !== value && (field.value || null) === (value || null)) field.setValue(next);
        }
        // The new values become the base for the next comparison. With the old base kept, a field
        // that has just followed would look touched and miss the next change.
        this._filled = now;
    }

    /** The rest is checked by the fields. */
    ValidateProductForm(): ValidationErrors | null {
        // Each kind asks for less than the next: a group needs nothing here, a template needs a
        // type, and a product also needs every category to pass `canBeOrdered`.
        if (!this.editable || this.kind === 'group') return null;
        if (!this.ProductForm.value.type) return { type: true };
        if (this.kind === 'generic') return null;
        return this.editable.categories.every(canBeOrdered) ? null : { options: true };
    }

    /** Only a product has a price, unless that is made each day. */
    private _checkPrice(control: AbstractControl): ValidationErrors | null {
        const isPriced = this.editable && this.kind === 'product' && !control.parent?.value.market;
        return isPriced ? Validators.required(control) : null;
    }

    OnMarketPriceChanged(): void {
        const { market, weight, price } = this.ProductForm.controls;
        // A price made each day implies selling by weight, so that flag is switched on too;
        // clearing the market flag leaves the weight as it is.
        if (market.value) weight.setValue(true);
        // Angular doesn't validate a control again when its sibling changes, and `_checkPrice`
        // depends on the market flag, so the price has to be checked by hand.
        price.updateValueAndValidity();
    }

    /** Until there is a photo, the picture is made of the name. */
    OnNameChange(): void {
        const { photo, name } = this.ProductForm.controls;
        // Only an empty photo, the placeholder or a picture made earlier from a name is replaced.
        // A photo of any other origin survives renaming.
        const isMade = !photo.value || photo.value === NO_PHOTO || this.editable.isAvatarPhoto(photo.value);
        if (isMade) photo.setValue(this.editable.avatarPhoto(name.value) ?? NO_PHOTO);
    }

    OnPriceChange(): void {
        const { price } = this.ProductForm.controls;
        const text = priceText(price.value);
        // Written back only if `priceText` altered it, which spares the form a further change
        // event for text that is already in shape.
        if (text !== price.value) price.setValue(text);
    }

    OnHideApp(): void {
        // The flag sits on `editable` and has no control in the form, so the form can't notice the
        // change and `MarkChanged` has to report it.
        this.editable.HideApp = !this.editable.HideApp;
        this.MarkChanged();
    }

    OnHidePdf(): void {
        this.editable.HidePdf = !this.editable.HidePdf;
        this.MarkChanged();
    }

    /** Options, choices and conditions are edited on the working copy itself. */
    protected OnDraftChanged(): void {
        // `ValidateProductForm` reads the categories of `editable`, which are no controls; without
        // this call the form would keep its verdict from before the options changed.
        this.ProductForm.updateValueAndValidity();
        this.editable.DoRefresh('PRODUCT', true);
        this.MarkChanged();
    }

    private _ApplyFormData(): void {
        const { editable, kind } = this;
        const { photo, name, code, market, weight, price, description, type } = this.ProductForm.getRawValue();
        editable.photo = photo;
        // `hasPhoto` is asked after the assignment above, so it judges the new photo. The
        // placeholder is for display only and is stored as no photo at all.
        if (!editable.hasPhoto || photo === NO_PHOTO) editable.photo = editable.base64 = null;
        Object.assign(editable, { name, description });
        if (kind !== 'group') editable.type = type;
        if (kind === 'generic') Object.assign(editable, { HideApp: true, HideWeb: true, HidePdf: true });
        // Groups and templates end here: code, market price, weight and price are written for
        // products only.
        if (kind !== 'product') return;
        // A code that can't be seen now stays for the day when codes are used again.
        if (this.place.ProductCodes) editable.code = code;
        Object.assign(editable, { MarketPrice: market, IsWeighted: weight });
        // Empty text has to be caught before the conversion, since `Number('')` gives 0 and would
        // make the product free. '3.50' becomes 3.5, and a market price is stored as null.
        editable.price = market || !price ? null : Number(price);
        adoptDraft(editable);
    }

    // The parts with a view of their own

    protected OnCategory(category: ProductCategory | null): void {
        this._enter(() => (this.category = category ?? this._newCategory()));
    }

    protected OnSelect(select: ProductSelect | null): void {
        this._enter(() => (this.oneclick = select ?? this._newSelect()));
    }

    protected OnPartClosed(changed = false): void {
        this.category = this.oneclick = null;
        if (changed) this.OnDraftChanged();
        // The scroll position is restored with a delay, because the body has to be drawn again
        // first; it is looked up inside the callback for the same reason.
        this.Later(0, () => this._body && (this._body.nativeElement.scrollTop = this._offset));
    }

    private _enter(open: () => void): void {
        // The fields go into `editable` before `open` runs, so that the part sees what was just
        // typed; `_newSelect`, for one, copies the photo and code from there.
        this._ApplyFormData();
        this._offset = this._body?.nativeElement.scrollTop ?? 0;
        open();
        this.Redraw();
    }

    private _newCategory(): ProductCategory {
        const category = new ProductCategory(null, this._data);
        category.product = this.editable;
        return category;
    }

    private _newSelect(): ProductSelect {
        const { photo, code } = this.editable;
        return Object.assign(new ProductSelect(null, this._data), { product: this.editable, photo, code });
    }

    // Saving

    /** Accepts, or leads to what is still missing. */
    protected OnEnter({ target }: Event): void {
        // Enter pressed in a textarea or on a button has another meaning, so only input elements
        // lead on to accepting.
        if (!this.EditMode || !(target instanceof HTMLInputElement)) return;
        const { name, price } = this.ProductForm.controls;
        if (this.CanAccept) void this.OnAccept();
        else if (name.invalid) this._name!.SetFocus();
        else if (price.invalid) this._price!.SetFocus();
        else if (this.ProductForm.hasError('type'))
            this._body!.nativeElement.querySelector<HTMLElement>('[type=radio]')!.focus();
    }

    protected get CanAccept(): boolean {
        return this.EditMode && this.ProductForm.dirty && this.ProductForm.valid;
    }

    async OnAccept(): Promise<void> {
        // The panel may be given another product during the save. Comparing afterwards keeps it
        // from closing or jumping away from what is then on show.
        const shown = this.product;
        if (!(await this.Save()) || this.product !== shown) return;
        this._editing = false;
        if (this.kind === 'group') this.ClosePanel();
        else this._open(this.editable);
    }

    protected async _Save(): Promise<boolean> {
        this._ApplyFormData();
        const item = this._item;
        const isProduct = this.kind === 'product';
        const saved = await (isProduct
            ? this._saver.SaveProduct(this.place, item, this.editable)
            : this._saver.SaveInPlace(this.place, item));
        this._tell(saved);
        // The next try goes on from the record that was refused, with what the form holds.
        if (saved === 'refused' && isProduct) {
            // With `_shown` on the refused copy, `_item` returns it as the record the next
            // `SaveProduct` replaces. The fresh draft keeps later edits off that record.
            this._shown = this.editable;
            this.editable = draftOf(this.editable);
        }
        return saved === 'saved';
    }

    private _tell(saved: Saved): void {
        if (saved === 'overtaken') this._toast.ShowAlert('danger', this.tr('@changed_elsewhere_error'));
    }

    private _open(product: Product): void {
        this.onPanel.emit({ scnd: 'product', args: { product } });
    }

    get CanDuplicate(): boolean {
        if (!this.EditMode || this.kind !== 'product') return false;
        const { ToInsert, IsCatalog } = this._item;
        // A stored product can be duplicated at any time in edit mode, but a new or catalogue one
        // exists only as form content, which must be changed and valid.
        return !(ToInsert || IsCatalog) || (this.ProductForm.dirty && this.ProductForm.valid);
    }

    /** A product that is only in the form yet is duplicated as the form has it. */
    OnProductDuplicate(): void {
        const { ToInsert, IsCatalog, place } = this._item;
        if (ToInsert || IsCatalog) this._ApplyFormData();
        const copy = this.editable.Copy();
        // The links to the origin are cut, so the copy stands as a product of its own. It opens
        // with status AC, a derived name and no price, which has to be entered.
        copy.CopyOf = copy.Catalog = null;
        const name = this.tr('@place_product_duplicate_name', [this.editable.name ?? '']);
        this._open(Object.assign(copy, { place, status: 'AC', name, price: null }));
    }

    /** A group can go when nothing lies in it any more. */
    get CanRemove(): boolean {
        const item = this._item;
        if (!this.EditMode || !item.IsPurchased || item.ToInsert) return false;
        if (this.kind !== 'group') return true;
        // Only purchased products count as content, so a group that holds nothing but other
        // records can still go.
        return !item.InCommit && !this.place.products.some(inside => inside.IsPurchased && inside.IsChild(item));
    }

    async OnRemove(): Promise<void> {
        const [title, message] = [`@place_${this.kind}_delete_confirm`, `@place_${this.kind}_delete_message`];
        // Held before the question is asked, so that the answer applies to the item named in it
        // even if the panel shows another by then.
        const item = this._item;
        if (!(await this._alert.Ask(this.tr(title), this.tr(message, [item.name ?? ''])))) return;
        // Edits are dropped and the panel closes before the removal is answered; an 'overtaken'
        // answer still reaches the user as a toast.
        this.Reset();
        this.ClosePanel();
        this._tell(await this._saver.Remove(this.place, item));
    }

    private _show(product: Product, anew = false): void {
        if (product === this._given && !anew) {
            // A product is saved as another one.
            if (this.kind !== 'product') this._FollowOthers();
            return;
        }
        // Both are set before `Reset`, because `_Fill` builds the form from `_item`, which prefers
        // `_shown`. This also lets go of a copy that was refused earlier.
        this._given = this._shown = product;
        this._editing = false;
        this.Reset();
        if (this._body) this._body.nativeElement.scrollTop = 0;
        // Of the shared catalogue's products only the price is unknown.
        if (product.ToInsert || product.IsCatalog) {
            // The inputs are view children and can't be reached until the template has been drawn,
            // hence the delay.
            this.Later(0, () => (product.IsCatalog ? this._price : this._name)?.SetFocus());
        }
    }
}
