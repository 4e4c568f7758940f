/*
 * Lets two devices of one bar change the same tickets without having heard of each other, and
 * checks that both end up with the same accounts: each unit paid or asked for once, and money that
 * was taken twice owed back once. Each device acts on its own copy of a ticket, which same finds;
 * bar.apart runs the acts and takes the tickets to send. News arrives late, so results are awaited
 * with until. The tills are shared by all tests, and the sums expected count on bar.forget before
 * each one.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { AppConstants } from '../../src/app/app-constants';
import { PayAccount } from '../../src/app/modules/model/pay-account';
import type { Product } from '../../src/app/modules/model/product';
import type { Ticket } from '../../src/app/modules/model/ticket';
import * as staff from '../../src/app/modules/model/orders/ticket-actions';
import { STEADY } from '../../src/app/modules/sync/testing/unsteady-network';
import { openSharedBar, same, type SharedBar } from '../testing/shared-bar';
import { until, type Till } from '../testing/tills';
import { follow, insert, ticketFlags, update } from '../testing/venue';

// With the half second that devices let pass between two requests, these tests would do little else than wait.
Object.assign(AppConstants, { MainRefresh: 20 });

let bar: SharedBar;

function quiet(): void {
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
}

beforeAll(async () => {
    quiet();
    bar = await openSharedBar();
});
beforeEach(() => {
    quiet();
    bar.forget();
});
afterAll(() => bar.close());

/**
 * Finds the unit of the middle product. The sums in these tests add up with 2, 3.5 and 9 for the
 * small, middle and large product, 5 for small and middle together as an offer, and 1 for the
 * table on each order: small and middle make 6, large alone 10, and all three 15.
 */
const unit = (ticket: Ticket) => ticket.products.find(({ product }) => product?.price === 3.5)!;

/** The money that the table shows as owed. */
const calls = (till: Till) =>
    bar.fresh(till).flatMap(({ requests }) => requests.filter(({ IsValid }) => IsValid).map(({ amount }) => amount));

/** What one device does to a ticket that another one is taking the money for, each with the tickets to send. */
const ACTS: Record<string, (ticket: Ticket, other: Ticket) => readonly (Ticket | null)[]> = {
    'splits it': ticket => [ticket, staff.split(ticket, unit(ticket))],
    'merges it away': (ticket, other) => (staff.merge(other, ticket) ? [other, ticket] : []),
    'merges another one into it': (ticket, other) => (staff.merge(ticket, other) ? [ticket, other] : []),
    'moves it to the bar': ticket => {
        // With null for the table the ticket belongs to the bar. The case expects the same sums as
        // the others, so the payment of 6 must outlast the move.
        staff.moveTo(ticket, null);
        return [ticket];
    },
    'gives it on the house': ticket => {
        Object.assign(ticket.offers[0], { fixed: true, price: 0 });
        // The offer was changed directly, so the ticket has to be reckoned again before it is
        // sent.
        ticket.Reckon();
        return [ticket];
    },
};

/** The owner is paid for a ticket, of which the waiter has heard. */
async function takeMoney(ticket: Ticket): Promise<void> {
    staff.pay(ticket, 'PAYCASH');
    await ticket.DoCommit();
    // Tests that go on from a paid ticket need this wait: the waiter must act on a ticket that is
    // known to be paid, not on an open one.
    await until(() => expect(same(bar.tills[1], ticket).IsPaid).toBe(true));
}

/** One device takes the money for a ticket while the other, which has not heard of it, changes the ticket. */
async function atOnce(
    ticket: Ticket,
    isMoneyLate: boolean,
    pay: (ticket: Ticket, till: Till) => void,
    act: (ticket: Ticket, till: Till) => readonly (Ticket | null)[],
): Promise<void> {
    const [here, there] = bar.tills;
    // The till named first is the one whose changes reach the server first, so for late money it
    // has to be the other device.
    await bar.apart(isMoneyLate ? there : here, () => {
        // Both acts happen inside apart, each on the copy of its own till, so neither sees what
        // the other has done.
        const changed = act(same(there, ticket), there);
        pay(same(here, ticket), here);
        return [same(here, ticket), ...changed.map(changed => changed!)];
    });
}

/**
 * Five acts, each with the money late and with the news late, make ten cases. The second text
 * completes the title and is also what the tests compare to choose the order.
 */
