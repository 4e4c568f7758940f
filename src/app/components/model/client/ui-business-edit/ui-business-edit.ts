/*
 * Edits the name, tax number and address of an invoice's client, proposes known clients, and looks
 * up postal code and province for a changed address. Values go from `business` into the form
 * through `_load`; each change of the form runs `_report`, which writes a valid form back into the
 * same object and tells the host whether it is valid. `_address` and `_isMoved` tie the address to
 * the two fields that depend on it, and both have to be set before the form's values, because
 * validation reads `_isMoved` while these are being set.
 */
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    Output,
    SimpleChanges,
    inject,
    signal,
} from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { AbstractControl, FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { geocodeService } from '../../../../modules/common/geocode-service';
import { languageSupport } from '../../../../modules/common/language-support';
import { TaxIdValidators } from '../../../../modules/common/tax-id-validators';
import type { Business } from '../../../../modules/model/business';
import type { Place } from '../../../../modules/model/place';
import type { WrittenClient } from '../../../../modules/model/tax/invoice-client';
import { hasName } from '../../../common/has-name';
import { UiInput } from '../../../common/ui-input/ui-input';
import { UiBusinessThumbnail } from '../ui-business-thumbnail/ui-business-thumbnail';

const MOST_PROPOSALS = 10;

type Field = 'merchantName' | 'merchantTaxid';

const textOf = (control: AbstractControl<string | null>) => control.value?.trim().toLowerCase() ?? '';

/**
 * What `ToTaxId` turns into nothing passes here; an empty field is reported by
 * `Validators.required` beside it.
 */
const isTaxId = ({ value }: AbstractControl<string | null>) =>
    !TaxIdValidators.ToTaxId(value) || TaxIdValidators.ValidateTaxId(value) ? null : { invalid: true };

/** To whom an invoice is written. What is typed goes into a client that the host owns and saves. */
@Component({
    selector: 'ui-business-edit',
    imports: [NgTemplateOutlet, ReactiveFormsModule, UiBusinessThumbnail, UiInput],
    templateUrl: './ui-business-edit.html',
    styleUrl: './ui-business-edit.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiBusinessEdit extends languageSupport implements OnChanges {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) business!: Business;
    /** Also those who have an account with the venue may be chosen. */
    @Input() accounts = true;
    @Input() readonly = false;

    /** Something was typed or chosen; whether all of it is right. */
    @Output('onChange') readonly onChanged = new EventEmitter<boolean>();

    private readonly _geocode = inject(geocodeService);
    /** Where the typed address lies has to be known. */
    private _isMoved = false;
    /** The address whose postal code stands in the form. */
    private _address = '';
    /**
     * Reads `_isMoved` at each validation, so a change of the flag takes effect only when the
     * controls are validated again.
     */
    private readonly _placed = (control: AbstractControl) => (this._isMoved ? Validators.required(control) : null);

    readonly BusinessForm = new FormGroup({
        merchantName: new FormControl<string | null>(null, hasName),
        merchantTaxid: new FormControl<string | null>(null, [Validators.required, isTaxId]),
        merchantAddress: new FormControl<string | null>(null),
        merchantPostal: new FormControl<string | null>(null, this._placed),
        merchantRegion: new FormControl<string | null>(null, this._placed),
    });

    /** Where clients are proposed: below the field that was edited last. */
    private readonly _edited = signal<Field | null>(null);

    constructor() {
        super();
        // Also fires when the code itself sets values, so a loaded or chosen client is reported
        // like a typed one.
        this.Follow(this.BusinessForm.valueChanges, () => this._report());
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('CLIENT'),
        );
    }

    ngOnChanges({ business, readonly }: SimpleChanges): void {
        // Once somebody has typed or chosen, another `business` no longer replaces what stands in
        // the form.
        if (business && !this.BusinessForm.dirty) {
            this._load(this.business);
            this.BusinessForm.markAsPristine();
        }
        if (!readonly) return;
        if (this.readonly) this.BusinessForm.disable();
        else this.BusinessForm.enable();
    }

    get Clients(): readonly Business[] {
        // The client being edited is left out, as it would otherwise be proposed to itself.
        return this.place.clients.filter(client => {
            return client.IsValid && client !== this.business && (this.accounts || !client.IsPayAccount);
        });
    }

    get BusinessOptions(): readonly Business[] {
        const { merchantName, merchantTaxid } = this.BusinessForm.controls;
        const [name, taxid] = [textOf(merchantName), textOf(merchantTaxid)];
        if (!name && !taxid) return [];
        const has = (text: string | null, part: string) => (text ?? '').toLowerCase().includes(part);
        // Both fields have to match, and an empty one matches everyone: "ol" with no tax number
        // finds "Olmo".
        return this.Clients.filter(client => has(client.name, name) && has(client.taxid, taxid)).slice(
            0,
            MOST_PROPOSALS,
        );
    }

    /** The clients proposed below a field. One that matches a complete form has been chosen already. */
    Autocomplete(field: Field): readonly Business[] {
        if (this._edited() !== field) return [];
        const found = this.BusinessOptions;
        return found.length === 1 && this.BusinessForm.valid ? [] : found;
    }

    protected AutocompleteOptions(field: Field): void {
        // Merely entering a field proposes nothing; its text has to have been changed.
        if (this.BusinessForm.controls[field].dirty) this._edited.set(field);
    }

    OnSelect(client: Business): void {
        // Marked first, so that a later `business` input does not overwrite the choice. The values
        // are copied through the form into `business`; the chosen client itself is not changed.
        this.BusinessForm.markAsDirty();
        this._load(client);
        this._edited.set(null);
    }

    /** Another address lies elsewhere. Whatever is typed meanwhile is the person's own. */
    async OnAddressChanged(): Promise<void> {
        const { merchantAddress, merchantPostal, merchantRegion } = this.BusinessForm.controls;
        const address = merchantAddress.value?.trim() ?? '';
        // Leaving the field with the same address keeps the code and province, also those typed by
        // hand.
        if (address === this._address) return;
        this._address = address;
        this._isMoved = address !== '';
        // With a new address the emptied fields are required at once, so the form is invalid and
        // `business` keeps its last valid values until both are filled.
        this.BusinessForm.patchValue({ merchantPostal: '', merchantRegion: '' });
        if (!address) return;
        const found = await this._geocode.ResolveAddress(address);
        // The address may have changed again during the lookup; an answer for the earlier one is
        // dropped.
        if (!found || address !== this._address) return;
        const { level1, level2 } = found.area;
        if (!merchantPostal.value) merchantPostal.setValue(found.postal_code ?? '');
        // The narrower area goes first: 'Bizkaia' is taken before 'País Vasco', which serves only
        // where there is no second level.
        if (!merchantRegion.value) merchantRegion.setValue(level2 || level1 || '');
    }

    private _load({ name, taxid, address, postalcode, region }: WrittenClient): void {
        // A loaded address counts as known: it starts no lookup, and a client without postal code
        // or province can still be valid.
        this._address = address?.trim() ?? '';
        this._isMoved = false;
        this.BusinessForm.setValue({
            merchantName: name,
            merchantTaxid: taxid,
            merchantAddress: address,
            merchantPostal: postalcode,
            merchantRegion: region,
        });
    }

    private _report(): void {
        const { value, valid } = this.BusinessForm;
        // An invalid form leaves `business` as it last was, and the host hears only false. A
        // disabled form is not valid in Angular either, so a read-only one writes nothing.
        if (valid) {
            Object.assign(this.business, {
                name: value.merchantName!.trim(),
                taxid: TaxIdValidators.ToTaxId(value.merchantTaxid),
                address: value.merchantAddress?.trim() || null,
                postalcode: value.merchantPostal?.trim() || null,
                region: value.merchantRegion?.trim() || null,
            });
        }
        this.onChanged.emit(valid);
    }
}
