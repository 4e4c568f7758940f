/*
 * Checks what ticketInfo says of a ticket: lines, offers, totals, cash, dates and numbers. Tickets
 * come from a test bar by selling and ordering, or from rows applied directly where exact times
 * and numbers matter. The amounts that sumOf gathers from the receipt must equal the ticket's
 * price, whatever was done to it before.
 */
import { expect, it } from 'vitest';
import { Dice } from '../../sync/testing/dice';
import { sumCents } from '../values/price-parts';
import type { Product } from '../product';
import { ticketInfo } from './receipt';
import { compareClocks } from '../values/shared-clock';
import { openBar } from '../testing/test-bar';
import type { Ticket } from '../ticket';
import * as staff from '../orders/ticket-actions';

/**
 * Each tuple reads count, price, charge and adjust; charge and adjust together are what the units
 * really cost.
 */
const linesOf = (ticket: Ticket) => {
    const { BAR, KIT } = ticketInfo(ticket).products;
    return [...BAR, ...KIT].map(({ count, price, charge, adjust }) => [count, price, charge, adjust]);
};

/** Whatever stands on a receipt, its amounts make up its total: also what is still to be given back. */
function sumOf(ticket: Ticket): number {
    const { products, menus, offers, extras } = ticketInfo(ticket);
    // Units in an offer are left out because the offer's total already covers them, and so are
    // those given back or taken off.
    const lines = [...products.BAR, ...products.KIT].filter(({ gone, offer }) => !gone && !offer);
    const parts = [
        ...[...lines, ...menus, ...offers].map(({ adjust }) => adjust),
        ...lines.map(({ charge }) => charge),
    ];
    const sums = [...menus, ...offers, ...extras].map(({ total }) => total);
    // What is still to be refunded counts in the ticket's price although its line is gone; without
    // this part the sum would fall short until the refund.
    const owed = ticket.products.filter(({ ToRefund, InOffer }) => ToRefund && !InOffer).map(({ charge }) => charge!);
    return sumCents([...parts, ...sums, ...owed], part => part);
}

it('lists what was charged, also by weight and at a price set by hand', () => {
    const bar = openBar();
    const [beer, steak, soup] = [bar.sell(1.8), bar.sell(12, 1), bar.sell(5)];
    steak.IsWeighted = true;
    const ticket = bar.order(beer, soup, beer);
    const [sauce] = steak.categories[0].options;
    // Two halves of a kilogram make one line with count 1. Each costs 6 for the steak and 1 for
    // the sauce, which does not scale with the weight, so the charge is 14 at a price of 12.
    ticket.CartAdd(ticket.ToCart(steak, [sauce], { weight: 500 }), ticket.ToCart(steak, [sauce], { weight: 500 }));
    ticket.CartAdd(ticket.ToCart(soup, [], { fixedp: 3 }), ticket.ToCart(soup, [], { fixedp: 3 }));
    ticket.CartAdd(ticket.ToCart(beer, [], { fixedp: 0 }));
    expect(linesOf(ticket).sort()).toEqual(
        [
            [2, 1.8, 3.6, 0],
            [1, 5, 5, 0],
            [1, 12, 14, 0],
            [2, 5, 10, -4],
            [1, 1.8, 1.8, -1.8],
        ].sort(),
    );
    expect(ticketInfo(ticket).products.BAR.filter(({ house }) => house)).toHaveLength(1);
    expect(ticketInfo(ticket).created).toEqual({ id: '', date: '' });
    expect(sumOf(ticket)).toBe(ticket.price);

    // The charge is read from the ordered unit, not from the product, so a later price must leave
    // the line as it was.
    beer.Record.price = 9;
    expect(linesOf(ticket)).toContainEqual([2, 1.8, 3.6, 0]);
});

it('lists units that were charged differently on lines of their own', () => {
    const bar = openBar();
    const beer = bar.sell(3);
    const ticket = bar.order(beer);
    // Units are grouped by their charge too, so 2 and 1 do not merge; against the full price of 3
    // they give adjusts of -1 and -2.
    ticket.CartAdd(...[2, 1].map(fixedp => ticket.ToCart(beer, [], { fixedp })));
    expect(linesOf(ticket)).toEqual([
        [1, 3, 3, -1],
        [1, 3, 3, -2],
        [1, 3, 3, 0],
    ]);
});

