/*
 * Follows the calls of a table from being asked to being answered: requestsOf picks the open ones,
 * briefOf adds up their money, and settle books the result on calls and tickets. Each test starts
 * from a fresh bar, makes sent orders with ordered and puts calls on table 1 with ask. Where a
 * test keeps an earlier result of requestsOf while tickets change, it checks that settle compares
 * what was shown with what holds now.
 */
import { toServerTime } from '@wire/time';
import { beforeEach, expect, it } from 'vitest';
import type { AskWaiter } from '../ask-waiter';
import type { QrCode } from '../qr-code';
import { withdraw } from './guest-actions';
import { briefOf, requestsOf, settle } from './table-requests';
import { openBar } from '../testing/test-bar';
import type { Ticket } from '../ticket';
import { pay, placeOrder, takeBack } from './ticket-actions';

let bar: ReturnType<typeof openBar>;
let table: QrCode;
/**
 * Goes on counting from test to test, so the ids of calls start at 9001 and don't repeat within
 * the file.
 */
let next = 0;

beforeEach(() => {
    bar = openBar();
    table = bar.data.Get<QrCode>('QRCODE', '1');
});

async function ordered(price: number): Promise<Ticket> {
    const ticket = placeOrder(bar.order(bar.sell(price)));
    await bar.send(ticket);
    return ticket;
}

/** A guest at the table asks `ago` minutes ago. */
function ask(reason: string | null, ticket: Ticket | null = null, ago = 0, amount = 0): AskWaiter {
    const objid = String(9_000 + ++next);
    // The age matters where one bill is asked for twice: requestsOf sorts by this time and keeps
    // the newest.
    const created = toServerTime(new Date(Date.now() - ago * 60_000));
    const values = {
        status: 'AC',
        qrcode: '1',
        reason,
        ticket: ticket?.objid ?? null,
        amount: String(amount),
        created,
    };
    bar.data.Apply({ table: 'ASKWAITER', objid, ...values });
    const request = bar.data.Get<AskWaiter>('ASKWAITER', objid);
    table.AddRequest(request);
    return request;
}

it('asks for no money where somebody only calls, and closes the call', () => {
    const call = ask(null);
    expect(briefOf(requestsOf(table))).toMatchObject({ isgeneric: true, amount: 0 });
    // A call without a reason reaches neither pay nor refund, so the call itself is all there is
    // to commit.
    expect(settle(requestsOf(table)).changed).toEqual([call]);
    expect(table.Attention).toBe(false);
});

it('a call goes along with its order to another table', async () => {
    const ticket = await ordered(3);
    const call = ask('PAYCASH', ticket);
    bar.data.Apply(
        { table: 'QRCODE', objid: '2', place: '1', status: 'AC', number: '13', requests: [call.objid!] },
        { table: 'ASKWAITER', objid: call.objid!, status: 'AC', reason: 'PAYCASH', qrcode: '2', ticket: ticket.objid },
        { table: 'TICKET', objid: ticket.objid!, status: 'AC', place: '1', qrcode: '2' },
    );
    const calls = (objid: string) => bar.data.Get<QrCode>('QRCODE', objid).requests.length;
    expect([calls('1'), calls('2')]).toEqual([0, 1]);
});

it('tells what to collect and what change to give, and takes the payment', async () => {
    const ticket = await ordered(12.5);
    ticket.given = 20;
    ask('PAYCASH', ticket);
    // The change is 20 − 12.5 = 7.5; givechange is the sum handed over, not the sum to return.
    const sums = { amount: 12.5, pending: 12.5, paycash: 12.5, givechange: 20, backchange: 7.5, torefund: false };
    expect(briefOf(requestsOf(table))).toMatchObject(sums);
    expect(settle(requestsOf(table)).changed).toContain(ticket);
    expect([ticket.payment, ticket.status, ticket.given, table.Attention]).toEqual(['PAYCASH', 'PD', 20, false]);
});

it('takes nothing for an order from which everything has gone', async () => {
    const ticket = await ordered(12.5);
    ask('PAYCASH', ticket);
    ticket.products[0].status = 'DE';
    ticket.Reckon();
    settle(requestsOf(table));
    expect([ticket.payment, table.Attention]).toEqual([null, false]);
});

it('gives no change that the guest did not hand over', async () => {
    const ticket = await ordered(12.5);
    // 10 − 12.5 would be −2.5, which briefOf raises to 0.
    ticket.given = 10;
    ask('PAYCASH', ticket);
    expect(briefOf(requestsOf(table)).backchange).toBe(0);
});

it('reckons in cents what is collected and given back together', async () => {
    const due = await ordered(0.3);
    ask('PAYCASH', due);
    // As plain floating-point numbers 0.1 + 0.2 comes out slightly above 0.3, and torefund would
    // turn true although both sides are equal.
    for (const amount of [0.1, 0.2]) {
        const paid = await ordered(5);
        pay(paid, 'PAYCASH');
        ask('REFUND', paid, 0, amount);
    }
    const sums = { amount: 0, torefund: false, refund: 0.3, pending: 0.3, paycash: 0 };
    expect(briefOf(requestsOf(table))).toMatchObject(sums);
});

it('counts a bill that was asked for twice once, in the way asked last', async () => {
    const ticket = await ordered(8);
    // The cash call is five minutes older, so the card call stands for the bill and 8 is counted
    // once. settle still closes both, as it answers all payment calls of the ticket.
    const [first, last] = [ask('PAYCASH', ticket, 5), ask('PAYCARD', ticket)];
    expect(briefOf(requestsOf(table))).toMatchObject({ amount: 8, paycash: 0, paycard: 8 });
    settle(requestsOf(table));
    expect([ticket.payment, first.status, last.status]).toEqual(['PAYCARD', 'DE', 'DE']);
});

