/*
 * Checks what guests at a demo bar may write and read. `guest` and `friend` share table 4 and
 * `neighbour` sits at table 3, while owner and waiter act for the staff. The tests send records as
 * one of them and look at the outcome through the list of refused records in the last answer, or
 * through the rows of another follower, which has to catch up first. All tests use the same bar,
 * so orders pile up and a table withdrawn in the last test stays so.
 */
import type { UpdateRow } from '@wire/records';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openDemo, type DemoBar } from '../testing/demo';
import { Follower, insert, update } from '../testing/venue';

let bar: DemoBar;
let beer: UpdateRow;
let guest: Follower;
let friend: Follower;
let neighbour: Follower;

beforeAll(async () => {
    bar = await openDemo();
    // A priced product of this place with none of its flags set, which guests can order without
    // further ado.
    beer = bar.owner
        .all('PRODUCT')
        .find(({ place, price, flags }) => place === bar.place && price && flags === '00000')!;
    guest = await bar.guestAt(4);
    friend = await bar.guestAt(4);
    neighbour = await bar.guestAt(3);
});
afterAll(() => bar.server.close());

/**
 * Places an order with a single beer and returns its id. `values` comes after the defaults and can
 * therefore replace the product or add fields to the line.
 */
const order = async (who: Follower, values = {}, status = 'AC') => {
    const ticket = insert('TICKET', { place: bar.place, status });
    const line = insert('TICKETPRODUCT', { product: beer.objid, status: 'AC', ...values }, { ticket: ticket.relation });
    await who.sync(ticket, line);
    return who.idOf(ticket);
};

it('a guest orders from the menu, and nothing that lowers the price of the rest', async () => {
    const product = (values: object) => insert('PRODUCT', { place: bar.place, type: 'KIT', price: '10.00', ...values });
    const [ham, typed] = [product({ status: 'AC', flags: '00001' }), product({ status: 'OT', price: '0.10' })];
    const hidden = product({ status: 'AC', flags: '10000' });
    const daily = product({ status: 'AC', flags: '00010' });
    await bar.owner.sync(ham, typed, hidden, daily);
    // The ham is tried with a negative weight and with none at all; the others are refused for
    // their status or their flags.
    for (const [bad, weight] of [
        [ham, '-900'],
        [ham, null],
        [typed, null],
        [hidden, null],
        [daily, null],
    ] as const) {
        // A fresh order for each case. It already holds one beer, so a price equal to the beer's
        // shows that the refused line added and took away nothing.
        const ticket = { table: 'TICKET', objid: await order(guest, {}, 'PR') } as const;
        const line = insert('TICKETPRODUCT', { product: bar.owner.idOf(bad), weight, status: 'AC' }, { ticket });
        await guest.sync(line);
        expect(guest.last.refused).toEqual([line.relation]);
        expect(guest.rows.get(`TICKET${ticket.objid}`)!.price).toBe(beer.price);
    }
});

it('a guest pays nothing online of what staff have yet to name a price for', async () => {
    const product = (wanted: (row: UpdateRow) => boolean) => bar.owner.all('PRODUCT').find(wanted)!.objid;
    const dish = product(({ place, price, flags }) => place === bar.place && Number(price) > 10 && flags === '00000');
    const fish = product(({ flags }) => flags === '00010');
    // The same product is added by the waiter to two orders of the guest. On the one still at PR
    // it moves to another ticket and the checkout succeeds with 0; on the one already placed it
    // stays and the checkout answers 11.
    const ticket = { table: 'TICKET', objid: await order(guest, { product: dish }, 'PR') } as const;
    const unit = insert('TICKETPRODUCT', { product: fish, status: 'AC' }, { ticket });
    await bar.waiter.sync(unit);
    expect((await guest.device.ask('paypal/checkout.php', { action: 'TICKET', tickets: ticket.objid })).errorcode).toBe(
        0,
    );
    await bar.waiter.catchUp();
    // It is an order of its own, which the guest does not pay along.
    const home = bar.waiter.rows.get(`TICKETPRODUCT${bar.waiter.idOf(unit)}`)!.ticket;
    expect(home).not.toBe(ticket.objid);

    // On one that was placed before it stays, until it has a price.
    const placed = await order(guest, { product: dish });
    await bar.waiter.sync(insert('TICKETPRODUCT', { ticket: placed, product: fish, status: 'AC' }));
    expect((await guest.device.ask('paypal/checkout.php', { action: 'TICKET', tickets: placed })).errorcode).toBe(11);
});

