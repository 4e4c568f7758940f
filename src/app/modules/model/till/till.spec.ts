/*
 * Runs closings, cash movements, pay accounts and payments on model objects that are built from
 * server rows. Before each test, data and place are made anew, so nothing carries over. A test
 * feeds rows of text through Apply, fetches the objects with Get, in some cases changes them as
 * the app would, and then looks at closingReport, at the objects or at what a commit has put into
 * data.committed.
 */
import { beforeEach, expect, it } from 'vitest';
import { AccountInvoice } from '../account-invoice';
import { Audit } from '../audit';
import { CashChange } from '../cash-change';
import type { PayAccount } from '../pay-account';
import type { Payment } from '../payment';
import type { Place } from '../place';
import { TestSurroundings } from '../testing/test-surroundings';
import { closeTill, closingReport } from './till';

let data: TestSurroundings;
let place: Place;

beforeEach(() => {
    data = new TestSurroundings();
    // The venue names its closing, movement and tickets by id before their rows exist; a test
    // supplies just the rows it needs.
    data.Apply({
        table: 'PLACE',
        objid: '1',
        status: 'AC',
        audits: ['5'],
        cashchange: ['6'],
        tickets: ['10', '11', '12', '13', '14'],
    });
    place = data.Get<Place>('PLACE', '1');
});

it('a till closing sums up what was paid and cancelled since the one before, to the cent', async () => {
    const item = { table: 'TICKETPRODUCT', status: 'AC', fixed: '0' } as const;
    // Ticket 10 was paid in the very second of the last closing and still belongs to the new
    // period; 13 was paid one second earlier and stays out, so card is 0. Ticket 14 has no paidon,
    // and 12 counts as cancelled.
    data.Apply(
        { table: 'AUDIT', objid: '5', place: '1', created: '2026-12-31 02:00:00' },
        { table: 'CASHCHANGE', objid: '6', place: '1', amount: '-20.00', device: '77', created: '2026-12-31 12:00:00' },
        { ...item, objid: '20', ticket: '10', price: '0.10', charge: '0.10' },
        { ...item, objid: '21', ticket: '10', price: '10.00', charge: '0.00', fixed: '1' },
        { ...item, objid: '22', ticket: '11', price: '0.70', charge: '0.70' },
        { ...item, objid: '23', ticket: '12', price: '4.00', charge: '4.00' },
        {
            table: 'TICKET',
            objid: '10',
            place: '1',
            status: 'PD',
            payment: 'CASHPAY',
            price: '0.10',
            paidon: '2026-12-31 02:00:00',
            products: ['20', '21'],
        },
        {
            table: 'TICKET',
            objid: '11',
            place: '1',
            status: 'PD',
            payment: 'PAYCASH',
            price: '0.70',
            paidon: '2026-12-31 22:00:00',
            products: ['22'],
        },
        {
            table: 'TICKET',
            objid: '12',
            place: '1',
            status: 'CC',
            price: '0.00',
            updated: '2026-12-31 22:00:00',
            products: ['23'],
        },
        {
            table: 'TICKET',
            objid: '13',
            place: '1',
            status: 'PD',
            payment: 'PAYCARD',
            price: '9.00',
            paidon: '2026-12-31 01:59:59',
        },
        { table: 'TICKET', objid: '14', place: '1', status: 'AC', price: '9.00' },
    );
    const audit = new Audit(null, data);
    audit.created = new Date('2027-01-01T02:00:00Z');
    audit.place = place;
    audit.ReloadInfo();
    place.AddAudit(audit);
    // In floating point 0.10 + 0.70 is 0.7999999999999999, so an exact 0.8 needs rounding to
    // cents. The 10.00 of item 21, which was charged at 0.00, goes to othehouse_income, and the
    // 4.00 of ticket 12 to cancelled_income.
    expect(audit.auditinfo).toMatchObject({
        cash: 0.8,
        card: 0,
        tickets: { completed_amount: 2, cancelled_amount: 1 },
        items: { completed_amount: 3, completed_income: 0.8, cancelled_income: 4, othehouse_income: 10 },
    });

    const [movement] = place.cashchanges as readonly CashChange[];
    // Done by hand here, as closeTill does it: with an audit, the movement is no longer among the
    // open changes.
    movement.audit = audit;
    await place.DoCommit();
    // Keyed by table, so the order of sending doesn't matter, but a second entry of a table would
    // hide the first.
    const sent = Object.fromEntries(data.committed.map(({ entrynfo }) => [entrynfo.table, entrynfo]));
    expect(sent.AUDIT).toMatchObject({ created: '2027-01-01 02:00:00' });
    expect(sent.CASHCHANGE).toMatchObject({ device: 77, amount: -20 });
    expect(sent.AUDITINFO).toMatchObject({ _actn: 'do_insert' });
});

