/*
 * Plays guests, staff and owner of a venue against a running server and checks what is stored,
 * refused, paid and printed. One server, venue and `friend` serve all tests but the last, while
 * `guest` sits down anew before each. Changes go out through a follower's `sync`; results are read
 * from its rows and refusals, from the owner's rows through `stored`, or from slips in the spool
 * folder. Because the venue is shared, a test that switches an option or sells out a product has
 * to set it back before the next one runs.
 */
import type { ChangeRecord, UpdateRow } from '@wire/records';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { noteNewUnit, setAccepted, ticketsToPrint } from '../store/new-units';
import { Store } from '../store/store';
import { serve, type TestServer } from '../testing/serve';
import { events, insert, openVenue, sitDown, ticketFlags, update, type Follower } from '../testing/venue';

let server: TestServer;
let bar: Awaited<ReturnType<typeof openVenue>>;
let guest: Follower;
let friend: Follower;
let pizza: string;
let small: string;
let large: string;

beforeAll(async () => {
    server = await serve({ testPayments: true });
    bar = await openVenue(server);
    const { owner, place } = bar;
    // The options carry negative prices that are added to the 10.00 of the pizza: a small one
    // costs 10.00 - 4.00 = 6.00, the amount that the tests below expect.
    const product = insert('PRODUCT', { place, name: 'Pizza', price: '10.00', status: 'AC', type: 'KIT' });
    const size = insert('CATEGORY', { type: 'SINGLE' }, { product: product.relation });
    const options = ['-4.00', '-2.00'].map(price =>
        insert('PRODUCTOPT', { status: 'AC', price }, { category: size.relation, product: product.relation }),
    );
    const service = insert('RASPPI', { place, id: 'barra', status: 'ONLINE' });
    const printer = { name: 'Cocina', type: 'KIT', device: 'cocina', status: 'AC', width: '80', font: '12' };
    // Everything goes out in one sync, because the rows point to each other by relation while they
    // have no stored id yet. `idOf` can tell the ids only afterwards, and the order of the array
    // decides which option is `small` and which is `large`.
    await owner.sync(product, size, ...options, service, insert('PRINTER', printer, { rasppi: service.relation }));
    [pizza, small, large] = [product, ...options].map(change => owner.idOf(change));
    await owner.sync(
        insert('PLACEOPT', { place, opkey: 'optionPaypal', value: '1' }),
        insert('PAYPAL', { place, status: 'AC', email: 'bar@zentabo.example' }),
    );
    friend = await sitDown(server, bar.tables[0]);
});
afterAll(() => server.close());
// A new guest for each test keeps its orders and refusals apart from those of earlier tests,
// though all sit at the same table.
beforeEach(async () => {
    guest = await sitDown(server, bar.tables[0]);
});

/**
 * Gives the changes for one ordered unit: its line first, then a TICKETOPTION for each option,
 * tied to the line by relation. `ticket` may be a new insert or an empty update of a stored order,
 * which is how tests add a second round.
 */
const unit = (ticket: ChangeRecord, product: string, ...options: string[]): ChangeRecord[] => {
    const line = insert('TICKETPRODUCT', { product, status: 'AC', flags: events('AC') }, { ticket: ticket.relation });
    return [line, ...options.map(prodopt => insert('TICKETOPTION', { prodopt }, { product: line.relation }))];
};

/**
 * Without units this orders one small pizza. Each unit is a list with the product first and its
 * options after it. The row returned is the one the follower holds after the sync, so its status
 * is what the server made of the order: a sent 'AC' can come back as 'PR'.
 */
async function order(who: Follower, status = 'AC', ...units: string[][]): Promise<UpdateRow> {
    const ticket = insert('TICKET', { place: bar.place, status });
    const lines = (units.length ? units : [[pizza, small]]).flatMap(([id, ...options]) => unit(ticket, id, ...options));
    await who.sync(ticket, ...lines);
    return who.rows.get(`TICKET${who.idOf(ticket)}`)!;
}

/** Goes to the payment page; what comes back pays there. */
async function checkOut(tickets: string): Promise<() => Promise<Response>> {
    // Checkout and payment are two steps so that a test can change the order or the stock while
    // the payment page is open. It is always the current `guest` who asks, also when the order was
    // made by staff.
    const { redirect } = await guest.device.ask('paypal/checkout.php', { action: 'TICKET', tickets });
    const body = new URLSearchParams({ ...redirect.data, end: 'pay' });
    // The redirect is not followed, since its location header is what tells the tests whether the
    // payment ended in success or failure.
    return () => fetch(`${server.url}zbo-server/paypal/return`, { method: 'POST', redirect: 'manual', body });
}

