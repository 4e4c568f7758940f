/** What a person can type as an amount or a number, and what it means. Values are decimal text with a point. */

export type FieldValue = string | number | null;

/** More digits than this can't be held exactly. */
const MAX_DIGITS = 14;

export function isEmptyValue(value: unknown): boolean {
    return value === null || value === undefined || value === '' || value === 0;
}

/** A host that keeps numbers gives back what was just typed; taking it would lose a point typed last. */
export function isEcho(value: unknown, held: FieldValue): boolean {
    return typeof value === 'number' && typeof held === 'string' && held !== '' && Number(held) === value;
}

export function withPoint(text: string): string {
    return text.replace(',', '.');
}

/** The digits of an amount in cents, from which the entry goes on: 3.5 gives "350". */
export function centsText(value: FieldValue): string {
    return isEmptyValue(value) ? '' : amountLabel(value).replace('.', '');
}

/** The amount of some digits read as cents, written with no more decimals than needed, or null for other text. */
export function amountOfCents(cents: string): string | null {
    const amount = Number(cents) / 100;
    return Number.isFinite(amount) ? String(amount) : null;
}

/** The digits after an edit; null when there are more than an amount can hold. */
export function editedCents(cents: string, digits: string): string | null {
    const trimmed = digits.replace(/^0+(?=\d)/, '');
    if (trimmed.length > MAX_DIGITS) return null;
    // The sign stays: in most fields a minus can't be typed, and its loss would turn a refund into a charge.
    return cents.startsWith('-') && Number(trimmed) > 0 ? `-${trimmed}` : trimmed;
}

/** An amount as the field shows it, always with two decimals. */
export function amountLabel(value: FieldValue): string {
    if (value === null || value === '') return '';
    const amount = Number(withPoint(String(value)));
    return Number.isFinite(amount) ? amount.toFixed(2) : '';
}

/** The text of a number field after an edit, or null when the edit leaves something that can't become a number. */
export function editedNumber(text: string, signed: boolean): string | null {
    const number = withPoint(text.trim());
    return (signed ? /^-?\d*\.?\d*$/ : /^\d*\.?\d*$/).test(number) ? number : null;
}

/** The value of a number field's text: a lone sign or point is no number yet. */
export function numberOfText(text: string): string | null {
    return text === '' || /\d/.test(text) ? text : null;
}

/** An amount that was typed, with its two decimals; null where there is none. */
export function priceText(value: FieldValue | undefined): string | null {
    const amount = parseFloat(withPoint(String(value ?? '')));
    return Number.isNaN(amount) ? null : amount.toFixed(2);
}
