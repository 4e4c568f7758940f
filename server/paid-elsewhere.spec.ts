/*
 * Checks that two devices of a venue which work on the same ticket without hearing of each other
 * end up agreeing on the money. A test server and two tills last for the whole run, on a menu that
 * is filled once, so tickets pile up and each test counts only those made after it began. The
 * concurrent tests place orders on the first till, wait until the second has them, cut both
 * networks, let one till take the money while the other changes the ticket, and then mend the
 * networks one by one. Both tills must finally show the same accounts. The last test sends plain
 * records instead and repeats one.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { Extra } from '../src/app/modules/model/extra';
import { ExtraQrCode } from '../src/app/modules/model/extra-qr-code';
import { Offer } from '../src/app/modules/model/offer';
import { OfferProduct } from '../src/app/modules/model/offer-product';
import { PayAccount } from '../src/app/modules/model/pay-account';
import { Product } from '../src/app/modules/model/product';
import type { QrCode } from '../src/app/modules/model/qr-code';
import type { Ticket } from '../src/app/modules/model/ticket';
import * as staff from '../src/app/modules/model/ticket-actions';
import { serve, type TestServer } from './testing/serve';
import { closeTill, openTill, until, type Till } from './testing/tills';
import { follow, insert, update } from './testing/venue';

let server: TestServer;
let tills: Till[];
/** For 2.00 and 3.50, together 5.00, and one for 9.00. At the table each ticket costs 1.00 more. */
let products: Product[];
let table: QrCode;
/** The tickets that were there before the test. */
let earlier: ReadonlySet<string | null>;

/**
 * Silences the console unless LOUD is set; any text that is not empty counts, even "0".
 */
function quiet(): void {
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
}

beforeAll(async () => {
    quiet();
    server = await serve({ demoVenue: true });
    tills = [await openTill(server, 'owner@zentabo.example'), await openTill(server, 'waiter@zentabo.example')];
    await fillMenu(tills[0]);
});
beforeEach(() => {
    quiet();
    // Taken anew for each test, because the tickets of the tests before it stay in the tills'
    // storage.
    earlier = new Set(ticketsOf(tills[0]).map(({ objid }) => objid));
});
afterAll(async () => {
    tills.forEach(closeTill);
    await server.close();
});

async function fillMenu({ place, data }: Till): Promise<void> {
    const fields = { place, status: 'AC' };
    products = [2, 3.5, 9].map(price => {
        return Object.assign(new Product(null, data), { ...fields, name: `For ${price}`, price, type: 'BAR' });
    });
    // The products are committed one after another before the offer that refers to them is built.
    for (const product of products) await product.DoCommit(true);
    const offer = Object.assign(new Offer(null, data), { ...fields, name: 'Both', price: 5, allday: true });
    // The first two products, at 2.00 and 3.50, each get a group of their own, 0 and 1, so the
    // offer takes one of each for 5.00 instead of 5.50.
    for (const [grouped, product] of products.slice(0, 2).entries()) {
        offer.AddProduct(Object.assign(new OfferProduct(null, data), { offer, product, grouped, status: 'AC' }));
    }
    // A table that already had extras would add their prices too, and the sums that the tests
    // expect would no longer hold.
    table = place.tables.find(({ extras, IsValid }) => IsValid && !extras.length)!;
    const charge = { ...fields, name: 'Table', type: 'TICKET', price: 1, allday: true, allprd: true };
    const extra = Object.assign(new Extra(null, data), charge);
    extra.AddTable(Object.assign(new ExtraQrCode(null, data), { extra, qrcode: table, status: 'AC' }));
    place.AddOffer(offer);
    place.AddExtra(extra);
    expect(await place.DoCommit(true)).toBe(true);
}

const ticketsOf = ({ data }: Till) => [...data.storage.Objects('TICKET')] as Ticket[];
/**
 * Each till has its own object for a ticket, found by the shared objid. What is changed on one is
 * unknown to the other until it has been synced.
 */