const payOnline = async (tickets: string) => (await checkOut(tickets))();

/**
 * Reads through the owner after catching up, so that a test sees what the server keeps and not
 * what the sending device believes.
 */
const stored = async (table: 'TICKET' | 'ASKWAITER' | 'TICKETPRODUCT', objid: string) => {
    await bar.owner.catchUp();
    return bar.owner.rows.get(table + objid)!;
};

async function option(opkey: string, value: string): Promise<void> {
    await bar.owner.sync(insert('PLACEOPT', { place: bar.place, opkey, value }));
}

describe('an order goes back to the guest, whole and unsent, when', () => {
    // Each case holds a name, the units, and optional steps that bring about the obstacle and undo
    // it. The units are functions because the table is built while tests are collected, before
    // `beforeAll` has filled in the ids; read directly, they would be undefined.
    const cases: [string, () => string[][], (() => Promise<unknown>)?, (() => Promise<unknown>)?][] = [
        ['two sizes are chosen where one counts', () => [[pizza, small, large], [bar.product]]],
        ['no size is chosen', () => [[pizza]]],
        [
            'the kitchen is closed',
            () => [[pizza, small]],
            () => option('kitIsOpen', '0'),
            () => option('kitIsOpen', '1'),
        ],
        [
            'guests may not order',
            () => [[bar.product]],
            () => option('optionQrOrders', '0'),
            () => option('optionQrOrders', '1'),
        ],
        [
            'a product is sold out',
            () => [[pizza, small], [bar.product]],
            () => bar.waiter.sync(update('PRODUCT', bar.product, { status: 'UN' })),
            () => bar.waiter.sync(update('PRODUCT', bar.product, { status: 'AC' })),
        ],
        [
            'an option is sold out',
            () => [[pizza, small]],
            () => bar.waiter.sync(update('PRODUCTOPT', small, { status: 'UN' })),
            () => bar.waiter.sync(update('PRODUCTOPT', small, { status: 'AC' })),
        ],
    ];
    it.each(cases)('%s', async (_name, units, prepare, restore) => {
        await prepare?.();
        // The obstacle is removed even when the expectation fails; otherwise a closed kitchen or a
        // sold out product would make later tests fail as well.
        try {
            expect(await order(guest, 'AC', ...units())).toMatchObject({ status: 'PR' });
        } finally {
            await restore?.();
        }
    });
});

it('what can not be had is taken off the order, which then is sent', async () => {
    // The pizza has no size, so the whole order comes back. `products` lists the lines in the
    // order in which they were sent, which makes the first one the pizza.
    const { objid, products } = await order(guest, 'AC', [pizza], [bar.product]);
    const [wrong] = products as string[];
    // The order is sent again in the same sync that removes the pizza, and the ticket even comes
    // first in it. It is accepted all the same, so the server has to judge the order by what is
    // left after all changes: one unit at 2.50.
    await guest.sync(update('TICKET', objid, { status: 'AC' }), update('TICKETPRODUCT', wrong, { status: 'DE' }));
    expect(guest.rows.get(`TICKET${objid}`)).toMatchObject({ status: 'AC', price: '2.50' });
    // Now that the order is sent, its guest can no longer take a unit off, and the price stays at
    // 2.50.
    await guest.sync(update('TICKETPRODUCT', (products as string[])[1], { status: 'DE' }));
    expect(guest.rows.get(`TICKET${objid}`)).toMatchObject({ status: 'AC', price: '2.50' });
});

// A guest can't create an order in a later state: whatever it claims, it comes back as 'PR', like
// one that still has to be sent.
it.each(['PD', 'RD'])('a new order that comes as %s is one that nobody has paid or served yet', async status => {
    expect(await order(guest, status)).toMatchObject({ status: 'PR' });
});

it('what can not be had of a second round leaves the first one ordered', async () => {
    const { objid, price } = await order(guest, 'AC', [pizza, small]);
    await bar.waiter.sync(update('PRODUCT', bar.product, { status: 'UN' }));
    // The empty update changes nothing on the ticket and only gives the new line something to
    // point to. The line is for a product that has run out, so the first round must keep both its
    // status and its price.
    await guest.sync(...unit(update('TICKET', objid, {}), bar.product));
    await bar.waiter.sync(update('PRODUCT', bar.product, { status: 'AC' }));
    expect(await stored('TICKET', objid)).toMatchObject({ status: 'AC', price });
});

