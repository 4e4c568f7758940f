/*
 * Runs the operations that staff have for orders on a test bar and checks what they leave behind:
 * prices, statuses, refunds, requests and, in one case, the rows that go out. The operations do
 * not send by themselves, so a case calls `bar.send` where the server has to know one state before
 * the next step. Other devices are played in the same memory, by paying on the ticket directly or
 * by handing a row to `bar.data.Apply`. The bar is built anew before every case, so products,
 * supplements and offers have to be set up inside the case.
 */
import { UnitEvents } from '@wire/flags';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { AskWaiter } from '../ask-waiter';
import { Business } from '../business';
import { PayAccount } from '../pay-account';
import type { Product } from '../product';
import type { QrCode } from '../qr-code';
import { openBar } from '../testing/test-bar';
import type { Ticket } from '../ticket';
import * as staff from './ticket-actions';
import { isEdited } from './ticket-copy';

let bar: ReturnType<typeof openBar>;

beforeEach(() => {
    for (const way of ['log', 'warn'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    bar = openBar();
});

/**
 * Orders and sends, so that the case starts from a ticket that has been committed. Cases about an
 * order still on its way call `placeOrder` themselves and leave out the sending.
 */
async function placed(...products: Product[]): Promise<Ticket> {
    const ticket = staff.placeOrder(bar.order(...products));
    await bar.send(ticket);
    return ticket;
}

/**
 * Amounts of the requests that still stand; one that was settled drops out through `IsValid`.
 */
const refundRequests = ({ requests }: Ticket) => requests.filter(({ IsValid }) => IsValid).map(({ amount }) => amount);

it('tells the server that a ticket on an account is owed, also when its guests had asked for the bill before', async () => {
    const ticket = await placed(bar.sell(3));
    // Asking for the bill puts the same marks on the units as owing does. After this commit
    // `payOnAccount` changes nothing in them, so it has to touch the units and name `status` and
    // `flags` itself for them to go out again.
    ticket.status = 'PP';
    await bar.send(ticket);
    staff.payOnAccount(ticket, new PayAccount(null, bar.data));
    await bar.send(ticket);
    const sent = bar.data.committed.map(({ relation, entrynfo }) => [relation.table, entrynfo['flags']]);
    expect(sent).toEqual(expect.arrayContaining([['TICKETPRODUCT', UnitEvents.of('AC', 'PP')]]));
    const { changed } = bar.data.committed.find(({ relation }) => relation.table === 'TICKET')!;
    expect(changed).toEqual(expect.arrayContaining(['account', 'status', 'flags']));
});

describe('what goes back', () => {
    it.each([
        ['as soon as it is paid', false],
        ['also when it has been served since', true],
    ])('is all that was paid when everything is returned, with the charge for the table, %s', async (_, isServed) => {
        bar.place.SetConfigOption('optionTrackTicket', true);
        bar.supplement('TICKET', 1.5);
        bar.supplement('ITEMPCNT', 10);
        const ticket = await placed(bar.sell(3));
        staff.pay(ticket, 'PAYCASH');
        await bar.send(ticket);
        if (isServed) ticket.status = 'RD';
        // 3.00 for the product, 0.30 for the ten percent on it and 1.50 for the ticket make 4.80.
        expect(ticket.price).toBe(4.8);

        // With its last unit gone the ticket owes back the supplements too, not just the 3.00 of
        // the product. The unit waits as taken off, and `askRefund` leaves one request with the
        // whole amount.
        staff.takeBack(ticket, ticket.products[0]);
        await bar.send(ticket);
        expect([ticket.ToRefund, refundRequests(ticket)]).toEqual(['4.80', [4.8]]);
        staff.refund(ticket);
        // `refund` ends the parts that were waiting, withdraws the request and, as no unit is
        // left, closes the ticket as deleted.
        expect([ticket.price, ticket.ToRefund, ticket.status, refundRequests(ticket)]).toEqual([0, null, 'DE', []]);
    });

    it('is nothing yet while only its supplement is known to be taken off', async () => {
        bar.supplement('ITEMPCNT', 10);
        const ticket = await placed(bar.sell(3));
        staff.pay(ticket, 'PAYCASH');
        // The supplement already counts 0.30 as to be given back, while its unit still stands on
        // the ticket. Nothing may be owed until the unit itself is taken off; then it is 3.00 and
        // 0.30 together.
        Object.assign(ticket.extras[0], { charge: 0, refund: 0.3 });
        expect(ticket.ToRefund).toBe(null);
        ticket.products[0].status = 'UN';
        expect(ticket.ToRefund).toBe('3.30');
    });

    it('leaves what is left of a menu at its own price, as long as nobody has paid', async () => {
        const [beer, tapa] = [bar.sell(3), bar.sell(3.1)];
        bar.offer(5, [beer], [tapa]);
        const ticket = await placed(beer, tapa);
        // Without the beer the menu for 5 falls apart, and the tapa costs its own 3.10 again.
        // Nobody has paid, so `askRefund` finds nothing to ask for.
        staff.takeBack(ticket, ticket.products[0]);
        expect([ticket.price, refundRequests(ticket)]).toEqual([3.1, []]);
    });

    it('is nothing for a supplement that staff took off before the ticket was put on an account', async () => {
        bar.supplement('TICKET', 1.5);
        const ticket = await placed(bar.sell(3));
        // Taken off before any payment, the 1.50 was never charged. Putting the ticket on an
        // account afterwards must not turn it into money owed to the guest.
        ticket.extras[0].status = 'UN';
        staff.payOnAccount(ticket, new PayAccount(null, bar.data));
        ticket.DoUpdate();
        expect([ticket.price, ticket.ToRefund, ticket.IsToPay]).toEqual([3, null, true]);
    });

    // The last value is what is owed once the supplement is off. On an account no money has come
    // in, so there is none to bring back; cash has brought in 1.00.
    it.each<[string, (ticket: Ticket) => unknown, string | null]>([
        ['on an account', ticket => staff.payOnAccount(ticket, new PayAccount(null, bar.data)), null],
        ['that was paid', ticket => staff.pay(ticket, 'PAYCASH'), '1.00'],
    ])('for a supplement taken off an order %s is what it has brought, once', async (_, settle, owed) => {
        bar.supplement('TICKET', 1);
        const ticket = await placed(bar.sell(3));
        settle(ticket);
        ticket.extras[0].status = 'UN';
        ticket.DoUpdate();
        expect(ticket.ToRefund).toBe(owed);
        // `refund` turns the supplement from taken off into deleted, so a later reckoning does not
        // owe the same 1.00 again. Without an amount owed it skips `GiveBack` but still ends the
        // parts.
        staff.refund(ticket);
        expect(ticket.ToRefund).toBeNull();
    });

    it('is nothing for a ticket that was refunded in part, opened again and merged into another one', async () => {
        bar.supplement('TICKET', 1.5);
        const [beer, tapa] = [bar.sell(3), bar.sell(2)];
        const [ticket, other] = [await placed(beer), await placed(beer, tapa)];
        staff.pay(other, 'PAYCASH');
        staff.takeBack(
            other,
            other.products.find(({ product }) => product === tapa)!,
        );
        staff.refund(other);
        await bar.send(other);
        // A paid ticket cannot be merged. Reopening takes the payment off and sets the status to
        // AC, which `mergeable` requires; what was refunded before must not come up again on the
        // way.
        staff.reopen(other);
        await bar.send(other);
        expect(staff.merge(ticket, other)).toBe(true);
        await bar.send(other);
        expect([other.IsPaid, other.IsCancelled, other.ToRefund, other.price]).toEqual([false, true, null, 0]);
        expect(other.change?.reason).toBe('C');
        // Two beers at 3.00 and a single 1.50: merging moves units, not the supplement of the
        // ticket that ends.
        expect(ticket.price).toBe(7.5);
    });
});

describe('a payment', () => {
    it('of a ticket that needs an invoice waits for it', async () => {
        const ticket = await placed(bar.sell(3000));
        // True although no payment is noted yet: the method waits in `pendpay`, and the amount
        // handed over is kept at once. `makeInvoice` then moves the method into `payment`, so both
        // have to survive the wait.
        expect(staff.pay(ticket, 'PAYCASH', 3100)).toBe(true);
        expect([ticket.IsPaid, ticket.pendpay]).toEqual([false, 'PAYCASH']);
        staff.makeInvoice(ticket, new Business(null, bar.data));
        expect([ticket.payment, ticket.given, ticket.pendpay, ticket.IsInvoice]).toEqual(['PAYCASH', 3100, null, true]);
    });

    it('that another device has taken meanwhile is not taken twice', async () => {
        const ticket = await placed(bar.sell(3));
        // Plays the other device. Whatever comes after it finds `IsPaid` set and must leave the
        // method alone, be it cash, an account, a merge or a split.
        staff.pay(ticket, 'PAYCARD');
        expect([staff.pay(ticket, 'PAYCASH'), ticket.payment]).toEqual([false, 'PAYCARD']);
        expect([staff.payOnAccount(ticket, new PayAccount(null, bar.data)), ticket.payment]).toEqual([
            false,
            'PAYCARD',
        ]);
        expect([staff.mergeable(ticket), staff.split(ticket, ticket.products[0])]).toEqual([[], null]);
    });

    it('is none for an order that others have merged into theirs meanwhile', async () => {
        const [ticket, other] = [await placed(bar.sell(3)), await placed(bar.sell(4))];
        // The merge takes away the units and leaves this ticket deleted. `pay` refuses it as
        // empty, while the other one now costs 4 and 3.
        staff.merge(other, ticket);
        expect([staff.pay(ticket, 'PAYCASH'), ticket.status, other.price]).toEqual([false, 'DE', 7]);
    });
});

describe('orders that move', () => {
    it('keep the offers of what moves together, on the house or not', async () => {
        const [beer, tapa] = [bar.sell(3), bar.sell(3.1)];
        bar.offer(5, [beer], [tapa]);
        const [ticket, other] = [await placed(beer), await placed(beer, tapa)];
        // On the house: the menu is fixed at 0, which reckoning from the catalogue would put back
        // to 5. `move` therefore carries `fixed` and `price` over to the new offer when all units
        // of the old one move.
        Object.assign(other.offers[0], { fixed: true, price: 0 });
        other.DoUpdate();
        // The preview merges two copies, so the real tickets are untouched and the merge below
        // still starts from the same state. Both come to 3: one beer, and the menu for nothing.
        expect(staff.previewMerge(ticket, other).price).toBe(3);
        staff.merge(ticket, other);
        expect(ticket.price).toBe(3);
    });

    it.each([
        ['falls apart', 1, 3],
        ['goes along', 2, 5],
    ])('cost what was said before they were split, with an offer that %s', async (_, count, price) => {
        const [beer, tapa] = [bar.sell(3), bar.sell(3.1)];
        bar.offer(5, [beer], [tapa]);
        const ticket = await placed(beer, tapa, bar.sell(1));
        const units = ticket.products.slice(0, count);
        // The menu at 5 and the product at 1 make 6. Parting off the beer alone breaks the menu,
        // so it costs 3; with beer and tapa the menu goes along for 5. That the ticket still costs
        // 6 shows that the preview works on a copy.
        expect([staff.previewSplit(ticket, units), ticket.price]).toEqual([price, 6]);
        expect(staff.split(ticket, ...units)!.price).toBe(price);
    });

    it('leave the old order as the server has it when somebody works on them', async () => {
        const [beer, tapa] = [bar.sell(3), bar.sell(2)];
        const [ticket, other] = [await placed(beer, tapa), await placed(tapa)];
        const [item] = ticket.products;
        const fields = { product: beer.objid, status: 'AC', charge: '3.00' };
        // A row from the server puts the beer on the other ticket while somebody here still holds
        // it. Touching the unit and recounting the old ticket must not mark that ticket as
        // changed, or this device would write over what the server has.
        bar.data.Apply({ table: 'TICKETPRODUCT', objid: item.objid!, ticket: other.objid, ...fields });
        ticket.Info = { price: 2.5 };
        item.Touch();
        ticket.Recalculate();
        expect([item.ticket === other, ticket.IsChanged]).toEqual([true, false]);
    });

    it('keep their tax rate when they are split', async () => {
        const beer = bar.sell(3);
        const ticket = await placed(beer, beer);
        ticket.taxrate = 21;
        expect(staff.split(ticket, ticket.products[0])!.taxrate).toBe(21);
    });

    it('pay no longer for the table that they leave', async () => {
        bar.supplement('TICKET', 1);
        const ticket = await placed(bar.sell(3));
        expect(ticket.price).toBe(4);
        // Null stands for the bar. The 1.00 belongs to the table, so the reckoning at the end of
        // `moveTo` drops it.
        staff.moveTo(ticket, null);
        expect(ticket.price).toBe(3);
    });

    it('take their notes along, and what was printed stays printed', async () => {
        const beer = bar.sell(3);
        const [ticket, other, paid] = [await placed(beer), await placed(beer), await placed(beer)];
        // Paid orders are left out of `mergeable`, since their units would be charged again. The
        // one that is ready, RD, still counts as an open order.
        staff.pay(paid, 'PAYCASH');
        Object.assign(other, { comments: 'sin gluten', status: 'RD' });
        Object.assign(ticket, { comments: 'sin hielo', printed: true });
        expect(staff.mergeable(ticket)).toEqual([other]);
        staff.merge(ticket, other);
        // The notes of the ticket that stays come first, and those of the other follow on a line
        // of their own.
        expect([ticket.comments, ticket.Length]).toEqual(['sin hielo\nsin gluten', 2]);
        expect(staff.split(ticket, ticket.products[0])!.printed).toBe(true);
    });

    it('take along what their guests have asked for; the bar has no guests to go to', async () => {
        bar.data.Apply({ table: 'QRCODE', objid: '2', place: '1', status: 'AC', number: '13' });
        const [from, to] = ['1', '2'].map(id => bar.data.Get<QrCode>('QRCODE', id));
        const ticket = await placed(bar.sell(3));
        const request = new AskWaiter(null, bar.data);
        Object.assign(request, { ticket, status: 'AC', reason: 'PAYCASH' });
        ticket.request = request;
        expect(from.Attention).toBe(true);
        staff.moveTo(ticket, to);
        expect([from.Attention, to.Attention, ticket.request]).toEqual([false, true, request]);
        // Requests are handed on to a table only, so with null there is no one to receive them;
        // the table that was left must go quiet all the same.
        staff.moveTo(ticket, null);
        expect(to.Attention).toBe(false);
    });
});

describe('an order that is changed on a copy', () => {
    // A function, because the list below is built while the cases are being collected, before
    // `beforeEach` has made a bar. The edits call it when they run.
    const product = () => bar.sell(2);
    const EDITS: [string, (copy: Ticket) => void, boolean][] = [
        ['nothing', () => undefined, false],
        ['one more', copy => copy.CartAdd(copy.ToCart(product(), [])), true],
        ['one more, and off again', copy => copy.CartSet(copy.ToCart(product(), []), null), false],
        ['one less', copy => copy.CartDel(copy.products[0]), true],
        ['notes', copy => (copy.comments = 'sin hielo'), true],
        ['a supplement off', copy => (copy.extras[0].status = 'UN'), true],
        ['an offer on the house', copy => Object.assign(copy.offers[0], { fixed: true, price: 0 }), true],
    ];

    it.each(EDITS)('knows whether closing it would lose something: %s', async (_, edit, expected) => {
        const beer = bar.sell(3);
        bar.supplement('TICKET', 1);
        // Two beers make the offer and the line above makes the supplement, so that the edits find
        // an `offers[0]` and an `extras[0]` to change.
        bar.offer(5, [beer], [beer]);
        const copy = (await placed(beer, beer)).Copy();
        copy.isopen = true;
        copy.DoUpdate();
        edit(copy);
        copy.DoUpdate();
        // What counts is the outcome, not the steps: a product added and taken off again leaves
        // nothing to lose.
        expect(isEdited(copy)).toBe(expected);
    });

    it('loses what was taken off the copy, also while the order is still on its way to the server', () => {
        const [beer, tapa] = [bar.sell(3), bar.sell(2)];
        const ticket = staff.placeOrder(bar.order(beer, tapa));
        const copy = ticket.Copy();
        copy.CartDel(copy.products[0]);
        // Placing the copy applies it to the ticket that it was made of. That ticket has not been
        // sent yet, and must still lose the beer and keep the tapa at 2.
        staff.placeOrder(copy);
        expect([ticket.price, ticket.Length]).toEqual([2, 1]);
    });

    it('stays ordered when it is going back to its guest at that moment', async () => {
        const beer = bar.sell(3);
        const ticket = await placed(beer);
        const copy = ticket.Copy();
        copy.CartAdd(copy.ToCart(beer, []));
        staff.placeOrder(copy);
        // This row arrives after the order was placed anew. For a ticket whose source is QR,
        // `placeOrder` names `status` as changed even where AC is set over AC, so that the older
        // PR does not win.
        bar.data.Apply({ table: 'TICKET', objid: ticket.objid!, place: '1', status: 'PR' });
        expect(ticket.status).toBe('AC');
    });

    it('costs what the copy showed, also when a menu with a price set by hand was given up there and ordered anew', async () => {
        const [beer, tapa] = [bar.sell(3), bar.sell(4)];
        bar.offer(6, [beer], [tapa]);
        const ticket = await placed(beer, tapa);
        Object.assign(ticket.offers[0], { fixed: true, price: 2 });
        ticket.DoUpdate();
        await bar.send(ticket);
        const copy = ticket.Copy();
        copy.isopen = true;
        copy.CartDel(copy.products[0]);
        copy.CartAdd(copy.ToCart(beer, []));
        // The ticket is read first, while it still has the price of 2 set by hand. On the copy the
        // beer was given up and added anew, which makes a new menu at the catalogue's 6, and
        // placing it must not bring the 2 back.
        expect([ticket.price, copy.price, staff.placeOrder(copy).price]).toEqual([2, 6, 6]);
    });

    it('stays paid when another device has taken the money meanwhile, and gives back what was taken off', async () => {
        const ticket = await placed(bar.sell(3), bar.sell(2));
        const copy = ticket.Copy();
        bar.place.AddCart(copy);
        copy.CartDel(copy.products[0]);
        copy.comments = 'para llevar';
        // The copy lies in the cart of the same table, yet a new order there must not be given it
        // to go on with.
        expect(bar.place.CreateTicket(ticket.qrcode)).not.toBe(copy);
        staff.pay(ticket, 'PAYCASH');
        await bar.send(ticket);
        // The answer is the ticket that the copy was made of. As it is paid by now, `placeOrder`
        // leaves status and payment alone and asks for the 3.00 of the beer to be brought back;
        // the notes are taken over all the same.
        expect(staff.placeOrder(copy)).toBe(ticket);
        expect([ticket.payment, ticket.IsPaid, ticket.ToRefund, ticket.comments]).toEqual([
            'PAYCASH',
            true,
            '3.00',
            'para llevar',
        ]);
        expect(bar.place.cart).not.toContain(copy);
    });
});
