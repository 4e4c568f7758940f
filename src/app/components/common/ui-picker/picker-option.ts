/** One choice of a list. */
export interface PickerOption {
    text: string;
    /** What the choice stands for; absent for an explicit choice of nothing. */
    value?: unknown;
    /** Markup shown in place of the text. User texts in it must be escaped. */
    html?: string;
    /** CSS classes of an icon before the text. */
    cssicon?: string;
    namedicon?: string;
    /** Written by the list while it is open. */
    isChecked?: boolean;
}

/** What a picker holds: with several choices `text` joins theirs and `value` is a list. */
export interface PickerValue {
    text: string;
    value?: unknown;
}

export function chosenValue(chosen: readonly PickerOption[], multiple: boolean): PickerValue | null {
    const text = chosen.map(option => option.text).join(', ');
    if (!text) return null;
    return { text, value: multiple ? chosen.map(({ value }) => value) : chosen[0].value };
}

export function samePick(one: PickerValue | null, other: PickerValue | null): boolean {
    if (!one || !other) return one === other;
    if (one.text !== other.text) return false;
    if (!Array.isArray(one.value) || !Array.isArray(other.value)) return one.value === other.value;
    const values = other.value;
    return one.value.length === values.length && one.value.every((value, at) => value === values[at]);
}
