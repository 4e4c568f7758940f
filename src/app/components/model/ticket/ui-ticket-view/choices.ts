/*
 * Builds the lists from which staff pick a pay account or a table, as texts with the object each
 * of them stands for. Accounts are sorted by name and tables by number, on filtered arrays, so the
 * lists of the place keep their own order.
 */
import { compareTexts } from '../../../../modules/common/compare-texts';
import type { PayAccount } from '../../../../modules/model/pay-account';
import type { Place } from '../../../../modules/model/place';
import { type QrCode, byNumber } from '../../../../modules/model/qr-code';

export interface Choice<T = PayAccount | QrCode | null> {
    readonly text: string;
    /** The company that pays: somebody with two of them has two accounts of one name. */
    readonly note?: string | null;
    readonly value: T;
}

/**
 * Invalid and blocked accounts are left out. `nameless` is shown for an account without a name.
 */
export function accountChoices(place: Place, nameless: string): Choice<PayAccount>[] {
    const open = place.payaccounts.filter(account => account.IsValid && !account.IsBlocked);
    const sorted = open.sort((one, other) => compareTexts(one.name, other.name));
    return sorted.map(value => {
        const { name, business } = value;
        // The company is left out when it only repeats the name.
        return { value, text: name || nameless, note: business === name ? null : business };
    });
}

/** The bar first, and then the tables by their numbers. */
export function tableChoices(place: Place, tr: (key: string, args?: string[]) => string): Choice<QrCode | null>[] {
    const tables = place.tables.filter(({ IsValid }) => IsValid).sort(byNumber);
    // Null is the value of the bar, as it has no code of its own; it is there even if the place
    // has no tables.
    const bar = { value: null, text: tr('@place_ticket_filter_table_bar') };
    return [
        bar,
        ...tables.map(value => ({ value, text: tr('@place_ticket_filter_table_number', [value.number ?? '']) })),
    ];
}
