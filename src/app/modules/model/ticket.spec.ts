/*
 * Checks tickets in a small test bar: what an order costs, what a payment settles, what is left to
 * prepare, and how rows of the server meet changes made here. The price tests put products on a
 * ticket, change it and read the sums off it. In the row tests `data.Apply` brings a row in and
 * `data.committed` shows what went out, while a record that was taken but not yet given to
 * `OnAccepted` is still on its way. There the order of these calls decides the outcome. The last
 * test checks sums on pseudo-random orders.
 */
import { TicketFlags } from '@wire/flags';
import { beforeEach, describe, expect, it } from 'vitest';
import { toCents } from './values/price-parts';
import type { Product } from './product';
import * as staff from './orders/ticket-actions';
import { openBar } from './testing/test-bar';
import type { Ticket } from './ticket';
import { TicketExtra } from './ticket-extra';
import type { TicketProduct } from './ticket-product';

/**
 * All of these belong to one bar, so they are replaced together before each test: a product of one
 * bar must not end up on a ticket of another.
 */
let { data, place, sell, offer, supplement, order, send } = openBar();

beforeEach(() => {
    ({ data, place, sell, offer, supplement, order, send } = openBar());
});

describe('the price of an order', () => {
    it('adds up units, options, weight and hand-set prices', () => {
        const coffee = sell(1.5, 0.3, -0.1);
        const [milk, discount] = coffee.categories[0].options;
        const fish = sell(12.5);
        fish.Record.flags = '00001';
        const ticket = order([coffee, milk, discount], coffee);
        ticket.CartAdd(ticket.ToCart(fish, [], { weight: 333 }));
        ticket.CartAdd(ticket.ToCart(coffee, [], { fixedp: 0 }));
        // The first coffee is 1.5 + 0.3 - 0.1 = 1.7. The fish is priced by the kilo: 12.5 * 333 /
        // 1000 = 4.1625, rounded to 4.16. The typed 0 is a price of its own and does not fall back
        // to 1.5, because only null means that nothing was typed.
        expect(ticket.products.map(({ charge }) => charge)).toEqual([1.7, 1.5, 4.16, 0]);
        expect(ticket.price).toBe(7.36);
    });

    it('takes the offers that save most, as often as they fit, and shares their price out to the cent', () => {
        const [beer, tapa] = [sell(3), sell(3.1)];
        offer(5, [beer], [tapa]);
        offer(5.9, [beer], [beer]);
        const ticket = order(beer, tapa, beer, tapa, beer);
        // Beer with tapa saves 1.1, two beers only 0.1. Two of the first offer leave one beer at
        // its full price: 5 + 5 + 3 = 13.
        expect(ticket.offers.map(applied => applied.charge)).toEqual([5, 5]);
        expect(ticket.price).toBe(13);
        ticket.CartDel(ticket.products.find(item => item.product === tapa)!);
        // With one tapa gone, its beer is free to pair with the single one. The second offer now
        // fits as well: 5 + 5.9 = 10.9.
        expect(ticket.offers.map(applied => applied.charge)).toEqual([5, 5.9]);
        expect(ticket.price).toBe(10.9);
    });

    it('keeps a menu priced by hand when one of its dishes is changed', () => {
        const [soup, salad, fish] = [sell(6), sell(7), sell(12)];
        offer(14, [soup, salad], [fish]);
        const ticket = order(soup, fish, soup, fish);
        const [first, second] = ticket.offers;
        Object.assign(second, { fixed: true, price: 10 });
        // The swap has to be one `CartSet`. Taking the soup off and adding the salad in two steps
        // would work the offers out in between, when the menu lacks a dish.
        ticket.CartSet(
            second.products.find(item => item.product === soup)!,
            ticket.ToCart(salad, []),
        );
        expect([first.charge, second.charge, ticket.price]).toEqual([14, 10, 24]);
        // A hand-set price of 0 puts the menu on the house, so only the first one is left to pay.
        second.price = 0;
        ticket.DoUpdate();
        expect(ticket.price).toBe(14);
    });

    it('adds the supplements of its table, but not one that staff took off', () => {
        supplement('ITEMFIXED', 0.3);
        supplement('TICKET', 1);
        supplement('ITEMPCNT', 10);
        const ticket = order(sell(2.4), sell(1.25));
        // The fixed supplement counts per unit, 2 * 0.3 = 0.6. The percentage is taken of the
        // products alone and not of the other supplements: 10 % of 3.65 is 0.365, rounded to 0.37.
        expect(ticket.extras.map(({ charge }) => charge)).toEqual([0.6, 1, 0.37]);
        expect(ticket.price).toBe(5.62);
        // "UN" keeps the supplement known as taken off, so that the update which follows does not
        // put it on again: 5.62 - 1 = 4.62.
        ticket.extras[1].status = 'UN';
        ticket.DoUpdate();
        expect(ticket.price).toBe(4.62);
        ticket.CartClear();
        expect(ticket.price).toBe(0);
    });

    // The second and third rows fall on half a cent: 2.99 / 1.04 = 2.875 and 0.13 / 1.04 = 0.125.
    // Were base and tax each rounded up by themselves, 2.88 + 0.12 would make 3.00, a cent too
    // much.
    it.each([
        [10, 10, [9.09, 0.91]],
        [2.99, 4, [2.88, 0.11]],
        [0.13, 4, [0.13, 0]],
        [25, 0, [25, 0]],
    ])('of %s at %s %% splits into base and tax that add up', (price, rate, [base, tax]) => {
        const ticket = order(sell(price));
        ticket.taxrate = rate;
        expect([ticket.SplitPrice.base.Val, ticket.SplitPrice.tax.Val]).toEqual([base, tax]);
    });
});

