import { AccountInvoice } from '../model/account-invoice';
import { invoiceGroups, owedBy } from '../model/till/account-tickets';
import type { DataObject } from '../model/base/data-object';
import type { PayAccount } from '../model/pay-account';
import { sumCents } from '../model/values/price-parts';
import type { PaymentCode, Ticket } from '../model/ticket';
import { TicketInvoice } from '../model/ticket-invoice';

interface Data {
    InTransaction(
        work: (transaction: { SendCommit(item: DataObject): void }) => unknown,
        force?: boolean,
    ): Promise<boolean>;
}

/** How a settlement ended: done, refused, or not begun because the account owes something else by now. */
export type Settled = 'settled' | 'refused' | 'overtaken';

/** What was agreed to be paid: another device may charge a ticket, or change one, at any time. */
export const debtOf = (tickets: readonly Ticket[]) => tickets.map(({ objref, price }) => `${objref} ${price}`).join();

/** The customer has paid all that the account owes, which was `debt`. */
export async function settleAccount(
    data: Data,
    account: PayAccount,
    debt: string,
    method: PaymentCode,
): Promise<Settled> {
    const tickets = owedBy(account);
    const groups = invoiceGroups(tickets);
    const invoices = groups.map(group => newInvoice(account, group));
    const isAgreed = () => debtOf(owedBy(account)) === debt;
    let settled = 'overtaken' as Settled;
    const isSent = await data.InTransaction(async transaction => {
        if (!isAgreed()) return;
        // All numbers come before any ticket changes: without one nothing may count as paid.
        for (const invoice of invoices) if (!(await invoice.SetInvoiceNumber())) return void (settled = 'refused');
        if (!isAgreed()) return;
        settled = 'settled';
        for (const [at, group] of groups.entries()) {
            account.AddInvoice(invoices[at]);
            for (const ticket of group) ticket.invceac = invoices[at];
        }
        for (const ticket of tickets) {
            if (ticket.ToInvoice) ticket.invoice = ownInvoice(ticket, account);
            // The account stays on the ticket: without it the payment would print a receipt.
            ticket.payment = method;
        }
        for (const item of [account, ...tickets]) transaction.SendCommit(item);
    }, true);
    if (isSent || settled !== 'settled') return settled;
    for (const invoice of invoices) account.DelChild('invoices', invoice);
    for (const ticket of tickets) oweAgain(ticket);
    return 'refused';
}

/** The payment could not be handed on. What was numbered for it stays so, for another try. */
function oweAgain(ticket: Ticket): void {
    for (const item of ticket.products) item.DelEvent('PD');
    ticket.invceac = null;
    ticket.payment = 'PAYACCOUNT';
    ticket.paidon = null;
}

function newInvoice(account: PayAccount, tickets: readonly Ticket[]): AccountInvoice {
    const invoice = new AccountInvoice(null, account.data);
    const [since, until] = [tickets[0].created, tickets.at(-1)!.created];
    return Object.assign(invoice, { account, since, until, amount: sumCents(tickets, ({ price }) => price) });
}

function ownInvoice(ticket: Ticket, { client }: PayAccount): TicketInvoice {
    return Object.assign(new TicketInvoice(null, ticket.data), { ticket, client, status: 'AC' });
}
