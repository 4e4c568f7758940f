/*
 * Plays out what happens when devices at one venue send changes without having heard of each
 * other's, and checks which of them the server lets stand. The waiter's and the owner's followers
 * take turns as the one who acted and the one who is behind; being behind is written into the
 * records by hand, through their values, changed and seen. Results are read through the owner's
 * follower after it has caught up. Server and venue are shared and not reset, so the tests make
 * orders of their own and look things up by id.
 */
import type { TableName } from '@wire/tables';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { serve, type TestServer } from '../testing/serve';
import { events, insert, openVenue, sitDown, ticketFlags, update } from '../testing/venue';

let server: TestServer;
let bar: Awaited<ReturnType<typeof openVenue>>;

beforeAll(async () => {
    server = await serve();
    bar = await openVenue(server);
});
afterAll(() => server.close());

/**
 * Rows are kept under the table name followed by the id. Catching up first matters, because the
 * change under test has often been sent by the waiter's follower and the owner's has not heard of
 * it yet.
 */
const stored = async (table: TableName, objid: string) => {
    await bar.owner.catchUp();
    return bar.owner.rows.get(table + objid)!;
};

/** What has become of the units on an order. */
async function statusesOn(id: string): Promise<unknown[]> {
    await bar.owner.catchUp();
    const units = bar.owner.all('TICKETPRODUCT').filter(({ ticket }) => ticket === id);
    // Sorted, so that a check compares which statuses there are and not the order in which the
    // rows came.
    return units.map(({ status }) => status).sort();
}

it('a ticket that was paid and opened again is open, also when the answer to the payment was lost', async () => {
    const ticket = insert('TICKET', {
        place: bar.place,
        status: 'PD',
        payment: 'PAYCASH',
        paidon: '2027-01-01 12:00:00',
    });
    const line = insert(
        'TICKETPRODUCT',
        { product: bar.product, status: 'AC', flags: events('AC', 'PD') },
        { ticket: ticket.relation },
    );
    await bar.waiter.sync(ticket, line);
    const open = { status: 'AC', payment: null, paidon: null };
    // This is the first insert once more, with the same relation but the values of an open ticket,
    // as a device sends it when it never got its answer. The server has to see the known ticket in
    // it, and the fields under again as set back on purpose, not as values from before the
    // payment.
    const again = { ...ticket, entrynfo: { ...ticket.entrynfo, ...open }, again: ['status', 'payment', 'paidon'] };
    // The time of the payment is among what the sender has seen, which tells this apart from a
    // device that simply has not heard of it.
    const seen = ['', '2027-01-01 12:00:00'];
    await bar.waiter.sync({ ...again, seen }, { ...line, entrynfo: { ...line.entrynfo, flags: events('AC') } });
    expect(await stored('TICKET', bar.waiter.idOf(ticket))).toMatchObject(open);
});

it('what is owed for a unit stays owed until somebody who knows of it has given it back', async () => {
    const ticket = insert('TICKET', {
        place: bar.place,
        status: 'PD',
        payment: 'PAYCASH',
        paidon: '2027-01-01 12:00:00',
    });
    const owed = { product: bar.product, status: 'UN', flags: events('AC', 'UN', 'PD'), price: '2.50', charge: '2.50' };
    const line = insert('TICKETPRODUCT', owed, { ticket: ticket.relation });
    await bar.waiter.sync(ticket, line);
    const unit = bar.waiter.idOf(line);
    // Neither of these carries the marks UN and PD, so their senders do not know that money is
    // owed. One serves the unit, the other takes it off, and the debt has to outlive both.
    for (const news of [
        { status: 'AC', flags: events('AC', 'RD') },
        { status: 'DE', flags: events('AC', 'DE') },
    ]) {
        await bar.waiter.sync(update('TICKETPRODUCT', unit, news));
        expect((await stored('TICKETPRODUCT', unit)).status).toBe('UN');
    }
    // Here the marks UN and PD stand beside DE: the sender knows that the unit was paid and
    // returned, and has given the money back.
    const back = update('TICKETPRODUCT', unit, { status: 'DE', flags: events('AC', 'UN', 'PD', 'DE') });
    // Who cancels an order that they take for an open one may have heard of the unit alone.
    const cancelled = update('TICKET', bar.waiter.idOf(ticket), { status: 'DE', paidon: null });
    // The same record for the unit is sent twice. Together with a ticket whose sender has not seen
    // the payment it is not believed and the unit stays UN; sent alone just below, it settles the
    // debt.
    await bar.waiter.sync({ ...cancelled, changed: ['status'], seen: [''] }, back);
    expect((await stored('TICKETPRODUCT', unit)).status).toBe('UN');
    await bar.waiter.sync(back);
    expect((await stored('TICKETPRODUCT', unit)).status).toBe('DE');
});

it('a paid ticket that a device deletes with units still on it stays in the books', async () => {
    const paid = { status: 'PD', payment: 'PAYCASH', paidon: '2027-01-01 12:00:00', price: '2.50' };
    const ticket = insert('TICKET', { place: bar.place, ...paid });
    const unit = { product: bar.product, status: 'AC', flags: events('AC', 'PD'), price: '2.50', charge: '2.50' };
    await bar.waiter.sync(ticket, insert('TICKETPRODUCT', unit, { ticket: ticket.relation }));
    const id = bar.waiter.idOf(ticket);
    // It was merged into another one before this device heard of the payment.
    await bar.waiter.sync(update('TICKET', id, { ...paid, status: 'DE' }));
    expect(await stored('TICKET', id)).toMatchObject(paid);
});

it('what is owed for an order that was taken back is owed still when its guest sends it once more', async () => {
    const guest = await sitDown(server, bar.tables[0]);
    const ticket = insert('TICKET', { place: bar.place, status: 'AC', price: '2.50' });
    const unit = insert('TICKETPRODUCT', { product: bar.product, status: 'AC' }, { ticket: ticket.relation });
    await guest.sync(ticket, unit);
    const [id, line] = [guest.idOf(ticket), guest.idOf(unit)];
    // A waiter without a network adds to it, is paid, serves it, and takes it back.
    const back = { status: 'UN', flags: events('AC', 'UN', 'RD', 'PD'), price: '2.50', charge: '2.50' };
    // The order is stored already, so the new unit names it by its id; a relation is needed only
    // where the ticket travels in the same batch.
    const added = insert('TICKETPRODUCT', { ...back, product: bar.product, ticket: id });
    // The price covers both units, 2.50 + 2.50. It must still be 5.00 after the guest's repeated
    // insert, which says 2.50 and an open status.
    const served = { status: 'RD', price: '5.00', flags: ticketFlags('TicketReady', 'TicketPaid') };
    await bar.waiter.sync(payment(id, served, ['']), update('TICKETPRODUCT', line, back), added);
    // The guest sends the first records unchanged, as after a lost answer. They may not reopen the
    // ticket, lower its price or put the returned unit back on it.
    await guest.sync(ticket, unit);
    // PAID and payment are declared further down. That works because the tests run after the whole
    // module has been evaluated. The order of the spreads counts: the status and flags of served
    // replace those of PAID.
    expect(await stored('TICKET', id)).toMatchObject({ ...PAID, ...served });
    for (const one of [line, bar.waiter.idOf(added)]) {
        expect(await stored('TICKETPRODUCT', one)).toMatchObject({ status: 'UN' });
    }
});