it.each([
    ['an offer', false, 6, 0],
    ['a menu', true, 6, 0],
    ['an offer at a price set by hand', false, 4, -2],
    ['a menu on the house', true, 0, -6],
])('%s stands in its own block', (_, ismenu, price, adjust) => {
    const bar = openBar();
    const [beer, soup, bread]: Product[] = [bar.sell(2), bar.sell(5), bar.sell(1)];
    const offer = bar.offer(6, [beer], [soup]);
    Object.assign(offer.Record, { ismenu });
    const ticket = bar.order(beer, soup, bread);
    const [applied] = ticket.offers;
    if (adjust) {
        Object.assign(applied, { fixed: true, price });
        ticket.DoUpdate();
    }
    const { menus, offers, products } = ticketInfo(ticket);
    const [block] = ismenu ? menus : offers;
    // The total stays at the offer's own 6 even with a price set by hand; the difference stands in
    // adjust alone, as in 4 - 6 = -2.
    expect(block).toMatchObject({ count: 1, price: 6, total: 6, adjust, house: price === 0 });
    // A menu takes its beer and soup off the list, which leaves the bread; another offer leaves
    // them there, marked.
    expect(products.BAR.map(line => line.offer).sort()).toEqual(ismenu ? [false] : [false, true, true]);
    expect(sumOf(ticket)).toBe(ticket.price);
});

it('adds up whatever was priced by hand, taken into an offer, given back, refunded and opened again', async () => {
    const dice = new Dice(11);
    const euros = (least: number, most: number) => (least + dice.Below(most - least)) / 100;
    for (let night = 0; night < 15; night++) {
        const bar = openBar();
        const products = Array.from({ length: 5 }, () => bar.sell(euros(45, 900), euros(0, 80)));
        for (const ismenu of [true, false, true]) {
            const offer = bar.offer(euros(200, 900), [dice.Pick(products)], [dice.Pick(products)]);
            Object.assign(offer.Record, { ismenu });
        }
        bar.supplement('ITEMPCNT', 7);
        const ticket = bar.order(...Array.from({ length: 6 }, () => dice.Pick(products)));
        ticket.CartAdd(ticket.ToCart(products[0], [], { fixedp: euros(0, 300) }));
        for (const menu of ticket.offers)
            if (dice.Chance(0.4)) Object.assign(menu, { fixed: true, price: euros(0, 900) });
        staff.placeOrder(ticket);
        // An unpaid ticket is paid first. After that a step refunds what is owed, takes back a
        // unit while more than one is active, or reopens the ticket if nothing is owed. With a
        // refund due, the dice against it and at most one active unit, it changes nothing.
        for (let step = 0; step < 8; step++) {
            const active = ticket.products.filter(({ status }) => status === 'AC');
            if (!ticket.IsPaid) staff.pay(ticket, 'PAYCARD');
            else if (ticket.ToRefund && dice.Chance(0.6)) staff.refund(ticket);
            else if (active.length > 1) staff.takeBack(ticket, dice.Pick(active));
            else if (!ticket.ToRefund) staff.reopen(ticket);
            await bar.send(ticket);
            expect(sumOf(ticket), `night ${night}, step ${step}`).toBe(ticket.price);
        }
    }
});

// A sum of 0 is treated like none, and a card payment drops even a given 20.
it.each([
    ['PAYCASH', 20, 20],
    ['PAYCASH', 0, null],
    ['PAYCASH', null, null],
    ['PAYCARD', 20, null],
] as const)('paid with %s, %s handed over: the receipt says %s', (method, given, said) => {
    const bar = openBar();
    const ticket = bar.order(bar.sell(3.2));
    staff.pay(ticket, method, given);
    expect(ticketInfo(ticket).given).toBe(said);
});