it('a closing asks for the cash alone, and counts what was paid by card and online among the sales', () => {
    data.Apply(
        { table: 'AUDIT', objid: '5', place: '1', cash: '-10.00', auditinfo: ['7'] },
        { table: 'AUDITINFO', objid: '7', audit: '5', cash: '30.00', card: '20.00', paypal: '5.00' },
    );
    // The closing's own cash, -10, was moved by hand; the 30 in its auditinfo comes from sales.
    // That makes sales 30 + 20 + 5 = 55 and total -10 + 30 = 20.
    expect(closingReport(data.Get<Audit>('AUDIT', '5'))).toMatchObject({ sales: 55, total: 20 });
});

it('an account keeps its invoices and client with it, and numbers its invoices one after the other', async () => {
    data.Apply(
        { table: 'PAYACCOUNT', objid: '3', place: '1', status: 'BL', client: '4' },
        { table: 'INVOICEBUSINESS', objid: '4', name: 'Peña' },
    );
    const account = data.Get<PayAccount>('PAYACCOUNT', '3');
    expect([account.isbusiness, account.IsValid, account.IsBlocked, account.business]).toEqual([
        true,
        true,
        true,
        'Peña',
    ]);
    const invoices = [new AccountInvoice(null, data), new AccountInvoice(null, data)];
    // One at a time: an invoice has its number and has joined the account before the next one asks
    // for its own.
    for (const invoice of invoices) {
        invoice.account = account;
        await invoice.SetInvoiceNumber();
        account.AddInvoice(invoice);
    }
    await account.DoCommit();
    // Exactly two entries: committing the account sends its new invoices and no entry for the
    // account itself.
    expect(data.committed.map(({ entrynfo }) => entrynfo.invoice)).toEqual(['A00000001', 'A00000002']);
});

it('an account that was deleted here is listed again when the server keeps it, since it owes something', () => {
    const row = { table: 'PAYACCOUNT', objid: '3', place: '1' } as const;
    data.Apply({ ...row, status: 'AC' });
    const account = data.Get<PayAccount>('PAYACCOUNT', '3');
    place.DelPayAccount(account);
    // The row comes again, still AC, and puts the account back into the list once, in spite of the
    // deletion made here.
    data.Apply({ ...row, status: 'AC', updated: '2027-01-01 12:00:05' });
    expect(place.payaccounts).toHaveLength(1);
});

it('an online payment names its venue and ticket', () => {
    data.Apply({
        table: 'PAYMENT',
        objid: '8',
        source: '1',
        ticket: '10',
        status: 'DN',
        amount: '12.50',
        currency: 'EUR',
    });
    const payment = data.Get<Payment>('PAYMENT', '8');
    expect(payment).toMatchObject({ place, Currency: '€', Amount: { Str: '12,50' } });
    expect(payment.ticket).toBe(data.Get('TICKET', '10'));
});

it('of two closings within a second, the later one begins where the other ends', () => {
    const closing = (objid: string, created: string) => {
        data.Apply({ table: 'AUDIT', objid, place: '1', created: `2026-12-31 ${created}` });
        // Sends the venue again with the new id alone; closings applied earlier stay in its list,
        // in the order they came.
        data.Apply({ table: 'PLACE', objid: '1', status: 'AC', audits: [objid] });
        return data.Get<Audit>('AUDIT', objid);
    };
    const [first, second, third] = [closing('5', '02:00:00'), closing('7', '10:00:00'), closing('8', '10:00:00')];
    // closingsOf reverses 5, 7, 8 and sorts by time, which leaves equal times in place: 8, 7, 5.
    // So 8 begins at 10:00:00, where 7 ends, and 7 begins at 02:00:00. With 7 before 8 the two
    // results would be exchanged.
    expect([second, third].map(audit => closingReport(audit).last)).toEqual([first.created, second.created]);
});

it('a closing lists no movement that another till has taken in before', () => {
    data.Apply(
        { table: 'AUDIT', objid: '5', place: '1', created: '2026-12-31 02:00:00' },
        { table: 'CASHCHANGE', objid: '6', place: '1', amount: '50.00', created: '2026-12-31 12:00:00' },
    );
    const closing = closeTill(place);
    expect(closingReport(closing)).toMatchObject({ inout: 50, changes: [{ amount: 50 }] });
    const [movement] = place.cashchanges;
    // The server has both closings now.
    movement.audit = data.Get<Audit>('AUDIT', '5');
    // The report reads inout from the cash stored on the closing and doesn't add up the movements
    // again, so a new audit on the movement empties changes but leaves inout at 50 until this is
    // set.
    closing.cash = 0;
    expect(closingReport(closing)).toMatchObject({ inout: 0, changes: [] });
});
