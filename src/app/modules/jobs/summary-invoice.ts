import type { AccountInvoice } from '../model/account-invoice';
import type { Business } from '../model/business';
import { splitTax, sumCents } from '../model/values/price-parts';
import type { Ticket } from '../model/ticket';
import type { reportService } from '../report-service';

const SECOND_MS = 1000;

export interface SummaryInvoice {
    readonly tickets: readonly Ticket[];
    /** What they cost now: some may have been given back or opened again since they were settled. */
    readonly total: number;
    /** To whom it was written, whoever holds the account today; null for a person without an invoice address. */
    readonly client: Business | null;
    /** One for each tax rate of its tickets. */
    readonly taxes: readonly { readonly rate: number; readonly base: number; readonly tax: number }[];
}

/** What stands on an invoice over many tickets; null when its tickets can't be had. */
export async function summaryInvoice(
    reports: Pick<reportService, 'LoadCreatedTickets' | 'TicketObjects'>,
    payment: AccountInvoice,
): Promise<SummaryInvoice | null> {
    const { account, since, until } = payment;
    const place = account?.place ?? null;
    const end = new Date(Number(until) + SECOND_MS);
    const loaded = await reports.LoadCreatedTickets(place, since ?? end, end);
    if (!loaded) return null;
    // An invoice that was just made has no tickets on the server yet.
    const held = (place?.tickets ?? []).filter(({ invceac }) => invceac === payment);
    const known = new Set(held.map(({ objid }) => objid));
    const tickets = [...loaded.filter(({ objid }) => !known.has(objid)), ...held]
        .filter(ticket => ticket.IsValid && ticket.IsPaid && ticket.invceac === payment)
        .sort((one, other) => Number(one.created) - Number(other.created));
    const [first] = tickets;
    const whole = first?.objid && !first.change ? (await reports.TicketObjects([first.objid]))[0] : first;
    if (first && !whole) return null;
    const client = (whole?.change ?? account)?.client ?? null;
    return { tickets, client, total: sumCents(tickets, ({ price }) => price), taxes: taxesOf(tickets) };
}

function taxesOf(tickets: readonly Ticket[]): SummaryInvoice['taxes'] {
    const rates = [...new Set(tickets.map(({ taxrate }) => taxrate))].sort((one, other) => other - one);
    return rates.map(rate => {
        const taxed = tickets.filter(({ taxrate }) => taxrate === rate);
        const total = sumCents(taxed, ({ price }) => price);
        return { rate, ...splitTax(total, rate) };
    });
}
