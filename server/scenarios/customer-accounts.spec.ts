/*
 * Plays customer accounts on two tills of one shared bar, the owner's and the waiter's, and checks
 * that both end up with the same debts, tickets and invoices. An account is opened on one till and
 * handed back as the copies of both, in the order of `bar.tills`; orders are then charged to it
 * and settled, moved or invoiced. What one till does shows on the other only later, hence the
 * waiting with `until` before values are compared. The bar stays open from test to test, so later
 * tests run beside the accounts and clients of earlier ones.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { debtOf, settleAccount } from '../../src/app/modules/jobs/settle-account';
import { owedBy } from '../../src/app/modules/model/till/account-tickets';
import { Business } from '../../src/app/modules/model/business';
import { clientOf } from '../../src/app/modules/model/tax/invoice-client';
import { PayAccount } from '../../src/app/modules/model/pay-account';
import type { Product } from '../../src/app/modules/model/product';
import type { Ticket } from '../../src/app/modules/model/ticket';
import * as staff from '../../src/app/modules/model/orders/ticket-actions';
import { type SharedBar, openSharedBar, same } from '../testing/shared-bar';
import { type Till, until } from '../testing/tills';

let bar: SharedBar;

beforeAll(async () => {
    // Muted before the bar opens, so that its start is quiet too; set LOUD to see the output.
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    bar = await openSharedBar();
});
afterAll(() => bar.close());

const CUSTOMER = { name: 'Peña S.L.', taxid: 'B60599263', address: 'Calle 1', status: 'AC' };

/** An account of the owner's making, as both devices have it. */
async function openAccount({ place, data }: Till): Promise<PayAccount[]> {
    const client = Object.assign(new Business(null, data), CUSTOMER, { place });
    const account = Object.assign(new PayAccount(null, data), { place, client, status: 'AC', isbusiness: true });
    await account.DoCommit(true);
    place.AddPayAccount(account);
    const found = () => bar.tills.map(till => till.data.storage.GetByRef('PAYACCOUNT', account.objid) as PayAccount);
    // Account and client are separate records, so a till may know the account before its client.
    // The optional chaining lets that count as not there yet, and callers can use either copy at
    // once.
    await until(() => expect(found().map(known => known?.client?.address)).toEqual(['Calle 1', 'Calle 1']));
    return found();
}

/**
 * Sells the first product at the given price and puts the order on the account. Everything up to
 * the call of `DoCommit` runs before the first await, so the ticket is already on the account when
 * a caller goes on without awaiting.
 */
async function charge({ place }: Till, account: PayAccount, price: number): Promise<Ticket> {
    const cart = place.CreateTicket(null);
    cart.CartAdd(cart.ToCart(bar.products[0] as Product, [], { fixedp: price }));
    const ticket = staff.placeOrder(cart);
    staff.payOnAccount(ticket, account);
    await ticket.DoCommit();
    return ticket;
}

it('a waiter settles what the owner has charged, and both devices see the same invoices, also once an order is open again', async () => {
    const [owner, waiter] = bar.tills;
    const [account, known] = await openAccount(owner);
    const tickets: Ticket[] = [];
    for (const price of [10.1, 20.2, 3000]) tickets.push(await charge(owner, account, price));
    await until(() => expect(owedBy(known).map(({ price }) => price)).toEqual([10.1, 20.2, 3000]));

    expect(await settleAccount(waiter.data, known, debtOf(owedBy(known)), 'PAYCARD')).toBe('settled');
    for (const [at, till] of bar.tills.entries()) {
        const held = [account, known][at];
        // The orders of 10.1 and 20.2 share one invoice on the account, while that of 3000 gets
        // its own, made out to the customer. `toEqual` compares exactly, and 10.1 + 20.2 is
        // 30.299999999999997 in floating point, so the amount has to be rounded.
        await until(() => expect([owedBy(held), held.invoices.map(({ amount }) => amount)]).toEqual([[], [30.3]]));
        const seen = tickets.map(ticket => same(till, ticket));
        await until(() => expect(seen.map(({ invceno }) => invceno?.[0])).toEqual(['F', 'F', 'F']));
        expect(seen.map(({ payment, invceac, invoice }) => [payment, invceac?.amount, invoice?.business])).toEqual([
            ['PAYCARD', 30.3, undefined],
            ['PAYCARD', 30.3, undefined],
            ['PAYCARD', undefined, CUSTOMER.name],
        ]);
    }

    // Paying a reopened order in cash has to loosen it from the account's invoice and from the
    // client, on the waiter's copy and on the owner's.
    const again = same(waiter, tickets[0]);
    staff.reopen(again);
    staff.pay(again, 'PAYCASH');
    await again.DoCommit();
    const seen = () => [again, tickets[0]].map(({ invceac, change, payment }) => [invceac, change?.client, payment]);
    await until(() => expect(seen()).toEqual(Array(2).fill([null, null, 'PAYCASH'])));
});