it('a guest keeps the order at the table to which staff have moved it', async () => {
    const objid = await order(guest);
    await bar.waiter.sync(update('TICKET', objid, { qrcode: bar.table(5).objid }));
    // The guest's device sends a status and an empty table together. The status is taken over, the
    // table is not.
    await guest.sync(update('TICKET', objid, { status: 'PP', qrcode: null }));
    await bar.waiter.catchUp();
    expect(bar.waiter.rows.get(`TICKET${objid}`)).toMatchObject({ status: 'PP', qrcode: bar.table(5).objid });
});

it('who sits where staff have moved an order away hears that it has gone, and no more of it', async () => {
    const ticket = insert('TICKET', { place: bar.place, status: 'AC', qrcode: bar.table(4).objid });
    await bar.waiter.sync(
        ticket,
        insert('TICKETPRODUCT', { product: beer.objid, status: 'AC' }, { ticket: ticket.relation }),
    );
    const key = `TICKET${bar.waiter.idOf(ticket)}`;
    // Catches up before each look, so that the row is what the server lets this guest know by
    // then.
    const bill = async () => {
        await guest.catchUp();
        return guest.rows.get(key);
    };
    expect(await bill()).toMatchObject({ qrcode: bar.table(4).objid });
    await bar.waiter.sync(update('TICKET', bar.waiter.idOf(ticket), { qrcode: bar.table(5).objid }));
    // The guest is told of the move by a table of null, without learning the new one.
    expect(await bill()).toMatchObject({ status: 'AC', qrcode: null });
    await bar.waiter.sync(update('TICKET', bar.waiter.idOf(ticket), { status: 'CC' }));
    // The change to CC stays unheard: the row keeps the AC it had when the order left. A newcomer
    // at table 4 does not get the order at all.
    expect(await bill()).toMatchObject({ status: 'AC' });
    expect((await bar.guestAt(4)).rows.has(key)).toBe(false);
});

it('who sits where a friend has moved away with a part of the bill no longer reads that part', async () => {
    // Both orders start at table 4, so the guest may read either until the second moves away.
    const [whole, part] = [4, 4].map(table =>
        insert('TICKET', { place: bar.place, status: 'AC', qrcode: bar.table(table).objid }),
    );
    const unit = insert('TICKETPRODUCT', { product: beer.objid, status: 'AC' }, { ticket: whole.relation });
    await bar.waiter.sync(whole, unit);
    await guest.catchUp();
    const objid = bar.waiter.idOf(unit);
    expect(guest.rows.get(`TICKETPRODUCT${objid}`)).toMatchObject({ ticket: bar.waiter.idOf(whole) });
    await bar.waiter.sync(part);
    const ticket = bar.waiter.idOf(part);
    await bar.waiter.sync(update('TICKETPRODUCT', objid, { ticket }));
    await bar.waiter.sync(update('TICKET', ticket, { qrcode: bar.table(5).objid }));
    // No catch-up in between, so the guest learns of the split and of the move in one go. The unit
    // must still be reported as belonging to the other ticket, or it would stay on the bill of
    // `whole`.
    await guest.catchUp();
    expect(guest.rows.get(`TICKETPRODUCT${objid}`)).toMatchObject({ ticket });
});

it('a guest neither ends the order of a friend, nor touches that of another table', async () => {
    const [composed, open, other] = [await order(guest, {}, 'PR'), await order(guest), await order(neighbour)];
    const invoice = insert('TICKETINVOICE', { ticket: open, status: 'AC' });
    await guest.sync(invoice);
    await friend.catchUp();
    // Three attempts by the friend: to delete an order that the guest is still composing, to hang
    // the guest's invoice on the neighbour's order, and to call a waiter for that order. `last`
    // speaks of the third alone, so the first two are judged by the owner's rows.
    await friend.sync(update('TICKET', composed, { status: 'DE' }));
    await friend.sync(update('TICKETINVOICE', guest.idOf(invoice), { ticket: other, status: 'AC' }));
    const call = insert('ASKWAITER', { status: 'AC', reason: 'PAYCASH', ticket: other });
    await friend.sync(call);
    expect(friend.last.refused).toEqual([call.relation]);
    await bar.owner.catchUp();
    expect(bar.owner.rows.get(`TICKET${composed}`)!.status).toBe('PR');
    expect(bar.owner.rows.get(`TICKETINVOICE${guest.idOf(invoice)}`)!.ticket).toBe(open);
});

