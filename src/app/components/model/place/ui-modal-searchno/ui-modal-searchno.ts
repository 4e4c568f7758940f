/*
 * Looks up tables or products on each entry and closes with what was chosen. Search keeps the text
 * and fills the signal of the current target; the other signal stays empty as long as the target
 * does not change, so OnReturn can look at both. The dialog closes on a chosen table, on a chosen
 * product with amount 1, on return when one item matches exactly, or after a held press with the
 * amount that was asked for.
 */
import { ChangeDetectionStrategy, Component, Input, inject, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { DialogScreen } from '../../../../modules/common/dialog-screen';
import { overlayService } from '../../../../modules/common/overlay-service';
import { tableState } from '../../../../modules/floor/table-state';
import type { Place } from '../../../../modules/model/place';
import { Product } from '../../../../modules/model/product';
import type { ProductSelect } from '../../../../modules/model/product-select';
import type { QrCode } from '../../../../modules/model/qr-code';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiInput } from '../../../common/ui-input/ui-input';
import { FieldValue } from '../../../common/ui-keyboard/entry-text';
import { UiKeypad } from '../../../common/ui-keypad/ui-keypad';
import { UiPress } from '../../../common/ui-press/ui-press';
import { UiTitleBar } from '../../../common/ui-title-bar/ui-title-bar';
import { askAmount } from '../../product/ui-amount-modal/ask-amount';
import { TABLE_LOOKS } from '../../table/table-looks';
import { tableName } from '../../table/table-name';
import { Found, findProducts, findTables } from './find-by-number';

type Item = Product | ProductSelect;

/** What was found: a table, or a product with how many of it. */
export interface FoundNumber {
    /**
     * The dialog closes either with a qrcode alone or with a product and its amount, so a caller
     * can tell the result by the field that is present.
     */
    readonly qrcode?: QrCode;
    readonly product?: Item;
    readonly amount?: number;
}

/** Finds a table by its number, or a product by its code, while the digits are typed. */
@Component({
    selector: 'ui-modal-searchno',
    imports: [FormsModule, IonIcon, UiAmount, UiImage, UiInput, UiKeypad, UiPress, UiTitleBar],
    templateUrl: './ui-modal-searchno.html',
    styleUrl: './ui-modal-searchno.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiSearchNumberModal extends DialogScreen<FoundNumber> {
    @Input({ required: true }) place!: Place;
    @Input() target: 'prd' | 'tbl' = 'tbl';

    protected readonly typed = signal<string | null>(null);
    protected readonly products = signal<Found<Item>>({ matches: [], exact: null });
    protected readonly tables = signal<Found<QrCode>>({ matches: [], exact: null });
    private readonly _overlays = inject(overlayService);

    Search(value: FieldValue): void {
        // An entry that does not begin with a number, an empty one included, counts as nothing
        // typed and clears the results. parseFloat serves as a test here; the search gets the text
        // itself, so leading zeros in a typed text survive.
        const text = Number.isNaN(Number.parseFloat(String(value))) ? null : String(value);
        this.typed.set(text);
        if (this.target === 'prd') this.products.set(findProducts(this.place, text));
        else this.tables.set(findTables(this.place, text));
    }

    protected get found(): Found<unknown> {
        return this.target === 'prd' ? this.products() : this.tables();
    }

    protected nameOf(table: QrCode): string {
        return tableName(this, table);
    }

    protected look(table: QrCode): { readonly state: string; readonly icon: string; readonly text: string } {
        // The state picks both the look and the translation key, so a new state needs an entry in
        // TABLE_LOOKS and a text of its own.
        const state = tableState(table);
        return { ...TABLE_LOOKS[state], text: this.tr(`@qrcode_number_search_status_${state}`) };
    }

    /**
     * An item without a price gives null, which is different from a price of 0.
     */
    protected priceOf({ Price }: Item): number | null {
        return Price && Number(Price.Str);
    }

    OnSelectProduct(product: Item): void {
        this.Close({ product, amount: 1 });
    }

    OnSelectQrCode(qrcode: QrCode): void {
        this.Close({ qrcode });
    }

    OnReturn(): void {
        // An exact item needs a code that no other offered item shares. Return on "1" thus takes
        // table 1 even while 10 and 12 are listed too, and does nothing when the number is
        // incomplete or ambiguous.
        const [product, table] = [this.products().exact, this.tables().exact];
        if (product) this.OnSelectProduct(product);
        else if (table) this.OnSelectQrCode(table);
    }

    /** Their price or weight is asked for when they are ordered, one by one. */
    protected canHold(item: Item | null): boolean {
        // A ready-made choice is judged by the product it belongs to. Null, or a choice without a
        // product, cannot be held.
        const product = item instanceof Product ? item : item?.product;
        return Boolean(product && !product.IsWeighted && !product.MarketPrice);
    }

    /** A press that is held asks how many. */
    async OnPressed(product: Item): Promise<void> {
        const amount = await askAmount(this._overlays);
        // With no amount, or with 0, the dialog stays open and the search goes on.
        if (amount) this.Close({ product, amount });
    }
}
