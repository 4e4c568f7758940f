/*
 * Turns the supplements and options of a venue into the lines that tell a guest what to expect.
 * factsOf puts the supplement line first, if one applies to the table, and then walks OPTIONS, so
 * the order of that table is the order of the lines. Titles and notes leave here as text keys with
 * their values beside them; nothing is translated.
 */
import type { SwitchOption } from '@wire/options';
import type { TextValue } from '../../../modules/common/language-service';
import type { Place } from '../../../modules/model/place';
import { toCents } from '../../../modules/model/values/price-parts';
import type { QrCode } from '../../../modules/model/qr-code';

/** A line that tells what to expect: a title and a note, each a text with its values. */
export interface Fact {
    readonly state: 'yes' | 'no' | 'care';
    readonly title: string;
    readonly note: string;
    readonly values: readonly TextValue[];
}

/**
 * Without values a text stands alone, and factsOf then fills in an empty list.
 */
type Texts = readonly [title: string, note: string, values?: readonly TextValue[]];

interface OptionTexts {
    readonly key: SwitchOption;
    on(place: Place, currency: string): Texts;
    readonly off?: Texts;
    readonly care?: true;
}

/**
 * An entry without `off` gives no line when its option is off, so prepayment is told of just where
 * it is asked for.
 */
const OPTIONS: readonly OptionTexts[] = [
    {
        key: 'optionTableService',
        on: () => ['@place_option_table_service_ok', '@place_option_table_service_ok_message'],
        off: ['@place_option_table_service_nok', '@place_option_table_service_nok_message'],
    },
    {
        key: 'optionPrePayment',
        on: () => ['@place_option_prepayment', '@place_option_prepayment_message'],
        care: true,
    },
    {
        key: 'optionCreditCard',
        // A minimum of zero or none at all picks the text that names no amount.
        on: ({ CardMinimum }, currency) =>
            CardMinimum
                ? ['@place_option_creditcard_ok', '@place_option_creditcard_min', [CardMinimum, currency]]
                : ['@place_option_creditcard_ok', '@place_option_creditcard_any'],
        off: ['@place_option_creditcard_nok', '@place_option_creditcard_nok_message'],
    },
    {
        key: 'optionPaypal',
        on: ({ PaypalMinimum }, currency) =>
            PaypalMinimum
                ? ['@place_option_paypal_ok', '@place_option_paypal_min', [PaypalMinimum, currency]]
                : ['@place_option_paypal_ok', '@place_option_paypal_any'],
        off: ['@place_option_paypal_nok', '@place_option_paypal_nok_message'],
    },
    {
        key: 'optionQrOrders',
        on: () => ['@place_option_qrorders_ok', '@place_option_qrorders_ok_message'],
        off: ['@place_option_qrorders_nok', '@place_option_qrorders_nok_message'],
    },
];

/** What the venue adds at this table; null when it depends on the order, and nothing when nothing is added. */
function extraPrice(place: Place, table: QrCode): string | null | undefined {
    const applied = place.extras.filter(extra => extra.IsValid && extra.IsActive && extra.ApplyToTable(table));
    if (!applied.length) return undefined;
    // One supplement of another type is enough: its share cannot be told yet, so a sum of the
    // others would mislead.
    if (applied.some(({ type }) => type !== 'TICKET')) return null;
    // A supplement without a price counts as zero.
    return toCents(applied.reduce((sum, { price }) => sum + (price ?? 0), 0)).toFixed(2);
}

/** The supplements of the table and the options of the venue that concern guests. */
export function factsOf(place: Place, table: QrCode, currency: string): Fact[] {
    const facts: Fact[] = [];
    const price = extraPrice(place, table);
    // Undefined means no line at all, while null still gives a line, with a note that names no
    // price.
    if (price !== undefined) {
        const [note, values] =
            price === null
                ? ['@place_option_applyextras_depend', []]
                : ['@place_option_applyextras_price', [price, currency]];
        facts.push({ state: 'care', title: '@place_option_applyextras', note, values });
    }
    for (const { key, on, off, care } of OPTIONS) {
        // A venue that has no row for an option gets no line for it, neither yes nor no.
        for (const option of place.options.filter(({ opkey }) => opkey === key)) {
            const texts = option.eval ? on(place, currency) : off;
            if (!texts) continue;
            const [title, note, values = []] = texts;
            // `care` goes before yes and no, so prepayment that is on shows as 'care'.
            facts.push({ state: care ? 'care' : option.eval ? 'yes' : 'no', title, note, values });
        }
    }
    return facts;
}