const cases = Object.keys(ACTS).flatMap(what => ['the money', 'the news'].map(late => [what, late]));

it.each(cases)(
    'when one device takes the money while another %s, each unit is asked for once, also when %s is late',
    async (what, late) => {
        const [small, middle, large] = bar.products;
        const [ticket, other] = [await bar.order(small, middle), await bar.order(large)];
        await atOnce(
            ticket,
            late === 'the money',
            paid => staff.pay(paid, 'PAYCASH'),
            (changed, till) => ACTS[what](changed, same(till, other)),
        );
        // The ticket of small and middle is paid with 6 and the other one still asks 10, whatever
        // was split or merged meanwhile. The lists stand in text order, which puts 10 before 6.
        const expected = { paid: [6], asked: [10], back: [], invoices: [10, 6] };
        for (const till of bar.tills) await until(() => expect(bar.accounts(till)).toEqual(expected));
    },
);

it.each([
    ['the ticket', true, [2.82, 4.5], '3.18'],
    ['the part', false, [4.5, 6], '4.50'],
] as const)(
    'a unit that was paid on the whole ticket and on a part of it goes back once, also when the money for %s is late',
    async (_, isLate, paid, back) => {
        const ticket = await bar.order(bar.products[0], bar.products[1]);
        await atOnce(
            ticket,
            isLate,
            whole => staff.pay(whole, 'PAYCASH'),
            changed => {
                // The whole costs 6 and the part 3.5 + 1 = 4.50. If the whole comes late, it gives
                // back the unit's share of the offer, 5 × 3.5 / 5.5 = 3.18, and keeps 2.82. If the
                // part comes late, all of its 4.50 goes back.
                const part = staff.split(changed, unit(changed))!;
                staff.pay(part, 'PAYCARD');
                return [changed, part];
            },
        );
        for (const till of bar.tills)
            await until(() => expect(bar.accounts(till)).toMatchObject({ paid, asked: [], back: [back] }));
        for (const till of bar.tills) await until(() => expect(calls(till)).toEqual([Number(back)]));
        // The refund is given on the waiter's device, and the call for it must then vanish on
        // both.
        const owed = bar.fresh(bar.tills[1]).find(({ ToRefund }) => ToRefund)!;
        staff.refund(owed);
        await owed.DoCommit();
        for (const till of bar.tills) await until(() => expect(calls(till)).toEqual([]));
    },
);

// Keeps two of the five acts, splitting and merging another ticket in, which makes four cases.
it.each(cases.filter(([what]) => what.startsWith('splits') || what.startsWith('merges another')))(
    'when one device puts a ticket on an account while another %s, each unit is charged once, also when %s is late',
    async (what, late) => {
        const [small, middle, large] = bar.products;
        const [ticket, other] = [await bar.order(small, middle), await bar.order(large)];
        const [{ data, place }] = bar.tills;
        const account = Object.assign(new PayAccount(null, data), { name: 'Peña', status: 'AC', place });
        await account.DoCommit(true);
        const known = ({ data }: Till) => data.storage.GetByRef('PAYACCOUNT', account.objid) as PayAccount | null;
        // The account is charged through the copy that the paying till holds, so it must have
        // arrived and be loaded there before the devices are parted.
        for (const till of bar.tills) await until(() => expect(known(till)?.IsLoaded).toBe(true));
        await atOnce(
            ticket,
            late === 'the money',
            (paid, till) => staff.payOnAccount(paid, known(till)!),
            (changed, till) => ACTS[what](changed, same(till, other)),
        );
        for (const till of bar.tills)
            await until(() => expect(bar.accounts(till)).toMatchObject({ paid: [6], asked: [10] }));
    },
);

