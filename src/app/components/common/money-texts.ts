import { priceParts, toCents } from '../../modules/model/values/price-parts';

const PRINTED = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** "1234,50", as screens write amounts. A text that is no number stays as it is, with a decimal comma. */
export function moneyText(amount: number | string | null | undefined): string {
    const value = Number(amount ?? 0);
    if (Number.isNaN(value)) return String(amount).replace('.', ',');
    const { Str, Neg } = priceParts(value);
    return Neg ? `-${Str}` : Str;
}

/** "1,234.50", as the pages of the income and products reports write them. */
export const printedMoney = (amount: number): string => PRINTED.format(toCents(amount));

/** "1234.50", as the cash brief writes them. */
export const briefMoney = (amount: number): string => toCents(amount).toFixed(2);

/** "+ 12.50" or "- 12.50": cash that was moved by hand. */
export function movedMoney(amount: number | null): string {
    const sign = !amount ? '' : amount > 0 ? '+ ' : '- ';
    return sign + briefMoney(Math.abs(amount ?? 0));
}
