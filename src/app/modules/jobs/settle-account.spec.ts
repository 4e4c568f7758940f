/*
 * Runs settleAccount over an in-memory bar and checks the two ways out of it: everything owed is
 * paid under numbered invoices, or nothing has changed. The cases build an account with owing,
 * take what it owes from owedBy, and hand debtOf of those tickets to settleAccount as the agreed
 * sum. Afterwards they look at the same ticket objects, since these are changed in place. Further
 * cases cover how invoiceGroups splits the debts, and which tickets paidBy and owedBy still count
 * once one was reopened, moved or loaded a second time.
 */
import { expect, it } from 'vitest';
import { amountOf, invoiceGroups, owedBy, paidBy, paidRows } from '../model/till/account-tickets';
import type { PayAccount } from '../model/pay-account';
import { openBar } from '../model/testing/test-bar';
import { Ticket } from '../model/ticket';
import * as staff from '../model/orders/ticket-actions';
import { debtOf, settleAccount } from './settle-account';
import { summaryInvoice } from './summary-invoice';

/** An account that owes these amounts, each since a day. */
function owing(...debts: [day: string, price: number][]) {
    // The place starts without tickets; the account must be applied before any charge, since each
    // ticket refers to it as account 3.
    const { data, place } = openBar();
    data.Apply(
        { table: 'PAYACCOUNT', objid: '3', place: '1', status: 'AC', name: 'Peña', client: '4' },
        { table: 'INVOICEBUSINESS', objid: '4', place: '1', status: 'AC', name: 'Peña' },
        { table: 'PLACE', objid: '1', status: 'AC', accounts: ['3'] },
    );
    const charge = (day: string, price: number) => {
        // Ids count up from 100 by the tickets that the place holds already: the first charge is
        // 100, the next 101. This works only because each charge also adds its ticket to the place
        // before the next one.
        const objid = String(100 + place.tickets.length);
        const fields = { status: 'PP', payment: 'PAYACCOUNT', account: '3', price: price.toFixed(2), invceno: 'T1' };
        data.Apply({ table: 'TICKET', objid, place: '1', created: `${day} 12:00:00`, ...fields });
        data.Apply({ table: 'PLACE', objid: '1', status: 'AC', tickets: [objid] });
        return data.Get<Ticket>('TICKET', objid);
    };
    for (const debt of debts) charge(...debt);
    return { data, place, account: data.Get<PayAccount>('PAYACCOUNT', '3'), charge };
}

// Each row gives the debts and the prices expected in each group. In the first, 1200 + 1000 + 900
// would be 3100, so 900 opens a new group, and 50 stands alone because it is of February. In the
// second, the four amounts make exactly 3000.00, which is already too much for one invoice. A
// single ticket of 3000 appears in no group, yet 100 and 200 around it stay together.
it.each<[string, [string, number][], number[][]]>([
    [
        'a month and less than 3000 share an invoice',
        [
            ['2026-01-10', 1200],
            ['2026-01-15', 1000],
            ['2026-01-20', 900],
            ['2026-02-02', 50],
        ],
        [[1200, 1000], [900], [50]],
    ],
    [
        'cents decide, not their rounding errors',
        [
            ['2026-01-10', 1060.81],
            ['2026-01-11', 1087.09],
            ['2026-01-12', 454.52],
            ['2026-01-13', 397.58],
        ],
        [[1060.81, 1087.09, 454.52], [397.58]],
    ],
    [
        'a ticket that needs its own invoice parts no group',
        [
            ['2026-01-10', 100],
            ['2026-01-11', 3000],
            ['2026-01-12', 200],
        ],
        [[100, 200]],
    ],
    [
        'a new year is a new month',
        [
            ['2025-12-31', 1],
            ['2026-01-01', 2],
        ],
        [[1], [2]],
    ],
])('%s', (_name, debts, expected) => {
    const groups = invoiceGroups(owedBy(owing(...debts).account));
    expect(groups.map(group => group.map(({ price }) => price))).toEqual(expected);
});

