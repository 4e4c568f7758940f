import type { ClosedLine, ClosedTicket } from '../store/periods';

const METHODS: Readonly<Record<string, readonly string[]>> = {
    cash: ['PAYCASH', 'FORCEPAY', 'CASHPAY'],
    card: ['PAYCARD', 'CARDPAY'],
    paypal: ['PAYPAL'],
};

/** Adds in whole cents: sums of fractions drift. */
const sum = (amounts: readonly number[]): string =>
    (amounts.reduce((total, amount) => total + Math.round(amount * 100), 0) / 100).toFixed(2);

/** The figures of a till closing over the tickets of its period and their lines. */
export function totals(
    tickets: readonly ClosedTicket[],
    lines: readonly ClosedLine[],
): Record<string, string | number> {
    const completed = tickets.filter(({ isCancelled }) => !isCancelled);
    const sold = lines.filter(({ isCancelled }) => !isCancelled);
    const lost = lines.filter(({ isCancelled }) => isCancelled);
    const gifts = sold.filter(({ isFixed }) => isFixed);
    const taken = Object.entries(METHODS).map(([name, codes]) => {
        return [name, sum(completed.filter(({ payment }) => codes.includes(payment!)).map(({ price }) => price))];
    });
    return {
        ...(Object.fromEntries(taken) as Record<string, string>),
        tickets_completed_amount: completed.length,
        tickets_cancelled_amount: tickets.length - completed.length,
        items_completed_amount: sold.length,
        items_cancelled_amount: lost.length,
        items_onthehouse_amount: gifts.length,
        items_completed_income: sum(sold.map(({ charge }) => charge)),
        items_cancelled_income: sum(lost.map(({ price }) => price)),
        items_onthehouse_income: sum(gifts.map(({ price, charge }) => price - charge)),
        ticketsii_ok: tickets.filter(({ sii }) => sii).length,
        ticketsii_ko: tickets.filter(({ sii }) => !sii).length,
        ticketbai_ok: tickets.filter(({ bai }) => bai === true).length,
        ticketbai_ko: tickets.filter(({ bai }) => bai === false).length,
    };
}