it('a receipt has the day of the books, whatever somebody has set the clock of the device to', () => {
    const bar = openBar();
    bar.data.Apply(
        { table: 'ADDRESS', objid: '2', timezone: 'Europe/Madrid' },
        { table: 'PLACE', objid: '1', status: 'AC', address: '2' },
        { table: 'TICKET', objid: '5', place: '1', status: 'AC', created: '2027-01-01 23:30:00' },
    );
    const now = Date.now();
    compareClocks(now + 26 * 3600_000, now);
    const { moment } = ticketInfo(bar.data.Get<Ticket>('TICKET', '5'));
    // The clocks are set equal again before the check, so that a failure here does not carry the
    // shift into later tests.
    compareClocks(now, now);
    // 23:30 UTC on the 1st is 00:30 on the 2nd in Madrid; the 26 hours must not move it further.
    expect(moment).toEqual({ date: '2/1/2027', time: '00:30' });
});

// Madrid is one hour ahead of UTC in winter. Payment at 22:40 falls on the day of the number, so
// its own time, 23:40, stands. Payment at 23:15 is already 00:15 of the next day, so the moment of
// issue, 22:10, replaces it.
it.each([
    ['the same evening', '2026-12-31 22:40:00', { date: '31/12/2026', time: '23:40' }],
    ['past midnight', '2026-12-31 23:15:00', { date: '31/12/2026', time: '22:10' }],
])('a bill paid %s has the day on which its number was given', (_, paidon, moment) => {
    const bar = openBar();
    const created = '2026-12-31 21:10:00';
    bar.data.Apply(
        { table: 'ADDRESS', objid: '2', timezone: 'Europe/Madrid' },
        { table: 'PLACE', objid: '1', status: 'AC', address: '2' },
        { table: 'TICKETCHANGE', objid: '3', ticket: '5', invoice: 'T00000001', reason: 'F', created },
        { table: 'TICKET', objid: '5', place: '1', status: 'PD', created, paidon, changes: ['3'] },
    );
    expect(ticketInfo(bar.data.Get<Ticket>('TICKET', '5')).moment).toEqual(moment);
});

it('an invoice names the ticket that it takes the place of, and its fiscal code only where there is one', () => {
    const bar = openBar();
    const record = { table: 'TICKETCHANGE', ticket: '5', series: 'TS0000001' } as const;
    bar.data.Apply(
        { ...record, objid: '1', invoice: 'T00000007', reason: 'F', created: '2026-03-05 08:05:00' },
        {
            ...record,
            objid: '2',
            prev: '1',
            invoice: 'F00000002',
            reason: 'I',
            ticketbai: ['3'],
            created: '2026-03-06 09:15:00',
        },
        { table: 'TICKETBAI', objid: '3', tckchg: '2', id: 'TBAI-1', qr: 'https://tax.example/?id=1' },
        { table: 'INVOICEBUSINESS', objid: '4', name: 'Client', taxid: 'B1', address: ' Street 1 ', postal: '48001' },
        { table: 'TICKETINVOICE', objid: '6', ticket: '5', client: '4', status: 'AC' },
        { table: 'TICKET', objid: '5', place: '1', status: 'PD', price: '11.00', changes: ['1', '2'], invoice: ['6'] },
    );
    const ticket = bar.data.Get<Ticket>('TICKET', '5');
    const info = ticketInfo(ticket);
    // The prev of the current change leads to the first one, which gives the created number, while
    // the current one gives the invoice number. Each id is series and number joined.
    expect(info).toMatchObject({
        created: { id: 'TS0000001T00000007', date: expect.stringMatching(/^5\/3\/2026 /) },
        invoice: { id: 'TS0000001F00000002' },
        client: { name: 'Client', address: 'Street 1, 48001' },
        moment: null,
        base: 10,
        tax: 1,
        total: 11,
    });
    expect(info.ticketbai?.id).toBe('TBAI-1');
    // The id alone is not enough: without a qr the receipt leaves out the whole fiscal code.
    ticket.ticketbai!.Record.qr = null;
    expect(ticketInfo(ticket).ticketbai).toBeNull();
});