it('an order that a customer pays for later stays owed, whatever others at its table ask for', async () => {
    // Both guests sit at the same table. One of them placed the order and the other did not, and
    // neither may undo what the waiter has agreed with the customer.
    const [guest, friend] = [await sitDown(server, bar.tables[0]), await sitDown(server, bar.tables[0])];
    const ticket = insert('TICKET', { place: bar.place, status: 'AC' });
    const unit = insert(
        'TICKETPRODUCT',
        { product: bar.product, status: 'AC', flags: events('AC') },
        { ticket: ticket.relation },
    );
    await guest.sync(ticket, unit);
    const [objid, line] = [guest.idOf(ticket), guest.idOf(unit)];
    const account = insert('PAYACCOUNT', { place: bar.place, name: 'Peña', status: 'AC' });
    await bar.owner.sync(account);
    const owed = { status: 'PP', payment: 'PAYACCOUNT', account: bar.owner.idOf(account) };
    await bar.waiter.sync(
        update('TICKET', objid, { ...owed, flags: ticketFlags('TicketToPay') }),
        update('TICKETPRODUCT', line, { flags: events('AC', 'PP') }),
    );
    // Each asks for the unit without its PP mark and for the ticket as open and without a payment.
    // Status, payment and account of the ticket stay, and so does the mark on the unit.
    for (const who of [guest, friend]) {
        await who.sync(
            update('TICKETPRODUCT', line, { status: 'AC', flags: events('AC') }),
            update('TICKET', objid, { status: 'AC', payment: null, flags: ticketFlags() }),
        );
    }
    expect(await stored('TICKET', objid)).toMatchObject(owed);
    expect(await stored('TICKETPRODUCT', line)).toMatchObject({ status: 'AC', flags: events('AC', 'PP') });
});

it('what a customer has paid for stays paid when the order is put on the account once more', async () => {
    const account = insert('PAYACCOUNT', { place: bar.place, name: 'Peña', status: 'AC' });
    const ticket = insert('TICKET', { place: bar.place, status: 'AC' });
    const unit = insert(
        'TICKETPRODUCT',
        { product: bar.product, status: 'AC', flags: events('AC') },
        { ticket: ticket.relation },
    );
    await bar.owner.sync(account);
    await bar.waiter.sync(ticket, unit);
    const [objid, line] = [bar.waiter.idOf(ticket), bar.waiter.idOf(unit)];
    const charge = {
        payment: 'PAYACCOUNT',
        account: bar.owner.idOf(account),
        status: 'PP',
        flags: ticketFlags('TicketToPay'),
    };
    const changed = ['payment', 'account', 'status', 'flags'];
    // The fields that the waiter changed are listed, and the record is kept so that exactly the
    // same one can be sent again after the account has been settled.
    const charged = { ...update('TICKET', objid, { ...charge, paidon: null }), changed };
    const units = update('TICKETPRODUCT', line, { flags: events('AC', 'PP') });
    await bar.waiter.sync(charged, units);
    const invoice = insert('ACCOUNTINVOICE', { account: charge.account, status: 'AC' });
    await bar.owner.sync(invoice);
    const paid = { status: 'PD', payment: 'PAYCARD', flags: ticketFlags('TicketPaid'), paidon: '2027-01-01 12:00:00' };
    // Settling adds the invoice to the ticket. A late charge that got through would set the status
    // back to PP, and could also take the ticket off its invoice.
    const settled = { ...paid, invceac: bar.owner.idOf(invoice) };
    await bar.owner.sync(
        update('TICKET', objid, settled),
        update('TICKETPRODUCT', line, { flags: events('AC', 'PP', 'PD') }),
    );
    // The answer was lost.
    for (const again of [charged, update('TICKET', objid, { ...charged.entrynfo, invceac: null })])
        await bar.waiter.sync(again, units);
    expect(await stored('TICKET', objid)).toMatchObject(settled);
    expect(await stored('TICKETPRODUCT', line)).toMatchObject({ flags: events('AC', 'PP', 'PD') });
});

it('what comes onto an order while it is paid is asked for on its own, also by who has heard of the payment since', async () => {
    const ticket = insert('TICKET', { place: bar.place, status: 'AC', price: '2.50' });
    const line = (flags: string) => ({ product: bar.product, status: 'AC', flags, price: '2.50', charge: '2.50' });
    const unit = insert('TICKETPRODUCT', line(events('AC')), { ticket: ticket.relation });
    await bar.waiter.sync(ticket, unit);
    const id = bar.waiter.idOf(ticket);
    const paid = {
        status: 'PD',
        payment: 'PAYCASH',
        paidon: '2027-01-01 12:00:00',
        flags: ticketFlags('TicketPaid'),
        price: '2.50',
    };
    await bar.owner.sync(
        update('TICKET', id, paid),
        update('TICKETPRODUCT', bar.waiter.idOf(unit), { flags: events('AC', 'PD') }),
    );
    const added = insert('TICKETPRODUCT', { ...line(events('AC')), ticket: id });
    // The record is built on the values of the payment, so its sender has heard of it by now. Yet
    // seen lacks the time of the payment, which shows that the price of 5.00 was worked out before
    // that.
    const edited = update('TICKET', id, { ...paid, status: 'AC', price: '5.00' });
    await bar.waiter.sync({ ...edited, changed: ['status', 'price'], seen: [''] }, added);
    // The paid ticket keeps its 2.50. The unit that came late must leave it for another ticket,
    // where it can be asked for, or it would stand among the paid units without anybody having
    // paid it.
    expect(await stored('TICKET', id)).toMatchObject(paid);
    // Polled, so the unit may also be moved some time after the answer to the sync.
    await expect.poll(async () => (await stored('TICKETPRODUCT', bar.waiter.idOf(added)))['ticket']).not.toBe(id);
});

/** An open order of two units. */
async function openOrder(): Promise<{ id: string; units: string[] }> {
    const ticket = insert('TICKET', { place: bar.place, status: 'AC', price: '5.00' });
    const units = [0, 1].map(() => {
        const unit = { product: bar.product, status: 'AC', flags: events('AC'), price: '2.50', charge: '2.50' };
        return insert('TICKETPRODUCT', unit, { ticket: ticket.relation });
    });
    await bar.waiter.sync(ticket, ...units);
    return { id: bar.waiter.idOf(ticket), units: units.map(unit => bar.waiter.idOf(unit)) };
}

const PAID = { status: 'PD', payment: 'PAYCASH', paidon: '2027-01-01 12:00:00', flags: ticketFlags('TicketPaid') };
/**
 * Builds a ticket update that says what its sender changed and what they had seen before. What is
 * passed in more wins over PAID, so the same helper also opens a ticket again, with status AC and
 * payment and paidon null. The price is listed as changed even when no price is passed. In seen,
 * PAID.paidon stands for having heard of the first payment; a list without it belongs to somebody
 * who had not.
 */
const payment = (id: string, more: object, seen: string[]) => ({
    ...update('TICKET', id, { ...PAID, ...more }),
    changed: ['status', 'payment', 'paidon', 'flags', 'price'],
    seen,
});

/** An order of two units for which the waiter has taken the money. */
async function paidOrder(): ReturnType<typeof openOrder> {
    const order = await openOrder();
    const lines = order.units.map(unit => update('TICKETPRODUCT', unit, { flags: events('AC', 'PD') }));
    await bar.waiter.sync(payment(order.id, { price: '5.00' }, ['']), ...lines);
    return order;
}

it('who has not heard of a payment says neither that a new unit was paid nor who took the money', async () => {
    const { id } = await paidOrder();
    // The session row of the waiter's own device is looked up because paidby holds the id of that
    // row and not the session's own id.
    const { objid: paidby } = bar.waiter.all('SESSION').find(({ id }) => id === bar.waiter.device.session)!;
    await bar.waiter.sync(update('TICKET', id, { ...PAID, paidby }));
    // This unit claims to be paid, but the ticket sent with it has no payment time and changes the
    // status alone. Its sender cannot have taken money for it, so the PD mark is dropped and AC is
    // left.
    const late = insert('TICKETPRODUCT', { product: bar.product, status: 'AC', flags: events('AC', 'PD'), ticket: id });
    await bar.owner.sync(
        { ...update('TICKET', id, { status: 'RD', paidon: null }), changed: ['status'], seen: [''] },
        late,
    );
    expect(await stored('TICKETPRODUCT', bar.owner.idOf(late))).toMatchObject({ flags: events('AC') });
    // Who has, may not have loaded the session that took it.
    await bar.owner.sync(update('TICKET', id, { ...PAID, status: 'RD', paidby: null }));
    expect(await stored('TICKET', id)).toMatchObject({ paidby });
});