it('what has been ordered is not chosen anew', async () => {
    const { objid, products } = await order(guest, 'AC', [pizza, small]);
    // The line already has its small size, at 6.00. Another size sent later is refused by its
    // relation, and neither the price nor the status of the order moves.
    const option = insert('TICKETOPTION', { product: (products as string[])[0], prodopt: large });
    await guest.sync(option);
    expect(guest.last.refused).toEqual([option.relation]);
    expect(guest.rows.get(`TICKET${objid}`)).toMatchObject({ status: 'AC', price: '6.00' });
});

it('a paid order that is served stays paid, and its guest can still say to have heard of it', async () => {
    const { objid, products } = await order(guest);
    const paid = {
        status: 'RD',
        payment: 'PAYCASH',
        paidon: '2027-01-01 12:00:00',
        given: '10.00',
        flags: ticketFlags('NewTicketPrinted', 'TicketReady', 'TicketPaid'),
    };
    // The order is paid first and served after that, in two steps, so that the second update has
    // to keep the payment while the status moves on to 'RD'.
    await bar.waiter.sync(update('TICKET', objid, { status: 'PD', payment: 'PAYCASH' }));
    await bar.waiter.sync(update('TICKET', objid, paid));
    const line = insert(
        'TICKETPRODUCT',
        { product: bar.product, status: 'AC' },
        { ticket: { table: 'TICKET', objid } },
    );
    // The guest who ordered and another one at the table both try to open the paid order again and
    // to put a unit onto it. Each sends two changes and has both refused.
    for (const who of [guest, friend]) {
        await who.sync(
            update('TICKET', objid, { status: 'AC', payment: null, given: null, flags: ticketFlags() }),
            line,
        );
        expect(who.last.refused).toHaveLength(2);
    }
    // The guest sends this one flag alone. The expected row still has the three flags set by
    // staff, so the server has to add a guest's flag to the stored ones rather than replace them.
    await guest.sync(update('TICKET', objid, { flags: ticketFlags('TicketReadyNotified') }));
    expect(await stored('TICKET', objid)).toMatchObject({
        ...paid,
        products,
        flags: ticketFlags('NewTicketPrinted', 'TicketReadyNotified', 'TicketReady', 'TicketPaid'),
    });
});

it('guests mark units as to be paid, and as nothing else', async () => {
    const { objid, products } = await order(guest);
    const [line] = products as string[];
    await friend.catchUp();
    // The friend asks for far more than is allowed. Of the line only the 'PP' event is taken, and
    // it stays 'AC'; of the ticket the status 'PP' and the flag to pay are taken, but not the
    // payment. NewTicketPrinted was already set when the kitchen got its slip.
    await friend.sync(update('TICKETPRODUCT', line, { status: 'DE', flags: '1111111' }));
    await friend.sync(update('TICKET', objid, { status: 'PP', flags: '11111', payment: 'PAYPAL' }));
    expect(await stored('TICKETPRODUCT', line)).toMatchObject({ status: 'AC', flags: events('AC', 'PP') });
    expect(await stored('TICKET', objid)).toMatchObject({
        status: 'PP',
        payment: null,
        flags: ticketFlags('NewTicketPrinted', 'TicketToPay'),
    });
});

it('guests end their own calls alone, and never what staff owe', async () => {
    const { objid: ticket } = await order(guest);
    const qrcode = bar.tables[0].objid;
    const call = insert('ASKWAITER', { status: 'AC', qrcode });
    const pay = insert('ASKWAITER', { status: 'AC', qrcode, reason: 'PAYCASH', ticket });
    await guest.sync(call, pay);
    const refund = insert('ASKWAITER', { status: 'AC', reason: 'REFUND', qrcode, ticket });
    await bar.waiter.sync(refund);
    const owed = bar.waiter.idOf(refund);
    // Three changes, three refusals: the call belongs to another guest, the refund is owed by
    // staff, and the new call would ask to pay a ticket that the friend did not order.
    await friend.sync(
        update('ASKWAITER', guest.idOf(call), { status: 'DE' }),
        update('ASKWAITER', owed, { status: 'DE' }),
        insert('ASKWAITER', { status: 'AC', qrcode, reason: 'PAYCARD', ticket }),
    );
    expect(friend.last.refused).toHaveLength(3);
    // Not even the guest whose ticket it is can end the refund, while the guest's own call can be
    // ended right after.
    await guest.sync(update('ASKWAITER', owed, { status: 'DE' }));
    expect(guest.last.refused).toHaveLength(1);
    await guest.sync(update('ASKWAITER', guest.idOf(call), { status: 'DE' }));
    expect((await stored('ASKWAITER', guest.idOf(call))).status).toBe('DE');
    expect((await stored('ASKWAITER', owed)).status).toBe('AC');
});