const same = ({ data }: Till, { objid }: Ticket) => data.storage.GetByRef('TICKET', objid) as Ticket;

async function order(...items: Product[]): Promise<Ticket> {
    const [one, other] = tills;
    const cart = one.place.CreateTicket(table);
    cart.isopen = true;
    for (const product of items) cart.CartAdd(cart.ToCart(product, []));
    const ticket = staff.placeOrder(cart);
    await ticket.DoCommit();
    // The second till must have the whole ticket before the networks are cut, since either till
    // may be the one to change it or take its money.
    await until(() => expect(same(other, ticket)?.IsComplete).toBe(true));
    return ticket;
}

/** What is paid, what is still asked for, what has to go back, and the invoices that stand. */
function accounts(till: Till) {
    const tickets = ticketsOf(till).filter(({ objid, IsValid }) => IsValid && !earlier.has(objid));
    const prices = (isPaid: boolean) => tickets.filter(ticket => ticket.IsPaid === isPaid).map(({ price }) => price);
    // Unlike the prices, invoices are also gathered from tickets that are no longer valid, such as
    // one merged away. Heads with reason C are left out.
    const heads = ticketsOf(till).flatMap(({ objid, heads }) => (earlier.has(objid) ? [] : heads));
    return {
        paid: prices(true).sort(),
        asked: prices(false).sort(),
        back: tickets.flatMap(({ ToRefund }) => ToRefund ?? []),
        invoices: heads.flatMap(({ reason, total }) => (reason === 'C' ? [] : total)).sort(),
    };
}

/**
 * The ticket has to hold the product for 3.50; otherwise this gives undefined in spite of its
 * type.
 */
const unit = (ticket: Ticket) => ticket.products.find(({ product }) => product?.price === 3.5)!;

/** What one device does to a ticket that another one is taking the money for, each with the tickets to send. */
const ACTS: Record<string, (ticket: Ticket, other: Ticket) => readonly (Ticket | null)[]> = {
    'splits it': ticket => [ticket, staff.split(ticket, unit(ticket))],
    'merges it away': (ticket, other) => (staff.merge(other, ticket) ? [other, ticket] : []),
    'merges another one into it': (ticket, other) => (staff.merge(ticket, other) ? [ticket, other] : []),
    'moves it to the bar': ticket => {
        staff.moveTo(ticket, null);
        return [ticket];
    },
    'gives it on the house': ticket => {
        Object.assign(ticket.offers[0], { fixed: true, price: 0 });
        ticket.Reckon();
        return [ticket];
    },
};

/** Both devices work without having heard of the other, and are heard one after the other. */
async function atOnce(
    ticket: Ticket,
    isMoneyLate: boolean,
    pay: (ticket: Ticket) => void,
    act: (ticket: Ticket, till: Till) => readonly (Ticket | null)[],
): Promise<void> {
    // When the money is late the tills swap roles: the second one takes the money and the first
    // one changes the ticket. So both roles are played on both tills.
    const [here, there] = isMoneyLate ? [...tills].reverse() : tills;
    for (const { network } of tills) network.Cut();
    const paid = same(here, ticket);
    const changed = act(same(there, ticket), there);
    pay(paid);
    for (const ticket of [paid, ...changed]) void ticket!.DoCommit();
    // Both tills must hold unsent changes before a network is mended, or the order of mending
    // would decide nothing.
    await until(() => {
        expect([paid, ...changed].some(ticket => ticket!.IsCommitting)).toBe(false);
        for (const { device } of tills) expect(device.Run.sync.Changes).not.toHaveLength(0);
    });
    // The till whose news is to be late is mended last, and only once the other has nothing left
    // to send. This fixes the order in which the server hears of them.
    for (const { network, device } of isMoneyLate ? [there, here] : [here, there]) {
        network.Mend();
        await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    }
}

/**
 * Five acts, each with the money late and with the news late, make ten cases. Each pair also fills
 * the two gaps in the test's title.
 */
