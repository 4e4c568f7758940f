/*
 * Turns planned orders into tickets with their lines, offers, supplements, payments and chained
 * change records. Writing goes in two passes. The first goes through the plans by the time they
 * were taken, writes the rows without invoice numbers and queues a callback for each number that
 * is due. The second runs the queue by billing time, so numbers follow the bills, and the tax
 * reports come last because they copy those numbers.
 */
import { TicketFlags, UnitEvents } from '@wire/flags';
import { invoiceNumber, type InvoiceLetter } from '@wire/invoice-numbers';
import { HOUR, localTime, MINUTE } from './local-time';
import { isOpen, type Bill, type Line } from './pricing';
import type { Random } from './random';
import { euros, type DemoRows } from './rows';
import { writeReport } from './tax-records';
import type { Client, Device, Extra, Table, Venue } from './venue';

/**
 * In percent. It is multiplied by 100 where it is written, because the formatter takes hundredths.
 */
const TAX_RATE = 10;

/** How a ticket stands at the end: still open, ready to be carried out, cancelled, charged to an account or paid. */
export type Ending =
    | { readonly kind: 'open' | 'ready' }
    | { readonly kind: 'cancelled' | 'charged'; readonly at: number }
    | { readonly kind: 'paid'; readonly at: number; readonly by: 'PAYCASH' | 'PAYCARD' | 'PAYPAL' };

/** One order before it is written. Amounts are whole cents. */
export interface Plan {
    readonly at: number;
    readonly table: Table | null;
    readonly device: Device;
    readonly bill: Bill;
    /** What the first round came to, when people ordered more later. */
    readonly firstRound: { readonly total: number; readonly moreAt: number } | null;
    readonly ending: Ending;
    readonly client: Client | null;
    /**
     * Id of the customer's account that the ticket belongs to, or null. It stays set once the
     * account is settled, and the summary invoices are grouped by it.
     */
    readonly account: number | null;
    /** The business whose summary invoice settled the ticket later. */
    readonly settledFor: Client | null;
}

/** A written ticket, as the till counts it. */
export interface Ticket {
    readonly id: number;
    readonly plan: Plan;
    readonly total: number;
}

interface AppliedExtra {
    readonly id: number;
    readonly charge: number;
}

/** The table supplements of an order, as the till applies them. */
function extrasOf(extras: readonly Extra[], table: Table | null, lines: readonly Line[], at: number): AppliedExtra[] {
    // Opening periods are compared in local time, at the moment the order was taken.
    const time = localTime(at);
    return extras.flatMap(({ id, extra, items }) => {
        const covered = lines.filter(
            ({ product }) => items.size === 0 || items.has(product.id) || items.has(product.group ?? 0),
        );
        // An order without a table has no area, so it matches just the supplements that name none.
        // A supplement that covers no line is dropped rather than written with a charge of zero.
        if (extra.area !== table?.area || covered.length === 0 || !isOpen(extra.periods ?? [], time)) return [];
        const charged = covered.reduce((sum, line) => sum + line.charge, 0);
        // The price is in cents for the first two types and a percentage for the third. With three
        // covered lines that come to 1250 cents, a fixed 50 for each item gives 150, and 10
        // percent gives 125.
        const byType = {
            TICKET: extra.price,
            ITEMFIXED: extra.price * covered.length,
            ITEMPCNT: Math.round((charged * extra.price) / 100),
        };
        return [{ id, charge: byType[extra.type] }];
    });
}

/** The next number of each letter in each series of a venue. */
export class Numbers {
    /**
     * Last number given out, keyed by series and letter together. One instance has to serve all
     * calls for a venue, since a new one starts again at 1.
     */
    private readonly _last = new Map<string, number>();

    next(series: string, letter: InvoiceLetter): string {
        const number = (this._last.get(series + letter) ?? 0) + 1;
        this._last.set(series + letter, number);
        return invoiceNumber(letter, number);
    }
}

const LINE_EVENTS = {
    open: UnitEvents.of('AC'),
    ready: UnitEvents.of('AC', 'RD'),
    charged: UnitEvents.of('AC', 'RD', 'PP'),
    paid: UnitEvents.of('AC', 'RD', 'PD'),
    cancelled: UnitEvents.of('AC', 'CC', 'DE'),
};
const TICKET_FLAGS = {
    open: TicketFlags.of('NewTicketPrinted'),
    ready: TicketFlags.of('NewTicketPrinted', 'TicketReady'),
    charged: TicketFlags.of('NewTicketPrinted', 'TicketReady', 'TicketToPay'),
    paid: TicketFlags.of('NewTicketPrinted', 'TicketReady', 'TicketPaid'),
    cancelled: TicketFlags.of('NewTicketPrinted', 'TicketReady', 'TicketPaid'),
};
const STATUS = { open: 'AC', ready: 'RD', charged: 'PP', paid: 'PD', cancelled: 'CC' };