it('an order that has grown since its guest went to the payment page stays open', async () => {
    const { objid } = await order(guest, 'AC', [pizza, small]);
    const confirm = await checkOut(objid);
    const ticket = update('TICKET', objid, {});
    // Checkout was made for 6.00, and two units at 2.50 then bring the order to 11.00. The old
    // page must not settle that sum, so the payment fails and the order stays as it is.
    await guest.sync(...unit(ticket, bar.product), ...unit(ticket, bar.product));
    expect((await confirm()).headers.get('location')).toContain('/on-payment/failure');
    expect(await stored('TICKET', objid)).toMatchObject({ status: 'AC', price: '11.00', payment: null });
});

// With payment first, the stock has to be checked again at the moment of paying and not just at
// checkout. A failed attempt doesn't spoil the order: once the product is back, a new checkout for
// the same ticket succeeds.
it('nobody pays first for what has run out while the payment page was open', async () => {
    await option('optionPrePayment', '1');
    const { objid } = await order(guest, 'AC', [bar.product]);
    const pay = await checkOut(objid);
    await bar.waiter.sync(update('PRODUCT', bar.product, { status: 'UN' }));
    expect((await pay()).headers.get('location')).toContain('on-payment/failure');
    await bar.waiter.sync(update('PRODUCT', bar.product, { status: 'AC' }));
    expect((await payOnline(objid)).headers.get('location')).toContain('on-payment/success');
    await option('optionPrePayment', '0');
});

it('an order keeps the number under which it is recorded', async () => {
    const { place } = bar;
    const { ticket } = await guest.device.ask('device/newticket.php', { place, serial: '00000000', invoice: 0 });
    const { objid, series, invceno } = ticket;
    // The guest first repeats the number that the server gave out, then sends a different one
    // together with a new status. The status is taken, the number is not.
    await guest.sync(update('TICKET', objid, { place, status: 'AC', series, invceno }));
    await guest.sync(update('TICKET', objid, { status: 'PP', series, invceno: 'F00000001' }));
    expect(await stored('TICKET', objid)).toMatchObject({ status: 'PP', invceno });
});

it('nobody stores files with rows that they may not write', async () => {
    const b64 = Buffer.from('%PDF-1.4 free room').toString('base64');
    // The refusal alone would not show whether the file was written before the row was turned
    // down, so the upload folder is looked at too. The content starts like a PDF, hence the filter
    // on that ending.
    await guest.sync(insert('PRODUCT', { place: bar.place, name: 'x', status: 'AC', photo: { url: null, b64 } }));
    expect(guest.last.refused).toHaveLength(1);
    expect(readdirSync(join(server.dataDir, 'upload')).filter(name => name.endsWith('.pdf'))).toEqual([]);
});

it('a guest sees what is open at the table, and nothing that others had before', async () => {
    const [early, open] = [await order(friend), await order(friend)];
    // The time of payment is set to the time of the order, so that it surely lies before the next
    // guest sits down. The wait that follows moves that guest into a later second; within the same
    // one the two could not be told apart.
    await bar.waiter.sync(update('TICKET', early.objid, { status: 'PD', payment: 'PAYCASH', paidon: early.created }));
    // Times count whole seconds.
    await new Promise(resolve => setTimeout(resolve, 1100));
    const next = await sitDown(server, bar.tables[0]);
    const seen = () => next.all('TICKET').map(({ objid }) => objid);
    expect(seen()).toContain(open.objid);
    // A change made after the new guest sat down must not bring the old order to them, even though
    // the row is now newer than their arrival.
    await bar.waiter.sync(update('TICKET', early.objid, { comments: 'Cumpleaños de Ana' }));
    await next.catchUp();
    expect(seen()).not.toContain(early.objid);
    // This order is paid at the time the new guest has last heard of, not before they came. They
    // therefore still get the update and see the order that they knew as open turn to 'PD'.
    const paidon = next.timestamp;
    await bar.waiter.sync(update('TICKET', open.objid, { status: 'PD', payment: 'PAYCASH', paidon }));
    await next.catchUp();
    expect(next.rows.get(`TICKET${open.objid}`)!.status).toBe('PD');
});

