/*
 * Derives the till's books from tickets that are already written. Day by day it writes cash
 * movements, then a closing with totals over the tickets settled since the closing before, and
 * links the movements to it. Paid account tickets are gathered into summary invoices in a separate
 * pass. Amounts are summed in cents and formatted just when a row is written.
 */
import { DAY, HOUR, MINUTE, onDayOf } from './local-time';
import type { Random } from './random';
import { euros, type DemoRows } from './rows';
import type { Numbers, Ticket } from './tickets';
import type { Venue } from './venue';

/**
 * In cents: 150 euros of change at the start of a day.
 */
const FLOAT = 15_000;

/** When the till of a day is closed: half past midnight. A day may have an hour more or less. */
const closingOf = (day: number): number => onDayOf(day + 1.5 * DAY, 30 * MINUTE);

/** The time that puts a ticket into a closing, or null while it is open. */
function settledAt({ plan: { ending } }: Ticket): number | null {
    // Charged tickets count as open here. They enter a closing once their account has been settled
    // and their ending is a payment.
    return ending.kind === 'paid' || ending.kind === 'cancelled' ? ending.at : null;
}

/** Closes the till of every past day, with its cash movements and totals, and opens it today. */
export function writeTill(
    rows: DemoRows,
    random: Random,
    venue: Venue,
    tickets: readonly Ticket[],
    days: readonly number[],
    now: number,
): void {
    // End of the closing before. Zero lets the first closing take in whatever was settled earlier.
    let since = 0;
    for (const day of days) {
        const morning = onDayOf(day, 7.75 * HOUR);
        // Leaving the loop at the first morning still to come relies on days in ascending order.
        if (morning >= now) break;
        // A day and a half after a midnight is about noon of the next day, even when the clocks
        // change, so the closing falls on the right date.
        const end = closingOf(day);
        const { session } = random.pick(venue.devices);
        const move = (at: number, concept: string, cents: number): { id: number; cents: number } => {
            return {
                id: rows.add('CASHCHANGE', at, { session, place: venue.place, concept, amount: euros(cents) }),
                cents,
            };
        };
        // Written before the check below, so that today has its change in the till but no closing
        // yet.
        const moves = [move(morning, 'Cambio inicial', FLOAT)];
        if (end > now) break;
        if (random.chance(0.4)) moves.push(move(morning + 2 * HOUR, 'Pan y bollería', -random.int(1800, 4200)));
        if (random.chance(0.2)) moves.push(move(morning + 4 * HOUR, 'Hielo', -random.int(6, 18) * 100));
        // The start belongs to the period and the end does not. A ticket settled exactly at
        // closing time goes into the next closing, and none is counted twice.
        const period = tickets.filter(ticket => {
            const at = settledAt(ticket);
            return at !== null && at >= since && at < end;
        });
        const takings = cashOf(period);
        // Takes out the takings and what is left of the change. With 15000 of change, 1000 spent
        // on ice and takings of 42000, it is -56000; the movements then sum to -42000, which
        // cancels out the takings.
        moves.push(
            move(
                end - MINUTE,
                'Retirada a la caja fuerte',
                -(takings + moves.reduce((sum, { cents }) => sum + cents, 0)),
            ),
        );
        const cash = moves.reduce((sum, { cents }) => sum + cents, 0);
        const audit = rows.add('AUDIT', end, { place: venue.place, session, cash: euros(cash) });
        // The movements were written before the closing existed, so they get its id now.
        for (const { id } of moves) rows.row('CASHCHANGE', id).audit = audit;
        rows.add('AUDITINFO', end, { audit, ...totals(period, venue) });
        since = end;
    }
}

/**
 * Counts paid tickets alone, and by the ticket's total, which includes supplements.
 */
function paidBy(tickets: readonly Ticket[], method: string): number {
    return tickets
        .filter(({ plan: { ending } }) => ending.kind === 'paid' && ending.by === method)
        .reduce((sum, { total }) => sum + total, 0);
}

const cashOf = (tickets: readonly Ticket[]): number => paidBy(tickets, 'PAYCASH');

function totals(tickets: readonly Ticket[], venue: Venue): Record<string, string | number> {
    const cancelled = tickets.filter(({ plan }) => plan.ending.kind === 'cancelled');
    const completed = tickets.filter(({ plan }) => plan.ending.kind !== 'cancelled');
    const sold = completed.flatMap(({ plan }) => plan.bill.lines);
    const lost = cancelled.flatMap(({ plan }) => plan.bill.lines);
    // A line with a fixed charge counts as on the house, and its income is what was given up: a
    // price of 250 charged at 0 adds 250.
    const gifts = sold.filter(({ fixed }) => fixed);
    const accepted = (service: 'SII' | 'BAI'): number => (venue.reportsTo.includes(service) ? tickets.length : 0);
    return {
        cash: euros(cashOf(tickets)),
        card: euros(paidBy(tickets, 'PAYCARD')),
        paypal: euros(paidBy(tickets, 'PAYPAL')),
        tickets_completed_amount: completed.length,
        tickets_cancelled_amount: cancelled.length,
        items_completed_amount: sold.length,
        items_cancelled_amount: lost.length,
        items_onthehouse_amount: gifts.length,
        items_completed_income: euros(sold.reduce((sum, { charge }) => sum + charge, 0)),
        items_cancelled_income: euros(lost.reduce((sum, { price }) => sum + price, 0)),
        items_onthehouse_income: euros(gifts.reduce((sum, { price, charge }) => sum + price - charge, 0)),
        ticketsii_ok: accepted('SII'),
        ticketsii_ko: tickets.length - accepted('SII'),
        ticketbai_ok: accepted('BAI'),
        ticketbai_ko: 0,
    };
}

/** Settled accounts: one summary invoice for each account and month, named by its tickets. */
export function writeAccountInvoices(rows: DemoRows, tickets: readonly Ticket[], numbers: Numbers): void {
    const groups = new Map<string, Ticket[]>();
    for (const ticket of tickets) {
        const { account, ending, at } = ticket.plan;
        if (account === null || ending.kind !== 'paid') continue;
        // Tickets share an invoice when they were settled at the same instant, on the same
        // account, and taken in the same month by UTC.
        const key = `${ending.at} ${account} ${new Date(at).toISOString().slice(0, 7)}`;
        groups.set(key, [...(groups.get(key) ?? []), ticket]);
    }
    for (const settled of groups.values()) {
        // The first and last ticket of a group give the invoice its period, so the tickets must
        // arrive in the order in which they were taken.
        const { plan } = settled[0];
        const { series } = plan.device;
        // Groups hold paid tickets alone, so the second choice just satisfies the type.
        const at = plan.ending.kind === 'paid' ? plan.ending.at : plan.at;
        const invoice = rows.add('ACCOUNTINVOICE', at, {
            account: plan.account,
            since: plan.at,
            until: settled.at(-1)!.plan.at,
            series,
            invoice: numbers.next(series, 'A'),
            amount: euros(settled.reduce((sum, { total }) => sum + total, 0)),
        });
        for (const { id } of settled) rows.row('TICKET', id).invceac = invoice;
    }
}
