/*
 * Builds the form in which a venue is edited, fills it from a stored venue and holds the rules its
 * values must pass. The key lists drive both building and filling, so a key added to one of the
 * flag or link lists gets its control and its value from the same place. The validators let empty
 * values pass; whether the tax data suffice is a separate question, answered by isFiscalComplete.
 */
import { AbstractControl, FormControl, FormGroup, ValidationErrors, Validators } from '@angular/forms';
import { TaxIdValidators } from '../../../../../modules/common/tax-id-validators';
import type { Address } from '../../../../../modules/model/address';
import type { Place } from '../../../../../modules/model/place';
import { hasName } from '../../../../common/has-name';
import { AddressValue, newAddress } from '../../../../common/ui-address/address-value';
import type { PickerValue } from '../../../../common/ui-picker/picker-option';
import type { VenueFile } from './venue-file';

/** The options of a venue that are on or off. */
export const FLAGS = [
    'optionCashModal',
    'optionExtendTicket',
    'optionExtendChange',
    'optionPrintLogo',
    'optionOpenCashpay',
    'optionOpenCardpay',
    'optionPrePayment',
    'optionQrOrders',
    'optionTableService',
    'optionTrackTicket',
    'optionProductCodes',
    'optionCreditCard',
    'optionPaypal',
    'optionPayAccount',
    'optionSiiEnabled',
    'optionBaiEnabled',
] as const;
export type Flag = (typeof FLAGS)[number];

/** Those that hold a number, as the text that the venue stores. */
export const NUMBERS = ['amountCreditCard', 'amountPaypal', 'optionTaxRate'] as const;

export const LINKS = ['homepage', 'facebook', 'twitter', 'instagram', 'tripadvisor'] as const;
export type Link = (typeof LINKS)[number];

export const NO_PHOTO = 'assets/image/place.png';

/**
 * A factory, since every field needs a control of its own.
 */
const text = () => new FormControl<string | null>(null);

/**
 * Calls the factory once per key, so no two keys share a control. The cast restores the key names,
 * which Object.fromEntries widens to plain strings.
 */
function each<Key extends string, Control>(keys: readonly Key[], control: () => Control): Record<Key, Control> {
    return Object.fromEntries(keys.map(key => [key, control()])) as Record<Key, Control>;
}

export function venueForm() {
    return new FormGroup({
        photo: text(),
        name: new FormControl<string | null>(null, hasName),
        business: text(),
        company: new FormControl(false, { nonNullable: true }),
        activity: new FormControl<PickerValue | null>(null),
        phone: text(),
        taxid: new FormControl<string | null>(null, checkTaxId),
        address: new FormControl<AddressValue | null>(null, Validators.required),
        fiscal: new FormControl<AddressValue | null>(null),
        description: text(),
        logo: text(),
        pdfmenu: new FormControl<VenueFile | null>(null),
        pemcert: new FormControl<VenueFile | null>(null),
        /** The certificate counts although it names somebody else. Stored nowhere. */
        forcepem: new FormControl(false, { nonNullable: true }),
        ...each(FLAGS, () => new FormControl(false, { nonNullable: true })),
        ...each(NUMBERS, () => new FormControl('0', { nonNullable: true })),
        ...each(LINKS, () => new FormControl<string | null>(null, checkUrl)),
    });
}
/**
 * Derived from the builder, so the type follows whenever a control is added.
 */
export type VenueForm = ReturnType<typeof venueForm>;

interface Fiscal {
    readonly business: string | null;
    readonly taxid: string | null;
    readonly fiscal: object | null;
}

/** Writes into the form what the venue holds. */
export function fillVenueForm(form: VenueForm, place: Place, activity: PickerValue | null): void {
    const { name, business, company, phone, taxid, description, logo } = place;
    // reset also makes the form pristine and untouched, so only what is edited afterwards counts
    // as a change. A control left out here would fall back to its default.
    form.reset({
        name,
        business,
        company,
        phone,
        taxid,
        description,
        logo,
        activity,
        photo: place.photo || NO_PHOTO,
        address: addressOf(place.address),
        fiscal: addressOf(place.fiscal),
        pdfmenu: place.PdfMenu,
        pemcert: place.PemCert,
        forcepem: false,
        ...Object.fromEntries(FLAGS.map(key => [key, place.GetConfigOption(key)])),
        optionBaiEnabled: place.SendBAIEnabled,
        amountCreditCard: String(place.CardMinimum),
        amountPaypal: String(place.PaypalMinimum),
        optionTaxRate: String(place.TaxRate),
        ...Object.fromEntries(LINKS.map(key => [key, place.GetPlaceLink(key)])),
    });
}

/**
 * Null stays null, so that the required address is reported as missing instead of passing as an
 * empty one. Otherwise the stored fields are laid over the defaults of a new address.
 */
function addressOf(address: Address | null): AddressValue | null {
    return address && { ...newAddress(), ...address.Info };
}

function checkTaxId({ value }: AbstractControl): ValidationErrors | null {
    return !value || TaxIdValidators.ValidateTaxId(value) ? null : { invalid: true };
}

function checkUrl({ value }: AbstractControl): ValidationErrors | null {
    return !value || isWebAddress(value) ? null : { url: true };
}

function isWebAddress(text: string): boolean {
    try {
        // URL throws on text without a scheme, such as 'bar', which the catch turns into false.
        // 'mailto:bar' does parse, but is turned down for its protocol.
        return ['http:', 'https:'].includes(new URL(text).protocol);
    } catch {
        return false;
    }
}

/** The business has all that a tax document names. */
export function isFiscalComplete({ business, taxid, fiscal }: Fiscal): boolean {
    // Text of blanks alone counts as missing. Of the fiscal address only its presence is tested,
    // not its fields.
    return Boolean(business?.trim() && taxid?.trim() && fiscal);
}
