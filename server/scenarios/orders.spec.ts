/*
 * Checks what the server stores and answers when staff and guests send tickets: which numbers and
 * days they get, what is corrected or refused, and when a guest gets a session at all. The tests
 * send plain rows through followers and then look at the rows that come back to the sender or to
 * the owner. One server, one venue and two seated guests serve nearly all tests, so their order
 * matters: numbers used in one test count in later ones, and the last test removes a table.
 */
import type { SynchronizeAnswer } from '@wire/records';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { openDemo } from '../testing/demo';
import { serve, type TestServer } from '../testing/serve';
import { events, insert, openVenue, sitDown, ticketFlags, update, type Follower } from '../testing/venue';

let server: TestServer;
let bar: Awaited<ReturnType<typeof openVenue>>;
let guests: Follower[];

beforeAll(async () => {
    server = await serve();
    bar = await openVenue(server);
    // The first guest sits at the first table and the second at the second; the tests on foreign
    // tables and tickets build on that.
    guests = [await sitDown(server, bar.tables[0]), await sitDown(server, bar.tables[1])];
});
afterAll(() => server.close());

const reserve = (follower: Follower, invoice = '0') =>
    follower.device
        .ask('device/newticket.php', { serial: '0badcafe', place: bar.place, invoice })
        .then(({ ticket }) => ticket);
/**
 * The answer depends on who asks: staff get the last number used for each letter, such as T: 41,
 * while guests get the next free number written out, such as T00000003.
 */
const counters = (follower: Follower) =>
    follower.device.ask('device/getticket.php', { place: bar.place, serial: '0badcafe' }).then(({ last }) => last);

it('leaves the numbers of staff to their device, and gives them back to one that was cleared', async () => {
    const { waiter, place } = bar;
    // Staff are given an id and an order number only. Series and invoice number stay null, because
    // the device counts those itself.
    const reserved = await reserve(waiter);
    expect(reserved).toEqual({
        objid: expect.any(String),
        orderno: expect.stringMatching(/^\d{8}-\d+$/),
        series: null,
        invceno: null,
    });
    await bar.owner.catchUp();
    // A reservation alone is not shown to others; the owner sees the ticket only once the waiter
    // has sent it, as the last line of this test checks.
    expect(bar.owner.rows.has(`TICKET${reserved.objid}`)).toBe(false);

    const number = { series: 'S0badcafe', invceno: 'T00000041' };
    // 22:59 UTC is 23:59 in Madrid, still the 5th, while the signed record below says 00:30 on the
    // 6th. The 06-03-2026 expected from the counters therefore comes from the record and not from
    // the ticket.
    const offline = insert('TICKET', { place, status: 'PD', created: '2026-03-05 22:59:00', ...number });
    const record = { series: number.series, invoice: number.invceno, reason: 'F', total: 5 };
    const change = insert('TICKETCHANGE', record, { ticket: offline.relation });
    const xml =
        '<FechaExpedicionFactura>06-03-2026</FechaExpedicionFactura><HoraExpedicionFactura>00:30:00</HoraExpedicionFactura>';
    const document = insert('TICKETBAI', { xml, sign: 'abc' }, { tckchg: change.relation });
    // Uses number 7, while the offline ticket that follows has 41. The count for T must end at the
    // higher one, and the summary's A00000007 must count apart from it.
    await waiter.sync(update('TICKET', reserved.objid, { place, status: 'AC', ...number, invceno: 'T00000007' }));
    const account = insert('PAYACCOUNT', { place, status: 'AC', name: 'Peña' });
    // The account has to be stored first, since idOf can only then give the id that the waiter's
    // summary refers to.
    await bar.owner.sync(account);
    const summary = { account: bar.owner.idOf(account), series: number.series, invoice: 'A00000007' };
    await waiter.sync(offline, change, document, insert('ACCOUNTINVOICE', summary));
    expect(waiter.rows.get(`TICKET${waiter.idOf(offline)}`)).toMatchObject({
        created: '2026-03-05 22:59:00',
        ...number,
    });
    const last = { created: '06-03-2026', series: number.series, invoice: number.invceno, tbai: 'abc', id: null };
    expect(await counters(waiter)).toEqual({ T: 41, A: 7, last });
    await bar.owner.catchUp();
    expect(bar.owner.all('PLACE')[0].tickets).toContain(reserved.objid);
});