it('a unit keeps the price that it was paid with, whatever is sent of it by who has heard of the payment', async () => {
    const { units } = await paidOrder();
    // The new mark RD is taken over, but the charge of 9.00 is not: what was paid for the unit was
    // 2.50, and that is also what would have to go back.
    const ready = { status: 'AC', flags: events('AC', 'RD', 'PD'), charge: '9.00' };
    await bar.owner.sync(update('TICKETPRODUCT', units[0], ready));
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ ...ready, charge: '2.50' });
});

it('the money for a unit is owed when it was paid, and returned, by who had not heard that it was off the order', async () => {
    const { id, units } = await openOrder();
    // The unit is off the order before any money is taken. The owner, who does not know that, then
    // takes 5.00 for both units and returns this one in the same batch, so 2.50 is owed although
    // the unit was already DE.
    await bar.waiter.sync(update('TICKETPRODUCT', units[0], { status: 'DE', flags: events('AC', 'DE') }));
    await bar.owner.sync(
        payment(id, { price: '5.00' }, ['']),
        update('TICKETPRODUCT', units[0], { status: 'UN', flags: events('AC', 'UN', 'PD') }),
        update('TICKETPRODUCT', units[1], { flags: events('AC', 'PD') }),
    );
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ status: 'UN' });
});

it('the same holds for a unit that was paid on an order of its own', async () => {
    const { units } = await openOrder();
    await bar.waiter.sync(update('TICKETPRODUCT', units[0], { status: 'DE', flags: events('AC', 'DE') }));
    const part = insert('TICKET', { place: bar.place, ...PAID, price: '2.50' });
    const returned = update('TICKETPRODUCT', units[0], { ticket: null, status: 'UN', flags: events('AC', 'UN', 'PD') });
    // This insert is not sent. It is made to get a requires value that points to the new ticket,
    // and the update of an existing unit borrows that, because the ticket has no id before the
    // batch is stored. Other tests below do the same.
    const { requires } = insert('TICKETPRODUCT', {}, { ticket: part.relation });
    await bar.owner.sync(part, { ...returned, requires });
    const ticket = bar.owner.idOf(part);
    // Both parts count: the unit must be owed, and on the ticket where it was paid, since that is
    // where the money would be given back.
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ status: 'UN', ticket });
});

it('nothing is owed for a unit that is returned by who had not heard that all the money had gone back', async () => {
    const { id, units } = await paidOrder();
    // The waiter opens the order again knowing of its payment and takes the PD mark off both
    // units. With that all the money counts as returned.
    await bar.waiter.sync(
        payment(id, { status: 'AC', payment: null, paidon: null, flags: ticketFlags() }, [PAID.paidon]),
        ...units.map(unit => update('TICKETPRODUCT', unit, { flags: events('AC') })),
    );
    // Run twice, because the owner may repeat the return after a lost answer. Both times the unit
    // ends as DE, and the marks UN and PD that were sent are not kept.
    for (const _again of [0, 1]) {
        await bar.owner.sync(update('TICKETPRODUCT', units[0], { status: 'UN', flags: events('AC', 'UN', 'PD') }));
        expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ status: 'DE', flags: events('AC', 'DE') });
    }
    // Who had opened the order is paid anew, before that is heard there.
    await bar.waiter.sync(
        payment(id, { paidon: '2027-01-01 12:10:00', price: '5.00' }, ['']),
        ...units.map(unit => update('TICKETPRODUCT', unit, { flags: events('AC', 'PD'), status: 'AC' })),
    );
    await expect.poll(async () => (await stored('TICKETPRODUCT', units[0])).status).toBe('UN');
});

it('a unit that was taken off one order and paid on another is owed once', async () => {
    const { id, units } = await openOrder();
    const part = insert('TICKET', { place: bar.place, ...PAID, price: '2.50' });
    const moved = update('TICKETPRODUCT', units[0], { flags: events('AC', 'PD') });
    // The owner moves the unit to a ticket of its own and pays it there. The waiter still has it
    // on the first order, takes it off there and is paid 2.50 for the other one.
    await bar.owner.sync(part, { ...moved, requires: insert('TICKETPRODUCT', {}, { ticket: part.relation }).requires });
    await bar.waiter.sync(
        payment(id, { price: '2.50' }, ['']),
        update('TICKETPRODUCT', units[0], { ticket: id, status: 'DE', flags: events('AC', 'DE') }),
        update('TICKETPRODUCT', units[1], { flags: events('AC', 'PD') }),
    );
    // Taken off by one and paid to the other: the unit becomes UN, while the first order is left
    // with units[1] alone, so the 2.50 is not owed in two places.
    await expect.poll(async () => (await stored('TICKETPRODUCT', units[0])).status).toBe('UN');
    const owed = [...bar.owner.rows.values()].filter(({ table, ticket }) => table === 'TICKETPRODUCT' && ticket === id);
    expect(owed.map(({ objid }) => objid)).toEqual([units[1]]);
    // The answer was lost; and somebody who knows nothing of all that returns the unit.
    const others = [
        { status: 'DE', flags: events('AC', 'DE') },
        { status: 'UN', flags: events('AC', 'UN', 'PD') },
    ];
    // Both late records still name the first order. One would drop the debt, the other would add a
    // second one there; the unit has to stay UN and the order has to keep its single line.
    for (const news of others) await bar.waiter.sync(update('TICKETPRODUCT', units[0], { ticket: id, ...news }));
    expect((await stored('TICKETPRODUCT', units[0])).status).toBe('UN');
    expect(bar.owner.all('TICKETPRODUCT').filter(({ ticket }) => ticket === id)).toHaveLength(1);
});

it('a unit that has left an order is neither paid nor owed there for who had not heard of that, and that the order was paid anew', async () => {
    const { id, units } = await openOrder();
    const flags = { flags: events('AC', 'PD') };
    // The first payment of 5.00 covers both units and carries the flag NewTicketPrinted, which the
    // later records for this ticket leave out.
    await bar.waiter.sync(
        payment(id, { price: '5.00', flags: ticketFlags('NewTicketPrinted', 'TicketPaid') }, ['']),
        ...units.map(unit => update('TICKETPRODUCT', unit, flags)),
    );
    const part = insert('TICKET', { place: bar.place, status: 'AC', price: '2.50' });
    const { requires } = insert('TICKETPRODUCT', {}, { ticket: part.relation });
    // One batch opens the order, parts units[0] off unpaid and takes 2.50 at 12:10 for what is
    // left. Its seen holds the first payment, so this is a second one and not a repeat.
    await bar.waiter.sync(
        part,
        { ...update('TICKETPRODUCT', units[0], { flags: events('AC') }), requires },
        payment(id, { paidon: '2027-01-01 12:10:00', price: '2.50' }, ['', PAID.paidon]),
    );
    const served = { ...update('TICKET', id, { ...PAID, status: 'RD' }), changed: ['status'], seen: [PAID.paidon] };
    // The owner serves on the strength of the first payment and still has the unit on the old
    // order. That it was served is true wherever it stands, so RD is kept; PD is not, as the unit
    // is unpaid on its new ticket.
    await bar.owner.sync(served, update('TICKETPRODUCT', units[0], { ticket: id, flags: events('AC', 'RD', 'PD') }));
    const open = { ticket: bar.waiter.idOf(part), flags: events('AC', 'RD') };
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject(open);
    // The same sender now returns the unit. No standing payment covers it, so it becomes DE and
    // not UN.
    await bar.owner.sync(
        served,
        update('TICKETPRODUCT', units[0], { ticket: id, status: 'UN', flags: events('AC', 'UN', 'PD') }),
    );
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ status: 'DE' });
    // Nobody takes back that the order was told, either.
    expect(await stored('TICKET', id)).toMatchObject({ price: '2.50', flags: expect.stringMatching(/^1/) });
});