it('who was paid for an order that another device had been paid for hears of it, and nobody else does', async () => {
    const [one, other] = bar.tills;
    const heard = bar.tills.map(till => {
        const tickets: string[] = [];
        till.place.OnPaidTwice.subscribe(({ ticket }) => tickets.push(ticket.objid!));
        return tickets;
    });
    // The second order is paid once in the ordinary way and must not raise any news; it guards
    // against a device that reports every payment.
    const [twice, once] = [await bar.order(bar.products[0]), await bar.order(bar.products[1])];
    staff.pay(once, 'PAYCARD');
    await once.DoCommit();
    await bar.apart(one, () => {
        const late = same(other, twice);
        staff.pay(twice, 'PAYCASH');
        // This payment reaches the server second, so only the device that took it is told; the
        // list of the first till stays empty.
        staff.pay(late, 'PAYCASH');
        return [twice, late];
    });
    await until(() => expect(heard).toEqual([[], [twice.objid]]));
    for (const till of bar.tills) await until(() => expect(bar.accounts(till)).toMatchObject({ paid: [3, 4.5] }));
    // Looked at again after the accounts have settled, because until stops at its first success
    // and would miss news that came later.
    expect(heard).toEqual([[], [twice.objid]]);
});

/** The money is taken here, and on the other device for one more product. */
function payBoth(ticket: Ticket, other: Till, more: Product): Ticket[] {
    const late = same(other, ticket);
    staff.pay(ticket, 'PAYCASH');
    // Every device has its own objects, so the product is looked up by id in the storage of the
    // one that adds it.
    staff.add(late, late.ToCart(other.data.storage.GetByRef('PRODUCT', more.objid) as Product, []));
    staff.pay(late, 'PAYCARD');
    return [ticket, late];
}

it('what only the second of two payments covers is a paid order of its own, which asks for the refund of the rest', async () => {
    const [small, , large] = bar.products;
    const [one, other] = bar.tills;
    const ticket = await bar.order(small);
    const told: unknown[] = [];
    // Notes the sum to refund at the moment the news comes, so news given before the order was
    // reckoned would show.
    const news = other.place.OnPaidTwice.subscribe(({ ticket, order }) => told.push([ticket.objid, order?.ToRefund]));
    // A busy device draws its screens between two rows.
    const { Pending, Clock } = other.device.Run.sync;
    // Bound before the spy takes its place; otherwise the replacement would call itself without
    // end.
    const apply = Pending.Dequeue.bind(Pending);
    const rows = vi.spyOn(Pending, 'Dequeue').mockImplementation(row => {
        apply(row);
        // Switching the clock off and on after each row gives the device the chance to react while
        // only some of the rows have arrived, which a plain run would hide.
        for (const isOn of [false, true]) Clock.ClockEnable('a busy device', isOn);
    });
    // The first payment is 3 for the small product, the second 12 for small and large. Small was
    // paid twice, so its 2.00 goes back, while the charge for the table stays with both orders.
    await bar.apart(one, () => payBoth(ticket, other, large));
    for (const till of bar.tills)
        await until(() =>
            expect(bar.accounts(till)).toEqual({ paid: [12, 3], asked: [], back: ['2.00'], invoices: [12, 3] }),
        );
    await until(() => expect(told).toEqual([[ticket.objid, '2.00']]));
    // The other device serves the later tests too, so it must get its own Dequeue back.
    rows.mockRestore();
    news.unsubscribe();
});

it('an offer that was only paid with the second of two payments is in the sums of that order alone', async () => {
    const [small, middle, large] = bar.products;
    const [ticket, other] = [await bar.order(small, large), await bar.order(middle)];
    const [one, first] = bar.tills;
    await bar.apart(first, () => {
        const paid = same(first, ticket);
        staff.pay(paid, 'PAYCARD');
        // Large goes back on the first order after that was paid, which accounts for the 9.00.
        staff.takeBack(paid, paid.products[1]);
        staff.merge(ticket, other);
        // The second payment is 15 for all three products. The share of small in the offer is 5 ×
        // 2 / 5.5 = 1.82, which leaves 13.18 for this order; together with the 9 for large, 10.82
        // of it goes back.
        staff.pay(ticket, 'PAYCASH');
        return [paid, ticket, other];
    });
    for (const till of [one, first])
        await until(() => expect(bar.accounts(till)).toMatchObject({ paid: [12, 13.18], back: ['10.82', '9.00'] }));
});