it('names a number that stands on two sales, and keeps both', async () => {
    const { waiter, place } = bar;
    const number = { place, status: 'PD', series: 'S0badf00d', invceno: 'T00000001' };
    const [one, two] = [insert('TICKET', number), insert('TICKET', number)];
    const faults = vi.spyOn(console, 'error').mockImplementation(() => undefined);
    await waiter.sync(one);
    // The same ticket sent again with its own number is no double, so nothing may be reported yet.
    await waiter.sync(update('TICKET', waiter.idOf(one), { ...number, comments: 'sin hielo' }));
    expect(faults).not.toHaveBeenCalled();
    await waiter.sync(two);
    // Exactly one message, which names series and number. The second sale is stored all the same,
    // with its number unchanged.
    expect(faults.mock.calls).toEqual([[expect.stringContaining('S0badf00d T00000001')]]);
    faults.mockRestore();
    expect(waiter.rows.get(`TICKET${waiter.idOf(two)}`)).toMatchObject(number);
});

it('knows which of two hours it was that a signed record names in the night in which the clocks go back', async () => {
    const { waiter, place } = bar;
    const xml =
        '<FechaExpedicionFactura>25-10-2026</FechaExpedicionFactura><HoraExpedicionFactura>02:30:00</HoraExpedicionFactura>';
    // In Madrid 02:30 comes twice that night: at 00:30 UTC in summer time and at 01:30 UTC in
    // winter time. The record is the same for both, so only the time sent with the change can tell
    // them apart, and it must be kept as it is.
    for (const created of ['2026-10-25 00:30:00', '2026-10-25 01:30:00']) {
        const ticket = insert('TICKET', { place, status: 'PD', created });
        const change = insert(
            'TICKETCHANGE',
            { reason: 'F', series: 'S0badcafe', created },
            { ticket: ticket.relation },
        );
        await waiter.sync(ticket, change, insert('TICKETBAI', { xml, sign: 'abc' }, { tckchg: change.relation }));
        expect(waiter.rows.get(`TICKETCHANGE${waiter.idOf(change)}`)!.created).toBe(created);
    }
});

it('counts the orders of a day by the clock of the venue, and by that of Madrid where nobody knows it', async () => {
    const { owner, waiter, place } = bar;
    // UTC counts here as a zone that nobody has set, which is why the days expected below are
    // those of Madrid.
    const address = insert('ADDRESS', { timezone: 'UTC' });
    await owner.sync(address);
    await owner.sync(update('PLACE', place, { address: owner.idOf(address) }));
    // Only Date is replaced, so timers go on and requests can still finish. At this moment it is
    // 00:30 on 1 January in Madrid, hence 20280101 for the order without a time; the one created
    // at 22:50 UTC falls at 23:50 and stays on 20271231.
    vi.useFakeTimers({ now: new Date('2027-12-31T23:30:00Z'), toFake: ['Date'] });
    try {
        const order = insert('TICKET', { place, status: 'AC' });
        const offline = insert('TICKET', { place, status: 'AC', created: '2027-12-31 22:50:00' });
        await waiter.sync(order, offline);
        const days = [order, offline].map(ticket => waiter.rows.get(`TICKET${waiter.idOf(ticket)}`)!.orderno);
        expect(days).toEqual([expect.stringMatching(/^20280101-/), expect.stringMatching(/^20271231-/)]);
    } finally {
        // Also runs when an expectation fails, so that later tests do not live in 2027.
        vi.useRealTimers();
    }
});