it('settles everything at once, in numbered invoices', async () => {
    const { data, account } = owing(
        ['2026-01-10', 100],
        ['2026-01-11', 3000],
        ['2026-02-01', 0.1],
        ['2026-02-02', 0.7],
    );
    // Taken before settling, because owedBy gives nothing afterwards and the checks below need
    // these very objects.
    const tickets = owedBy(account);
    expect(await settleAccount(data, account, debtOf(tickets), 'PAYCARD')).toBe('settled');
    // Two invoices for four tickets: the one of 3000 is in neither. January and February are kept
    // apart, and 0.1 + 0.7 must give 0.8, where plain floating point addition gives
    // 0.7999999999999999.
    expect(account.invoices.map(({ amount, invoice }) => [amount, invoice])).toEqual([
        [100, 'A00000001'],
        [0.8, 'A00000002'],
    ]);
    expect(tickets.map(({ status, payment }) => [status, payment])).toEqual(tickets.map(() => ['PD', 'PAYCARD']));
    // A ticket has either a share in an account invoice or an invoice of its own that names the
    // client, never both. Here only the one of 3000 has its own.
    expect(tickets.map(({ invceac, invoice }) => [invceac?.amount, invoice?.client?.name])).toEqual([
        [100, undefined],
        [undefined, 'Peña'],
        [0.8, undefined],
        [0.8, undefined],
    ]);
    expect(owedBy(account)).toEqual([]);
    const kinds = paidRows(account, paidBy(account, [])).map(({ kind }) => kind);
    expect(kinds).toEqual(['invoice', 'payment', 'ticket', 'ticket', 'ticket', 'payment', 'ticket']);
});

it('a settled ticket that is opened again belongs to its customer no more, nor to the invoice', async () => {
    const today = new Date().toISOString().slice(0, 10);
    const { data, account } = owing([today, 100], [today, 20]);
    const [kept, reopened] = owedBy(account);
    await settleAccount(data, account, debtOf([kept, reopened]), 'PAYCARD');
    // Reopened and paid in cash, the ticket counts as paid again, so being paid can't be what
    // keeps it off the invoice; its link to the invoice has to be gone.
    staff.reopen(reopened);
    staff.pay(reopened, 'PAYCASH');
    expect([kept.Client?.name, reopened.Client]).toEqual(['Peña', null]);
    // The server still answers with both tickets, so summaryInvoice has to leave out the reopened
    // one itself.
    const reports = { LoadCreatedTickets: async () => [kept, reopened], TicketObjects: async () => [kept] };
    const paper = await summaryInvoice(reports, account.invoices[0]);
    // The invoice was made over 100 + 20 = 120; what it shows now is summed from the tickets that
    // are left, which gives 100.
    expect([paper!.tickets, paper!.total]).toEqual([[kept], 100]);
    expect(amountOf(account.invoices[0], paidBy(account, []))).toBe(100);
});

// The parameter is the client in the ticket's recorded change: nobody, or business 5. The account
// itself belongs to business 4 in both runs.
it.each([null, '5'])(
    'a settled ticket is not invoiced anew to who holds the account later (client then: %s)',
    client => {
        const { data, account } = owing(['2026-01-10', 100]);
        const [ticket] = owedBy(account);
        const objid = ticket.objid!;
        // The settlement comes in as data here, not through settleAccount: the ticket that was
        // owed turns into a paid one with an invoice and a change.
        data.Apply(
            { table: 'INVOICEBUSINESS', objid: '5', place: '1', status: 'AC', name: 'Then' },
            { table: 'ACCOUNTINVOICE', objid: '6', account: '3', amount: '100.00', invoice: 'A00000001' },
            { table: 'TICKETCHANGE', objid: '20', ticket: objid, reason: 'F', total: '100.00', client },
            { table: 'TICKET', objid, status: 'PD', price: '100.00', account: '3', invceac: '6', changes: ['20'] },
        );
        expect(ticket.invceac?.account?.client?.name).toBe('Peña');
        // The client in the change differs from the account's present one, and that difference
        // alone must not give a reason for another change.
        expect(ticket.change!.Reason).toBeNull();
    },
);