describe('where all come with a single code', () => {
    it('a full bar orders and pays, and whoever orders without paying is stopped', async () => {
        const [, counter] = bar.tables;
        // Each round replaces the shared `guest`, because `payOnline` pays from that device. All
        // of them come through the same table, so paid orders must not add up to a limit for
        // whoever comes next.
        for (let count = 0; count < 61; count++) {
            guest = await sitDown(server, counter);
            const { objid } = await order(guest);
            expect((await payOnline(objid)).headers.get('location')).toContain('on-payment/success');
        }
        const refused: number[] = [];
        // Now a single guest keeps ordering without paying. Only the first and the last answer are
        // checked: the first order passes and the last is refused, so the exact limit may change
        // as long as it is reached within this many orders.
        for (let count = 0; count < 61; count++) {
            await guest.sync(insert('TICKET', { place: bar.place, status: 'AC' }));
            refused.push(guest.last.refused?.length ?? 0);
        }
        expect([refused[0], refused.at(-1)]).toEqual([0, 1]);
    });

    it('a phone that scans it again still has what it has ordered, and no other phone has', async () => {
        const scan = async (name: string, { objid: table, authorization: auth }: UpdateRow) =>
            (await server.device(name).ask('guest/access.php', {}, { auth, table })).session;
        const [table, other] = bar.tables;
        const { name, session } = guest.device;
        expect(await scan(name, table)).toBe(session);
        // Another table, another device name and an empty name each lead to a session of their
        // own. The empty name is tried twice, since two phones without a name must not share one
        // either. With the first session that makes five different values.
        const others = [
            await scan(name, other),
            await scan('BROWSER-new', table),
            await scan('', table),
            await scan('', table),
        ];
        expect(new Set([session, ...others]).size).toBe(5);
    });
});