it('goes on after the orders that the demo came with', async () => {
    const { server: demo, waiter, place } = await openDemo();
    // Taken before the new order is sent, or its own number would be among the known ones.
    const known = waiter.all('TICKET').map(({ orderno }) => orderno);
    const order = insert('TICKET', { place, status: 'AC' });
    await waiter.sync(order);
    expect(known).not.toContain(waiter.rows.get(`TICKET${waiter.idOf(order)}`)!.orderno);
    await demo.close();
});

it('gives no number to two guests, whether it reserved them or not', async () => {
    // Both ask at once and either may be served first, so the numbers are sorted before they are
    // compared.
    const [one, two] = await Promise.all(guests.map(guest => reserve(guest)));
    expect([one.invceno, two.invceno].sort()).toEqual(['T00000001', 'T00000002']);
    const next = await Promise.all(guests.map(counters));
    // Asking for the counters reserves nothing, so both guests are told the same number.
    expect(next.map(({ T }) => T)).toEqual(['T00000003', 'T00000003']);
    const orders = guests.map(() =>
        insert('TICKET', { place: bar.place, status: 'AC', series: one.series, invceno: 'T00000003' }),
    );
    // One after the other, both with T00000003: the first keeps it, and the second is stored under
    // T00000004 instead of being refused.
    for (const [index, guest] of guests.entries()) await guest.sync(orders[index]);
    const numbers = guests.map((guest, index) => guest.rows.get(`TICKET${guest.idOf(orders[index])}`)!.invceno);
    expect(numbers).toEqual(['T00000003', 'T00000004']);
});

it('takes the order of a guest for the own table, and nothing after it is paid', async () => {
    const [guest] = guests;
    const { objid, series, invceno } = await reserve(guest);
    const ticket = { table: 'TICKET', objid } as const;
    // The guest claims the neighbour's table and, in the update below, a paid ticket and a foreign
    // session. The server takes the order but puts in the guest's own table and session, drops the
    // paid flag, and keeps of the line's events only AC.
    const sent = { place: bar.place, qrcode: bar.tables[1].objid, status: 'AC', price: '2.50', series, invceno };
    const line = insert(
        'TICKETPRODUCT',
        { product: bar.product, price: '2.50', flags: events('AC', 'PD') },
        { ticket },
    );
    await guest.sync(update('TICKET', objid, { ...sent, flags: ticketFlags('TicketPaid'), session: '1' }), line);
    await bar.owner.catchUp();
    const session = guest.all('SESSION').find(({ id }) => id)!.objid;
    const stored = { qrcode: bar.tables[0].objid, status: 'AC', flags: ticketFlags(), session, invceno };
    expect(bar.owner.rows.get(`TICKET${objid}`)).toMatchObject({ ...stored, products: [guest.idOf(line)] });
    expect(bar.owner.rows.get(`TICKETPRODUCT${guest.idOf(line)}`)).toMatchObject({ flags: events('AC') });

    await bar.owner.sync(update('TICKET', objid, { status: 'PD', payment: 'PAYCASH', paidon: '2027-01-01 10:00:00' }));
    const late = insert('TICKETPRODUCT', { product: bar.product }, { ticket });
    // Once the owner has marked the ticket as paid, both the change and the new line are refused,
    // and the price stays at 2.50 instead of falling to 0.
    await guest.sync(update('TICKET', objid, { status: 'AC', price: '0' }), late);
    expect(guest.last.refused).toHaveLength(2);
    expect(guest.rows.get(`TICKET${objid}`)).toMatchObject({ status: 'PD', price: '2.50' });
});