describe('a paid ticket', () => {
    it('gives back just what each unit was charged, in offers too, and ends cancelled', async () => {
        const [beer, tapa, cake] = [sell(3), sell(3.1), sell(4)];
        supplement('ITEMFIXED', 0.5);
        offer(5, [beer], [tapa]);
        const ticket = order(beer, tapa, cake);
        ticket.status = 'AC';
        await send(ticket);
        ticket.isopen = false;
        // Setting the method also sets the status to "PD", which marks each unit as paid. Without
        // that mark a unit cancelled later would become "DE", with nothing to give back, instead
        // of "UN".
        ticket.payment = 'PAYCASH';
        await send(ticket);
        // The offer for 5, the cake for 4 and three times the supplement of 0.5.
        expect([ticket.price, ticket.IsPaid, ticket.ToRefund]).toEqual([10.5, true, null]);

        const unit = (wanted: Product) => ticket.products.find(item => item.product === wanted)!;
        unit(beer).status = 'CC';
        ticket.DoUpdate();
        // The beer's part of the 5, in proportion to the catalogue prices 3 and 3.1. Cancelling it
        // must not shift the tapa's part, so both still add up to 5 below.
        const share = unit(beer).OfferCharge();
        expect(ticket.ToRefund).toBe((share + 0.5).toFixed(2));
        expect(toCents(unit(tapa).ChargePrice + share)).toBe(5);

        ticket.status = 'CC';
        expect(ticket.ToRefund).toBe('10.50');
        // A cancelled ticket stays valid, and does not count as cancelled, for as long as there is
        // money to give back.
        expect(ticket.IsValid).toBe(true);
        expect(ticket.IsCancelled).toBe(false);
    });

    it('costs what was shown, also when two devices had put the same supplement on it and staff took one off', () => {
        supplement('TICKET', 1);
        const ticket = order(sell(3));
        ticket.status = 'AC';
        ticket.isopen = false;
        const [first] = ticket.extras;
        // Stands for the same supplement added by another device. The two must not add up, and
        // taking the first one off has to silence the second too.
        ticket.AddExtra(Object.assign(new TicketExtra(null, data), { ticket, extra: first.extra, status: 'AC' }));
        first.status = 'UN';
        expect(ticket.price).toBe(3);
        // Paying turns supplements that were taken off or do not count into "DE". The new
        // calculation after it must not bring one back, which would make the price 4.
        ticket.payment = 'PAYCASH';
        ticket.Recalculate();
        expect(ticket.price).toBe(3);
    });

    it('keeps its time of payment when the method is corrected', () => {
        const ticket = order(sell(3));
        ticket.status = 'AC';
        ticket.payment = 'PAYCASH';
        const paidon = new Date(2026, 11, 31);
        ticket.paidon = paidon;
        // The payment setter asks for "PD" again, but the status setter returns early on a ticket
        // that is paid and has its `paidon`. Otherwise a corrected method would get a new time and
        // a new `payid`.
        ticket.payment = 'PAYCARD';
        expect([ticket.status, ticket.paidon, ticket.payment]).toEqual(['PD', paidon, 'PAYCARD']);
    });
});

