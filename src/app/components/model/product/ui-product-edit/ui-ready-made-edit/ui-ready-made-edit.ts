/*
 * Edits one ready-made choice of a product's options, with its name, photo, code and description.
 * `_Fill` loads the record into the form and into a new `ReadyMadeOptions`, which holds the picks
 * until `_Save` writes both back to `select` and adds that to the product. The result stays on the
 * product handed in; `onClose` tells the surrounding view whether something changed.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { GenericUtils } from '../../../../../modules/common/generic-utils';
import type { Place } from '../../../../../modules/model/place';
import type { Product } from '../../../../../modules/model/product';
import type { ProductCategory } from '../../../../../modules/model/product-category';
import type { ProductOption } from '../../../../../modules/model/product-option';
import type { ProductSelect } from '../../../../../modules/model/product-select';
import { hasName } from '../../../../common/has-name';
import { EditForm } from '../../../../common/edit-form';
import { IonIcon } from '../../../../common/staff-icons';
import { UiAmount } from '../../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../../common/ui-image/ui-image';
import { UiInput } from '../../../../common/ui-input/ui-input';
import { UiTextarea } from '../../../../common/ui-textarea/ui-textarea';
import { ReadyMadeOptions } from './ready-made-options';

const NO_PHOTO = 'assets/image/product.png';
const CODE_LENGTH = 8;

/** A ready-made choice of a product's options, under a name of its own. */
@Component({
    selector: 'ui-ready-made-edit',
    imports: [IonIcon, ReactiveFormsModule, UiAmount, UiImage, UiInput, UiTextarea],
    templateUrl: './ui-ready-made-edit.html',
    styleUrl: './ui-ready-made-edit.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiReadyMadeEdit extends EditForm {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) select!: ProductSelect;
    /** The working copy. */
    @Input({ required: true }) product!: Product;

    /** The view is done; true when the product has changed. */
    @Output() readonly onClose = new EventEmitter<boolean>();

    readonly OneClickForm = new FormGroup({
        photo: new FormControl<string | null>(null),
        name: new FormControl<string | null>(null, hasName),
        code: new FormControl<string | null>(null, Validators.maxLength(CODE_LENGTH)),
        description: new FormControl<string | null>(null),
    });
    protected readonly _form = this.OneClickForm;
    protected readonly codelength = CODE_LENGTH;
    protected readonly normalize = GenericUtils.Normalize;
    protected choice!: ReadyMadeOptions;

    constructor() {
        super();
        // Another choice, or a refresh of this one, fills the form again from the record.
        this.FollowHeld(
            () => this.select,
            select => select.OnRefresh,
            () => this.Refill(),
        );
    }

    protected _Fill(): void {
        const { select } = this;
        const { name, code, description } = select;
        // Built anew on each fill, so picks that were not saved are gone afterwards.
        this.choice = new ReadyMadeOptions(this.product, select);
        this.OneClickForm.reset({ photo: select.avatar ?? NO_PHOTO, name, code, description });
    }

    protected get isNew(): boolean {
        // A choice counts as new until `_Save` or another caller has added it to the product's
        // `selects`.
        return !this.product.selects.includes(this.select);
    }

    /** What is recorded, not what is being chosen. */
    protected get recorded(): number {
        return Number(this.select.Price.Str);
    }

    OnOptionSelected(category: ProductCategory, option: ProductOption): void {
        this.choice.Choose(category, option);
        const { name } = this.OneClickForm.controls;
        // The first pick lends its name to a choice without one: picking 'Rice' with an empty
        // field gives 'Rice', and later picks leave that alone.
        if (!name.value) name.setValue(option.name);
        // The picks live in `choice`, outside the form, so the change has to be reported by hand.
        this.MarkChanged();
    }

    async OnOneClickAccept(): Promise<void> {
        if (await this.Save()) this.onClose.emit(true);
    }

    protected async _Save(): Promise<boolean> {
        const { select, choice } = this;
        const { photo, name, code, description } = this.OneClickForm.getRawValue();
        Object.assign(select, { photo, name, description });
        // Asked after the assignment above, so it judges the new photo; the placeholder is stored
        // as no photo.
        if (!select.hasPhoto || photo === NO_PHOTO) select.photo = select.base64 = null;
        // While the place uses no product codes, the code already recorded is left as it is.
        if (this.place.ProductCodes) select.code = code;
        const chosen = choice.Options;
        // The loop walks over a copy of the list, since `DelSelection` may shorten the original on
        // the way and entries would be skipped. Whatever is missing from `choice.Options` goes,
        // including picks that the constructor of `ReadyMadeOptions` left out.
        for (const { option } of [...select.options]) if (!chosen.includes(option!)) select.DelSelection(option!);
        for (const option of chosen) select.AddSelection(option);
        this.product.AddSelect(select);
        // Nothing is sent from here, so there is no answer that could turn this into a failure.
        return true;
    }

    async OnCancel(): Promise<void> {
        // Closes with false, so the surrounding view has no change to take over; if `MayClose`
        // says no, the view stays open with its contents.
        if (await this.MayClose()) this.onClose.emit(false);
    }

    async OnOneClickRemove(): Promise<void> {
        const [title, message] = ['@place_select_delete_confirm', '@place_select_delete_message'];
        if (!(await this._alert.Ask(this.tr(title), this.tr(message, [this.select.name ?? ''])))) return;
        this.product.DelSelect(this.select);
        // Removal counts as a change to the product, hence true, just as after a save.
        this.onClose.emit(true);
    }
}