it('an order that is paid anew owes nothing for what others have returned of its first payment', async () => {
    const { id, units } = await paidOrder();
    const flags = { flags: events('AC', 'PD') };
    // The owner returns both units of the first payment. The waiter, who has not heard of it,
    // opens the order, takes units[0] off and is paid 2.50 for units[1] alone.
    await bar.owner.sync(
        ...units.map(unit => update('TICKETPRODUCT', unit, { status: 'UN', flags: events('AC', 'UN', 'PD') })),
    );
    await bar.waiter.sync(
        payment(id, { paidon: '2027-01-01 12:10:00', price: '2.50' }, ['', PAID.paidon]),
        update('TICKETPRODUCT', units[0], { status: 'DE', flags: events('AC', 'DE') }),
        update('TICKETPRODUCT', units[1], { status: 'AC', ...flags }),
    );
    // The second payment does not contain this unit, so the debt from the first is gone. The
    // return that is sent again just below cannot bring it back.
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ status: 'DE' });
    await bar.owner.sync(update('TICKETPRODUCT', units[0], { status: 'UN', flags: events('AC', 'UN', 'PD') }));
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ status: 'DE' });
    // This one was returned after its second payment, for all that the server can know.
    expect(await stored('TICKETPRODUCT', units[1])).toMatchObject({ status: 'UN' });
});

it('what was paid anew is owed when somebody takes it off and gives back the money of the first payment, which had gone back already', async () => {
    const { id, units } = await paidOrder();
    await bar.waiter.sync(
        payment(id, { paidon: '2027-01-01 12:10:00', price: '5.00' }, ['', PAID.paidon]),
        ...units.map(unit => update('TICKETPRODUCT', unit, { flags: events('AC', 'PD') })),
    );
    // The owner knows the first payment only, takes the unit off and says that its money has been
    // given back. That refund belonged to the first payment, while the one at 12:10 took 5.00 for
    // both units, so 2.50 of it is still owed.
    await bar.owner.sync(
        { ...update('TICKET', id, { ...PAID, price: '2.50' }), changed: ['price'], seen: [PAID.paidon] },
        update('TICKETPRODUCT', units[0], { status: 'DE', flags: events('AC', 'UN', 'PD', 'DE') }),
    );
    await expect.poll(async () => (await stored('TICKETPRODUCT', units[0])).status).toBe('UN');
    expect((await stored('TICKETPRODUCT', units[1])).status).toBe('AC');
});

it('what others have returned is not owed when its order was opened again and it was parted off unpaid', async () => {
    const { id, units } = await paidOrder();
    await bar.owner.sync(update('TICKETPRODUCT', units[0], { status: 'UN', flags: events('AC', 'UN', 'PD') }));
    const part = insert('TICKET', { place: bar.place, status: 'AC', price: '2.50' });
    const { requires } = insert('TICKETPRODUCT', {}, { ticket: part.relation });
    // The waiter's batch puts the returned unit on a new unpaid ticket and takes 2.50 anew for the
    // other. No money is held for the first unit any more, so it ends as DE although it had been
    // UN.
    await bar.waiter.sync(
        part,
        { ...update('TICKETPRODUCT', units[0], { status: 'AC', flags: events('AC') }), requires },
        payment(id, { paidon: '2027-01-01 12:10:00', price: '2.50' }, ['', PAID.paidon]),
        update('TICKETPRODUCT', units[1], { flags: events('AC', 'PD') }),
    );
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ status: 'DE' });
    // The returned unit was all that the new ticket held, so that ticket has to go as well instead
    // of staying open with nothing on it.
    await expect.poll(() => stored('TICKET', bar.waiter.idOf(part))).toMatchObject({ status: 'DE' });
});

it('a unit that was paid on two orders is owed on the second, also when that was opened again and paid anew with it', async () => {
    const [{ id, units }, other] = [await paidOrder(), await paidOrder()];
    const flags = { flags: events('AC', 'PD') };
    await bar.waiter.sync(
        payment(id, { paidon: '2027-01-01 12:10:00', price: '7.50' }, ['', PAID.paidon]),
        ...units.map(unit => update('TICKETPRODUCT', unit, flags)),
        update('TICKETPRODUCT', other.units[0], { ...flags, ticket: id }),
    );
    // The two units of the order itself stand, and the one from the other order is owed here, on
    // the ticket that took its money second.
    expect(await statusesOn(id)).toEqual(['AC', 'AC', 'UN']);
});

it('a unit that was paid on two orders is owed on the second, also when the first has given its money back', async () => {
    const { id, units } = await openOrder();
    const part = insert('TICKET', { place: bar.place, ...PAID, price: '2.50' });
    // The unit is parted off, paid and refunded before the first order hears of anything. That
    // refund settles the ticket of its own, not the 5.00 which the waiter then takes for both
    // units.
    const moved = update('TICKETPRODUCT', units[0], { status: 'DE', flags: events('AC', 'UN', 'PD', 'DE') });
    await bar.owner.sync(part, { ...moved, requires: insert('TICKETPRODUCT', {}, { ticket: part.relation }).requires });
    await bar.waiter.sync(
        payment(id, { price: '5.00' }, ['']),
        ...units.map(unit => update('TICKETPRODUCT', unit, { ticket: id, status: 'AC', flags: events('AC', 'PD') })),
    );
    expect(await statusesOn(id)).toEqual(['AC', 'UN']);
});

it('what was paid on two orders stays owed on the second when a third payment for it goes back', async () => {
    const { id, units } = await openOrder();
    const first = insert('TICKET', { place: bar.place, ...PAID, price: '2.50' });
    const { requires } = insert('TICKETPRODUCT', {}, { ticket: first.relation });
    // The first of three payments: the unit is paid on a ticket of its own. The waiter then takes
    // 5.00 for both units at 12:05, which is the second time for this one.
    await bar.owner.sync(first, { ...update('TICKETPRODUCT', units[0], { flags: events('AC', 'PD') }), requires });
    const paid = { ticket: id, status: 'AC', flags: events('AC', 'PD') };
    await bar.waiter.sync(
        payment(id, { paidon: '2027-01-01 12:05:00', price: '5.00' }, ['']),
        ...units.map(unit => update('TICKETPRODUCT', unit, paid)),
    );
    await bar.waiter.sync(
        payment(id, { paidon: '2027-01-01 12:07:00', price: '2.50' }, ['']),
        update('TICKETPRODUCT', units[0], { ticket: id, status: 'DE', flags: events('AC', 'UN', 'PD', 'DE') }),
        update('TICKETPRODUCT', units[1], paid),
    );
    expect(await statusesOn(id)).toEqual(['AC', 'UN']);
});

it('an order that was paid, opened again and paid anew holds what was paid last, also when nobody heard the answers', async () => {
    const { id, units } = await paidOrder();
    const flags = { flags: events('AC', 'PD') };
    const again = { paidon: '2027-01-01 12:10:00', price: '2.50' };
    // The order was opened and paid again in one go; the list in seen is the sole trace of the
    // opening. The second payment replaces the first, so the unit that was left out is DE and not
    // owed.
    await bar.waiter.sync(
        payment(id, again, ['', PAID.paidon]),
        update('TICKETPRODUCT', units[0], { status: 'DE', flags: events('AC', 'DE') }),
        update('TICKETPRODUCT', units[1], flags),
    );
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ status: 'DE' });
    expect(await stored('TICKET', id)).toMatchObject({ ...PAID, ...again });
    // Somebody serves it who has heard of the first payment only.
    await bar.owner.sync(
        { ...update('TICKET', id, { ...PAID, status: 'RD' }), changed: ['status'], seen: [PAID.paidon] },
        update('TICKETPRODUCT', units[0], { flags: events('AC', 'RD', 'PD') }),
        update('TICKETPRODUCT', units[1], { flags: events('AC', 'RD', 'PD'), charge: '1.70' }),
    );
    // Serving is noted on both units, but it does not bring the first one back, and the charge of
    // 1.70 does not replace the 2.50 that was paid for the second.
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ status: 'DE', flags: events('AC', 'RD', 'DE') });
    expect(await stored('TICKETPRODUCT', units[1])).toMatchObject({ flags: events('AC', 'RD', 'PD'), charge: '2.50' });
});