it('an offer that was paid twice goes back at its own price, also with a dish that was priced by hand', async () => {
    const [small, middle, large] = bar.products;
    const ticket = await bar.order(small);
    staff.add(ticket, ticket.ToCart(middle, [], { fixedp: 12 }));
    await ticket.DoCommit();
    const [one, other] = bar.tills;
    // The price is 6 in spite of the dish priced by hand, since the offer's 5 and the table's 1
    // decide it. The other device must know this before the two are parted.
    await until(() => expect(same(other, ticket).price).toBe(6));
    // The second payment is 15 with large added. The offer was already paid for, so 5.00 goes
    // back, its own price and not that of its dishes, and 10 remains for large and the table.
    await bar.apart(one, () => payBoth(ticket, other, large));
    for (const till of bar.tills)
        await until(() =>
            expect(bar.accounts(till)).toMatchObject({ paid: [10, 6], back: ['5.00'], invoices: [10, 6] }),
        );
});

it('who gives back money that another device had given back already hears of it, and how much that was', async () => {
    const [one, other] = bar.tills;
    const ticket = await bar.order(bar.products[0], bar.products[2]);
    staff.pay(ticket, 'PAYCASH');
    // Of the 12 that were paid, the 9 for large is now owed to the guest, and both devices know it
    // before they are parted.
    staff.takeBack(ticket, ticket.products[1]);
    await ticket.DoCommit();
    await until(() => expect(same(other, ticket).ToRefund).toBe('9.00'));
    const told: unknown[] = [];
    const news = bar.tills.map(({ place }, at) =>
        place.OnBackTwice.subscribe(({ ticket, amount }) => told.push([at, ticket.objid, amount])),
    );
    await bar.apart(one, () => {
        const late = same(other, ticket);
        staff.refund(ticket);
        // The late device returns small as well, so it gives back more than the first did. It is
        // told only of the 9 that had already been handed out.
        staff.takeBack(late, late.products[0]);
        staff.refund(late);
        return [ticket, late];
    });
    await until(() => expect(told).toEqual([[1, ticket.objid, 9]]));
    for (const subscription of news) subscription.unsubscribe();
});

it('what was opened again and paid with another order stays paid, also when somebody else was paid for that one', async () => {
    const [ticket, goal] = [await bar.order(bar.products[2]), await bar.order(bar.products[0])];
    const [, other] = bar.tills;
    // Large is paid with 10, and the waiter has heard of it before the ticket is opened again.
    await takeMoney(ticket);
    await bar.apart(other, () => {
        const known = same(other, goal);
        staff.pay(known, 'PAYCARD');
        staff.reopen(ticket);
        staff.merge(goal, ticket);
        // This payment of 12 covers both products. The waiter's 3 for small reached the server
        // first, so 2.00 goes back, while large remains paid and is not asked for again.
        staff.pay(goal, 'PAYCASH');
        return [known, ticket, goal];
    });
    for (const till of bar.tills)
        await until(() => expect(bar.accounts(till)).toMatchObject({ paid: [12, 3], asked: [], back: ['2.00'] }));
});

it('nothing is owed for a unit that went back when its order was opened again, and that is not in the new payment', async () => {
    const ticket = await bar.order(bar.products[0], bar.products[2]);
    const [one, other] = bar.tills;
    await takeMoney(ticket);
    await bar.apart(one, () => {
        const known = same(other, ticket);
        // The waiter returns large on the paid order, while the owner, who does not know, opens
        // the order again and parts the same unit off.
        staff.takeBack(known, known.products[1]);
        staff.reopen(ticket);
        const part = staff.split(ticket, ticket.products[1])!;
        // Only small is paid anew, with 3. Large is not in this payment and went back on the other
        // device, so the part may neither ask for 10 nor leave a refund open.
        staff.pay(ticket, 'PAYCASH');
        return [ticket, part, known];
    });
    for (const till of bar.tills)
        await until(() => expect(bar.accounts(till)).toEqual({ paid: [3], asked: [], back: [], invoices: [3] }));
});

it('when two devices each return a part of a paid order, the charge for the table goes back with the last of it', async () => {
    const ticket = await bar.order(bar.products[0], bar.products[2]);
    const [one, other] = bar.tills;
    await takeMoney(ticket);
    await bar.apart(one, () => {
        const known = same(other, ticket);
        // Each device still sees one product on the order and so leaves the charge for the table
        // alone. Only together do the two returns empty it: 2 + 9 + 1 = 12.
        staff.takeBack(ticket, ticket.products[0]);
        staff.takeBack(known, known.products[1]);
        return [ticket, known];
    });
    for (const till of bar.tills) await until(() => expect(bar.accounts(till).back).toEqual(['12.00']));
});