/** Writes the tickets of a venue in the order in which they were taken, and numbers them without gaps. */
export function writeTickets(
    rows: DemoRows,
    random: Random,
    venue: Venue,
    plans: readonly Plan[],
    numbers: Numbers,
): Ticket[] {
    // Orders counted so far on each local day. The third order of 5 November 2026 becomes
    // 20261105-3, which is why the plans are sorted before they are mapped.
    const days = new Map<string, number>();
    // Work put off until all tickets are written. The sort is stable, so entries with the same
    // time run in the order in which they were queued.
    const billed: { at: number; number: () => void }[] = [];
    // Sorted as a copy, which leaves the caller's array in its order.
    const tickets = [...plans]
        .sort((a, b) => a.at - b.at)
        .map(plan => {
            const day = localTime(plan.at).date.replaceAll('-', '');
            const order = (days.get(day) ?? 0) + 1;
            days.set(day, order);
            return writeTicket(rows, random, venue, plan, `${day}-${order}`, numbers, billed);
        });
    // Each device counts in the order of its bills, which is not the order of the tickets.
    for (const { number } of billed.sort((a, b) => a.at - b.at)) number();
    return tickets;
}

function writeTicket(
    rows: DemoRows,
    random: Random,
    venue: Venue,
    plan: Plan,
    orderno: string,
    numbers: Numbers,
    billed: { at: number; number: () => void }[],
): Ticket {
    const { at, table, device, bill, ending, client, firstRound, settledFor } = plan;
    const { kind } = ending;
    const isGone = kind === 'cancelled';
    // A cancelled ticket loses its supplements and its total, while its first record below still
    // shows what the bill came to.
    const extras = isGone ? [] : extrasOf(venue.extras, table, bill.lines, at);
    const supplements = extras.reduce((sum, { charge }) => sum + charge, 0);
    const total = isGone ? 0 : bill.total + supplements;
    // The time of the last change: the ending if it has one, otherwise the second round, otherwise
    // the order itself.
    const last = 'at' in ending ? ending.at : (firstRound?.moreAt ?? at);
    const paid = ending.kind === 'paid' ? ending : null;
    // Cash is handed over in steps of five euros, rounded up: a total of 1230 cents gives 1500,
    // and one of 1500 stays as it is.
    const given = paid?.by === 'PAYCASH' ? Math.ceil(total / 500) * 500 : null;
    // One digit for each service, SII first. A venue that reports just to BAI gets 01.
    const sentto = (['SII', 'BAI'] as const).map(service => Number(venue.reportsTo.includes(service))).join('');
    const values = {
        status: STATUS[kind],
        place: venue.place,
        session: device.session,
        qrcode: table?.id,
        orderno,
        price: euros(total),
        refund: '0.00',
        taxrate: euros(TAX_RATE * 100),
        elapsed: 0,
        series: device.series,
        paidby: paid || kind === 'charged' ? device.session : null,
        paidon: paid?.at,
        payment: paid?.by ?? null,
        given: given === null ? null : euros(given),
        flags: TICKET_FLAGS[kind],
        client: client?.name,
        tmcommit: last,
        account: plan.account,
        sentto,
    };
    // A charged ticket names the account as its payment, although it has no time of payment yet.
    const ticket = rows.add('TICKET', at, kind === 'charged' ? { ...values, payment: 'PAYACCOUNT' } : values, last);
    writeLines(rows, ticket, plan, last);
    for (const { id, charge } of extras) {
        rows.add('TICKETEXTRA', at, { status: 'AC', extra: id, ticket, charge: euros(charge), refund: '0.00' }, last);
    }
    if (client) rows.add('TICKETINVOICE', at, { status: 'AC', ticket, client: client.id });
    if (paid?.by === 'PAYPAL') writePayment(rows, random, venue.place, ticket, total, paid.at);

    // The first record stands for the first round alone, but already carries the supplements of
    // the whole order. With a first round of 1200, a bill of 2000 and supplements of 100, it says
    // 1300 and the correction below says 2100.
    const records = [{ at, reason: 'F', total: (firstRound?.total ?? bill.total) + supplements, client }];
    // Starts the second record for a cancellation. In the other branch the totals can differ just
    // where there was a first round, as both sums are the same without one, so its time can be
    // read there without a check.
    if (isGone) records.push({ at: last, reason: 'C', total: 0, client });
    else if (total !== records[0].total) records.push({ at: firstRound!.moreAt, reason: 'P', total, client });
    // The invoice to the business repeats the full total and comes last in the chain.
    if (settledFor) records.push({ at: last, reason: 'I', total, client: settledFor });
    // Id of the record before, which links the records into a chain. The first one starts with
    // null.
    let prev: number | null = null;
    for (const record of records) {
        const change: number = writeChange(rows, ticket, prev, record, device.series);
        prev = change;
        // A cancellation draws no number of its own and is queued separately after the loop.
        if (record.reason === 'C') continue;
        // A correction takes R whether or not there is a client. Other records take F with a
        // client and T without.
        const letter = record.reason === 'P' ? 'R' : record.client ? 'F' : 'T';
        billed.push({
            at: record.at,
            // The ticket's number is overwritten by each later record, so it ends with the newest
            // one, while each record keeps its own.
            number: () => {
                const number = numbers.next(device.series, letter);
                rows.row('TICKET', ticket).invceno = number;
                rows.row('TICKETCHANGE', change).invoice = number;
            },
        });
    }
    if (isGone) {
        // A cancellation keeps the number of what it cancels.
        const cancelled = prev!;
        // Read when the queue runs, not now: the ticket has no number until the entry of its first
        // record has run. That entry is queued earlier and is not later in time, so it comes
        // first.
        const number = (): void =>
            void (rows.row('TICKETCHANGE', cancelled).invoice = rows.row('TICKET', ticket).invceno);
        billed.push({ at: last, number });
    }
    // Infinity places the report behind all numbers of all tickets. Two such entries compare as
    // NaN, which the sort treats as equal.
    if (venue.reportsTo.length > 0)
        billed.push({ at: Infinity, number: () => writeReport(rows, random, venue, ticket) });
    return { id: ticket, plan, total };
}

