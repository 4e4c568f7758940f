/*
 * Runs the application's own model on two tills, an owner's and a waiter's, against one server,
 * and checks that closings account for every sale even when a till was offline. Sales are made
 * locally, sent by `DoCommit`, held back by `Cut` and released by `Mend`; a test then waits until
 * a till has no unsent changes before it compares. The bar is shared, so each test that counts
 * closes the till first to set aside what earlier ones sold.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { Audit } from '../../src/app/modules/model/audit';
import { sumCents } from '../../src/app/modules/model/values/price-parts';
import type { Product } from '../../src/app/modules/model/product';
import type { Ticket } from '../../src/app/modules/model/ticket';
import * as staff from '../../src/app/modules/model/orders/ticket-actions';
import { closeTill, closingsOf } from '../../src/app/modules/model/till/till';
import { Dice } from '../../src/app/modules/sync/testing/dice';
import { type SharedBar, openSharedBar } from '../testing/shared-bar';
import { type Till, until } from '../testing/tills';
import { follow } from '../testing/venue';

const ROUNDS = Number(process.env['ROUNDS'] ?? 10);
/**
 * The seed stands in the test's name, so a failed run can be repeated with the same dice by
 * setting SEED. Otherwise it comes from the clock and lies between 0 and 999999.
 */
const SEED = Number(process.env['SEED'] ?? Date.now() % 1e6);

let bar: SharedBar;

beforeAll(async () => {
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    bar = await openSharedBar();
});
afterAll(() => bar.close());

/** A drink at the bar that is paid at once. */
function sell({ place }: Till, product: Product, method: 'PAYCASH' | 'PAYCARD'): Ticket {
    const cart = place.CreateTicket(null);
    // The product is looked up by number because each till holds objects of its own, and the one
    // passed in may belong to another.
    cart.CartAdd(cart.ToCart(place.products.find(({ objid }) => objid === product.objid) as Product, []));
    const ticket = staff.placeOrder(cart);
    staff.pay(ticket, method);
    // The sale is not sent yet; the caller decides when to call `DoCommit`.
    return ticket;
}

/**
 * Waits until 50 ms into the next second: called 300 ms after a full second, it takes 750 ms.
 * Sales and closings on either side of it then never share a second.
 */
const nextSecond = () => new Promise(resolve => setTimeout(resolve, 1000 - (Date.now() % 1000) + 50));

async function close({ place }: Till): Promise<Audit> {
    const closing = closeTill(place);
    await place.DoCommit(true);
    return closing;
}

it('tells the owner of what comes into a till that was counted, until they have read it', async () => {
    const [owner, waiter] = bar.tills;
    const office = await follow(bar.server, 'owner@zentabo.example', { place: owner.place.objid! });
    const late = (params = {}) =>
        office.device.ask('place/latelst.php', { place: owner.place.objid!, ...params }) as unknown as Promise<{
            closings: { sum: number; count: number; back: number; cash: number }[];
            last: number;
        }>;
    await nextSecond();
    const seen = sell(owner, bar.products[0], 'PAYCASH');
    await seen.DoCommit();
    // From here the waiter's sale stays on its till, so the owner's closing is made without
    // knowing of it.
    waiter.network.Cut();
    const unseen = sell(waiter, bar.products[2], 'PAYCASH');
    await unseen.DoCommit(false);
    await nextSecond();
    await close(owner);
    // Nothing counts as late as long as the server has not heard of the offline sale.
    expect((await late()).closings).toEqual([]);
    waiter.network.Mend();
    await until(() => expect(waiter.device.Run.sync.Changes).toHaveLength(0));
    const { closings, last } = await late();
    expect(closings).toMatchObject([{ sum: unseen.price, count: 1, back: 0 }]);
    // `last` tells the server how far the owner has read, which empties the list.
    await office.device.ask('place/late.php', { place: owner.place.objid!, last });
    expect((await late()).closings).toEqual([]);

    const back = seen.price!;
    staff.changePayment(seen, 'PAYCARD');
    await seen.DoCommit();
    await until(() => expect(owner.device.Run.sync.Changes).toHaveLength(0));
    // Moving a payment from cash to card leaves the sum at 0 but takes the price out of the cash:
    // for a price of 2, `cash` is -2.
    expect((await late()).closings).toMatchObject([{ sum: 0, count: 0, back: 0, cash: -back }]);

    staff.takeBack(seen, ...seen.products);
    staff.refund(seen);
    await seen.DoCommit();
    await until(() => expect(owner.device.Run.sync.Changes).toHaveLength(0));
    // A refund shows up under `back` with the full price, not as a negative sum.
    expect((await late()).closings).toMatchObject([{ sum: 0, count: 0, back }]);
});

