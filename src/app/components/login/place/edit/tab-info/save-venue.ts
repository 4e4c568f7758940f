import { TaxIdValidators } from '../../../../../modules/common/tax-id-validators';
import { Address } from '../../../../../modules/model/address';
import { PaypalInfo } from '../../../../../modules/model/paypal-info';
import type { Place } from '../../../../../modules/model/place';
import type { PickerOption } from '../../../../common/ui-picker/picker-option';
import type { AddressValue } from '../../../../common/ui-address/address-value';
import { FLAGS, LINKS, NO_PHOTO, NUMBERS, VenueForm, isFiscalComplete } from './venue-form';

const TAX_FLAGS = ['optionSiiEnabled', 'optionBaiEnabled'] as const;

/**
 * Writes into the venue what was changed in the form, and nothing else: others may have saved the rest meanwhile. A new
 * venue gets everything. The caller commits it.
 */
export function writeVenue(place: Place, form: VenueForm): void {
    const { controls } = form;
    const isNew = !place.IsCommited;
    const touched = (key: keyof typeof controls) => isNew || controls[key].dirty;
    const picture = (url: string | null) => (url === NO_PHOTO ? null : url);

    if (touched('photo')) place.photo = picture(controls.photo.value);
    if (touched('logo')) place.logo = controls.logo.value;
    for (const key of ['name', 'business', 'phone', 'description'] as const) {
        if (touched(key)) place[key] = controls[key].value;
    }
    if (touched('company')) place.company = controls.company.value;
    if (touched('activity')) {
        place.activity = ((controls.activity.value as PickerOption | null)?.value as string | undefined) ?? null;
    }
    // Tax documents take it as it stands.
    if (touched('taxid')) place.taxid = TaxIdValidators.ToTaxId(controls.taxid.value) ?? null;
    if (touched('address')) place.address = written(place, place.address, controls.address.value);
    if (touched('fiscal')) place.fiscal = written(place, place.fiscal, controls.fiscal.value);

    // Of the venue, not of the form: others may have set up the tax reports since it was filled.
    const complete = isFiscalComplete(place);
    for (const key of FLAGS) {
        const isTax = (TAX_FLAGS as readonly string[]).includes(key);
        if (isTax && !complete) {
            if (isNew || place.GetConfigOption(key)) place.SetConfigOption(key, false);
        } else if (touched(key)) place.SetConfigOption(key, controls[key].value);
    }
    for (const key of NUMBERS) if (touched(key)) place.SetConfigOption(key, controls[key].value);

    for (const key of ['pdfmenu', 'pemcert'] as const) {
        const file = controls[key].value;
        if (touched(key)) place.SetLink(key, file?.url ?? null, file?.base64 ?? null);
    }
    for (const key of LINKS) if (touched(key)) place.SetLink(key, controls[key].value, null);
}

function written(place: Place, address: Address | null, value: AddressValue | null): Address | null {
    if (!value) return null;
    const target = address ?? new Address(null, place.data);
    target.Data = value;
    return target;
}

export interface PaypalAccount {
    readonly email: string | null;
    readonly firstname: string | null;
    readonly lastname: string | null;
}

/** The account that guests' payments go to from now on, or none when the venue takes no such payments any more. */
export function writePaypal(place: Place, account: PaypalAccount | null): void {
    if (!account) {
        if (place.paypal) place.paypal.status = 'DE';
        return;
    }
    const record = place.paypal ?? new PaypalInfo(null, place.data);
    Object.assign(record, { place, status: 'AC', ...account });
    place.paypal = record;
}