const cases = Object.keys(ACTS).flatMap(what => ['the money', 'the news'].map(late => [what, late]));

it.each(cases)(
    'when one device takes the money while another %s, each unit is asked for once, also when %s is late',
    async (what, late) => {
        const [small, middle, large] = products;
        const [ticket, other] = [await order(small, middle), await order(large)];
        await atOnce(
            ticket,
            late === 'the money',
            paid => staff.pay(paid, 'PAYCASH'),
            (changed, till) => ACTS[what](changed, same(till, other)),
        );
        // Units for 2.00 and 3.50 cost 5.00 as an offer, and 6 with the table's charge; the other
        // ticket costs 9 + 1 = 10. The lists are sorted as text, which puts 10 before 6.
        const expected = { paid: [6], asked: [10], back: [], invoices: [10, 6] };
        for (const till of tills) await until(() => expect(accounts(till)).toEqual(expected));
    },
);

// The part costs 3.50 + 1.00 = 4.50. If the ticket's 6.00 comes late, the unit's share of the
// offer goes back, 5 × 3.5 / 5.5 = 3.18, and 2.82 stays. If the part's money comes late, its whole
// 4.50 goes back.
it.each([
    ['the ticket', true, [2.82, 4.5], '3.18'],
    ['the part', false, [4.5, 6], '4.50'],
] as const)(
    'a unit that was paid on the whole ticket and on a part of it goes back once, also when the money for %s is late',
    async (_, isLate, paid, back) => {
        const ticket = await order(products[0], products[1]);
        await atOnce(
            ticket,
            isLate,
            whole => staff.pay(whole, 'PAYCASH'),
            changed => {
                const part = staff.split(changed, unit(changed))!;
                staff.pay(part, 'PAYCARD');
                return [changed, part];
            },
        );
        for (const till of tills)
            await until(() => expect(accounts(till)).toMatchObject({ paid, asked: [], back: [back] }));
    },
);

it.each(cases.filter(([what]) => what.startsWith('splits') || what.startsWith('merges another')))(
    'when one device puts a ticket on an account while another %s, each unit is charged once, also when %s is late',
    async (what, late) => {
        const [small, middle, large] = products;
        const [ticket, other] = [await order(small, middle), await order(large)];
        const account = Object.assign(new PayAccount(null, tills[0].data), { name: 'Peña', status: 'AC' });
        account.place = tills[0].place;
        await account.DoCommit(true);
        const known = ({ data }: Till) => data.storage.GetByRef('PAYACCOUNT', account.objid) as PayAccount | null;
        // Either till may be the one that charges the account, so both must have loaded it before
        // the networks are cut.
        for (const till of tills) await until(() => expect(known(till)?.IsLoaded).toBe(true));
        await atOnce(
            ticket,
            late === 'the money',
            paid => staff.payOnAccount(paid, known(tills.find(({ data }) => data === paid.data)!)!),
            (changed, till) => ACTS[what](changed, same(till, other)),
        );
        for (const till of tills) await until(() => expect(accounts(till)).toMatchObject({ paid: [6], asked: [10] }));
    },
);

it('an order that is sent again, since its answer was lost, stays paid', async () => {
    const place = tills[0].place.objid!;
    const waiter = await follow(server, 'waiter@zentabo.example', { place });
    const order = insert('TICKET', { place, status: 'AC', price: 3, payment: null, paidon: null, flags: '00000' });
    await waiter.sync(order);
    const id = waiter.idOf(order);
    const paid = { status: 'PD', payment: 'PAYCASH', paidon: '2026-12-31 12:00:00', flags: '00001' };
    await waiter.sync(update('TICKET', id, paid));
    // The very same insert, still unpaid and with its old flags, must not undo the payment that
    // was stored in between.
    await waiter.sync(order);
    expect(waiter.rows.get(`TICKET${id}`)).toMatchObject(paid);
});