describe('the kitchen gets the slip of a guest', () => {
    // The folder is made up of the place and the device of the printer set up in `beforeAll`. It
    // may not exist before the first slip, which `slips` counts as none.
    const folder = () => join(server.dataDir, 'spool', `${bar.place}-cocina`);
    const slips = () => (existsSync(folder()) ? readdirSync(folder()).sort() : []);
    // Takes the slip whose name sorts last as the newest, which holds only while the names rise
    // with time.
    const last = () => readFileSync(join(folder(), slips().at(-1)!), 'utf8');

    it('from the server, once, with what is stored', async () => {
        const count = slips().length;
        const { objid, orderno } = await order(guest, 'AC', [pizza, small], [pizza, small], [bar.product]);
        expect(slips()).toHaveLength(count + 1);
        // Two equal units become one entry with a count, and the drink doesn't show up on the slip
        // for the kitchen. The later change to 'PP' must not print anything again.
        expect(last()).toContain('2 x Pizza');
        expect(last()).toContain(orderno as string);
        expect(last()).not.toContain('Caña');
        await guest.sync(update('TICKET', objid, { status: 'PP', flags: ticketFlags('TicketToPay') }));
        expect(slips()).toHaveLength(count + 1);
        expect(await stored('TICKET', objid)).toMatchObject({ flags: ticketFlags('NewTicketPrinted', 'TicketToPay') });
    });

    it('of a second round with nothing of the first', async () => {
        const { objid } = await order(guest);
        const count = slips().length;
        await guest.sync(...unit(update('TICKET', objid, {}), pizza, small));
        expect(slips()).toHaveLength(count + 1);
        // Both rounds are one small pizza. A count of two here would mean that the first round was
        // printed again.
        expect(last()).toContain('1 x Pizza');
    });

    it('once, also when the server was killed before it could note that', async () => {
        const { objid } = await order(guest);
        const count = slips().length;
        // Opens the server's database directly to bring back the state in which the slip is
        // written but not yet noted: the units count as new and the ticket as accepted.
        // `ticketsToPrint` confirms that the server would print it after the restart, yet no
        // second slip may appear.
        const store = new Store(join(server.dataDir, 'zentabo.sqlite'));
        for (const { objid: unit } of store.find('TICKETPRODUCT', { ticket: objid })) noteNewUnit(store, unit);
        setAccepted(store, objid, true);
        expect(ticketsToPrint(store)).toEqual([objid]);
        store.close();
        await server.restart();
        expect(slips()).toHaveLength(count);
    });

    it('when the print service is there again, as it was ordered then: who takes something off tells that', async () => {
        const service = bar.owner.all('RASPPI')[0].objid;
        await bar.owner.sync(update('RASPPI', service, { status: 'OFFLINE' }));
        const count = slips().length;
        const { products } = await order(guest, 'AC', [pizza, small], [pizza, small]);
        // One of two pizzas is taken off while nothing can be printed. The slip must still say
        // two, since whoever removes a unit tells the kitchen in person.
        await bar.waiter.sync(update('TICKETPRODUCT', (products as string[])[0], { status: 'DE' }));
        expect(slips()).toHaveLength(count);
        // No fake timers are on, so only the date is replaced and polling still runs in real time.
        // Twenty minutes give a different minute than that of the order, as with 12:50 and 13:10,
        // so the slip shows which of the two times it carries.
        vi.setSystemTime(Date.now() + 20 * 60_000);
        await bar.owner.sync(update('RASPPI', service, { status: 'ONLINE' }));
        await expect.poll(slips).toHaveLength(count + 1);
        const minute = new Date().toTimeString().slice(3, 5);
        vi.useRealTimers();
        expect(last()).toContain('2 x Pizza');
        expect(last()).not.toContain(`:${minute}&lt;/td`);
        // It would stay the last one for twenty minutes.
        rmSync(join(folder(), slips().at(-1)!));
    });

    it('when staff who still had the order have served, or sent on, what went back to the guest', async () => {
        for (const [status, flags] of [
            ['RD', events('AC', 'RD')],
            ['AC', events('AC')],
        ]) {
            const count = slips().length;
            // A pizza without a size goes back to the guest, hence no slip at first. When staff
            // then mark the order as served or send it on, the server accepts that and the kitchen
            // still has to get its slip.
            const { objid, products } = await order(guest, 'AC', [pizza]);
            expect(slips()).toHaveLength(count);
            const [line] = products as string[];
            await bar.waiter.sync(update('TICKET', objid, { status }), update('TICKETPRODUCT', line, { flags }));
            await expect.poll(slips).toHaveLength(count + 1);
            expect(await stored('TICKET', objid)).toMatchObject({ status });
        }
    });

    it('after the payment, where guests pay first, also of what staff have ordered for them', async () => {
        await option('optionPrePayment', '1');
        const ticket = insert('TICKET', { place: bar.place, status: 'AC', price: '6.00', qrcode: bar.tables[0].objid });
        await bar.waiter.sync(ticket, ...unit(ticket, pizza, small));
        const count = slips().length;
        const id = bar.waiter.idOf(ticket);
        // A slip that can't be written keeps no guest from hearing that the payment is done, nor the server from starting.
        renameSync(folder(), `${folder()}-aside`);
        // A plain file in place of the folder makes writing a slip fail. The real folder is put
        // aside and comes back after the restart.
        writeFileSync(folder(), '');
        expect((await payOnline(id)).headers.get('location')).toContain('/on-payment/success');
        await server.restart();
        rmSync(folder());
        renameSync(`${folder()}-aside`, folder());
        const [service] = bar.owner.all('RASPPI');
        // Switching the print service off and on makes the server try again what it could not
        // print before.
        await bar.owner.sync(update('RASPPI', service.objid, { status: 'OFFLINE' }));
        await bar.owner.sync(update('RASPPI', service.objid, { status: 'ONLINE' }));
        await expect.poll(slips).toHaveLength(count + 1);
        expect(last()).toContain('1 x Pizza');
        expect(await stored('TICKET', id)).toMatchObject({ status: 'PD', flags: expect.stringMatching(/^1/) });

        // Who puts one that waits for its payment together with a known one has told all of it.
        const waiting = await order(guest);
        await bar.waiter.catchUp();
        const coffee = {
            ticket: waiting.objid,
            product: bar.product,
            status: 'AC',
            flags: events('AC'),
            charge: '2.50',
        };
        const known = update('TICKET', waiting.objid, { status: 'AC', flags: ticketFlags('NewTicketPrinted') });
        // The ticket is sent with the flag for a printed slip, so the server prints none itself.
        // The price shows that the coffee has arrived: 6.00 + 2.50 = 8.50.
        await bar.waiter.sync({ ...known, changed: ['status', 'flags'] }, insert('TICKETPRODUCT', coffee));
        await expect.poll(() => stored('TICKET', waiting.objid)).toMatchObject({ price: '8.50' });
        expect(slips()).toHaveLength(count + 1);

        // Also when what comes onto it is on the house, so that it costs the same.
        const same = await order(guest);
        await bar.waiter.sync({ ...update('TICKET', same.objid, { status: 'AC' }), changed: ['status'] });
        // Status and flags now arrive in separate syncs. The fields are taken from the update
        // above but with this order's own id, and `changed` names just the flags as new.
        await bar.waiter.sync(
            {
                ...update('TICKET', same.objid, { ...known.entrynfo, objid: same.objid, status: 'AC' }),
                changed: ['flags'],
            },
            ...(same.products as string[]).map(line => ({ ...update('TICKETPRODUCT', line, {}), changed: [] })),
        );
        expect(await stored('TICKET', same.objid)).toMatchObject({ flags: expect.stringMatching(/^1/) });
        expect(slips()).toHaveLength(count + 1);

        // So has who takes the money, also when the device has to load everything anew.
        const due = await order(guest);
        await bar.waiter.catchUp();
        // The timestamp has to be read before it is reset to '0', because it also serves as the
        // time of payment. After the reset the next sync loads everything anew.
        const { timestamp: paidon } = bar.waiter;
        bar.waiter.timestamp = '0';
        const marks = (due.products as string[]).map(line =>
            update('TICKETPRODUCT', line, { flags: events('AC', 'PD') }),
        );
        await bar.waiter.sync(update('TICKET', due.objid, { status: 'PD', payment: 'PAYCASH', paidon }), ...marks);
        expect(await stored('TICKET', due.objid)).toMatchObject({ status: 'PD' });
        expect(slips()).toHaveLength(count + 1);

        // Or when the order was opened again before the payment could be sent.
        const open = await order(guest);
        await bar.waiter.catchUp();
        bar.waiter.timestamp = '0';
        const reopened = update('TICKET', open.objid, {
            status: 'AC',
            paidon: null,
            flags: ticketFlags('NewTicketPrinted'),
        });
        await bar.waiter.sync(
            { ...reopened, changed: ['status', 'paidon', 'flags'], seen: [''] },
            ...(open.products as string[]).map(line => update('TICKETPRODUCT', line, { flags: events('AC') })),
        );
        expect(await stored('TICKET', open.objid)).toMatchObject({ status: 'AC' });
        expect(slips()).toHaveLength(count + 1);

        // What the device has heard of only after it had told the rest is told here.
        const more = await order(guest);
        // Keeps the ids of the lines known before the guest adds another pizza. Only these are
        // sent by the waiter below, which leaves the added one untold: it alone gets a slip, with
        // a count of one.
        const told = [...(more.products as string[])];
        const added = insert('TICKETPRODUCT', {
            ticket: more.objid,
            product: pizza,
            status: 'AC',
            flags: events('AC'),
        });
        await guest.sync(added, insert('TICKETOPTION', { prodopt: small }, { product: added.relation }));
        await bar.waiter.catchUp();
        await bar.waiter.sync(
            {
                ...update('TICKET', more.objid, { ...reopened.entrynfo, objid: more.objid }),
                changed: ['status', 'paidon', 'flags'],
                seen: [''],
            },
            ...told.map(line => update('TICKETPRODUCT', line, { flags: events('AC') })),
        );
        await expect.poll(slips).toHaveLength(count + 2);
        expect(last()).toContain('1 x Pizza');
        await option('optionPrePayment', '0');
    });

    it('after the payment, where guests pay first, also of what came while a waiter took the money for the rest', async () => {
        await option('optionPrePayment', '1');
        const { objid, products } = await order(guest);
        const added = insert('TICKETPRODUCT', { ticket: objid, product: pizza, status: 'AC', flags: events('AC') });
        await guest.sync(added, insert('TICKETOPTION', { prodopt: small }, { product: added.relation }));
        // The device hears of it before it can send the payment, of which the kitchen has the slip.
        await bar.waiter.catchUp();
        const { timestamp: paidon } = bar.waiter;
        const flags = ticketFlags('NewTicketPrinted', 'TicketPaid');
        const paid = update('TICKET', objid, { status: 'PD', payment: 'PAYCASH', paidon, flags });
        // The waiter has heard of both pizzas but marks only the first as paid. The other must be
        // neither paid nor lost: it moves to a ticket of its own, and its slip comes once that one
        // is paid.
        await bar.waiter.sync(
            { ...paid, changed: ['status', 'payment', 'paidon', 'flags'], seen: [''] },
            ...(products as string[]).map(line => update('TICKETPRODUCT', line, { flags: events('AC', 'PD') })),
        );
        const count = slips().length;
        const { ticket: rest } = await stored('TICKETPRODUCT', guest.idOf(added));
        expect(rest).not.toBe(objid);
        expect((await payOnline(rest as string)).headers.get('location')).toContain('/on-payment/success');
        expect(slips()).toHaveLength(count + 1);
        await option('optionPrePayment', '0');
    });

    it('after the payment, where guests pay first, and at once of what comes onto it once it is open again', async () => {
        await option('optionPrePayment', '1');
        const count = slips().length;
        const { objid, status, products } = await order(guest);
        expect(status).toBe('PR');
        await guest.sync(update('TICKET', objid, { status: 'PP' }));
        const coffee = insert('TICKETPRODUCT', {
            ticket: objid,
            product: bar.product,
            status: 'AC',
            flags: events('AC'),
        });
        await bar.waiter.sync(coffee);
        const [pizzas] = products as string[];
        // The guest takes the order back from 'PP' to 'PR' after staff have put a coffee onto it.
        // The coffee moves to a separate ticket that is 'AC' and has no session, and so far
        // nothing is printed.
        await guest.sync(
            update('TICKETPRODUCT', pizzas, { flags: events('AC') }),
            update('TICKET', objid, { status: 'PR' }),
        );
        expect(guest.rows.get(`TICKET${objid}`)!.status).toBe('PR');
        // What staff have put onto it stays ordered, and is not the guest's to take back.
        const { ticket: own } = await stored('TICKETPRODUCT', bar.waiter.idOf(coffee));
        expect(own).not.toBe(objid);
        expect(await stored('TICKET', own as string)).toMatchObject({ status: 'AC', session: null });
        expect(slips()).toHaveLength(count);

        const answer = await payOnline(objid);
        const back = new URL(answer.headers.get('location')!).searchParams;
        // The way back from the payment carries the table and its code, so that the guest lands at
        // the same table again.
        expect([back.get('table'), back.get('validQR')]).toEqual([bar.tables[0].objid, bar.tables[0].authorization]);
        expect(slips()).toHaveLength(count + 1);

        const { paidon } = await stored('TICKET', objid);
        const open = update('TICKET', objid, {
            status: 'AC',
            payment: null,
            paidon: null,
            flags: ticketFlags('NewTicketPrinted'),
        });
        // Staff open the paid order again, and `seen` carries the time of the payment just read
        // from the store. A pizza that the guest adds afterwards is printed at once, without
        // another payment, although guests still pay first here.
        await bar.waiter.sync(
            { ...open, changed: ['status', 'payment', 'paidon', 'flags'], seen: [paidon as string] },
            update('TICKETPRODUCT', pizzas, { flags: events('AC') }),
        );
        const added = insert('TICKETPRODUCT', { ticket: objid, product: pizza, status: 'AC', flags: events('AC') });
        await guest.sync(added, insert('TICKETOPTION', { prodopt: small }, { product: added.relation }));
        expect(slips()).toHaveLength(count + 2);
        await option('optionPrePayment', '0');
    });
});

it('nobody pays without money where that is not switched on', async () => {
    // A server of its own, started without test payments and closed when the test ends, even if it
    // fails. The venue gets the same payment settings as the shared one, so the refusal at
    // checkout rests on that one difference.
    await using other = await serve();
    const venue = await openVenue(other);
    const person = await sitDown(other, venue.tables[0]);
    const ticket = insert('TICKET', { place: venue.place, status: 'AC' });
    await venue.owner.sync(
        insert('PLACEOPT', { place: venue.place, opkey: 'optionPaypal', value: '1' }),
        insert('PAYPAL', { place: venue.place, status: 'AC', email: 'bar@zentabo.example' }),
    );
    await person.sync(ticket, ...unit(ticket, venue.product));
    const tickets = person.idOf(ticket);
    expect((await person.device.ask('paypal/checkout.php', { action: 'TICKET', tickets })).errorcode).toBe(11);
});
