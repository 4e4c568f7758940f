import type { Texts } from './ticket-texts';

/** The rate at which all were taxed; null where they differ. Where there are none, it is that of the venue. */
export function commonRate(rates: ReadonlySet<number>, own: number): number | null {
    const [first = own] = rates;
    return rates.size > 1 ? null : first;
}

/** The name of a sum of taxes, with their rate when they have one. */
export const taxText = (texts: Texts, key: string, rate: number | null): string =>
    rate === null ? texts.tr('@place_reports_monthly_field_taxes') : texts.tr(key, [rate]);