describe('what is still to be done', () => {
    // Runs after the outer `beforeEach`, so the option is set on the place of the new bar.
    beforeEach(() => place.SetConfigOption('optionTrackTicket', true));

    it('is each new unit, also on an order that was ready', () => {
        const [beer, tapa] = [sell(3), sell(4)];
        const ticket = order(beer);
        ticket.status = 'AC';
        ticket.status = 'RD';
        expect(ticket.IsReady).toBe(true);
        ticket.CartAdd(ticket.ToCart(tapa, []));
        expect(ticket.ProductsToPrepare.map(({ product }) => product?.product)).toEqual([tapa]);
        expect(ticket.ProductsDelivered.map(({ product }) => product?.product)).toEqual([beer]);
        expect(ticket.ToPrepare).toBe(true);
        // The ticket's status is "RD" already. The same status gets through only because the new
        // unit makes `IsReady` false; it then reaches that unit as well.
        ticket.status = 'RD';
        expect([ticket.ToPrepare, ticket.ProductsToPrepare]).toEqual([false, []]);
    });

    it('shows rows that stay the same objects while they stand for the same units', () => {
        const beer = sell(3);
        const ticket = order(beer, beer, sell(4));
        ticket.status = 'AC';
        const list = ticket.ProductsToPrepare;
        const row = list.find(({ product }) => product?.product === beer)!;
        expect(row.product).toMatchObject({ totalprice: 6, requested: { length: 2 } });
        let told = 0;
        row.product!.onRefresh.subscribe(() => told++);
        ticket.CartAdd(ticket.ToCart(beer, []));
        // `toBe` compares identity: an equal new list would fail. The added beer changes the row
        // in place, from two units to three, and tells its subscribers once.
        expect(ticket.ProductsToPrepare).toBe(list);
        expect(list).toContain(row);
        expect([row.product!.requested.length, told]).toEqual([3, 1]);
    });
});