it('what a guest paid alone, who had asked for the bill, is not put on the account of the others', async () => {
    const account = insert('PAYACCOUNT', { place: bar.place, name: 'Peña', status: 'AC' });
    await bar.owner.sync(account);
    const ticket = insert('TICKET', { place: bar.place, status: 'PP', flags: ticketFlags('TicketToPay') });
    // Both units carry the PP mark from asking for the bill, the same mark that units on an
    // account get. The status of the ticket is PP in both cases too, so it takes more than these
    // to tell which units the charge is for.
    const fields = { product: bar.product, status: 'AC', flags: events('AC', 'PP'), price: '2.50', charge: '2.50' };
    const [unit, other] = [1, 2].map(() => insert('TICKETPRODUCT', fields, { ticket: ticket.relation }));
    await bar.waiter.sync(ticket, unit, other);
    const id = bar.waiter.idOf(ticket);
    const charged = { status: 'PP', payment: 'PAYACCOUNT', account: bar.owner.idOf(account), paidon: null };
    const paid = { status: 'PD', payment: 'PAYCASH', paidon: '2027-01-01 12:00:00', flags: ticketFlags('TicketPaid') };
    const part = insert('TICKET', { place: bar.place, ...paid });
    const moved = update('TICKETPRODUCT', bar.waiter.idOf(unit), { status: 'AC', flags: events('AC', 'PD') });
    const { requires } = insert('TICKETPRODUCT', {}, { ticket: part.relation });
    // In this batch the charge to the account stands ahead of the ticket on which the guest paid.
    // The unit still has to end on the guest's ticket, and the other one on the account.
    await bar.waiter.sync(update('TICKET', id, charged), part, { ...moved, requires });
    const ticketOf = async (line: typeof unit) => (await stored('TICKETPRODUCT', bar.waiter.idOf(line))).ticket;
    expect([await ticketOf(unit), await ticketOf(other)]).toEqual([bar.waiter.idOf(part), id]);
});

it('an order on an account owes nothing for what others, who had not heard of it, have taken off', async () => {
    const account = insert('PAYACCOUNT', { place: bar.place, name: 'Peña', status: 'AC' });
    await bar.owner.sync(account);
    const { id, units } = await openOrder();
    const charge = {
        payment: 'PAYACCOUNT',
        account: bar.owner.idOf(account),
        status: 'PP',
        flags: ticketFlags('TicketToPay'),
    };
    const marks = { flags: events('AC', 'PP') };
    const charged = update('TICKET', id, { ...charge, paidon: null });
    await bar.owner.sync(charged, ...units.map(unit => update('TICKETPRODUCT', unit, marks)));
    const off = { status: 'DE', flags: events('AC', 'DE') };
    const owed = async () => {
        const { status, price } = await stored('TICKET', id);
        return [status, price];
    };
    // Takes one unit off as somebody who thinks the order is open and nothing is left to pay:
    // status and price are sent as changed, with a price of 0, and the account is not mentioned.
    const take = (unit: string, status: string) =>
        bar.waiter.sync(
            { ...update('TICKET', id, { status, price: '0', paidon: null }), changed: ['status', 'price'], seen: [''] },
            update('TICKETPRODUCT', unit, off),
        );
    await take(units[0], 'AC');
    // The price is worked out from what is left, 5.00 - 2.50 = 2.50, and not taken from the 0 that
    // was sent. The order also stays on its account.
    await expect.poll(owed).toEqual(['PP', '2.50']);
    await take(units[1], 'DE');
    // With the second unit gone nothing is left to charge, so the order goes too and lets go of
    // its account. No unit is owed, since an account that is not settled has brought in no money.
    await expect.poll(owed).toEqual(['DE', '0.00']);
    expect(await stored('TICKET', id)).toMatchObject({ account: null });
});

it('an order that was opened again stays open when somebody serves it who had not heard of that', async () => {
    const { id, units } = await paidOrder();
    // The waiter knows of the payment and opens the order, leaving units[0] on it unpaid and
    // units[1] off it.
    await bar.waiter.sync(
        payment(id, { status: 'AC', payment: null, paidon: null, flags: ticketFlags() }, [PAID.paidon]),
        update('TICKETPRODUCT', units[0], { flags: events('AC') }),
        update('TICKETPRODUCT', units[1], { status: 'DE', flags: events('AC', 'DE') }),
    );
    const served = {
        ...update('TICKET', id, { ...PAID, status: 'RD', flags: ticketFlags('TicketReady', 'TicketPaid') }),
        changed: ['status', 'flags'],
    };
    // The owner has seen the first payment and serves both units with their PD marks. RD is taken
    // over for both, PD for neither, and units[1] stays off the order.
    await bar.owner.sync(
        { ...served, seen: [PAID.paidon] },
        ...units.map(unit => update('TICKETPRODUCT', unit, { flags: events('AC', 'RD', 'PD') })),
    );
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ flags: events('AC', 'RD') });
    expect(await stored('TICKETPRODUCT', units[1])).toMatchObject({ flags: events('AC', 'RD', 'DE') });
    // The ticket becomes RD because it was served, but it must not become paid by that: TicketPaid
    // is dropped and paidon stays null.
    await expect
        .poll(() => stored('TICKET', id))
        .toMatchObject({ status: 'RD', flags: ticketFlags('TicketReady'), paidon: null });
});

it('an order that was opened again and put on an account is still owed when others have heard of its first payment only', async () => {
    const account = insert('PAYACCOUNT', { place: bar.place, name: 'Peña', status: 'AC' });
    await bar.owner.sync(account);
    const { id, units } = await paidOrder();
    const charge = {
        payment: 'PAYACCOUNT',
        account: bar.owner.idOf(account),
        status: 'PP',
        flags: ticketFlags('TicketToPay'),
    };
    // The order goes from paid to an account of 2.50, with one unit left. Its seen names the first
    // payment, so the charge replaces that and is not a late one from before it.
    await bar.waiter.sync(
        { ...update('TICKET', id, { ...charge, paidon: null, price: '2.50' }), seen: [PAID.paidon] },
        update('TICKETPRODUCT', units[0], { flags: events('AC', 'PP') }),
        update('TICKETPRODUCT', units[1], { status: 'DE', flags: events('AC', 'PP', 'DE') }),
    );
    const served = {
        ...update('TICKET', id, { ...PAID, status: 'RD', flags: ticketFlags('TicketReady', 'TicketPaid') }),
        changed: ['status', 'flags'],
    };
    await bar.owner.sync(
        { ...served, seen: [PAID.paidon] },
        update('TICKETPRODUCT', units[0], { flags: events('AC', 'RD', 'PD') }),
        update('TICKETPRODUCT', units[1], { status: 'UN', flags: events('AC', 'UN', 'RD', 'PD') }),
    );
    // The mark PP stays in place of the PD that was sent: this unit is owed by the customer, not
    // paid.
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ flags: events('AC', 'RD', 'PP') });
    // The owner returns a unit that had left the order when it was put on the account. Its first
    // payment no longer stands, so there is nothing to give back and it stays DE, with the serving
    // noted.
    expect(await stored('TICKETPRODUCT', units[1])).toMatchObject({
        status: 'DE',
        flags: events('AC', 'RD', 'PP', 'DE'),
    });
});

it('an order loses its offer with a unit that somebody takes off who had it on an order of its own', async () => {
    const { id, units } = await openOrder();
    const offer = insert('OFFER', { place: bar.place, name: 'Merienda', price: '2', status: 'AC' });
    const applied = insert('TICKETOFFER', { ticket: id, status: 'AC', charge: '2' }, { offer: offer.relation });
    await bar.owner.sync(offer, applied);
    // The offer of 2 is shared by two units, 1 each, so the order costs 2 instead of 5.00.
    const inOffer = { offer: bar.owner.idOf(applied), charge: '1' };
    await bar.owner.sync(
        update('TICKET', id, { price: '2' }),
        ...units.map(unit => update('TICKETPRODUCT', unit, inOffer)),
    );
    const part = insert('TICKET', { place: bar.place, ...PAID, price: '0' });
    const { requires } = insert('TICKETPRODUCT', {}, { ticket: part.relation });
    // The waiter has the unit outside the offer and takes it off by way of a ticket of its own.
    // Only one unit is left on the first order then.
    await bar.waiter.sync(part, {
        ...update('TICKETPRODUCT', units[0], { status: 'DE', flags: events('AC', 'DE'), offer: null, charge: '2.50' }),
        requires,
    });
    // One unit cannot make up the offer, so it goes back to its own price: 2.50, and neither the 1
    // it was charged within the offer nor the 2 for the whole.
    await expect.poll(() => stored('TICKET', id)).toMatchObject({ price: '2.50' });
});

