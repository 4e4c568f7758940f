import { methodOf, type PaymentCode } from '@wire/payments';
import { isCalledOff } from '@wire/statuses';
import { sumCents } from '../../src/app/modules/model/values/price-parts';
import type { ClosedUnit, ClosedTicket } from '../store/periods';
import type { Row } from '../store/store';

const sum = <T>(items: readonly T[], amountOf: (item: T) => number): string => sumCents(items, amountOf).toFixed(2);

/** What a ticket adds to the takings of a closing. */
export function takenFor({ status, payment, price }: Row): number {
    const isTaken = !isCalledOff(status) && payment && methodOf(payment as string) !== 'PAYACCOUNT';
    return isTaken ? Number(price) : 0;
}

/** The part of that which lies in the till. */
export const cashFor = (ticket: Row): number =>
    ticket.payment && methodOf(ticket.payment as string) === 'PAYCASH' ? takenFor(ticket) : 0;

/** The figures of a till closing over the tickets of its period and their units. */
export function totals(
    tickets: readonly ClosedTicket[],
    units: readonly ClosedUnit[],
): Record<string, string | number> {
    const completed = tickets.filter(({ isCancelled }) => !isCancelled);
    const sold = units.filter(({ isCancelled }) => !isCancelled);
    // One that another has replaced, with a note or at another price, has not disappeared.
    const lost = units.filter(({ isCancelled, price }) => isCancelled && price > 0);
    const gifts = sold.filter(({ isFixed }) => isFixed);
    const takenBy = (method: PaymentCode): string => {
        const paid = completed.filter(({ payment }) => payment && methodOf(payment) === method);
        return sum(paid, ({ price }) => price);
    };
    return {
        cash: takenBy('PAYCASH'),
        card: takenBy('PAYCARD'),
        paypal: takenBy('PAYPAL'),
        tickets_completed_amount: completed.length,
        tickets_cancelled_amount: tickets.length - completed.length,
        items_completed_amount: sold.length,
        items_cancelled_amount: lost.length,
        items_onthehouse_amount: gifts.length,
        items_completed_income: sum(sold, ({ charge }) => charge),
        items_cancelled_income: sum(lost, ({ price }) => price),
        items_onthehouse_income: sum(gifts, ({ price, charge }) => price - charge),
        ticketsii_ok: tickets.filter(({ sii }) => sii).length,
        ticketsii_ko: tickets.filter(({ sii }) => !sii).length,
        ticketbai_ok: tickets.filter(({ bai }) => bai === true).length,
        ticketbai_ko: tickets.filter(({ bai }) => bai === false).length,
    };
}
