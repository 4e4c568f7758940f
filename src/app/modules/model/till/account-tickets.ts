import { INVOICE_MAX_PRICE } from '@wire/taxes';
import type { AccountInvoice } from '../account-invoice';
import type { PayAccount } from '../pay-account';
import { sumCents, toCents } from '../values/price-parts';
import type { Ticket } from '../ticket';

const timeOf = (time: Date | null) => time?.getTime() ?? 0;

/** What an account owes, the oldest first. Every device of the staff holds the tickets that wait for their money. */
export function owedBy(account: PayAccount): Ticket[] {
    const owed = (account.place?.tickets ?? []).filter(
        ticket => ticket.account === account && ticket.IsValid && ticket.IsToPay,
    );
    return owed.sort((one, other) => timeOf(one.created) - timeOf(other.created));
}

/** What an account has paid, the newest first. Of a ticket that was `loaded` and lives here too, the living one counts. */
export function paidBy(account: PayAccount, loaded: readonly Ticket[]): Ticket[] {
    const { data, place } = account;
    const known = loaded.map(ticket => (data.storage.GetByRef('TICKET', ticket.objid!) as Ticket | null) ?? ticket);
    const paid = [...new Set([...known, ...(place?.tickets ?? [])])].filter(
        ticket => ticket.account === account && ticket.IsValid && !ticket.IsToPay,
    );
    return paid.sort((one, other) => timeOf(other.created) - timeOf(one.created));
}

/** A line of what was paid: a ticket, its own invoice, or the invoice over many. */
export type PaidRow =
    | { readonly kind: 'ticket' | 'invoice'; readonly time: number; readonly record: Ticket }
    | { readonly kind: 'payment'; readonly time: number; readonly record: AccountInvoice };

/** An invoice stands above the newest ticket that it covers. */
export function paidRows(account: PayAccount, paid: readonly Ticket[]): PaidRow[] {
    const rows: PaidRow[] = [
        ...paid.map(record => ({ kind: 'ticket' as const, time: timeOf(record.created), record })),
        ...paid.filter(hasOwnInvoice).map(record => ({
            kind: 'invoice' as const,
            time: timeOf(record.invoice?.created ?? record.paidon),
            record,
        })),
        ...account.invoices.map(record => ({ kind: 'payment' as const, time: timeOf(record.until), record })),
    ];
    const rank = ({ kind }: PaidRow) => (kind === 'ticket' ? 1 : 0);
    return rows.sort(
        (one, other) =>
            other.time - one.time ||
            rank(one) - rank(other) ||
            Number(other.record.objid ?? Infinity) - Number(one.record.objid ?? Infinity) ||
            0,
    );
}

export function yearAgo(): Date {
    const day = new Date();
    day.setFullYear(day.getFullYear() - 1);
    return day;
}

/** What an invoice over many tickets adds up to: some may have been opened again. Older tickets are not at hand. */
export function amountOf(invoice: AccountInvoice, paid: readonly Ticket[]): number | null {
    if (timeOf(invoice.since) < Number(yearAgo())) return invoice.amount;
    return sumCents(
        paid.filter(({ invceac }) => invceac === invoice),
        ({ price }) => price,
    );
}

/** Rows of the past come without their invoices, and tell by their client or number. */
function hasOwnInvoice({ invoice, invceno, invceac, client }: Ticket): boolean {
    return !invceac && (invoice !== null || Boolean(client) || Boolean(invceno?.startsWith('F')));
}

/**
 * The tickets that share an invoice each: of one month, and for less than what needs an invoice by itself. Those that do
 * are in none.
 */
export function invoiceGroups(tickets: readonly Ticket[]): Ticket[][] {
    const groups: Ticket[][] = [];
    let sum = 0;
    for (const ticket of tickets.filter(({ ToInvoice }) => !ToInvoice)) {
        const price = ticket.price ?? 0;
        const group = groups.at(-1);
        sum = toCents(sum + price);
        if (group && monthOf(group[0]) === monthOf(ticket) && sum < INVOICE_MAX_PRICE) group.push(ticket);
        else {
            groups.push([ticket]);
            sum = price;
        }
    }
    return groups;
}

/** By the clock of the venue. */
function monthOf({ created }: Ticket): number {
    return created ? created.getFullYear() * 12 + created.getMonth() : 0;
}