it('lets guests neither read the clients of the venue nor put their lines on the ticket of another', async () => {
    const [guest, neighbour] = guests;
    const business = insert('INVOICEBUSINESS', { place: bar.place, name: 'Client', taxid: 'B1', status: 'AC' });
    await bar.owner.sync(business);
    const [mine, other] = [await reserve(guest), await reserve(neighbour)];
    const commit = ({ objid, series, invceno }: typeof mine) =>
        update('TICKET', objid, { place: bar.place, status: 'PR', series, invceno });
    // The neighbour's ticket must really exist, so that the attempt below to move a line to it
    // does not fail merely for want of a target.
    await neighbour.sync(commit(other));
    const ticket = { table: 'TICKET', objid: mine.objid } as const;
    const line = insert('TICKETPRODUCT', { product: bar.product, status: 'AC' }, { ticket });
    const invoice = insert('TICKETINVOICE', { client: bar.owner.idOf(business), status: 'AC' }, { ticket });
    // Refusal goes row by row: ticket and line are taken, and only the invoice that names a client
    // of the venue is turned away.
    await guest.sync(commit(mine), line, invoice);
    expect(guest.last.refused).toEqual([invoice.relation]);
    expect(guest.all('INVOICEBUSINESS')).toEqual([]);
    // Here the row is not refused either: the comment is stored, while the link to the other
    // ticket is ignored.
    await guest.sync(update('TICKETPRODUCT', guest.idOf(line), { ticket: other.objid, status: 'AC', comments: 'x' }));
    expect(guest.rows.get(`TICKETPRODUCT${guest.idOf(line)}`)).toMatchObject({ ticket: mine.objid, comments: 'x' });
});

it('takes the calls of a guest for the own table only', async () => {
    const [guest] = guests;
    // A call for the neighbour's table is accepted but stored for the guest's own. The refund is
    // refused although it names the right table.
    const call = insert('ASKWAITER', { status: 'AC', qrcode: bar.tables[1].objid, session: null, reason: null });
    const refund = insert('ASKWAITER', { status: 'AC', qrcode: bar.tables[0].objid, reason: 'REFUND', amount: 100 });
    await guest.sync(call, refund);
    expect(guest.last.refused).toEqual([refund.relation]);
    expect(guest.rows.get(`ASKWAITER${guest.idOf(call)}`)).toMatchObject({ qrcode: bar.tables[0].objid });
});

it('sends with the session of a guest the rows that the phone would ask for next', async () => {
    const [{ objid: table, authorization: auth }] = bar.tables;
    const phone = server.device('BROWSER-early');
    const { session, first } = await phone.ask('guest/access.php', { rows: '1' }, { auth, table });
    // The requests below must go out under the session that was just opened, or their answers
    // could not be compared with the rows sent along with it.
    phone.session = session;
    const names = ({ updates }: SynchronizeAnswer) => updates.map(row => `${row.table} ${row.objid}`);
    for (const [target, follow] of [['SESSION', {}] as const, ['QRCODE', { table }] as const]) {
        const asked = await phone.ask('model/synchronize.php', { access: 'GUEST', timestamp: '0', ...follow }, []);
        // Compares table and id of each row, in the same order; the values inside the rows are not
        // compared.
        expect(names(first[target])).toEqual(names(asked as SynchronizeAnswer));
        expect(JSON.stringify(first[target])).not.toContain(auth);
    }
});

it('opens no session for a wrong code or a table that is gone', async () => {
    const [{ objid: table, authorization: auth }] = bar.tables;
    // Each attempt comes from a new device, so no earlier success can help a later one.
    const ask = (body: object) => server.device().ask('guest/access.php', {}, body);
    expect((await ask({ table, auth: 'wrong' })).errorcode).toBe(2);
    expect((await ask({ table, auth: bar.tables[1].authorization })).errorcode).toBe(2);
    // The id of a table may come as a number as well as text.
    expect((await ask({ table: Number(table), auth })).errorcode).toBe(0);
    // From here on the first table is gone for the shared venue, so tests that need it have to
    // stand above this one. The guest who still sits there is shut out too, as the last request
    // shows.
    await bar.owner.sync(update('QRCODE', table, { status: 'DE' }));
    expect((await ask({ table, auth })).errorcode).toBe(2);
    await guests[0].sync(insert('ASKWAITER', { status: 'AC', qrcode: table }));
    expect(guests[0].last.errorcode).toBe(2);
});