it('names what is taken off an order without a network and each number that it had, and counts what disappeared, not what was changed', async () => {
    const [owner, waiter] = bar.tills;
    // The products must be the waiter's own objects, since `unit` compares them by identity. The
    // gap in the pattern skips the second one.
    const [cheap, , dear] = bar.products.map(
        ({ objid }) => waiter.place.products.find(product => product.objid === objid) as Product,
    );
    await nextSecond();
    await close(owner);
    await nextSecond();
    waiter.network.Cut();
    const cart = waiter.place.CreateTicket(null);
    cart.CartAdd(...[cheap, cheap, dear].map(product => cart.ToCart(product, [])));
    const ticket = staff.placeOrder(cart);
    await ticket.DoCommit(false);
    // Edits a copy, as the screen would hold it, and places it again while the till is offline.
    // What is committed is the original ticket, whose `changes` are read at the end.
    const edit = async (change: (copy: Ticket) => void) => {
        const copy = ticket.Copy();
        waiter.place.AddCart(copy);
        change(copy);
        staff.placeOrder(copy);
        await ticket.DoCommit(false);
    };
    const unit = (copy: Ticket, product: Product) =>
        copy.products.find(item => item.product === product && item.status === 'AC')!;
    // Three edits that must be told apart: a note on a drink only changes it, a price of 0 gives
    // it away, and only the last one makes a drink disappear.
    await edit(copy => copy.CartSet(unit(copy, cheap), copy.ToCart(cheap, [], null, 'Sin hielo')));
    await edit(copy => copy.CartSet(unit(copy, cheap), copy.ToCart(cheap, [], { fixedp: 0 })));
    await edit(copy => copy.CartDel(unit(copy, dear)));
    // A menu on the house is given away as well.
    const free = waiter.place.CreateTicket(null);
    free.isopen = true;
    free.CartAdd(
        ...bar.products
            .slice(0, 2)
            .map(({ objid }) => free.ToCart(waiter.data.storage.GetByRef('PRODUCT', objid) as Product, [])),
    );
    Object.assign(free.offers[0], { fixed: true, price: 0 });
    free.DoUpdate();
    const menu = staff.placeOrder(free);
    staff.pay(menu, 'PAYCASH');
    await menu.DoCommit(false);
    staff.pay(ticket, 'PAYCASH');
    await ticket.DoCommit(false);
    waiter.network.Mend();
    await until(() => expect(waiter.device.Run.sync.Changes).toHaveLength(0));

    const place = owner.place.objid!;
    const office = await follow(bar.server, 'owner@zentabo.example', { place });
    const span = { ini: '2020-01-01 00:00:00', end: '2050-01-01 00:00:00' };
    const { header, reglog } = await office.device.ask('place/ticketlog.php', { place, ...span });
    const logged = (reglog as string[][]).map(row => ['price', 'removed'].map(name => row[header.indexOf(name)]));
    // Only the last two rows belong to this test. The first order keeps one paid drink of 2.00 and
    // names the removed one; the free menu costs nothing and has lost nothing.
    expect(logged.slice(-2)).toEqual([
        ['2.00', '1 For 9 9,00€'],
        ['0.00', ''],
    ]);
    const numbers = (reglog as string[][]).map(row => row[header.indexOf('series')] + row[header.indexOf('invceno')]);
    const given = ticket.changes.map(({ series, invoice }) => `${series}${invoice}`);
    // Makes sure that the edits gave the order several numbers. With a single one, the check below
    // would say little.
    expect(new Set(given).size).toBeGreaterThan(1);
    expect(numbers).toEqual(expect.arrayContaining(given));

    await nextSecond();
    const closing = await close(owner);
    // The closing's figures arrive after the closing itself, so they have to be waited for.
    await until(() => expect(closing.auditinfo?.IsLoaded).toBe(true));
    // Four units remain, two cheap drinks and two in the menu, but only one drink is paid, which
    // gives 2. The removed drink counts once with 9. Three are on the house: the other cheap drink
    // and both of the menu.
    expect(closing.auditinfo!.items).toEqual({
        completed_amount: 4,
        completed_income: 2,
        cancelled_amount: 1,
        cancelled_income: 9,
        othehouse_amount: 3,
        othehouse_income: 7.5,
    });
});

it(`every payment stands in one closing, whoever sells and whoever is offline (seed ${SEED})`, async () => {
    const dice = new Dice(SEED);
    const [owner, waiter] = bar.tills;
    await nextSecond();
    // Marks where this test begins; payments from the tests above fall into this closing or
    // earlier ones.
    const first = await close(owner);
    const sold: Ticket[] = [];
    for (let round = 0; round < ROUNDS; round++) {
        if (dice.Chance(0.3)) waiter.network.Cut();
        else waiter.network.Mend();
        for (const till of bar.tills) {
            if (dice.Chance(0.2)) continue;
            const product = bar.products[dice.Below(bar.products.length)];
            const ticket = sell(till, product, dice.Chance(0.5) ? 'PAYCASH' : 'PAYCARD');
            sold.push(ticket);
            await ticket.DoCommit();
        }
        if (dice.Chance(0.4)) await close(owner);
        // The wait is left out in most rounds, so a sale and a closing often fall into the same
        // second, where a payment could most easily be counted twice or not at all.
        if (dice.Chance(0.3)) await nextSecond();
    }
    waiter.network.Mend();
    await nextSecond();
    // Takes in what came after the last closing, including sales the waiter could only send once
    // the network was back.
    await close(owner);
    const taken = sumCents(sold, ({ price }) => price);
    for (const { place, device } of bar.tills) {
        await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
        // Tried again until it holds, because closings and their figures reach each till at
        // different times. Figures that have not arrived count as 0 meanwhile.
        await until(() => {
            const closings = closingsOf(place).filter(({ created }) => Number(created) > Number(first.created));
            const counted = sumCents(closings, ({ auditinfo }) => (auditinfo?.cash ?? 0) + (auditinfo?.card ?? 0));
            expect(counted).toBe(taken);
        });
    }
});
