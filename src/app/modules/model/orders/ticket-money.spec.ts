/*
 * Plays orders of a bar through what staff can do with them and checks what they cost after it.
 * beforeEach opens a new test bar for each test, which then makes its products, offers and
 * supplements, builds an order from them and drives it with the functions of ticket-actions.
 * bar.send takes a ticket to the server side, and rows given to bar.data.Apply play the part of
 * other devices. Expected prices are written out as plain numbers, so a change in how offers,
 * supplements or refunds are reckoned shows up as a sum that is off. Tests that depend on the hour
 * fake the Date alone and set the real one back.
 */
import { UnitEvents } from '@wire/flags';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Dice } from '../../sync/testing/dice';
import type { CartItem } from './cart-items';
import { ExtraPeriod } from '../extra-period';
import { OfferPeriod } from '../offer-period';
import { OfferProductOption } from '../offer-product-option';
import { toCents } from '../values/price-parts';
import type { Product } from '../product';
import { followProduct } from '../catalogue/product-holders';
import { openBar } from '../testing/test-bar';
import type { Ticket } from '../ticket';
import * as waiter from './ticket-actions';
import { applyCopy, othersOf } from './ticket-copy';

let bar: ReturnType<typeof openBar>;

beforeEach(() => {
    for (const way of ['log', 'warn'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    bar = openBar();
});

/**
 * Finds the first unit of the product that is still active. One that was returned has another
 * status and is passed over, so a second call after a return gives the next unit, or undefined in
 * spite of the exclamation mark.
 */
const unit = (ticket: Ticket, product: Product) =>
    ticket.products.find(item => item.product === product && item.status === 'AC')!;

/**
 * Counts units and not lines, since one cart item can hold several requested units. An item
 * without a product adds nothing.
 */
const units = (list: readonly CartItem[]) => list.flatMap(({ product }) => product?.requested ?? []).length;

/** What the screens show: the price, what is to give back, and how many units are to prepare, done, and to give back. */
function shown(ticket: Ticket) {
    const { status, price, ToRefund, ProductsToPrepare, ProductsDelivered, ProductsToRefund } = ticket;
    const [open, done, back] = [ProductsToPrepare, ProductsDelivered, ProductsToRefund].map(units);
    // ToRefund is text such as '2.00', or null when nothing is owed. The && lets null through,
    // which Number would turn into 0, so the tests can tell the two apart.
    return [status, price, ToRefund && Number(ToRefund), open, done, back];
}

type Shown = [status: string, price: number, back: number | null, open: number, done: number, returned: number];

/** Each step shows its result at once, and the same when the server's rows have come back. */
async function play(ticket: Ticket, steps: [what: string, act: () => void, expected: Shown][]): Promise<void> {
    // The steps build on each other: each starts from the ticket as the one before left it, after
    // its trip to the server. A wrong result early on therefore makes the later ones wrong too,
    // and the name of the step in the message tells where it began.
    for (const [what, act, expected] of steps) {
        act();
        // Checked before anything is sent, so the ticket has to reckon the result by itself.
        expect(shown(ticket), what).toEqual(expected);
        await bar.send(ticket);
        bar.data.Tick();
        // The same numbers again, now that the rows are back. This catches a value that was right
        // on the device but was not sent, or that the returning rows overwrite or count twice.
        expect(shown(ticket), `${what}, from the server`).toEqual(expected);
    }
}

const recordsOf = (ticket: Ticket) => ticket.changes.map(({ reason, total }) => `${reason} ${total}`);

// These run through play, so each expected row holds twice: at once and after the server. Its
// numbers are price, sum to give back, units to prepare, units done and units to give back.
describe('a ticket through a night', () => {
    it('is right to the cent at each step, from the order to the last refund', async () => {
        bar.place.SetConfigOption('optionTrackTicket', true);
        const [beer, tapa, cake, wine] = [3, 3.1, 4, 2.5].map(price => bar.sell(price));
        bar.supplement('ITEMFIXED', 0.5);
        bar.supplement('TICKET', 1);
        bar.offer(5, [beer], [tapa]);
        const ticket = bar.order(beer, tapa, cake, cake);
        // Months count from 0 in a Date, so 11 is December. The time is set by hand to see that
        // changing the way of payment later leaves it alone.
        const paidon = new Date(2026, 11, 31, 23, 50);
        let payments = 0;
        ticket.OnPayment.subscribe(() => payments++);
        // The offer's 5 is shared out by list price: 5 × 3.1 / 6.1 is 2.54 for the tapa and leaves
        // 2.46 for the beer. With its 0.50 supplement the tapa gives back 3.04, and 19 becomes
        // 15.96. The cake adds 4.50 to the refund, 7.54 in all, but only its supplement leaves the
        // price at once, which makes 15.46. Its 4 go with the refund: 19 - 7.54 = 11.46.
        await play(ticket, [
            // 5 for the offer, 8 for the cakes, 2 + 1 for the table
            ['order', () => waiter.placeOrder(ticket), ['AC', 16, null, 4, 0, 0]],
            ['ready', () => (ticket.status = 'RD'), ['RD', 16, null, 0, 4, 0]],
            ['one more wine', () => waiter.add(ticket, ticket.ToCart(wine, [])), ['RD', 19, null, 1, 4, 0]],
            ['paid in cash', () => (ticket.payment = 'PAYCASH'), ['PD', 19, null, 1, 4, 0]],
            ['wine served', () => Object.assign(ticket, { paidon, status: 'RD' }), ['RD', 19, null, 0, 5, 0]],
            ['by card, in fact', () => (ticket.payment = 'PAYCARD'), ['RD', 19, null, 0, 5, 0]],
            // 2.54 is the tapa's share of the offer
            ['tapa returned', () => waiter.takeBack(ticket, unit(ticket, tapa)), ['RD', 15.96, 3.04, 0, 4, 1]],
            ['cake returned', () => waiter.takeBack(ticket, unit(ticket, cake)), ['RD', 15.46, 7.54, 0, 3, 2]],
            ['refunded', () => waiter.refund(ticket), ['RD', 11.46, null, 0, 3, 0]],
            ['rejected', () => waiter.reject(ticket), ['CC', 7.5, 11.46, 0, 0, 3]],
            ['refunded again', () => waiter.refund(ticket), ['DE', 0, null, 0, 0, 0]],
        ]);
        const cancelled = recordsOf(ticket).filter(record => record.startsWith('C'));
        // Read from the end, the totals follow the price: 16 as ordered, 19 with the wine, the two
        // returns, the refund and 0. The 7.50 that the rejected ticket showed until its refund has
        // no record of its own.
        expect(cancelled).toEqual(['C 0', 'C 11.46', 'C 15.46', 'C 15.96', 'C 19', 'C 16']);
        // Payment was set twice, first cash and then card, but subscribers hear of one payment
        // only. The second is a correction: it replaces the way of payment and keeps the time.
        expect([ticket.payment, ticket.paidon, payments]).toEqual(['PAYCARD', paidon, 1]);
    });

    it('that was refunded in part and opened again charges what is on it now', async () => {
        const [beer, tapa, cake] = [3, 3.1, 4].map(price => bar.sell(price));
        bar.offer(5, [beer], [tapa]);
        const ticket = bar.order(beer, tapa, cake);
        // At first the offer's 5 and the cake's 4 make 9. The tapa takes its share of 2.54 with
        // it, which leaves 6.46 while the ticket is paid. Opened again, the ticket is reckoned
        // from what is on it: 3 for the beer and 4 for the cake, 7 and not 6.46. A new tapa
        // completes the offer again, back to 9.
        await play(ticket, [
            ['order', () => waiter.placeOrder(ticket), ['AC', 9, null, 3, 0, 0]],
            ['paid', () => (ticket.payment = 'PAYCARD'), ['PD', 9, null, 0, 3, 0]],
            ['tapa returned', () => waiter.takeBack(ticket, unit(ticket, tapa)), ['PD', 6.46, 2.54, 0, 2, 1]],
            ['refunded', () => waiter.refund(ticket), ['PD', 6.46, null, 0, 2, 0]],
            // the beer alone is no offer any more
            ['opened again', () => waiter.reopen(ticket), ['AC', 7, null, 2, 0, 0]],
            ['another tapa', () => waiter.add(ticket, ticket.ToCart(tapa, [])), ['AC', 9, null, 3, 0, 0]],
            ['paid again', () => (ticket.payment = 'PAYCASH'), ['PD', 9, null, 0, 3, 0]],
        ]);
    });

    it('gives back what was paid, and nothing for a unit that came while another device took the money', async () => {
        const ticket = bar.order(bar.sell(3));
        // The unit for 2 comes after payment and raises the price to 5, but only 3 were taken.
        // Rejecting must therefore give back 3 and count one unit to return, as the late one was
        // never paid for.
        await play(ticket, [
            ['order', () => waiter.placeOrder(ticket), ['AC', 3, null, 1, 0, 0]],
            ['paid', () => (ticket.payment = 'PAYCARD'), ['PD', 3, null, 0, 1, 0]],
            ['late unit', () => waiter.add(ticket, ticket.ToCart(bar.sell(2), [])), ['PD', 5, null, 1, 1, 0]],
            ['rejected', () => waiter.reject(ticket), ['CC', 3, 3, 0, 0, 1]],
        ]);
    });
});

it('that got the same offer and supplement from two devices at once charges neither too much', async () => {
    const [beer, tapa] = [bar.sell(3), bar.sell(3.1)];
    bar.supplement('TICKET', 1);
    const { objid: offer } = bar.offer(5, [beer], [tapa]);
    const ticket = bar.order(beer, tapa);
    waiter.placeOrder(ticket);
    // Sent first, because the rows below refer to the ticket, its supplement and its beer by their
    // objid.
    await bar.send(ticket);
    expect(ticket.price).toBe(6);
    const row = { ticket: ticket.objid, status: 'AC', fixed: '0', flags: UnitEvents.of('AC') };
    const extra = ticket.extras[0].extra!.objid;
    // The other device has made its own offer 9001 and supplement 9002, added a second tapa and
    // put the beer into its offer. The ticket now holds each of them twice, but one beer and two
    // tapas are enough for one offer only.
    bar.data.Apply(
        { table: 'TICKETOFFER', objid: '9001', ...row, offer },
        { table: 'TICKETEXTRA', objid: '9002', ...row, extra },
        { table: 'TICKETPRODUCT', objid: '9003', ...row, product: tapa.objid, offer: '9001' },
        { table: 'TICKETPRODUCT', objid: unit(ticket, beer).objid!, ...row, product: beer.objid, offer: '9001' },
    );
    const added = { offers: ['9001'], extras: ['9002'], products: ['9003'] };
    // The row still carries 6.00, the price before the additions, so the 9.10 expected below must
    // come from the units and not from this field.
    bar.data.Apply({
        table: 'TICKET',
        objid: ticket.objid!,
        place: '1',
        qrcode: '1',
        status: 'AC',
        price: '6.00',
        ...added,
    });
    // 5 for the offer, 3.10 for the tapa that is left over, 1 for the table
    expect(ticket.price).toBe(9.1);
    // Payment and another trip to the server must not bring the doubled offer or supplement back
    // into the price.
    ticket.payment = 'PAYCASH';
    await bar.send(ticket);
    expect(ticket.price).toBe(9.1);
});

describe('units that move to another ticket', () => {
    it('are charged there, as the offers there are, and a ticket left empty is cancelled', async () => {
        const [beer, tapa, cake] = [3, 3.1, 4].map(price => bar.sell(price));
        bar.offer(5, [beer], [tapa]);
        // The first ticket has a beer and a cake for 3 + 4 = 7, the second a beer and a tapa,
        // which make the offer for 5.
        const [one, other] = [
            [beer, cake],
            [beer, tapa],
        ].map(items => {
            const ticket = bar.order(...items);
            waiter.placeOrder(ticket);
            return ticket;
        });
        for (const ticket of [one, other]) await bar.send(ticket);
        expect([one.price, other.price]).toEqual([7, 5]);

        // The preview gives the price of the merged order, 5 + 3 + 4 = 12, and must leave both
        // tickets as they are, which the next line checks by price and number of units.
        expect(waiter.previewMerge(one, other).price).toBe(12);
        expect([one.price, other.price, one.Length, other.Length]).toEqual([7, 5, 2, 2]);
        expect(waiter.merge(one, other)).toBe(true);
        // The units go to the first argument. The second is left empty, so it costs 0 and is
        // cancelled.
        expect([one.price, other.price, other.status]).toEqual([12, 0, 'DE']);
        for (const ticket of [one, other]) await bar.send(ticket);
        expect([recordsOf(one), recordsOf(other)]).toEqual([
            ['F 7', 'P 12'],
            ['F 5', 'C 0'],
        ]);

        // The tapa leaves the offer behind, so both sides return to list prices: two beers for 6
        // here, and 4 + 3.1 = 7.1 on the new ticket.
        const part = waiter.split(one, unit(one, cake), unit(one, tapa))!;
        expect([one.price, part.price]).toEqual([6, 7.1]);
        for (const ticket of [one, part]) await bar.send(ticket);
        expect([recordsOf(one).at(-1), recordsOf(part)]).toEqual(['P 6', ['F 7.1']]);
    });
});

describe('an edited copy', () => {
    it('brings the ticket to the same price, with what was set by hand, and is not sent itself', async () => {
        const [beer, tapa, cake] = [bar.sell(3), bar.sell(3.1, 0.4), bar.sell(4, 0.2)];
        bar.offer(5, [beer], [tapa]);
        bar.supplement('TICKET', 1);
        bar.supplement('ITEMFIXED', 0.5);
        const ticket = bar.order(beer, [tapa, ...tapa.categories[0].options], cake);
        waiter.placeOrder(ticket);
        await bar.send(ticket);
        // 5 for the offer, 0.40 for the tapa's option, 4 for the cake, 1 for the table and three
        // times 0.50 make 11.90. The cake was ordered without its option.
        expect(ticket.price).toBe(11.9);

        const copy = ticket.Copy();
        copy.isopen = true;
        // The tapa with its option and the cake are taken off, then a tapa, a beer and a cake are
        // put on without options. The last of these is removed again, so a unit that came and went
        // on the copy is covered too. Two beers and a tapa remain.
        for (const item of [unit(copy, tapa), unit(copy, cake)]) copy.CartDel(item);
        for (const product of [tapa, beer, cake]) copy.CartAdd(copy.ToCart(product, []));
        copy.CartDel(copy.products.at(-1)!);
        copy.comments = 'Sin gluten';
        copy.extras.find(({ extra }) => extra!.type === 'TICKET')!.status = 'UN';
        Object.assign(
            copy.offers.find(({ IsValid }) => IsValid)!,
            { fixed: true, price: 2 },
        );
        // The status and the offer's price were set straight on the objects, so the copy is
        // reckoned anew here before its price is read. The ticket keeps its 11.90 until the copy
        // is applied.
        copy.DoUpdate();
        // 2 for the offer, 3 for the other beer, 1.50 for the table
        expect([copy.price, ticket.price]).toEqual([6.5, 11.9]);

        // Applying the same copy twice must give the same ticket: the second round may not add the
        // new units again, which the length of 3 confirms.
        for (let time = 0; time < 2; time++) expect(applyCopy(copy)).toBe(ticket);
        expect([ticket.price, ticket.Length, ticket.comments]).toEqual([6.5, 3, 'Sin gluten']);
        await bar.send(ticket);
        expect(ticket.price).toBe(6.5);
        const inserted = bar.data.committed.filter(({ entrynfo }) => entrynfo._actn === 'do_insert');
        // Only the two units that stayed and one change record are inserted. The cake that was
        // added and removed leaves no row, and neither does the copy as a ticket.
        expect(inserted.map(({ entrynfo }) => entrynfo.table)).toEqual([
            'TICKETPRODUCT',
            'TICKETPRODUCT',
            'TICKETCHANGE',
        ]);
    });
});

it('what is taken off a copy while another device takes the money is given back, and an emptied copy cancels its order', async () => {
    const [beer, tapa] = [bar.sell(3), bar.sell(2)];
    // Gives an order that the server has, and its opened copy in the cart, as when a guest's order
    // is being edited.
    const edited = async () => {
        const ticket = waiter.placeOrder(bar.order(beer, tapa));
        await bar.send(ticket);
        const copy = ticket.Copy();
        bar.place.AddCart(copy);
        copy.isopen = true;
        return { ticket, copy };
    };
    const { ticket, copy } = await edited();
    copy.CartDel(unit(copy, tapa));
    // The money is taken on the ticket while the copy has already lost the tapa. Placing the copy
    // then can't simply lower the price: the tapa's 2 become a refund, and the 10 that were handed
    // over stay on record.
    waiter.pay(ticket, 'PAYCASH', 10);
    expect(waiter.placeOrder(copy)).toBe(ticket);
    expect([ticket.status, ticket.given, ticket.ToRefund, bar.place.cart]).toEqual(['PD', 10, '2.00', []]);

    const other = await edited();
    // An emptied copy that is dropped cancels the order it was made from, with both of its units,
    // and the ticket is returned.
    other.copy.CartClear();
    expect(waiter.dropOrder(other.copy)).toBe(other.ticket);
    expect([other.ticket.status, other.ticket.price, other.ticket.products.map(({ status }) => status)]).toEqual([
        'DE',
        0,
        ['DE', 'DE'],
    ]);
    // An order that was never placed has no ticket behind it, so dropping it returns null and only
    // clears the cart.
    expect(waiter.dropOrder(bar.order(beer))).toBeNull();
    expect(bar.place.cart).toEqual([]);
});

it.each([
    ['sent', [10, 0]],
    ['given up', [8, 0]],
])(
    'what a colleague has merged into another order while it was in the cart is changed there when it is %s',
    async (how, prices) => {
        const [wine, fish, soup] = [3, 2, 8].map(price => bar.sell(price));
        const [ticket, other] = [waiter.placeOrder(bar.order(wine, fish)), waiter.placeOrder(bar.order(soup))];
        for (const order of [ticket, other]) await bar.send(order);
        const copy = ticket.Copy();
        bar.place.AddCart(copy);
        copy.isopen = true;
        copy.CartDel(unit(copy, wine));
        copy.comments = 'Alergia: nueces';
        // Wine for 3 and fish for 2 move to the order with the soup for 8, which makes 13. The
        // copy still points to the ticket that is now empty, so its changes have to follow the
        // units.
        expect(waiter.merge(other, ticket)).toBe(true);
        for (const order of [ticket, other]) await bar.send(order);
        // Sent, the copy takes off only the wine, 13 - 3 = 10. Given up, it takes off the fish as
        // well, which leaves the soup's 8.
        if (how === 'sent') waiter.placeOrder(copy);
        else waiter.dropOrder(copy);
        expect(othersOf(copy)).toEqual([other]);
        // The note about the allergy goes along with the units, and ToUpdate marks the order as
        // changed for the others.
        expect([other.ToUpdate, other.comments]).toEqual([true, 'Alergia: nueces']);
        expect([other.price, ticket.price]).toEqual(prices);
    },
);

it('a dish on the house that a colleague has settled is taken off in the cart, and the others hear of it', async () => {
    const [wine, tapa] = [bar.sell(3), bar.sell(2)];
    const cart = bar.order(wine);
    cart.CartAdd(cart.ToCart(tapa, [], { fixedp: 0 }));
    const ticket = waiter.placeOrder(cart);
    await bar.send(ticket);
    const copy = ticket.Copy();
    bar.place.AddCart(copy);
    copy.isopen = true;
    copy.CartDel(unit(copy, tapa));
    // The tapa costs nothing and sits on a ticket of its own that is already paid when the copy is
    // placed. Its removal has no effect on any sum, so the status and ToUpdate are what show that
    // it arrived.
    const part = waiter.split(ticket, unit(ticket, tapa))!;
    waiter.pay(part, 'PAYCASH');
    for (const order of [ticket, part]) await bar.send(order);
    waiter.placeOrder(copy);
    expect([othersOf(copy), part.ToUpdate, part.products[0].status]).toEqual([[part], true, 'UN']);
});

it.each([
    ['00000', 12],
    ['00010', 20],
    ['00001', 20],
])('a menu of a whole group leaves out what is priced with the order: with the flags %s', (flags, expected) => {
    const [fish, wine] = [bar.sell(18), bar.sell(2)];
    const row = { table: 'PRODUCT', place: '1', status: 'AC', generic: '0' } as const;
    bar.data.Apply({ ...row, objid: '900', isgroup: '1' });
    // Applied with the objid of the fish that was sold above, this row puts it into the group and
    // gives it its flags. The group's own row comes first, as this one names it as parent.
    bar.data.Apply({ ...row, objid: fish.objid!, isgroup: '0', price: '18.00', parent: '900', flags });
    bar.offer(12, [bar.data.Get('PRODUCT', '900')], [wine]);
    const ticket = bar.order(wine);
    // Without a flag the group's menu takes the fish, for 12. Either flag keeps it out, and then
    // 18 for the fish and 2 for the wine make 20.
    ticket.CartAdd(ticket.ToCart(fish, [], { market: 18, weight: 1000 }));
    expect(ticket.price).toBe(expected);
});

it('a menu costs more for an option that it does not include, and never less', () => {
    const [wine, fish] = [bar.sell(3), bar.sell(9, 3, 2, -1)];
    const { options } = fish.categories[0];
    for (const option of options) option.name = `${option.price}`;
    const [included] = options;
    const course = bar.offer(10, [wine], [fish]).products.find(({ product }) => product === fish)!;
    // Only the first option, at 3, is included in the menu. The second adds its 2 to the 10, and
    // the third, at -1, must not bring the price below 10.
    course.AddOption(
        Object.assign(new OfferProductOption(null, bar.data), { product: course, prodopt: included, status: 'AC' }),
    );
    const prices = options.map(option => {
        const ticket = bar.order(wine, [fish, option]);
        // Taken out of the cart at once, so that the three orders don't pile up there.
        bar.place.DelCart(ticket);
        return ticket.price;
    });
    expect(prices).toEqual([10, 12, 10]);
});

it('a percentage is charged on what is paid, not on what was given for nothing', () => {
    bar.supplement('ITEMPCNT', 10);
    const ticket = bar.order(bar.sell(2));
    ticket.CartAdd(ticket.ToCart(bar.sell(20), [], { fixedp: 0 }));
    // The dish for nothing has a list price of 20, but the 10 percent apply to the 2 that are
    // paid: 2 + 0.20. Reckoned on list prices it would be 4.20.
    expect(ticket.price).toBe(2.2);
});

it('an offer on the house charges none of its units, also for what their options cost', () => {
    const [beer, steak] = [bar.sell(3), bar.sell(12, 0.4)];
    bar.offer(10, [beer], [steak]);
    const ticket = bar.order(beer, [steak, steak.categories[0].options[0]]);
    expect(ticket.price).toBe(10.4);
    // An option normally comes on top of an offer, 10 + 0.40. A price of 0 set by hand covers it
    // too, so each unit's charge has to be 0 and not only the total.
    Object.assign(ticket.offers[0], { fixed: true, price: 0 });
    ticket.DoUpdate();
    expect([ticket.price, ...ticket.products.map(({ charge }) => charge)]).toEqual([0, 0, 0]);
});

it('an order keeps its menu and its supplements when the owner saves them or their products anew', async () => {
    const [soup, fish, coffee] = [bar.sell(8.5), bar.sell(9.5), bar.sell(1.5)];
    bar.supplement('TICKET', 1);
    bar.supplement('ITEMFIXED', 0.5, soup);
    bar.offer(14, [soup], [fish]);
    const ticket = waiter.placeOrder(bar.order(soup, fish));
    await bar.send(ticket);
    expect(ticket.price).toBe(15.5);
    // The supplement for the table is turned off by hand. Its 1 must stay away when a new version
    // of that supplement appears below.
    ticket.extras.find(({ extra }) => extra!.type === 'TICKET')!.status = 'UN';
    await bar.send(ticket);
    vi.useFakeTimers({ now: Date.now() + 86_400_000, toFake: ['Date'] });

    const next = soup.Copy();
    next.CopyOf = null;
    next.name = 'Sopa';
    followProduct(bar.place, soup, next);
    soup.status = 'DE';
    // filter gives a list of its own, so the versions added inside the loop are not visited in
    // turn.
    for (const extra of bar.place.extras.filter(({ IsValid, type }) => IsValid && type === 'TICKET')) {
        const saved = extra.Copy();
        saved.CopyOf = null;
        bar.place.AddExtra(saved);
        extra.status = 'DE';
    }
    waiter.add(ticket, ticket.ToCart(coffee, []));
    // 14 for the menu, 1.50 for the coffee, 0.50 for the soup
    expect(ticket.price).toBe(16);
    // Without the fish the menu falls apart: 8.50 for the soup, 1.50 for the coffee and the soup's
    // 0.50. The soup keeps its supplement although the product was saved anew.
    waiter.takeBack(ticket, unit(ticket, fish));
    expect(ticket.price).toBe(10.5);
    vi.useRealTimers();
});

it.each(['new', 'sent'])('a menu in the cart of a %s order that was saved anew is whole or gone', async way => {
    const [soup, fish, bread] = [8.5, 9.5, 1].map(price => bar.sell(price));
    const old = bar.offer(14, [soup], [fish]);
    let cart = bar.order(bread);
    if (way === 'sent') {
        await bar.send(waiter.placeOrder(cart));
        cart = Object.assign(cart.Copy(), { isopen: true });
    }
    cart.CartAdd(...[soup, fish].map(product => cart.ToCart(product, [])));
    // The cart has formed its menu before the old offer ends, and a second one with equal courses
    // and price takes over.
    old.status = 'DE';
    const menu = bar.offer(14, [soup], [fish]);
    cart.DoUpdate();
    // Price and valid offers are compared together, as both offers cost 14 and the price alone
    // can't tell which one is in use.
    const menus = () => [cart.price, ...cart.offers.filter(({ IsValid }) => IsValid).map(({ offer }) => offer)];
    expect(menus()).toEqual([15, old]);
    // A menu that is broken up ends for good: bread and fish cost 1 + 9.50, and when the soup
    // returns, the new offer is taken instead of the old one.
    cart.CartDel(unit(cart, soup));
    expect(menus()).toEqual([10.5]);
    cart.CartAdd(cart.ToCart(soup, []));
    expect(menus()).toEqual([15, menu]);
});

it.each([
    ['under its old name', 'Terrace', '2027-01-03 20:00:00', 11],
    ['under a new name', 'Garden', '2027-01-02 20:00:01', 11],
    ['and another one made later', 'Music', '2027-01-02 21:00:00', 13],
])('an order pays a supplement once that was saved anew %s', async (_how, name, created, price) => {
    const old = { table: 'EXTRA', place: '1', type: 'TICKET', price: '1', allday: '1', allprd: '1' } as const;
    const set = (objid: string, fields: object) => {
        bar.data.Apply({ table: 'EXTRATABLE', objid, extra: objid, qrcode: '1', status: 'AC' });
        // The fields come last, so they win over the shared ones: the status 'DE' of the ended
        // supplement and the price 2 of the next.
        bar.data.Apply({ ...old, objid, status: 'AC', tables: [objid], ...fields });
        bar.data.Apply({ table: 'PLACE', objid: '1', status: 'AC', extras: [objid] });
    };
    const terrace = { name: 'Terrace', created: '2027-01-01 20:00:00' };
    set('900', terrace);
    const ticket = waiter.placeOrder(bar.order(bar.sell(5)));
    await bar.send(ticket);
    set('900', { ...terrace, status: 'DE', updated: '2027-01-02 20:00:00' });
    // The order already pays 1 for the old supplement. One with the same name, or one made a
    // second after the old one ended, counts as its successor and is not charged again: 5 + 5 + 1
    // = 11. Another name an hour later is a supplement of its own and adds its 2.
    set('901', { name, created, price: '2' });
    waiter.add(ticket, ticket.ToCart(bar.sell(5), []));
    expect(ticket.price).toBe(price);
});

it('whatever is returned, refunded, opened again and added: what was taken, less what was given back, is the price', async () => {
    const dice = new Dice(7);
    const cents = (least: number, more: number) => (least + dice.Below(more)) / 100;
    // Each night has a new bar, so products, offers and supplements of earlier nights don't take
    // part.
    for (let night = 0; night < 25; night++) {
        bar = openBar();
        const products = Array.from({ length: 6 }, () => bar.sell(cents(45, 900), cents(0, 80)));
        for (let at = 0; at < 4; at++) bar.offer(cents(200, 900), [dice.Pick(products)], [dice.Pick(products)]);
        for (const [type, price] of [
            ['ITEMPCNT', 7],
            ['ITEMFIXED', 0.15],
            ['TICKET', 1.5],
        ] as const)
            bar.supplement(type, price);
        const some = () => Array.from({ length: 1 + dice.Below(4) }, () => dice.Pick(products));
        const ticket = bar.order(...some(), ...some());
        ticket.CartAdd(ticket.ToCart(products[0], [], { fixedp: cents(0, 300) }));
        for (const menu of ticket.offers)
            if (dice.Chance(0.4)) Object.assign(menu, { fixed: true, price: cents(0, 900) });
        waiter.placeOrder(ticket);
        // The till as the guest sees it: set to the price when the ticket is paid, lowered by each
        // refund, and back to 0 when it is opened again, since the whole price is then due anew.
        let taken = 0;
        for (let step = 0; step < 12; step++) {
            const active = ticket.products.filter(({ status }) => status === 'AC');
            if (!ticket.IsPaid) {
                const [product] = some();
                if (dice.Chance(0.5))
                    waiter.add(ticket, ticket.ToCart(product, dice.Chance(0.5) ? product.categories[0].options : []));
                else {
                    taken = ticket.price!;
                    ticket.payment = 'PAYCASH';
                }
            } else if (ticket.ToRefund && dice.Chance(0.6)) {
                taken -= Number(ticket.ToRefund);
                waiter.refund(ticket);
            } else if (dice.Chance(0.8) && active.length > 1) waiter.takeBack(ticket, dice.Pick(active));
            else if (!ticket.ToRefund) {
                waiter.reopen(ticket);
                taken = 0;
            }
            await bar.send(ticket);
            bar.data.Tick();
            // Compared only when the ticket is paid and no refund is due, because a price can
            // still hold what is waiting to be given back. toCents removes the drift that repeated
            // subtraction of fractions leaves.
            if (ticket.IsPaid && !ticket.ToRefund)
                expect(ticket.price, `night ${night}, step ${step}`).toBe(toCents(taken));
        }
        // An order that is open at the end is paid first, so that each night ends with money to
        // give back in full.
        if (!ticket.IsPaid) {
            taken = ticket.price!;
            ticket.payment = 'PAYCARD';
        }
        waiter.reject(ticket);
        await bar.send(ticket);
        taken -= Number(ticket.ToRefund);
        waiter.refund(ticket);
        expect([toCents(taken), ticket.price, ticket.IsCancelled], `night ${night}`).toEqual([0, 0, true]);
    }
});

describe('an order of an offer whose hours are over', () => {
    let order: Ticket;
    let [beer, tapa]: Product[] = [];

    beforeEach(async () => {
        [beer, tapa] = [bar.sell(3), bar.sell(2.5)];
        const offer = bar.offer(5, [beer], [tapa]);
        order = waiter.placeOrder(bar.order(beer, tapa, tapa));
        // Ordered and sent while the offer holds. Without allday and without any period it has no
        // hours left, so nothing done later may form it again.
        await bar.send(order);
        offer.Data = { allday: false };
    });

    // The order has one offer for 5 and a single tapa for 2.50. A further beer would make a second
    // offer with that tapa, 10 in all, but must cost its own 3: 10.50.
    it.each<[what: string, act: () => readonly Ticket[], sums: number[]]>([
        ['is moved to the bar', () => (waiter.moveTo(order, null), [order]), [7.5]],
        ['is split', () => [order, waiter.split(order, ...order.products.filter(({ offer }) => offer))!], [2.5, 5]],
        ['gets something more', () => (waiter.add(order, order.ToCart(beer, [])), [order]), [10.5]],
        ['loses what is in no offer', () => (waiter.takeBack(order, order.products[2]), [order]), [5]],
    ])('costs what was agreed when it %s', (_, act, sums) => {
        expect(act().map(({ price }) => price)).toEqual(sums);
    });

    it('costs what was agreed when it is changed on a copy, while what is new there has its own price', () => {
        const copy = order.Copy();
        copy.isopen = true;
        copy.CartAdd(...[beer, tapa].map(product => copy.ToCart(product, [])));
        // 7.50 as agreed, and 3 + 2.50 for the new pair, make 13. A new offer for the pair would
        // give 12.50.
        expect([copy.price, applyCopy(copy).price]).toEqual([13, 13]);
    });
});

it.each([
    ['before its hours began', 12, 19, 5.5],
    ['within its hours', 19, 22, 5],
])('what was ordered %s costs the same when it is opened again later', async (_, ordered, opened, price) => {
    // Only Date is faked; timers stay real, so awaiting bar.send works as usual. The offer runs
    // from 18 to 20 o'clock, and the price follows the hour of the order, not that of the
    // reopening: 5.50 for an order at 12 even when it is opened at 19.
    vi.useFakeTimers({ now: new Date(2027, 0, 4, ordered), toFake: ['Date'] });
    const [beer, tapa] = [bar.sell(3), bar.sell(2.5)];
    const happyHour = new OfferPeriod(null, bar.data);
    happyHour.Data = { weekdays: '1111111', ini: '18:00', end: '20:00' };
    const offer = bar.offer(5, [beer], [tapa]);
    offer.Data = { allday: false };
    offer.AddPeriod(happyHour);
    const order = waiter.placeOrder(bar.order(beer, tapa));
    waiter.pay(order, 'PAYCARD');
    await bar.send(order);
    vi.setSystemTime(new Date(2027, 0, 4, opened));
    waiter.reopen(order);
    expect(order.price).toBe(price);
    vi.useRealTimers();
});

describe('an order of a table whose supplement has hours', () => {
    let beer: Product;
    // Five minutes past the hour keeps the cases clear of the exact limits of the period.
    const at = (hour: number) => vi.setSystemTime(new Date(2027, 0, 4, hour, 5));

    beforeEach(() => {
        vi.useFakeTimers({ now: new Date(2027, 0, 4, 12), toFake: ['Date'] });
        beer = bar.sell(3);
        bar.supplement('ITEMFIXED', 0.5);
        const [extra] = bar.place.extras;
        const night = new ExtraPeriod(null, bar.data);
        night.Data = { weekdays: '1111111', ini: '20:00', end: '22:00' };
        extra.Data = { allday: false };
        extra.AddPeriod(night);
    });

    // Runs after a failed case as well, so a faked date can't reach the tests that follow.
    afterEach(() => void vi.useRealTimers());

    const acts: [what: string, act: (order: Ticket) => readonly Ticket[]][] = [
        ['is moved', order => (waiter.moveTo(order, order.qrcode), [order])],
        ['is split', order => [order, waiter.split(order, order.products[0])!]],
        ['loses a unit', order => (waiter.takeBack(order, order.products[0]), [order])],
        [
            'is changed on a copy',
            order => {
                const copy = order.Copy();
                copy.isopen = true;
                copy.CartDel(copy.products[0]);
                return [applyCopy(copy)];
            },
        ],
    ];
    // Each act runs twice: ordered before the supplement's hours and touched within them, for 3 a
    // beer, then ordered within them and touched afterwards, for 3.50.
    it.each(acts.flatMap(act => [[19, 21, 3, ...act] as const, [21, 23, 3.5, ...act] as const]))(
        'ordered at %i and touched at %i costs %d a beer when it %s',
        async (ordered, touched, each, _, act) => {
            at(ordered);
            const order = waiter.placeOrder(bar.order(beer, beer));
            await bar.send(order);
            at(touched);
            for (const { price, products } of act(order)) {
                // Counts the active units on each ticket, so the same check fits a split into two
                // tickets and an order that has lost a beer.
                expect(price).toBe(each * products.filter(({ status }) => status === 'AC').length);
            }
        },
    );

    it('costs it with what is ordered within them', async () => {
        at(19);
        const order = waiter.placeOrder(bar.order(beer));
        await bar.send(order);
        at(21);
        // Ordering more is different from touching what is there: the new beer comes within the
        // hours, so the supplement becomes active on the order.
        waiter.add(order, order.ToCart(beer, []));
        expect(order.extras.map(({ status }) => status)).toEqual(['AC']);
    });
});

it('an offer rests once nothing is left of one of its courses, whatever is done to the others', async () => {
    const [steak, wine, cava] = [52, 12, 14].map(price => Object.assign(bar.sell(price), { name: `Para ${price}` }));
    bar.offer(49, [steak], [wine, cava]);
    // Looked up anew at each use, as saving a product may leave another offer as the valid one.
    const offer = () => bar.place.offers.find(({ IsValid }) => IsValid)!;
    const remove = (product: Product) => {
        const gone = product.Copy();
        gone.status = 'DE';
        followProduct(bar.place, product, gone);
        product.status = 'DE';
    };
    remove(wine);
    // Cava still fills the second course, so steak and cava cost 49. Once it is gone too, the
    // steak must cost its own 52 and not 49 on its own.
    expect([offer().IsComplete, bar.order(steak, cava).price]).toEqual([true, 49]);
    bar.place.cart[0].CartClear();
    remove(cava);
    expect([offer().IsComplete, bar.order(steak).price]).toEqual([false, 52]);
    // Saving the steak at a new price must not wake the offer, whose second course is still empty.
    const dearer = Object.assign(steak.Copy(), { price: 55 });
    followProduct(bar.place, steak, dearer);
    steak.status = 'DE';
    dearer.CopyOf = null;
    bar.place.cart[0].CartClear();
    expect([offer().IsComplete, bar.order(dearer).price]).toEqual([false, 55]);
    // Emptied so that the rows below come from this commit alone. Two of them, grouped 0 and 1,
    // show that the course without products is still saved as a course.
    bar.data.committed.length = 0;
    await offer().DoCommit();
    const links = bar.data.committed.filter(({ entrynfo }) => entrynfo.table === 'OFFERPRODUCT');
    expect(links.map(({ entrynfo }) => entrynfo['grouped'])).toEqual([0, 1]);
});

describe('of three equal menus, one at a price that was set by hand', () => {
    // Three places for the price, three for the dish and two ways of editing give 18 cases.
    const cases = [0, 1, 2].flatMap(priced =>
        [0, 1, 2].flatMap(taken => [true, false].map(isSent => [priced, taken, isSent] as const)),
    );
    it.each(cases)(
        'the price of the one at %i stays when the dish at %i is taken off and put on again (sent: %s)',
        async (priced, taken, isSent) => {
            const [salad, hake] = [bar.sell(7.5), bar.sell(14)];
            bar.offer(15.9, [salad], [hake]);
            let ticket = bar.order(salad, hake, salad, hake, salad, hake);
            if (isSent) {
                await bar.send(waiter.placeOrder(ticket));
                ticket = ticket.Copy();
                ticket.isopen = true;
            }
            Object.assign(ticket.offers[priced], { fixed: true, price: 10 });
            ticket.DoUpdate();
            // Two menus at 15.90 and one at 10. Without one hake, a salad for 7.50 is left over:
            // 10 + 15.90 + 7.50 = 33.40. That holds also when the hake came from the menu at 10,
            // which then takes one from another menu.
            expect(ticket.price).toBe(41.8);
            ticket.CartDel(ticket.products.filter(({ product }) => product === hake)[taken]);
            expect(ticket.price).toBe(33.4);
            ticket.CartAdd(ticket.ToCart(hake, []));
            expect([ticket.price, isSent ? applyCopy(ticket).price : 41.8]).toEqual([41.8, 41.8]);
        },
    );

    it('it goes when its own dish does, where the others have another', () => {
        const [salad, hake, steak] = [bar.sell(7.5), bar.sell(14), bar.sell(15)];
        bar.offer(15.9, [salad], [hake, steak]);
        const ticket = bar.order(salad, steak, salad, hake);
        Object.assign(unit(ticket, steak).offer!, { fixed: true, price: 10 });
        ticket.DoUpdate();
        expect(ticket.price).toBe(25.9);
        ticket.CartDel(unit(ticket, steak));
        // The menu set to 10 held the steak, and the hake in the other is a different dish, so the
        // price is not passed on: 15.90 + 7.50 = 23.40. Had it moved, the sum would be 17.50.
        expect(ticket.price).toBe(23.4);
    });
});