it('what is returned right after its account was settled is owed', async () => {
    const account = insert('PAYACCOUNT', { place: bar.place, name: 'Peña', status: 'AC' });
    await bar.owner.sync(account);
    const { id, units } = await openOrder();
    const charge = {
        payment: 'PAYACCOUNT',
        account: bar.owner.idOf(account),
        status: 'PP',
        flags: ticketFlags('TicketToPay'),
    };
    const marks = units.map(unit => update('TICKETPRODUCT', unit, { flags: events('AC', 'PP') }));
    await bar.owner.sync(update('TICKET', id, { ...charge, paidon: null }), ...marks);
    // Here the units stand ahead of the ticket that pays them. The returned one is owed because
    // the money for the account came in with this same batch, and the ticket keeps the full 5.00
    // that was taken.
    await bar.owner.sync(
        update('TICKETPRODUCT', units[0], { status: 'UN', flags: events('AC', 'UN', 'PP', 'PD') }),
        update('TICKETPRODUCT', units[1], { flags: events('AC', 'PP', 'PD') }),
        { ...payment(id, { account: charge.account, price: '5.00' }, ['PAYACCOUNT', PAID.paidon]), changed: undefined },
    );
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ status: 'UN' });
    expect(await stored('TICKET', id)).toMatchObject({ status: 'PD', price: '5.00' });
});

it('a unit that was paid in cash is not owed where it was put on an account as well', async () => {
    const account = insert('PAYACCOUNT', { place: bar.place, name: 'Peña', status: 'AC' });
    await bar.owner.sync(account);
    const { id, units } = await openOrder();
    const part = insert('TICKET', { place: bar.place, ...PAID, price: '2.50' });
    const moved = update('TICKETPRODUCT', units[0], { flags: events('AC', 'PD') });
    // The unit is paid in cash on a ticket of its own, while the waiter, who still has it on the
    // first order, puts both units on the account.
    await bar.owner.sync(part, { ...moved, requires: insert('TICKETPRODUCT', {}, { ticket: part.relation }).requires });
    const charge = {
        payment: 'PAYACCOUNT',
        account: bar.owner.idOf(account),
        status: 'PP',
        flags: ticketFlags('TicketToPay'),
    };
    await bar.waiter.sync(
        { ...update('TICKET', id, { ...charge, paidon: null }), seen: [''] },
        ...units.map(unit => update('TICKETPRODUCT', unit, { ticket: id, flags: events('AC', 'PP') })),
    );
    // Two payments would leave a debt. An account has taken no money yet, so it is enough to
    // charge it for less: 5.00 - 2.50 = 2.50, with the other unit alone on it.
    await expect.poll(async () => (await stored('TICKET', id)).price).toBe('2.50');
    const lines = bar.owner.all('TICKETPRODUCT').filter(({ ticket, status }) => ticket === id && status !== 'DE');
    expect(lines.map(({ objid, status }) => [objid, status])).toEqual([[units[1], 'AC']]);
});

it.each(['before', 'after'])(
    'a unit that was paid on two orders is still owed on the first when its money came back on the other, %s that was heard of',
    async when => {
        const { id, units } = await paidOrder();
        const part = insert('TICKET', { place: bar.place, ...PAID, price: '2.50' });
        const { requires } = insert('TICKETPRODUCT', {}, { ticket: part.relation });
        const moved = (values: Record<string, unknown>) => ({ ...update('TICKETPRODUCT', units[0], values), requires });
        // In the case after, the server hears first that the unit was paid on the second ticket,
        // and of the refund later. In the case before, the first thing it hears is the refund.
        // Both have to end alike.
        if (when === 'after') await bar.owner.sync(part, moved({ status: 'AC', flags: events('AC', 'PD') }));
        await bar.owner.sync(part, moved({ status: 'DE', flags: events('AC', 'UN', 'PD', 'DE') }));
        await expect.poll(async () => (await stored('TICKETPRODUCT', units[0])).status).toBe('UN');
        // The second ticket has given its money back, so what is left is the payment on the first
        // one. The unit returns to that ticket as UN, and nothing is owed on the second.
        expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ ticket: id });
        const owed = bar.owner.all('TICKETPRODUCT').filter(({ status }) => status === 'UN');
        expect(owed.filter(({ ticket }) => ticket === bar.owner.idOf(part))).toEqual([]);
    },
);

it('a unit that was paid on two orders is owed once, also when the first was opened again and the answer to the second lost', async () => {
    const { id, units } = await paidOrder();
    const part = insert('TICKET', { place: bar.place, ...PAID, price: '2.50' });
    const { requires } = insert('TICKETPRODUCT', {}, { ticket: part.relation });
    const moved = { ...update('TICKETPRODUCT', units[0], { flags: events('AC', 'PD') }), requires };
    // The record for the move is kept, to be sent word for word again after the first order has
    // been opened.
    await bar.owner.sync(part, moved);
    await bar.waiter.sync(
        payment(id, { status: 'AC', payment: null, paidon: null, flags: ticketFlags() }, [PAID.paidon]),
        ...units.map(unit => update('TICKETPRODUCT', unit, { flags: events('AC') })),
    );
    await bar.owner.sync(part, moved);
    // Opening the first order freed its payment, so the unit is back there, open and unpaid. The
    // repeated move may neither take it away again nor mark it paid.
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({ ticket: id, flags: events('AC') });
    const there = bar.owner.all('TICKETPRODUCT').filter(({ ticket }) => ticket === bar.owner.idOf(part));
    // The whole list is compared, so a second debt from the repeated batch would fail here as
    // well.
    expect(there.map(({ status }) => status)).toEqual(['UN']);
});

it('a unit that came into an offer while another device ended that is charged on its own', async () => {
    const offer = insert('OFFER', { place: bar.place, name: 'Merienda', price: '2', status: 'AC' });
    await bar.owner.sync(offer);
    const { id } = await openOrder();
    const applied = insert('TICKETOFFER', { offer: bar.owner.idOf(offer), ticket: id, status: 'AC', charge: '2' });
    await bar.waiter.sync(applied);
    // The owner ends the offer after the waiter has applied it. The waiter still counts on it and
    // adds a unit charged at 1, its share of the offer.
    await bar.owner.sync(update('TICKETOFFER', bar.waiter.idOf(applied), { status: 'DE', charge: '0' }));
    const unit = { product: bar.product, status: 'AC', flags: events('AC'), price: '2.50', charge: '1' };
    const late = insert('TICKETPRODUCT', { ...unit, ticket: id }, { offer: applied.relation });
    await bar.waiter.sync(late);
    // The late unit must not hang on an offer that has ended: it loses the reference and is
    // charged its own price, 2.50.
    const stands = { offer: null, charge: '2.50' };
    await expect.poll(() => stored('TICKETPRODUCT', bar.waiter.idOf(late))).toMatchObject(stands);
});