it('a guest does not see for whom others at the table had invoices made, but still sees the own', async () => {
    const ticket = await order(guest);
    const client = insert('INVOICEBUSINESS', { place: bar.place, name: 'Ana', taxid: '1Z', status: 'AC' });
    await guest.sync(client, insert('TICKETINVOICE', { ticket, status: 'AC' }, { client: client.relation }));
    const next = await bar.guestAt(4);
    expect(next.all('TICKET').map(({ objid }) => objid)).toContain(ticket);
    // All rows are searched as one text, so the name may not turn up in any table or field.
    expect(JSON.stringify([...next.rows.values()])).not.toContain('Ana');
    // A second follower on the same device, so that the name has to come from the server and not
    // from rows kept since the guest wrote them.
    const again = new Follower(guest.device, guest.target, 'GUEST');
    await again.sync();
    expect(again.all('INVOICEBUSINESS').map(({ name }) => name)).toContain('Ana');
});

it('a guest orders for no other day', async () => {
    const ticket = insert('TICKET', { place: bar.place, status: 'AC', created: '2020-01-01 00:00:00' });
    await guest.sync(ticket);
    // The order itself is accepted, but its date is not the one that the device sent.
    expect(guest.rows.get(`TICKET${guest.idOf(ticket)}`)!.created).not.toContain('2020');
});

it('a guest writes neither texts nor orders that would burden every device of the venue', async () => {
    const party = insert('TICKET', { place: bar.place, status: 'PR' });
    const unit = () => insert('TICKETPRODUCT', { product: beer.objid, status: 'AC' }, { ticket: party.relation });
    // One unit more than an order may hold: 500 are taken and the last straw is refused alone. An
    // overlong comment, in contrast, costs the whole ticket.
    await guest.sync(party, ...Array.from({ length: 501 }, unit));
    expect(guest.last.refused).toHaveLength(1);
    const ticket = insert('TICKET', { place: bar.place, status: 'AC', comments: 'x'.repeat(100_000) });
    await guest.sync(ticket);
    expect(guest.last.refused).toEqual([ticket.relation]);
});

it('a guest who orders for forty people at once lets the others wait for none of it, and soon has to stop', async () => {
    const party = Array.from({ length: 40 }, () => {
        const ticket = insert('TICKET', { place: bar.place, status: 'AC' });
        return [ticket, insert('TICKETPRODUCT', { product: beer.objid, status: 'AC' }, { ticket: ticket.relation })];
    });
    // Not awaited, so that the neighbour's requests run alongside. The callback clears the flag
    // during one of the awaits in the loop, and `served` then tells how many were answered in the
    // meantime.
    const ordering = guest.sync(...party.flat());
    let isOrdering = true;
    void ordering.then(() => (isOrdering = false));
    let served = 0;
    for (; isOrdering; served++) await neighbour.device.ask('base/online.php');
    expect(guest.last.refused).toBeUndefined();
    expect(served).toBeGreaterThan(10);
    // The first forty went through without a refusal; of another forty at least twenty must fail.
    await guest.sync(...party.map(() => insert('TICKET', { place: bar.place, status: 'AC' })));
    expect(guest.last.refused.length).toBeGreaterThanOrEqual(20);
    const unit = () => insert('TICKETPRODUCT', { product: beer.objid, status: 'AC' });
    // Too many records in one request make it fail as a whole with code 5, rather than record by
    // record.
    await guest.sync(...Array.from({ length: 1001 }, unit));
    expect(guest.last.errorcode).toBe(5);
});

it('a guest whose device sends its whole table leaves the number of that alone, whichever is free', async () => {
    const { owner, table } = bar;
    const [first, own] = [table(1), table(3)];
    // Withdrawing table 1 sets its number free. The neighbour then sends the complete row of table
    // 3 with its authorization emptied, and table 3 must still be the same record afterwards.
    await owner.sync(update('QRCODE', first.objid, { ...first, status: 'DE' }));
    await neighbour.sync(update('QRCODE', own.objid, { ...own, authorization: null }));
    await owner.catchUp();
    expect(table(3)?.objid).toBe(own.objid);
});
