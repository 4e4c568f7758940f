/*
 * Edits a supplement: its type, its tables, its periods and the products it is for. The base
 * editor supplies the shared controls and the saving, and calls back into this class to fill the
 * form, to follow product changes and to write the form into a copy of the record. Tables and
 * products are chosen in pickers that open through two signals and hand their result back to the
 * form. Links are made or copied for the new record, so that the old record keeps its own.
 */
import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, Input, ViewChild, signal } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import type { Extra, ExtraType } from '../../../../modules/model/extra';
import { ExtraPeriod } from '../../../../modules/model/extra-period';
import type { ExtraProduct } from '../../../../modules/model/extra-product';
import { ExtraQrCode } from '../../../../modules/model/extra-qr-code';
import type { PeriodData } from '../../../../modules/model/period-data';
import { QrCode, byNumber } from '../../../../modules/model/qr-code';
import { IonIcon } from '../../../common/staff-icons';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiInput } from '../../../common/ui-input/ui-input';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';
import { UiTextarea } from '../../../common/ui-textarea/ui-textarea';
import { UiPeriod } from '../../period/ui-period/ui-period';
import type { ProductLink } from '../../place/ui-product-select/picked-products';
import { UiProductSelect } from '../../place/ui-product-select/ui-product-select';
import { UiTableSelect } from '../../table/ui-table-select/ui-table-select';
import { UiProductEntry } from '../../product/ui-product-entry/ui-product-entry';
import { TimedEditor } from '../../timed/timed-editor';

/** How a supplement is charged, and what its amount is. */
const TYPES: readonly { type: ExtraType; id: string; label: string; title: string; placeholder: string }[] = [
    {
        type: 'TICKET',
        id: 'extraedit-ticket-radio',
        label: '@place_extra_type_fixed_per_ticket',
        title: '@place_extra_input_price_ticket',
        placeholder: '@place_extra_input_price_ph',
    },
    {
        type: 'ITEMFIXED',
        id: 'extraedit-itemfixed-radio',
        label: '@place_extra_type_fixed_per_item',
        title: '@place_extra_input_price_fixed',
        placeholder: '@place_extra_input_price_ph',
    },
    {
        type: 'ITEMPCNT',
        id: 'extraedit-itempercent-input',
        label: '@place_extra_type_percent_per_item',
        title: '@place_extra_input_percent',
        placeholder: '@place_extra_input_percent_ph',
    },
];