it('of two who settle an account at once one hears what to give back, and only the invoice of the other holds an amount', async () => {
    const [owner, waiter] = bar.tills;
    const [account, known] = await openAccount(owner);
    for (const price of [10, 20]) await charge(owner, account, price);
    await until(() => expect(owedBy(known).map(({ price }) => price)).toEqual([10, 20]));
    const told: unknown[] = [];
    const news = waiter.place.OnPaidTwice.subscribe(({ ticket }) => told.push([ticket.account, ticket.price]));
    // With both networks cut neither till can learn of the other's settlement, so both pay off the
    // full 30.
    for (const { network } of bar.tills) network.Cut();
    const settled = [account, known].map((held, at) =>
        settleAccount(bar.tills[at].data, held, debtOf(owedBy(held)), 'PAYCASH'),
    );
    // The tills come back one by one: the owner's queue has to drain before the waiter's network
    // is mended. The waiter is thus the later one, and hears that 10 and 20 were paid twice.
    for (const { network, device } of bar.tills) {
        await until(() => expect(device.Run.sync.Changes).not.toHaveLength(0));
        network.Mend();
        await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    }
    expect(await Promise.all(settled)).toEqual(['settled', 'settled']);
    await until(() =>
        expect(told).toEqual([
            [known, 10],
            [known, 20],
        ]),
    );
    news.unsubscribe();
    for (const held of [account, known])
        await until(() => expect(held.invoices.map(({ amount }) => amount).sort()).toEqual([0, 30]));
});

it('who puts an order on an account hears when a colleague has put it on another one, and of nothing else', async () => {
    const [owner, waiter] = bar.tills;
    const [first, firstKnown] = await openAccount(owner);
    const [second, secondKnown] = await openAccount(owner);
    const told: unknown[] = [];
    const news = bar.tills.map(({ place }, at) =>
        place.OnOtherAccount.subscribe(({ ticket, meant }) => told.push([at, ticket.account, meant])),
    );
    const tickets = [await bar.order(bar.products[0]), await bar.order(bar.products[1])];
    const late = tickets.map(ticket => same(waiter, ticket));
    // The two disagree on the first order, which the owner puts on the first account and the
    // waiter on the second, and agree on the other. Just the disagreement is news, and just for
    // the waiter (index 1), whose choice gave way.
    await bar.apart(owner, () => {
        for (const ticket of tickets) staff.payOnAccount(ticket, first);
        staff.payOnAccount(late[0], secondKnown);
        staff.payOnAccount(late[1], firstKnown);
        return [...tickets, ...late];
    });
    await until(() => expect(told).toEqual([[1, firstKnown, secondKnown]]));

    // Moving an order on purpose, after reopening it, is no conflict: the owner's copy follows and
    // the count of messages stays at one.
    staff.reopen(late[1]);
    staff.payOnAccount(late[1], secondKnown);
    await late[1].DoCommit();
    await until(() => expect(tickets[1].account).toBe(second));
    expect(told).toHaveLength(1);
    for (const subscription of news) subscription.unsubscribe();
});

it('a waiter who corrects the address on an invoice takes the account along', async () => {
    const [owner, waiter] = bar.tills;
    const [account, known] = await openAccount(owner);
    const ticket = await bar.order(bar.products[2]);
    const typed = Object.assign(new Business(null, waiter.data), CUSTOMER, { address: 'Calle 2' });
    await waiter.data.InTransaction(transaction => {
        const { client, changed } = clientOf(waiter.place, typed);
        staff.makeInvoice(same(waiter, ticket), client);
        // The records that `clientOf` changed go out in the same transaction as the ticket, so the
        // invoice and the account's new client travel together.
        for (const item of [...changed, same(waiter, ticket)]) transaction.SendCommit(item);
    }, true);
    for (const held of [account, known]) {
        await until(() => expect([held.address, held.client?.IsValid]).toEqual(['Calle 2', true]));
    }
    // Earlier tests opened accounts under this taxid too, yet a single valid client may be left,
    // the one with the corrected address.
    const standing = owner.place.clients.filter(({ taxid, IsValid }) => taxid === CUSTOMER.taxid && IsValid);
    expect(standing.map(({ address }) => address)).toEqual(['Calle 2']);
});

// The numbers are indexes into `bar.tills` and give the order of reconnecting: [1, 0] lets the
// waiter's charge out first, [0, 1] the owner's deletion.
it.each([
    ['charge', [1, 0]],
    ['deletion', [0, 1]],
])(
    'an account that is charged on one device and deleted on another is valid again, when the %s is heard first',
    async (_, order) => {
        // Only owners may delete one.
        const [owner, waiter] = bar.tills;
        // Here `known` is the owner's copy and `account` the waiter's, the other way round than in
        // the tests above.
        const [known, account] = await openAccount(owner);
        for (const { network } of bar.tills) network.Cut();
        // Neither commit is awaited, so that the test gets to mend the networks in the chosen
        // order.
        void charge(waiter, account, 12.5);
        known.status = 'DE';
        void known.DoCommit();
        owner.place.DelPayAccount(known);
        for (const { network, device } of order.map(at => bar.tills[at])) {
            network.Mend();
            await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
        }
        for (const { place } of bar.tills) {
            // Looked up by `objid` at each attempt, because the owner has taken the account off
            // the list and it has to turn up there again as valid.
            const listed = () => place.payaccounts.find(({ objid, IsValid }) => IsValid && objid === account.objid)!;
            await until(() => expect(owedBy(listed()).map(({ price }) => price)).toEqual([12.5]));
        }
    },
);
