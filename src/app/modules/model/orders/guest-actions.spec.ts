/*
 * Runs the guest operations against a test bar, together with the staff operations that cross
 * them. Each test gets a new bar, so settings and tickets do not carry over. Most tests take an
 * order through placing and sending first, then act on it and compare statuses, prices or the
 * calls that result. The operations themselves send nothing, which is why the sending is a
 * separate step here.
 */
import { beforeEach, expect, it } from 'vitest';
import {
    askPayment,
    dropGuestOrder,
    isReadyNews,
    missingUnits,
    pendingOrder,
    placeGuestOrder,
    resumeGuestOrder,
    shareCash,
    sumOfCalls,
    withdraw,
} from './guest-actions';
import { openBar } from '../testing/test-bar';
import type { Ticket } from '../ticket';
import { pay, placeOrder, reject, takeBack } from './ticket-actions';

let bar: ReturnType<typeof openBar>;
beforeEach(() => {
    bar = openBar();
});

/**
 * Placing comes before sending, because it sets the status that is sent: 'AC' by default in these
 * tests, and 'PR' where the bar is configured for paying first.
 */
async function ordered(price: number): Promise<Ticket> {
    const ticket = bar.order(bar.sell(price));
    placeGuestOrder(ticket);
    await bar.send(ticket);
    return ticket;
}

it('a call comes to what is still to be paid, less what staff owe, and counts each ticket once', async () => {
    const { session } = bar.data;
    const [cash, card] = [await ordered(12.4), await ordered(7.6)];
    const requests = [askPayment(cash, session, 'PAYCASH')!, askPayment(card, session, 'PAYCARD')!];
    // No calls give null, which differs from calls that cancel out to an amount of 0.
    expect(sumOfCalls([])).toBeNull();
    // 12.4 + 7.6 = 20, and a single call for a card makes the card the method for all.
    expect(sumOfCalls(requests)).toEqual({ reason: 'PAYCARD', amount: 20, method: 'PAYCARD' });
    expect(askPayment(cash, session, 'PAYCARD')).toBeNull();
    // The first request is listed twice, but tickets are collected in a set, so its 12.4 is not
    // added again.
    expect(sumOfCalls([...requests, requests[0]])!.amount).toBe(20);
    // The refund inherits the ticket from the first request, without which it would not be
    // counted. Its amount is declared writable because it is assigned again below, and a property
    // defined this way is read-only otherwise.
    const refund = Object.create(requests[0], {
        reason: { value: 'REFUND' },
        amount: { value: 25, writable: true },
    }) as (typeof requests)[number];
    // 20 - 25 = -5, so staff owe money and the reason is 'REFUND'. With a refund of 20 the sum is
    // 0 and the reason turns to 'GENERIC'.
    expect(sumOfCalls([...requests, refund])).toMatchObject({ reason: 'REFUND', amount: -5 });
    refund.amount = 20;
    expect(sumOfCalls([...requests, refund])).toMatchObject({ reason: 'GENERIC', amount: 0 });
});

it('nobody is asked for the money for an order that staff have just taken off the table', async () => {
    const ticket = await ordered(5);
    // A ticket without a table makes askPayment return before it sets 'PP', so the status stays
    // 'AC'.
    ticket.qrcode = null;
    expect([askPayment(ticket, bar.data.session, 'PAYCASH'), ticket.status]).toEqual([null, 'AC']);
});

it('the first of several tickets carries the change of what the guest hands over', async () => {
    const tickets = [await ordered(12.5), await ordered(7.3)];
    // The second ticket gets exactly its price, 7.3, and the first gets the rest of the cash: 50 -
    // 7.3 = 42.7, of which 12.5 is its price.
    shareCash(tickets, 50);
    expect(tickets.map(({ given }) => given)).toEqual([42.7, 7.3]);
});

it.each([
    ['0', 'AC'],
    ['1', 'PR'],
])('a payment that is called off can be made in another way (paying first: %s)', async (prepay, status) => {
    bar.configure({ optionPrePayment: prepay });
    const ticket = await ordered(5);
    const request = askPayment(ticket, bar.data.session, 'PAYCASH')!;
    expect([ticket.status, ticket.IsToPay]).toEqual(['PP', true]);
    // The same session withdraws that ordered, and nothing is printed yet. Both are needed for
    // 'PR' where guests pay first; otherwise the ticket goes back to 'AC'.
    expect(withdraw(request, bar.data.session)).toBe(ticket);
    expect([request.status, ticket.status, ticket.IsToPay]).toEqual(['DE', status, false]);
});