/** A charge that a venue adds to what is ordered at some of its tables. */
@Component({
    selector: 'ui-extra-edit',
    imports: [
        IonIcon,
        NgTemplateOutlet,
        ReactiveFormsModule,
        UiImage,
        UiInput,
        UiPanelBar,
        UiPeriod,
        UiProductEntry,
        UiProductSelect,
        UiTableSelect,
        UiTextarea,
    ],
    templateUrl: './ui-extra-edit.html',
    styleUrl: '../../timed/timed-editor.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiExtraEdit extends TimedEditor<Extra> {
    @Input({ required: true }) extra!: Extra;

    @ViewChild('picker') private readonly _picker?: UiProductSelect | UiTableSelect;
    /**
     * The table list starts empty and so invalid. The products have no check at first, which fits
     * allprd starting as true; OnAllprdChange sets the check that suits the current value.
     */
    readonly ExtraForm = new FormGroup({
        ...this.controls,
        type: new FormControl<ExtraType | null>(null, Validators.required),
        tables: new FormControl<readonly QrCode[]>([], { nonNullable: true, validators: filled }),
        allprd: new FormControl(true, { nonNullable: true }),
        products: new FormControl<readonly ExtraProduct[]>([], { nonNullable: true }),
    });
    protected readonly _form = this.ExtraForm;
    protected readonly types = TYPES;
    protected readonly _noPhoto = 'assets/image/extra.png';
    protected readonly _removal = { title: '@place_extra_delete_confirm', message: '@place_extra_delete_message' };
    /**
     * Being arrow functions, these three keep their `this` when they are handed on as plain
     * values.
     */
    protected readonly showTables = () => this.OnShowTables();
    protected readonly showProducts = () => this.OnShowProducts();
    protected readonly addPeriod = () => this.OnAddPeriod();
    /**
     * Null is what the OnHide methods set, so an empty list still differs from a closed picker.
     */
    protected readonly SelectTables = signal<readonly QrCode[] | null>(null);
    protected readonly SelectProducts = signal<ExtraProduct[] | null>(null);

    protected get _given(): Extra {
        return this.extra;
    }

    protected get _all(): readonly Extra[] {
        return this.place.extras;
    }

    /**
     * A choice in an open picker reaches the form only through OnAddTables or OnAddProducts, so
     * the form alone wouldn't show it as a change.
     */
    override get IsChanged(): boolean {
        return super.IsChanged || (this._picker?.IsChanged ?? false);
    }

    protected override _Fill(): void {
        super._Fill();
        const { type, tables, allprd, products } = this.ExtraForm.controls;
        const shown = this._shown;
        // Has to come before OnTypeChange below: enabling the group also enables allprd, which a
        // TICKET supplement must then lock again.
        if (this.IsOwner) this.ExtraForm.enable();
        else this.ExtraForm.disable();
        type.setValue(shown.type);
        // Links that are no longer valid or have no table are dropped. The result is a new array,
        // so sorting it doesn't reorder the record's own list.
        tables.setValue(shown.tables.flatMap(({ IsValid, qrcode }) => (IsValid && qrcode) || []).sort(byNumber));
        allprd.setValue(shown.allprd);
        // Saving writes the new record into each link, so the form works on copies and the links
        // of the shown record stay untouched.
        products.setValue(shown.products.map(link => link.Copy()));
        this.OnHideTables();
        this.OnHideProducts();
        this.OnTypeChange();
        this.OnAllprdChange();
    }

    /** What is charged once for the whole order can't be limited to some products. */
    OnTypeChange(): void {
        // TICKET ticks allprd and locks it. Any other type unlocks it for an owner but leaves the
        // tick, so going from TICKET to ITEMPCNT still means all products until somebody unticks
        // it. Without the owner check, this would reopen one control of a form that _Fill has
        // disabled.
        const { type, allprd } = this.ExtraForm.controls;
        if (type.value === 'TICKET') {
            allprd.setValue(true);
            allprd.disable();
            this.OnAllprdChange();
        } else if (this.IsOwner) allprd.enable();
        this.Redraw();
    }

    /**
     * Makes the product list required only while allprd is off. Changing validators doesn't check
     * the present value again, so that is done explicitly: unticking with an empty list makes the
     * form invalid at once, and ticking again clears the error.
     */
    OnAllprdChange(): void {
        const { allprd, products } = this.ExtraForm.controls;
        products.setValidators(allprd.value ? null : filled);
        products.updateValueAndValidity();
    }

    // Tables and products

    OnShowTables(): void {
        this.SelectTables.set(this.ExtraForm.controls.tables.value);
    }

    OnHideTables(): void {
        this.SelectTables.set(null);
    }

    OnAddTables(tables: readonly QrCode[]): void {
        // Sorts a copy, as the list that came in is read-only and belongs to the caller.
        this.OnHideTables();
        this._SetList(this.ExtraForm.controls.tables, [...tables].sort(byNumber));
    }

    OnShowProducts(): void {
        // The array is new, but the links in it are the same objects that the form holds.
        this.SelectProducts.set([...this.ExtraForm.controls.products.value]);
    }

    OnHideProducts(): void {
        this.SelectProducts.set(null);
    }

    OnAddProducts(links: ProductLink[]): void {
        this.OnHideProducts();
        this._SetList(this.ExtraForm.controls.products, links as ExtraProduct[]);
    }

    // Saving

    protected _NewPeriod(): PeriodData {
        return new ExtraPeriod(null, this._data);
    }

    protected _AddToPlace(copy: Extra): void {
        this.place.AddExtra(copy);
    }

    /**
     * Removes the links that _Follows rejects. If none is left while allprd is off, the product
     * list becomes invalid and needs a new choice.
     */
    protected _FollowProducts(): void {
        const { products } = this.ExtraForm.controls;
        products.setValue(products.value.filter(link => this._Follows(link)));
        this.OnTypeChange();
        this.OnAllprdChange();
    }

    protected _Apply(copy: Extra): void {
        // A disabled control is left out of the group's value, so each control is read directly;
        // allprd thus still gives true for a TICKET supplement.
        const { type, allday, periods, tables, allprd, products } = this.ExtraForm.controls;
        copy.type = type.value;
        copy.allprd = allprd.value;
        // The form may still hold periods entered before allday was ticked; they are not saved.
        // The products are treated the same way under allprd.
        this._ApplyPeriods(copy, 'extra', allday.value ? [] : periods.value);
        this._ApplyTables(copy, tables.value);
        this._ApplyProducts(copy, allprd.value ? [] : products.value);
    }

    /**
     * Brings the links of the copy in line with the chosen tables. With links to tables 12 and 5
     * and a choice of 12 and 7, the link to 12 stays, 7 gets a new link and the link to 5 becomes
     * 'DE'.
     */
    private _ApplyTables(copy: Extra, tables: readonly QrCode[]): void {
        for (const qrcode of tables) {
            if (copy.tables.some(link => link.qrcode === qrcode)) continue;
            const link = new ExtraQrCode(null, this._data);
            // The link gets its table and supplement before it is added, so the copy never holds a
            // half-filled one.
            copy.AddTable(Object.assign(link, { status: 'AC', qrcode, extra: copy }));
        }
        // Goes through a copy of the list, so a link that leaves it on its change of status can't
        // make the loop skip the next. A link without a table matches no choice and is struck out
        // too.
        for (const link of [...copy.tables]) if (!tables.includes(link.qrcode!)) link.status = 'DE';
        for (const { qrcode } of copy.tables) qrcode?.DoRefresh('EXTRA');
    }

    /**
     * Unlike with the tables, no link of the copy is kept: the chosen links are added and all
     * earlier ones struck out. An empty choice therefore just clears the products.
     */
    private _ApplyProducts(copy: Extra, links: readonly ExtraProduct[]): void {
        // Taken before anything is added; otherwise the second loop would also strike out the new
        // links.
        const before = [...copy.products];
        for (const link of links) copy.AddProduct(Object.assign(link, { extra: copy }));
        for (const link of before) link.status = 'DE';
        for (const { product } of copy.products) product?.DoRefresh('EXTRA');
    }
}

/**
 * Can stand below the class that uses it, because field initialisers run when an editor is
 * created, after the whole module has been evaluated.
 */
const filled = ({ value }: { value: readonly unknown[] }) => (value.length ? null : { required: true });