it('leaves open what has changed since the person saw it', async () => {
    const ticket = await ordered(8);
    ask('PAYCASH', ticket);
    // Taken before the ticket grows from 8 to 10. The amounts then differ, so settle books nothing
    // and reports the ticket as missed; the later call isn't in this list and stays untouched.
    const shown = requestsOf(table);
    ticket.CartAdd(ticket.ToCart(bar.sell(2), []));
    ticket.Reckon();
    const later = ask('PAYCARD', await ordered(3));
    const { changed, missed } = settle(shown);
    expect([changed.length, missed.map(({ objid }) => objid)]).toEqual([0, [ticket.objid]]);
    expect([ticket.IsPaid, later.ticket!.IsPaid, requestsOf(table).length]).toEqual([false, false, 2]);
});

it('books what was taken from a guest who ended the call meanwhile, and names the bill that was paid online', async () => {
    const [ended, online] = [await ordered(8), await ordered(5)];
    const call = ask('PAYCASH', ended);
    ask('PAYCASH', online);
    const shown = requestsOf(table);
    // For a payment settle looks at the ticket and not at whether the call is still valid, so
    // ending the call doesn't lose the money that was taken. The other ticket is already paid and
    // is therefore missed.
    withdraw(call, null);
    pay(online, 'PAYPAL');
    expect(settle(shown).missed.map(({ objid }) => objid)).toEqual([online.objid]);
    expect([ended.payment, ended.IsPaid, online.payment]).toEqual(['PAYCASH', true, 'PAYPAL']);
});

it('holds a payment back that needs an invoice first', async () => {
    const ticket = await ordered(3_000);
    ask('PAYCARD', ticket);
    // With pendpay set, settle skips the ticket before it closes any call or adds to changed,
    // which is why the table still wants attention.
    const { changed, invoice } = settle(requestsOf(table));
    expect([changed, invoice, ticket.pendpay, ticket.IsPaid]).toEqual([[], ticket, 'PAYCARD', false]);
    expect(table.Attention).toBe(true);
});

it('takes the money of a bill that needs no invoice any more', async () => {
    const ticket = placeOrder(bar.order(bar.sell(2_000), bar.sell(1_500)));
    await bar.send(ticket);
    ask('PAYCARD', ticket);
    expect(settle(requestsOf(table)).invoice).toBe(ticket);
    // 3,500 needed an invoice; with the first unit gone 1,500 is left. The call is still open from
    // the first attempt, so settling again can book it.
    takeBack(ticket, ticket.products[0]);
    const { changed, invoice } = settle(requestsOf(table));
    expect([changed.includes(ticket), invoice, ticket.payment, ticket.pendpay]).toEqual([true, null, 'PAYCARD', null]);
});

it('nobody is called for money without a bill', () => {
    // amountOf reads the price of the ticket for both payment reasons, so calls like these have to
    // drop out before requestsOf works out amounts.
    for (const reason of ['PAYCASH', 'PAYCARD', 'REFUND']) ask(reason);
    expect([requestsOf(table), table.Attention]).toEqual([[], false]);
});

it('hands out a refund once', async () => {
    const ticket = placeOrder(bar.order(bar.sell(3), bar.sell(5)));
    pay(ticket, 'PAYCARD');
    await bar.send(ticket);
    takeBack(ticket, ticket.products[0]);
    table.AddRequest(ticket.request!);
    // A refund counts against the method the ticket was paid with, hence −3 by card, while amount
    // is the difference without its sign.
    expect(briefOf(requestsOf(table))).toMatchObject({ torefund: true, amount: 3, refund: 3, paycard: -3 });
    settle(requestsOf(table));
    const units = ticket.products.filter(({ status }) => status === 'AC');
    expect([ticket.ToRefund, units.length, requestsOf(table).length]).toEqual([null, 1, 0]);
});

it('money that was paid online is not handed out at the table', async () => {
    const ticket = await ordered(3);
    ticket.payment = 'PAYPAL';
    ask('REFUND', ticket, 0, 3);
    // The refund shows up under paypal alone, since paycash and paycard count only refunds of
    // tickets paid in that way.
    expect(briefOf(requestsOf(table))).toMatchObject({ refund: 3, paypal: 3, paycash: 0, paycard: 0 });
});

it('all is asked for again when the answer could not be handed on', async () => {
    const [due, paid] = [await ordered(8), placeOrder(bar.order(bar.sell(3), bar.sell(5)))];
    ask('PAYCASH', due);
    ask(null);
    pay(paid, 'PAYCARD');
    await bar.send(paid);
    takeBack(paid, paid.products[0]);
    await bar.send(paid);
    // One snapshot over a payment, a plain call and a refund, so that the comparison at the end
    // covers each kind of answer.
    const look = () => [requestsOf(table).length, briefOf(requestsOf(table)), due.IsPaid, due.payment, paid.ToRefund];
    const before = look();
    const { changed, Undo } = settle(requestsOf(table));
    bar.data.refuses = true;
    for (const object of changed) expect(await object.DoCommit()).toBe(false);
    // The refused commits leave the answers standing locally: the calls are gone and the bill
    // counts as paid until Undo runs.
    expect([requestsOf(table), due.IsPaid]).toEqual([[], true]);
    // Puts back the records that settle copied before its first change, those of the calls, the
    // tickets and the tickets' children.
    Undo();
    expect(look()).toEqual(before);
});