function writeLines(rows: DemoRows, ticket: number, { at, bill, ending }: Plan, last: number): void {
    const isGone = ending.kind === 'cancelled';
    const status = isGone ? 'DE' : 'AC';
    // The ids keep the order of the bill's offers, because a line refers to its offer by position.
    const offers = bill.offers.map(({ offer, charge }) => {
        const amounts = { charge: euros(isGone ? 0 : charge), refund: '0.00', fixed: false };
        return rows.add('TICKETOFFER', at, { status, offer: offer.id, ticket, ...amounts }, last);
    });
    for (const line of bill.lines) {
        // A cancelled line keeps its price and loses its charge, so the rows still show what it
        // was worth.
        const values = {
            status,
            product: line.product.id,
            offer: line.offer === null ? null : offers[line.offer],
            ticket,
            price: euros(line.price),
            charge: euros(isGone ? 0 : line.charge),
            fixed: line.fixed,
            weight: line.weight,
            flags: LINE_EVENTS[ending.kind],
            comments: line.comments,
        };
        const product = rows.add('TICKETPRODUCT', at, values, last);
        for (const option of line.options) rows.add('TICKETOPTION', at, { product, prodopt: option.id });
    }
}

function writeChange(
    rows: DemoRows,
    ticket: number,
    prev: number | null,
    { at, reason, total, client }: { at: number; reason: string; total: number; client: Client | null },
    series: string,
): number {
    // Totals include the tax, so the base is divided out: 1000 cents give 909.09, written as 909,
    // and taxes of 90.91, written as 91. The two rounded amounts add up to the total again.
    const base = total / (1 + TAX_RATE / 100);
    const amounts = { total: euros(total), base: euros(Math.round(base)), taxes: euros(Math.round(total - base)) };
    const rate = euros(TAX_RATE * 100);
    return rows.add('TICKETCHANGE', at, { ticket, prev, reason, series, ...amounts, rate, client: client?.id });
}

function writePayment(rows: DemoRows, random: Random, place: number, ticket: number, total: number, at: number): void {
    const payment = rows.add('PAYMENT', at, {
        status: 'DN',
        source: place,
        ticket,
        payer: `cliente${random.int(100, 999)}@correo.example`,
        reason: 'TICKET',
        amount: euros(total),
        currency: 'EUR',
        txnid: `DEMO${random.digits(13)}`,
    });
    // The payment needs the ticket's id and the ticket the payment's, so this side of the link is
    // filled in afterwards.
    rows.row('TICKET', ticket).paypal = payment;
}

/** A ticket at a table is paid after the meal, one at the bar soon. */
export function stay(random: Random, table: Table | null): number {
    return table ? random.int(20, 75) * MINUTE : random.int(2, 14) * MINUTE;
}

/**
 * Equals the upper end of a stay at a table, 75 minutes, and has to follow if that range grows.
 */
export const LONGEST_STAY = 1.25 * HOUR;