describe('a row of the server', () => {
    it('brings news, but does not undo a payment that is being sent', async () => {
        const ticket = order(sell(3));
        ticket.status = 'AC';
        await send(ticket);
        const row = { ...data.committed[0].entrynfo, objid: ticket.objid!, status: 'RD', comments: 'sin hielo' };
        // Status and payment are now changed here and not sent, so they win over the row below.
        // The comment was not touched here and is taken from it.
        ticket.payment = 'PAYCARD';
        data.Apply(row as never);
        expect([ticket.status, ticket.payment, ticket.comments]).toEqual(['PD', 'PAYCARD', 'sin hielo']);
        data.committed.length = 0;
        await ticket.DoCommit();
        expect(data.committed[0].entrynfo).toMatchObject({ status: 'PD', payment: 'PAYCARD' });
    });

    it('takes no payment away whose record waits behind an earlier one of the ticket', async () => {
        const row = { table: 'TICKET', objid: '5', place: '1', status: 'AC', price: '3', flags: null } as const;
        data.Apply(row);
        const ticket = data.Get<Ticket>('TICKET', '5');
        // Takes what has changed so far as a record. The test itself says with `OnAccepted` when
        // that record has arrived, and so can leave the payment's waiting behind the earlier one.
        const hand = async () => (await ticket.Commit[0].record)!;
        ticket.printed = true;
        const told = await hand();
        ticket.payment = 'PAYCASH';
        const paid = await hand();
        ticket.OnAccepted(told);
        data.Apply({ ...row, comments: 'sin hielo' });
        expect([ticket.status, ticket.payment, ticket.comments]).toEqual(['PD', 'PAYCASH', 'sin hielo']);
        ticket.OnAccepted(paid);
        // The same row lost before, while the payment was on its way. With nothing left to send,
        // the server's word counts.
        data.Apply(row);
        expect(ticket.IsPaid).toBe(false);
    });

    it('does not pass for heard when it brings a payment while changes are being handed on', async () => {
        const row = {
            table: 'TICKET',
            objid: '5',
            place: '1',
            status: 'AC',
            price: '3',
            flags: TicketFlags.of('NewTicketPrinted'),
        } as const;
        data.Apply(row);
        const ticket = data.Get<Ticket>('TICKET', '5');
        ticket.status = 'RD';
        const record = await ticket.Commit[0].record;
        // Comes while the record with "RD" is under way, so it does not replace the payment that
        // was known before the change. Writing a comment is no dealing with the payment either,
        // and neither commit may list it in `seen`.
        data.Apply({ ...row, status: 'PD', payment: 'PAYPAL', paidon: '2027-01-01 12:00:00' });
        ticket.OnAccepted(record!);
        for (const comments of ['sin hielo', 'con hielo']) {
            ticket.comments = comments;
            await ticket.DoCommit();
        }
        expect(data.committed.map(({ seen }) => seen)).toEqual([[''], ['']]);
    });

    const paid = { status: 'PD', payment: 'PAYCASH', paidon: '2027-01-01 12:00:00' };
    const charged = { status: 'PP', payment: 'PAYACCOUNT', account: '7' };

    // Each case acts after the record was accepted, on a ticket that shows as paid, and so notes
    // payment `a` as handled. Giving back 3, all of it charged for the ticket, leaves 3 - 3 = 0 to
    // share among no units.
    it.each<[string, object, (ticket: Ticket) => void]>([
        ['settles the account', charged, ticket => (ticket.payment = 'PAYCASH')],
        ['opens the order again', paid, ticket => staff.reopen(ticket)],
        ['gives money back', paid, ticket => ticket.GiveBack([], 3, 3)],
    ])('that brings a payment while changes are being handed on is known to whoever then %s', async (_, news, Do) => {
        const row = { table: 'TICKET', objid: '5', place: '1', price: '3' } as const;
        data.Apply({ ...row, status: 'AC' });
        const ticket = data.Get<Ticket>('TICKET', '5');
        ticket.status = 'RD';
        const record = await ticket.Commit[0].record;
        data.Apply({ ...row, ...news, payid: 'a' });
        ticket.OnAccepted(record!);
        Do(ticket);
        await ticket.DoCommit();
        expect(data.committed[0].seen).toEqual(['', 'a']);
    });

    it.each<[string, (ticket: Ticket) => void]>([
        ['sends on', ticket => (ticket.status = 'AC')],
        ['takes the money for', ticket => staff.pay(ticket, 'PAYCARD')],
    ])('that brings a payment is unknown to whoever %s an order that still looks open', async (_, Do) => {
        const row = { table: 'TICKET', objid: '5', place: '1', price: '3' } as const;
        data.Apply({ ...row, status: 'AC' });
        const ticket = data.Get<Ticket>('TICKET', '5');
        ticket.CartAdd(ticket.ToCart(sell(3), []));
        ticket.status = 'RD';
        const record = await ticket.Commit[0].record;
        data.Apply({ ...row, ...paid, payid: 'a' });
        expect(ticket.IsPaid).toBe(false);
        // Here staff act before `OnAccepted`. The "RD" under way still hides the payment, so
        // nobody can have dealt with it and `a` must stay out of `seen`.
        Do(ticket);
        ticket.OnAccepted(record!);
        await ticket.DoCommit();
        // The added unit is committed too, so the ticket's own record has to be looked up.
        expect(data.committed.find(({ entrynfo }) => entrynfo.table === 'TICKET')!.seen).toEqual(['']);
    });

    it('whose payment nobody here had heard of opens no order again when the device restarts with changes of it', async () => {
        const open = {
            place: '1',
            status: 'AC',
            payment: null,
            paidon: null,
            price: '3',
            flags: TicketFlags.of('NewTicketPrinted'),
        };
        data.Apply({
            table: 'TICKET',
            objid: '5',
            ...open,
            status: 'PD',
            payment: 'PAYPAL',
            paidon: '2027-01-01 12:00:00',
        });
        const ticket = data.Get<Ticket>('TICKET', '5');
        const relation = ticket.Relation;
        const entrynfo = { table: 'TICKET', _actn: 'do_update', objid: '5', ...open, status: 'RD' } as const;
        // The stored record has not seen the payment that the ticket now holds. `Restore`
        // therefore drops its list of changed fields, so that the old status is not mixed with the
        // new payment.
        ticket.Restore({ relation, entrynfo, requires: {}, changed: ['status'], seen: [''] });
        // Going back to "AC" also clears the payment. Had the row's payment survived the restore,
        // `payment` would appear among the changed fields and the server would lose it.
        ticket.status = 'AC';
        await ticket.DoCommit();
        expect(data.committed[0]).toMatchObject({ changed: ['status'], seen: [''] });
    });

    it('of a payment that went back before a restart is no second one beside that which was taken then', async () => {
        const told: unknown[] = [];
        place.OnPaidTwice.subscribe(({ ticket }) => told.push(ticket.objid));
        // The real place is needed here: a second payment is told through the ticket's own place,
        // to which the test has subscribed.
        const first = {
            place: place.objid,
            status: 'PD',
            payment: 'PAYCASH',
            payid: 'a',
            paidon: '2027-01-01 12:00:00',
        };
        const row = { table: 'TICKET', objid: '5', price: '3', flags: TicketFlags.of(), ...first } as const;
        data.Apply(row);
        const ticket = data.Get<Ticket>('TICKET', '5');
        const entrynfo = { ...row, _actn: 'do_update', payid: 'b', paidon: '2027-01-01 12:05:00' } as const;
        const changed = ['payment', 'payid', 'paidon'];
        // Payment `b` was taken by somebody who knew of `a`. When the server still reports `a`,
        // that is the old payment and no second one.
        ticket.Restore({ relation: ticket.Relation, entrynfo, requires: {}, changed, seen: ['a'] });
        data.Apply({ ...row, comments: 'a colleague wrote this' });
        // News of a second payment is told only after the rows are applied; without this wait the
        // empty list would prove nothing.
        await data.WhenApplied();
        expect(told).toEqual([]);
    });

    it('that only announces a ticket changes nothing', () => {
        const ticket = order(sell(3));
        ticket.status = 'AC';
        data.storage.AddObject(ticket);
        // Carries the ticket's `_uuid` and a number, but no content. Taken for an answer, it would
        // end `ToInsert` before the ticket itself was sent.
        data.Apply({ table: 'TICKET', objid: '77', _uuid: ticket._uuid, status: 'PA' });
        expect([ticket.status, ticket.ToInsert]).toEqual(['AC', true]);
    });

    it('of a ticket whose units are not here keeps its price', () => {
        data.Apply({ table: 'TICKET', objid: '5', place: '1', status: 'AC', price: '12.50', flags: TicketFlags.of() });
        const ticket = data.Get<Ticket>('TICKET', '5');
        ticket.payment = 'PAYCASH';
        // A ticket that lacks its units is not worked out anew. Added up from no units, its price
        // would be 0 instead of the stored 12.5.
        data.Tick();
        expect(ticket.price).toBe(12.5);
    });
});