it('two devices that complete an offer together give it', async () => {
    const [small, middle, large] = bar.products;
    const ticket = await bar.order(large);
    await bar.apart(bar.tills[0], () =>
        [small, middle].map(({ objid }, at) => {
            // One till adds small and the other middle, so neither copy holds the whole offer. Put
            // together they make 5 + 9 + 1 = 15, where the single prices would give 15.50.
            const till = bar.tills[at];
            const known = same(till, ticket);
            staff.add(known, known.ToCart(till.data.storage.GetByRef('PRODUCT', objid) as Product, []));
            return known;
        }),
    );
    for (const till of bar.tills)
        await until(() => expect(bar.accounts(till)).toEqual({ paid: [], asked: [15], back: [], invoices: [15] }));
});

it('a unit that is parted off and taken back before the server has heard of either is off everywhere', async () => {
    const ticket = await bar.order(bar.products[0], bar.products[2]);
    await bar.apart(bar.tills[0], () => {
        // Parting off and taking back reach the server together. Large must disappear from both
        // tickets, which leaves 2 + 1 = 3 for small.
        const part = staff.split(ticket, ticket.products[1])!;
        staff.takeBack(part, part.products[0]);
        return [ticket, part];
    });
    for (const till of bar.tills)
        await until(() => expect(bar.accounts(till)).toEqual({ paid: [], asked: [3], back: [], invoices: [3] }));
});

it('a unit that was taken off before another device merges it into an offer is neither on the bill nor on its invoice', async () => {
    const [goal, source] = [await bar.order(bar.products[0]), await bar.order(bar.products[1])];
    const [one, other] = bar.tills;
    await bar.apart(one, () => {
        const known = [same(other, goal), same(other, source)];
        staff.takeBack(source, source.products[0]);
        // On the waiter's copy middle is still there and makes an offer with small, for 6. The
        // owner's removal reached the server first, so the merged ticket must fall back to small
        // alone, for 3.
        staff.merge(known[0], known[1]);
        return [source, ...known];
    });
    for (const till of bar.tills)
        await until(() => expect(bar.accounts(till)).toEqual({ paid: [], asked: [3], back: [], invoices: [3] }));
});

it('money that was taken for an order on an account goes back once, also when the answer to that was lost', async () => {
    const ticket = await bar.order(bar.products[2]);
    const [one, other] = bar.tills;
    const account = Object.assign(new PayAccount(null, one.data), { name: 'Peña', status: 'AC', place: one.place });
    await account.DoCommit(true);
    // The waiter's requests are repeated from here on, as happens when an answer gets lost, so the
    // server hears of the same payment and its return more than once.
    other.network.faults = { ...STEADY, repeated: 1 };
    await bar.apart(one, () => {
        const known = same(other, ticket);
        staff.payOnAccount(ticket, account);
        staff.pay(known, 'PAYCASH');
        // The waiter takes the money for an order that is already on the account and then rejects
        // it. The guest is owed the 9 for large and the 1 for the table once, and not 20.
        staff.reject(known);
        return [ticket, known];
    });
    // Set back before the result is awaited, and also because the till is shared with other tests.
    other.network.faults = STEADY;
    for (const till of bar.tills) await until(() => expect(bar.accounts(till)).toMatchObject({ back: ['10.00'] }));
});

it('an order that is sent again, since its answer was lost, stays paid', async () => {
    const place = bar.tills[0].place.objid!;
    const waiter = await follow(bar.server, 'waiter@zentabo.example', { place });
    const order = insert('TICKET', {
        place,
        status: 'AC',
        price: 3,
        payment: null,
        paidon: null,
        flags: ticketFlags(),
    });
    await waiter.sync(order);
    const id = waiter.idOf(order);
    const paid = { status: 'PD', payment: 'PAYCASH', paidon: '2026-12-31 12:00:00', flags: ticketFlags('TicketPaid') };
    await waiter.sync(update('TICKET', id, paid));
    // The very same insert once more, still with status AC and no payment. Were it applied again,
    // it would open the order that was paid in between; the stored row must keep the values of the
    // update.
    await waiter.sync(order);
    expect(waiter.rows.get(`TICKET${id}`)).toMatchObject(paid);
});