it('shows a paid ticket that was loaded and lives here too once, as it is now', () => {
    const { data, account, charge } = owing();
    const [paid, moved] = [charge('2026-01-10', 100), charge('2026-01-11', 50)];
    paid.payment = 'PAYCASH';
    // Separate copies with the ids 99, 100 and 101, all saying paid by card on account 3. The
    // place holds tickets 100 and 101 itself, in a newer state; 99 exists only as a copy.
    const older = ['99', paid.objid, moved.objid].map(objid => {
        const ticket = new Ticket(objid, data, { volatile: true });
        ticket.FromData({ table: 'TICKET', objid, status: 'PD', payment: 'PAYCARD', account: '3' } as never);
        return ticket;
    });
    moved.account = null;
    // Ticket 100 appears once, as the held object paid in cash. The copy of 101 still names the
    // account, but the held one has left it, so neither is listed. Only 99 is taken from the
    // loaded ones.
    expect(paidBy(account, older)).toEqual([paid, older[0]]);
});

it('settles nothing when something was charged meanwhile, or when there is no number', async () => {
    const { data, account, charge } = owing(['2026-01-10', 100]);
    // Charges 5 more after settleAccount has gathered its tickets and before its work runs, the
    // gap in which another device could do so.
    const InTransaction: typeof data.InTransaction = work => {
        charge('2026-01-11', 5);
        return data.InTransaction(work);
    };
    expect(await settleAccount({ InTransaction }, account, debtOf(owedBy(account)), 'PAYCASH')).toBe('overtaken');
    // The debt is compared before a number is drawn, so a settlement that was overtaken uses up
    // none.
    expect(data.numbers.A).toBe(0);
    data.NextInvoice = async () => null;
    // The debt is read anew and now covers 100 and 5, so it agrees, and the lack of a number is
    // what ends this try.
    expect(await settleAccount(data, account, debtOf(owedBy(account)), 'PAYCASH')).toBe('refused');
    expect([owedBy(account).length, account.invoices.length]).toEqual([2, 0]);
});

it('leaves everything owed after a refused settlement, which can be made again', async () => {
    const { data, account } = owing(['2026-01-10', 100], ['2026-01-11', 3000]);
    const tickets = owedBy(account);
    // The work runs to its end and changes the tickets, but the transaction then reports failure.
    // This reaches the part of settleAccount that takes everything back.
    data.refuses = true;
    expect(await settleAccount(data, account, debtOf(tickets), 'PAYCASH')).toBe('refused');
    expect([owedBy(account), account.invoices]).toEqual([tickets, []]);
    expect(tickets.map(({ payment, paidon, invceac }) => [payment, paidon, invceac])).toEqual(
        tickets.map(() => ['PAYACCOUNT', null, null]),
    );
    data.refuses = false;
    // The same debt text fits again, since taking back leaves ids and prices as they were. One
    // invoice at the end, not two, shows that the one of the first try was removed.
    expect(await settleAccount(data, account, debtOf(tickets), 'PAYCASH')).toBe('settled');
    expect([owedBy(account), account.invoices.length]).toEqual([[], 1]);
});

it('takes a ticket off the account that another device has moved to another one', () => {
    const { data, account, charge } = owing(['2026-01-10', 100]);
    const loaded = Object.assign(charge('2026-01-12', 7));
    // Comes in as a change from elsewhere would, and alters the ticket that the place holds.
    data.Apply({ table: 'TICKET', objid: loaded.objid!, place: '1', status: 'PD', payment: 'PAYCASH', account: null });
    // Only the 100 is still owed. Passing the moved ticket in as a loaded one doesn't bring it
    // back either.
    expect([owedBy(account).length, paidBy(account, [loaded])]).toEqual([1, []]);
});