it('random orders obey what always holds: parts add up, and no offer costs more than its products', () => {
    // A fixed seed gives the same orders in each run, so a failure can be repeated. The product
    // stays far below 2^53 and is exact; results run from 0 to `below` - 1.
    let seed = 20270101;
    const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
    const products = Array.from({ length: 8 }, () => sell((100 + random(900)) / 100, random(80) / 100));
    // Offers cost 3.00 to 11.99 and products 1.00 to 9.99, so some offers may cost more than what
    // they hold. Those must not be applied.
    for (let at = 0; at < 6; at++)
        offer((300 + random(900)) / 100, [products[random(8)], products[random(8)]], [products[random(8)]]);
    supplement('ITEMPCNT', 7);
    for (let round = 0; round < 60; round++) {
        const ticket = order();
        for (let step = 0; step < 12; step++) {
            const items = ticket.products;
            // About one step in four takes a unit off, so that offers also have to be undone. The
            // sums are checked after each step, not just at the end of a round.
            if (items.length && random(4) === 0) ticket.CartDel(items[random(items.length)]);
            else {
                const ordered = products[random(8)];
                ticket.CartAdd(ticket.ToCart(ordered, random(2) ? ordered.categories[0].options : []));
            }
            const single = ticket.products.filter(item => !item.offer);
            const full = (items: readonly TicketProduct[]) => items.reduce((sum, item) => sum + item.TotalPrice, 0);
            for (const applied of ticket.offers) {
                const { products: units, charge } = applied;
                expect(charge).toBeLessThanOrEqual(toCents(full(units)));
                // Rounded because adding fractions leaves tiny errors, while the shares must match
                // the offer to the cent.
                expect(toCents(units.reduce((sum, item) => sum + item.charge!, 0))).toBe(charge);
            }
            const added = [...ticket.offers, ...ticket.extras].reduce((sum, { charge }) => sum + charge!, 0);
            expect(ticket.price).toBe(toCents(full(single) + added));
        }
        ticket.status = 'DE';
        place.DelCart(ticket);
    }
});