it('the bill can be asked for again when staff have put something more onto it', async () => {
    const ticket = await ordered(5);
    askPayment(ticket, bar.data.session, 'PAYCASH');
    // The addition is made on a copy and placed from there, and the original ticket shows the
    // outcome: 5 + 2 = 7, and no longer waiting for payment.
    const copy = ticket.Copy();
    copy.CartAdd(copy.ToCart(bar.sell(2), []));
    placeOrder(copy);
    expect([ticket.IsToPay, ticket.price]).toEqual([false, 7]);
    expect(askPayment(ticket, bar.data.session, 'PAYCARD')).not.toBeNull();
});

it('offers are chosen again for an order that came back to its guest', async () => {
    const [salad, fish] = [bar.sell(7), bar.sell(9)];
    bar.offer(12, [salad], [fish]);
    const ticket = bar.order(salad);
    placeGuestOrder(ticket);
    await bar.send(ticket);
    resumeGuestOrder(ticket);
    // Salad and fish cost 7 + 9 = 16 separately. The price of 12 shows that the offer applies
    // although the salad had already been sent.
    ticket.CartAdd(ticket.ToCart(fish, []));
    expect([ticket.price, bar.place.cart]).toEqual([12, [ticket]]);
});

it('an order is as old as its sending, however long its guest has read the menu', async () => {
    // The ticket starts out an hour old (3,600,000 ms). Placing clears the time of an order not
    // yet inserted, so after sending it must be less than a minute old.
    const ticket = Object.assign(bar.order(bar.sell(5)), { created: new Date(Date.now() - 3_600_000) });
    placeGuestOrder(ticket);
    await bar.send(ticket);
    const sent = ticket.created!;
    expect(Date.now() - sent.getTime()).toBeLessThan(60_000);
    // Where it is sent again, as its payment did not come, it is the same order.
    resumeGuestOrder(ticket);
    // The server has the order by now, so placing it again does not clear its time.
    placeGuestOrder(ticket);
    expect(ticket.created).toEqual(sent);
});

it('an order that was refused can be changed in all it says', async () => {
    const ticket = bar.order(bar.sell(5));
    placeGuestOrder(ticket);
    // Set after placing, so the order is complete when the commit fails. Resuming must then bring
    // it back to 'PR' with its unit, while the table lists no ticket.
    bar.data.refuses = true;
    expect(await ticket.DoCommit()).toBe(false);
    resumeGuestOrder(ticket);
    expect([ticket.status, ticket.qrcode!.tickets, ticket.Length]).toEqual(['PR', [], 1]);
});

it('an order that waits for its payment is found again, until its guest gives it up', async () => {
    bar.configure({ optionPrePayment: '1' });
    const ticket = await ordered(5);
    const table = ticket.qrcode!;
    // pendingOrder searches the table's own list, so the ticket has to be on it to be found.
    table.AddTicket(ticket);
    expect(pendingOrder(table, bar.data.session)).toBe(ticket);
    dropGuestOrder(ticket);
    expect(pendingOrder(table, bar.data.session)).toBeNull();
});

it('a guest hears that an order is ready as long as something of it comes', async () => {
    bar.configure({ optionTrackTicket: '1' });
    const isNews = (ticket: Ticket) => isReadyNews(ticket, bar.data.session!);
    const [served, gone, rejected] = [await ordered(5), await ordered(11.5), await ordered(3)];
    for (const ticket of [served, gone, rejected]) pay(ticket, 'PAYPAL');
    expect([served, gone, rejected].map(isNews)).toEqual([false, false, false]);
    served.status = 'RD';
    // All units are taken back, so none has the status 'AC' any more. The ticket still counts as
    // ready, which is why isReadyNews looks at the units too.
    takeBack(gone, ...gone.products);
    reject(rejected);
    expect([served, gone, rejected].map(({ IsReady }) => IsReady)).toEqual([true, true, true]);
    expect([served, gone, rejected].map(isNews)).toEqual([true, false, false]);
});

it.each([
    ['AC', 0],
    ['UN', 1],
    ['DE', 1],
])('nobody can order from a group that stands in a group with the status %s', (status, missing) => {
    // The dish stands in the inner group and that one in the outer. Only the outer status varies,
    // so the result shows that the check reaches beyond the direct parent.
    const [outer, inner, dish] = [bar.sell(0), bar.sell(0), bar.sell(4)];
    Object.assign(outer, { isgroup: true, status });
    Object.assign(inner, { isgroup: true, parent: outer });
    Object.assign(dish, { parent: inner, type: 'KIT' });
    bar.configure({ optionQrOrders: '1', kitIsOpen: '1' });
    expect(missingUnits(bar.order(dish))).toHaveLength(missing);
});