it('a unit that was paid on two orders stays owed on both when somebody takes it off who has heard of neither', async () => {
    const { id, units } = await openOrder();
    const part = insert('TICKET', { place: bar.place, ...PAID, price: '2.50' });
    const moved = update('TICKETPRODUCT', units[0], { flags: events('AC', 'PD') });
    await bar.owner.sync(part, { ...moved, requires: insert('TICKETPRODUCT', {}, { ticket: part.relation }).requires });
    await bar.waiter.sync(
        payment(id, { price: '5.00' }, ['']),
        ...units.map(unit => update('TICKETPRODUCT', unit, { ticket: id, status: 'AC', flags: events('AC', 'PD') })),
    );
    // The sender marks nothing as paid, so this is no refund. Two tickets have taken 2.50 for the
    // unit by now, and taking it off makes both sums owed.
    await bar.waiter.sync(update('TICKETPRODUCT', units[0], { ticket: id, status: 'DE', flags: events('AC', 'DE') }));
    const owed = () =>
        bar.owner
            .all('TICKETPRODUCT')
            .filter(({ status }) => status === 'UN')
            .map(({ ticket }) => ticket);
    // Units owed from earlier tests are in the list too, so the check asks for these two tickets
    // to be in it and not for an exact list.
    await expect.poll(() => bar.owner.catchUp().then(owed)).toEqual(expect.arrayContaining([id, bar.owner.idOf(part)]));
});

it.each([
    ['', { charge: '2' }],
    [', and has a price set by hand besides', { charge: '12', fixed: '1' }],
])(
    'what is returned of an offer costs what it was paid with%s, whatever others believe to be in it',
    async (_how, own) => {
        const { id, units } = await openOrder();
        const offer = insert('OFFER', { place: bar.place, name: 'Merienda', price: '2', status: 'AC' });
        const applied = insert('TICKETOFFER', { ticket: id, status: 'AC', charge: '2' }, { offer: offer.relation });
        await bar.owner.sync(offer, applied);
        const inOffer = { offer: bar.owner.idOf(applied), ...own };
        // The waiter takes the 2 for the offer with units[1] alone in it, and has taken units[0]
        // off the order.
        await bar.waiter.sync(
            payment(id, { price: '2' }, ['']),
            update('TICKETPRODUCT', units[0], { status: 'DE', flags: events('AC', 'DE') }),
            update('TICKETPRODUCT', units[1], { ...inOffer, flags: events('AC', 'PD') }),
        );
        // The owner cancels and thinks that both units were in the offer. The refund goes by what
        // the payment said was in it and comes to the full 2.00, not to a half of it.
        await bar.owner.sync(
            { ...update('TICKET', id, { status: 'DE', price: '0' }), changed: ['status', 'price'], seen: [''] },
            ...units.map(unit =>
                update('TICKETPRODUCT', unit, { ...inOffer, status: 'DE', flags: events('AC', 'DE') }),
            ),
        );
        await expect.poll(() => stored('TICKETOFFER', inOffer.offer)).toMatchObject({ refund: '2.00' });
    },
);

it.each([
    ['given back', '2.50', '0.25'],
    ['taken off', '5.00', '0.50'],
])(
    'a share of an offer or a supplement goes back once, also when another unit was just %s',
    async (how, refund, rest) => {
        const { id, units } = await openOrder();
        const always = { place: bar.place, status: 'AC', allday: '1', allprd: '1' };
        const offer = insert('OFFER', { ...always, name: 'Merienda', price: '5' });
        // The supplement is ten per cent of the offer's 5, which is 0.50, and makes the 5.50 that
        // is paid below.
        const extra = insert('EXTRA', { ...always, name: 'Barra', type: 'ITEMPCNT', price: '10' });
        const menu = insert('TICKETOFFER', { ticket: id, status: 'AC', charge: '5' }, { offer: offer.relation });
        const added = insert('TICKETEXTRA', { ticket: id, status: 'AC', charge: '0.5' }, { extra: extra.relation });
        const { requires } = insert('TICKETPRODUCT', {}, { offer: menu.relation });
        const paid = units.map(unit => ({ ...update('TICKETPRODUCT', unit, { flags: events('AC', 'PD') }), requires }));
        await bar.owner.sync(offer, extra);
        await bar.waiter.sync(payment(id, { price: '5.50' }, ['']), menu, added, ...paid);

        const [inMenu, share] = [menu, added].map(applied => bar.waiter.idOf(applied));
        // Sends what a device does after each return: the new total, the shares of offer and
        // supplement that are left, and a change record that names the last one for this ticket as
        // its predecessor. It catches up first, as it could otherwise name one that has a
        // successor already.
        const send = async (price: string, unit: ReturnType<typeof update>, ...[one, other]: object[]) => {
            await bar.owner.catchUp();
            const prev = bar.owner.all('TICKETCHANGE').findLast(({ ticket }) => ticket === id)?.objid;
            await bar.owner.sync(
                { ...update('TICKET', id, { ...PAID, price }), changed: ['price'], seen: [PAID.paidon] },
                insert('TICKETCHANGE', { ticket: id, reason: 'P', total: price, prev }),
                update('TICKETOFFER', inMenu, { status: 'AC', ...one }),
                update('TICKETEXTRA', share, { status: 'AC', ...other }),
                unit,
            );
        };
        const owed = { status: 'UN', flags: events('AC', 'UN', 'PD') };
        const back = { status: 'DE', flags: events('AC', 'UN', 'PD', 'DE') };
        // With one of two units returned, half of each is left: 2.50 + 0.25 = 2.75.
        const half = [{ charge: '2.50' }, { charge: '0.25' }];
        await send('2.75', update('TICKETPRODUCT', units[0], owed), ...half);
        if (how === 'given back') await send('2.75', update('TICKETPRODUCT', units[0], back), ...half);
        // This was worked out before the application had heard of that, and is sent after it.
        const both = [
            { charge: '0', refund: how === 'given back' ? '5.00' : '2.50' },
            { charge: '0', refund: how === 'given back' ? '0.50' : '0.25' },
        ];
        await send('0.00', update('TICKETPRODUCT', units[1], owed), ...both);
        expect(await stored('TICKETOFFER', inMenu)).toMatchObject({ refund });
        expect(await stored('TICKETEXTRA', share)).toMatchObject({ refund: rest });
    },
);

it.each(['by who was paid', 'by who had not heard of that'])(
    'a supplement that came while the order was paid is not given back when the order is cancelled %s',
    async by => {
        const { id, units } = await openOrder();
        const extra = insert('EXTRA', { place: bar.place, name: 'Terraza', type: 'TICKET', price: '1', status: 'AC' });
        // The supplement has a charge of 0 and comes from the owner, so the waiter's payment of
        // 5.00, for two units, does not contain it.
        const applied = insert('TICKETEXTRA', { ticket: id, status: 'AC', charge: '0' }, { extra: extra.relation });
        await bar.owner.sync(extra, applied);
        const cancelled = (values: Record<string, unknown>) => units.map(unit => update('TICKETPRODUCT', unit, values));
        if (by === 'by who was paid') {
            // The waiter pays and cancels in one record: the status is CC, with the price that was
            // taken, and the units go back as UN.
            const back = cancelled({ status: 'UN', flags: events('AC', 'UN', 'PD', 'CC') });
            await bar.waiter.sync(payment(id, { status: 'CC', price: '5.00' }, ['', PAID.paidon]), ...back);
        } else {
            // The other way round, the owner cancels first and the waiter's payment comes after
            // that.
            await bar.owner.sync(
                update('TICKET', id, { status: 'DE' }),
                ...cancelled({ status: 'DE', flags: events('AC', 'CC', 'DE') }),
            );
            const paid = cancelled({ status: 'AC', flags: events('AC', 'PD') });
            await bar.waiter.sync(payment(id, { price: '5.00' }, ['']), ...paid);
        }
        // DE and not UN: the units may be owed, but nobody has paid for the supplement.
        expect(await stored('TICKETEXTRA', bar.owner.idOf(applied))).toMatchObject({ status: 'DE' });
    },
);

it('a supplement that staff took off is not given back when the money is taken by who had not heard of it', async () => {
    const { id, units } = await openOrder();
    const extra = insert('EXTRA', { place: bar.place, name: 'Terraza', type: 'ITEMPCNT', price: '10', status: 'AC' });
    // The supplement arrives as UN without a charge. The 5.00 that is paid next is the price of
    // the two units, where ten per cent more would have made it 5.50, so there is nothing of it to
    // refund.
    const applied = insert('TICKETEXTRA', { ticket: id, status: 'UN', charge: '0' }, { extra: extra.relation });
    await bar.owner.sync(extra, applied);
    const paid = units.map(unit => update('TICKETPRODUCT', unit, { flags: events('AC', 'PD') }));
    await bar.waiter.sync(payment(id, { price: '5.00' }, ['']), ...paid);
    expect(await stored('TICKETEXTRA', bar.owner.idOf(applied))).toMatchObject({ status: 'DE' });
});

