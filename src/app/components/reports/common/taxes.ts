import { splitTax, sumCents, toCents } from '../../../modules/model/values/price-parts';
import type { Ticket } from '../../../modules/model/ticket';
import type { Texts } from './ticket-texts';

/** What was taxed at one rate. */
interface TaxPart {
    readonly rate: number;
    readonly base: number;
    readonly taxes: number;
}

/** What a report says of the taxes on its takings. */
export interface Taxes {
    readonly base: number;
    readonly taxes: number;
    /** That of all tickets; null where they differ. */
    readonly rate: number | null;
    /** Each rate by itself where they differ, as they are declared: the highest first. */
    readonly parts: readonly TaxPart[];
}

/** Adds up what each ticket's invoice says of its tax. */
export class TaxSums {
    private readonly _sums = new Map<number, { base: number; taxes: number }>();

    Add({ price, taxrate }: Pick<Ticket, 'price' | 'taxrate'>): void {
        const { base, tax } = splitTax(price ?? 0, taxrate);
        const sum = this._sums.get(taxrate);
        if (!sum) this._sums.set(taxrate, { base, taxes: tax });
        else {
            sum.base += base;
            sum.taxes += tax;
        }
    }

    /** Where nothing was sold, the rate is that of the venue. */
    Taxes(ownRate: number): Taxes {
        const parts = [...this._sums]
            .sort(([one], [other]) => other - one)
            .map(([rate, { base, taxes }]) => ({ rate, base: toCents(base), taxes: toCents(taxes) }));
        const isMixed = parts.length > 1;
        return {
            base: sumCents(parts, ({ base }) => base),
            taxes: sumCents(parts, ({ taxes }) => taxes),
            rate: isMixed ? null : (parts[0]?.rate ?? ownRate),
            parts: isMixed ? parts : [],
        };
    }
}

/** The name of a sum of taxes, with their rate when they have one. */
export const taxText = (texts: Texts, key: string, rate: number | null): string =>
    rate === null ? texts.tr('@place_reports_monthly_field_taxes') : texts.tr(key, [rate]);