it('a unit that waits for its refund is owed once more when somebody who had not heard of that is paid for it', async () => {
    const { id, units } = await paidOrder();
    await bar.waiter.sync(update('TICKETPRODUCT', units[0], { status: 'UN', flags: events('AC', 'UN', 'PD') }));
    const part = insert('TICKET', { place: bar.place, status: 'AC' });
    await bar.owner.sync(part);
    const ticket = bar.owner.idOf(part);
    // The owner still takes the unit for a good one, puts it on the new ticket and is paid for it
    // there. The debt on the first ticket stays, and a second one arises on the new ticket.
    await bar.owner.sync(
        update('TICKETPRODUCT', units[0], { ticket, status: 'AC', flags: events('AC', 'PD') }),
        payment(ticket, { price: '2.50' }, ['']),
    );
    await bar.owner.catchUp();
    const owed = bar.owner.all('TICKETPRODUCT').filter(({ status }) => status === 'UN');
    expect(owed.map(unit => unit.ticket)).toEqual(expect.arrayContaining([id, ticket]));
});

it('what waits for its refund can be given back, also when others have put it onto an order that was opened again', async () => {
    const [{ id, units }, other] = [await paidOrder(), await paidOrder()];
    await bar.waiter.sync(update('TICKETPRODUCT', units[0], { status: 'UN', flags: events('AC', 'UN', 'PD') }));
    // The owner opens the other order and puts the returned unit on it without a payment. That
    // would wipe out the debt, so the unit stays where it was paid, with all its marks.
    await bar.owner.sync(
        payment(other.id, { status: 'AC', payment: null, paidon: null, flags: ticketFlags() }, [PAID.paidon]),
        update('TICKETPRODUCT', units[0], { ticket: other.id, flags: events('AC') }),
    );
    expect(await stored('TICKETPRODUCT', units[0])).toMatchObject({
        ticket: id,
        status: 'UN',
        flags: events('AC', 'UN', 'PD'),
    });
    // The refund must still get through after that attempt. It carries the marks UN and PD, so its
    // sender knows of the debt.
    await bar.waiter.sync(update('TICKETPRODUCT', units[0], { status: 'DE', flags: events('AC', 'UN', 'PD', 'DE') }));
    expect((await stored('TICKETPRODUCT', units[0])).status).toBe('DE');
});

it('who starts anew from older rows hears that a unit which was moved away stayed on its paid order', async () => {
    const { id, units } = await openOrder();
    const other = await openOrder();
    const flags = { flags: events('AC', 'PD') };
    await bar.waiter.sync(
        payment(id, { price: '5.00' }, ['']),
        ...units.map(unit => update('TICKETPRODUCT', unit, flags)),
    );
    await bar.owner.catchUp();
    // The position is noted before the move is sent and put back afterwards, so the follower asks
    // again for what came after the payment, as a device does that starts from older rows.
    const { timestamp } = bar.owner;
    await bar.owner.sync(update('TICKETPRODUCT', units[0], { ticket: other.id, ...flags }));
    bar.owner.timestamp = timestamp;
    const rows = await bar.owner.catchUp();
    // The unit has stayed on its paid order, yet its row has to be among the news: a device that
    // had moved it would otherwise go on showing it on the other order.
    expect(rows.find(({ objid, table }) => table === 'TICKETPRODUCT' && objid === units[0])).toMatchObject({
        ticket: id,
    });
});

it.each([
    ['moved before', [''], false],
    ['moved while', ['', PAID.paidon], false],
    ['merged while', ['', PAID.paidon], true],
])('a paid order keeps its supplements when it was %s its payment was heard of', async (_when, seen, isMerged) => {
    const { id, units } = await openOrder();
    const extra = insert('EXTRA', { place: bar.place, name: 'Terraza', type: 'TICKET', price: '1', status: 'AC' });
    // Two rows for the same supplement: old is on the order when it is paid, and next is what the
    // owner's device writes in its place when it works out the order anew.
    const [old, next] = [0, 1].map(() => {
        return insert('TICKETEXTRA', { ticket: id, status: 'AC', charge: '1' }, { extra: extra.relation });
    });
    await bar.owner.sync(extra, old);
    await bar.waiter.sync(
        payment(id, { price: '6.00' }, ['']),
        update('TICKETEXTRA', bar.owner.idOf(old), { status: 'AC' }),
        ...units.map(unit => update('TICKETPRODUCT', unit, { flags: events('AC', 'PD') })),
    );
    // A merge deletes the order and sets its price to 0, a move keeps both. The names of these
    // fields also serve as the list of what was changed.
    const news = isMerged ? { status: 'DE', price: '0' } : { price: '6.00' };
    const other = isMerged ? (await openOrder()).id : id;
    await bar.owner.sync(
        { ...update('TICKET', id, { ...PAID, ...news }), changed: Object.keys(news), seen },
        update('TICKETEXTRA', bar.owner.idOf(old), { status: 'DE' }),
        next,
        ...units.map(unit => update('TICKETPRODUCT', unit, { ticket: other, flags: events('AC') })),
    );
    // The supplement that was paid for stays and its substitute goes. If both stood, 1 would be
    // charged twice; if neither did, the 6.00 that was taken would no longer match 5.00 + 1.
    expect(await stored('TICKETEXTRA', bar.owner.idOf(old))).toMatchObject({ status: 'AC' });
    expect(await stored('TICKETEXTRA', bar.owner.idOf(next))).toMatchObject({ status: 'DE' });
    await expect.poll(() => stored('TICKET', id)).toMatchObject({ status: 'PD', price: '6.00' });
});

it('a cancelled order has no invoice, also when one was written by who had not heard that its money was back', async () => {
    const sold = { place: bar.place, status: 'PD', payment: 'PAYCASH', paidon: '2027-01-01 12:00:00', price: '2.50' };
    const ticket = insert('TICKET', sold);
    const needs = { ticket: ticket.relation };
    const unit = { product: bar.product, charge: '2.50' };
    const line = insert('TICKETPRODUCT', { ...unit, status: 'AC', flags: events('AC', 'PD') }, needs);
    const bill = { reason: 'F', series: 'S1', invoice: 'T00000001', total: '2.50' };
    const record = insert('TICKETCHANGE', bill, needs);
    await bar.waiter.sync(ticket, line, record);
    // Both records below name the invoice as their predecessor, so the second does not know of the
    // first and the chain forks.
    const after = { ...needs, prev: record.relation };
    const id = bar.waiter.idOf(ticket);
    await bar.waiter.sync(
        update('TICKET', id, { status: 'CC', price: '0.00' }),
        update('TICKETPRODUCT', bar.waiter.idOf(line), { status: 'DE', flags: events('AC', 'PD', 'UN', 'DE') }),
        insert('TICKETCHANGE', { ...bill, reason: 'C', total: '0.00' }, after),
    );
    // Somebody who has not heard of the full refund writes a new invoice of 2.00 for the order
    // that has been cancelled.
    await bar.waiter.sync(
        update('TICKET', id, { status: 'CC', price: '2.00' }),
        insert('TICKETCHANGE', { ...bill, reason: 'P', invoice: 'R00000001', total: '2.00' }, after),
    );
    await bar.owner.catchUp();
    const records = bar.owner.all('TICKETCHANGE').filter(row => row.ticket === id);
    // A record stands as long as no other names it as its predecessor, so this finds the end of
    // each branch.
    const standing = records.filter(({ objid }) => records.every(({ prev }) => prev !== objid));
    // Both branches have to end in a cancellation. A P among them would mean that the late invoice
    // still counts for an order whose money has gone back.
    expect(standing.map(({ reason }) => reason)).toEqual(['C', 'C']);
});
