/*
 * Checks that what has been ordered, paid, closed or invoiced cannot be rewritten by a later
 * upload. Most tests send a record, send a second change that contradicts it, and read the stored
 * row through the owner's `catchUp`, so that they see the server's version and not the sender's.
 * `order` and `logOf` do the common work. Server and venue are shared by all tests, which is why
 * the log is filtered by order number.
 */
import { toServerTime } from '@wire/time';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { serve, type TestServer } from '../testing/serve';
import { insert, openVenue, update } from '../testing/venue';

let server: TestServer;
let bar: Awaited<ReturnType<typeof openVenue>>;

beforeAll(async () => {
    server = await serve();
    bar = await openVenue(server);
});
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => undefined));
afterAll(() => server.close());

const HOUR = 3600_000;
/**
 * Gives a time relative to now in the server's format; negative values lie in the past.
 */
const at = (ms: number) => toServerTime(Date.now() + ms);
/** The sessions by which the owner and the waiter are known to everybody. */
const sessionOf = (who: 'owner' | 'waiter') =>
    bar[who].all('SESSION').find(({ id }) => id === bar[who].device.session)!.objid;

async function order(values: object, price = '2.50') {
    const { waiter, place, product } = bar;
    // `values` comes last and so overrides the defaults: a `status` of PD replaces AC. The unit
    // always starts as AC with the same price.
    const ticket = insert('TICKET', { place, status: 'AC', price, created: at(0), ...values });
    const unit = insert('TICKETPRODUCT', { product, price, charge: price, status: 'AC' }, { ticket: ticket.relation });
    await waiter.sync(ticket, unit);
    return { ticket: waiter.idOf(ticket), unit: waiter.idOf(unit) };
}

async function logOf(ticket: string) {
    const { owner, place } = bar;
    // The order number is given by the server, so the owner has to fetch the row before its
    // entries can be picked out.
    await owner.catchUp();
    const { orderno } = owner.rows.get(`TICKET${ticket}`)!;
    const span = { place, ini: at(-HOUR), end: at(HOUR) };
    const { reglog, header } = await owner.device.ask('place/ticketlog.php', span);
    // The log comes as bare arrays with one list of column names; each entry is rebuilt as an
    // object so that tests can read it by name.
    const entries = (reglog as unknown[][]).map(entry =>
        Object.fromEntries((header as string[]).map((name, index) => [name, entry[index]])),
    );
    return entries.filter(entry => entry['orderno'] === orderno);
}

it('what was paid by a clock that ran a month ahead without a network stands in the next closing', async () => {
    const { waiter, owner, place } = bar;
    const ahead = at(30 * 24 * HOUR);
    const { ticket } = await order({ status: 'PD', payment: 'PAYCASH', created: ahead, paidon: ahead });
    // The closing lies one second ahead, after the payment by the server's clock but a month
    // before the time that the device gave. It can hold the payment only if that time is not taken
    // as it stands.
    const audit = insert('AUDIT', { place, created: at(1000) });
    const info = insert('AUDITINFO', { audit: null }, { audit: audit.relation });
    await waiter.sync(audit, info);
    await owner.catchUp();
    expect(waiter.rows.get(`AUDITINFO${waiter.idOf(info)}`)).toMatchObject({ cash: '2.50' });
    // The order number has to carry the current year, even where a month ahead would already be
    // the next one.
    expect(owner.rows.get(`TICKET${ticket}`)!.orderno).toContain(at(0).slice(0, 4));
});

it('cash is moved, and a till closed, in the name of who did it, and what was written down of it stays', async () => {
    const { waiter, owner, place } = bar;
    const own = sessionOf('waiter');
    const session = sessionOf('owner');
    // The waiter's device sends both rows under the owner's session; the stored rows must show the
    // waiter's.
    const [audit, cash] = [
        insert('AUDIT', { place, session, created: at(-2 * HOUR) }),
        insert('CASHCHANGE', { place, session, created: at(0), concept: 'Cambio', amount: '50' }),
    ];
    await waiter.sync(audit, cash);
    const [closing, movement] = [audit, cash].map(change => waiter.idOf(change));
    await waiter.sync(
        update('AUDIT', closing, { session, created: at(-9 * HOUR) }),
        // An open movement that an earlier closing took in would be missing in the till, and on no paper.
        update('CASHCHANGE', movement, { session, amount: '5', concept: 'Hielo', audit: closing }),
    );
    await owner.catchUp();
    // The first time of the closing is kept, two hours back, not the nine hours of the second
    // upload.
    expect(owner.rows.get(`AUDIT${closing}`)).toMatchObject({ session: own, created: audit.entrynfo['created'] });
    const written = { session: own, amount: '50.00', concept: 'Cambio', audit: null };
    expect(owner.rows.get(`CASHCHANGE${movement}`)).toMatchObject(written);
});

it('an invoice names whom it was written to, and its sum', async () => {
    const { waiter, owner, place } = bar;
    const client = insert('INVOICEBUSINESS', {
        place,
        status: 'AC',
        name: 'Gestoría',
        taxid: 'B1',
        address: 'Mayor 1',
    });
    const account = insert('PAYACCOUNT', { place, name: 'Gestoría', status: 'AC' }, { client: client.relation });
    const invoice = insert(
        'ACCOUNTINVOICE',
        { series: 'S1', invoice: 'A1', amount: '44.80' },
        { account: account.relation },
    );
    await owner.sync(client, account, invoice);
    // The waiter tries to rename the client and to lower the sum after the invoice was written.
    await waiter.sync(
        update('INVOICEBUSINESS', owner.idOf(client), { status: 'DE', name: 'Ana', address: 'Menor 2' }),
        update('ACCOUNTINVOICE', owner.idOf(invoice), { amount: '1.00' }),
    );
    await owner.catchUp();
    // The client can still be struck off, so the new status is taken from the same change whose
    // name and address are ignored.
    const written = { status: 'DE', name: 'Gestoría', address: 'Mayor 1' };
    expect(owner.rows.get(`INVOICEBUSINESS${owner.idOf(client)}`)).toMatchObject(written);
    expect(owner.rows.get(`ACCOUNTINVOICE${owner.idOf(invoice)}`)).toMatchObject({ amount: '44.80' });
});

it('an order stays in the report of its day, and its units are what was ordered', async () => {
    const { waiter, owner, place, product } = bar;
    const water = insert('PRODUCT', { place, name: 'Agua', price: '1.00', status: 'AC', type: 'BAR' });
    await owner.sync(water);
    const { ticket, unit } = await order({});
    // The owner may not have received the order yet, in which case the waiter's copy gives the
    // values to compare with.
    const before = owner.rows.get(`TICKET${ticket}`) ?? waiter.rows.get(`TICKET${ticket}`)!;
    await waiter.sync(
        update('TICKET', ticket, { created: at(-48 * HOUR), session: sessionOf('owner') }),
        update('TICKETPRODUCT', unit, { product: owner.idOf(water) }),
    );
    await owner.catchUp();
    const { created, session } = before;
    expect(owner.rows.get(`TICKET${ticket}`)).toMatchObject({ created, session });
    expect(owner.rows.get(`TICKETPRODUCT${unit}`)).toMatchObject({ product });
});

it.each([
    ['ordered', { status: 'AC' }],
    ['paid', { status: 'PD', payment: 'PAYCASH', paidon: at(0), payid: 'one' }],
])('what was %s leaves the books by no name that a device gives it', async (_state, values) => {
    const { waiter, owner } = bar;
    const { ticket, unit } = await order(values);
    // Sent along with each status, these nulls try to undo the payment as well.
    const open = { payment: null, paidon: null, payid: null };
    // PD has to come last: it turns the open order into a paid one, and from then on no other
    // status could show that an open order stays open.
    for (const status of ['PA', 'PR', 'XX', null, 'PD']) {
        await waiter.sync({
            ...update('TICKET', ticket, { ...open, status }),
            changed: ['status', ...Object.keys(open)],
        });
        await waiter.sync(update('TICKETPRODUCT', unit, { status: 'PA' }));
        await owner.catchUp();
        expect(owner.rows.get(`TICKETPRODUCT${unit}`)).toMatchObject({ status: 'AC' });
        const { paidon, payment, status: stored } = owner.rows.get(`TICKET${ticket}`)!;
        // The order counts as paid if it began so or if this round has just sent PD. In that
        // second case the payment was sent as null, and the server is expected to enter PAYCASH
        // and a time of payment itself.
        const isPaid = values.status === 'PD' || status === 'PD';
        expect([stored, payment, Boolean(paidon)]).toEqual(isPaid ? ['PD', 'PAYCASH', true] : ['AC', null, false]);
    }
});

it.each([
    ['PD', 'XXX'],
    ['PD', 'PAYACCOUNT'],
    ['RD', 'XXX'],
    ['RD', null],
])('a paid order that a device calls %s keeps a method that closings know, also for %s', async (status, payment) => {
    const { waiter, owner } = bar;
    const { ticket } = await order({ status: 'PD', payment: 'PAYCARD', paidon: at(0), payid: 'one' });
    // Status and payment are judged separately: the status is taken over, but PAYCARD stays in
    // place of an unknown method, an account or none.
    await waiter.sync({ ...update('TICKET', ticket, { status, payment }), changed: ['status', 'payment'] });
    await owner.catchUp();
    expect(owner.rows.get(`TICKET${ticket}`)).toMatchObject({ status, payment: 'PAYCARD' });
});

it.each([
    ['AC', null, '00000'],
    ['RD', 'PAYACCOUNT', '00100'],
])('an order on an account is owed as long as no money has come, also as %s', async (status, payment, flags) => {
    const { waiter, owner, place } = bar;
    const account = insert('PAYACCOUNT', { place, name: 'Peña', status: 'AC' });
    await owner.sync(account);
    const { ticket } = await order({ status: 'AC' });
    await waiter.sync(update('TICKET', ticket, { status, payment, flags, account: owner.idOf(account) }));
    await owner.catchUp();
    // Whether the device calls the order open or refunded, the account on it makes it a debt,
    // stored as PP with PAYACCOUNT.
    expect(owner.rows.get(`TICKET${ticket}`)).toMatchObject({ status: 'PP', payment: 'PAYACCOUNT' });
});

it('no series begins anew because of a number that a device makes up', async () => {
    const { waiter, place } = bar;
    const series = { series: 'S0badcafe' };
    const { ticket } = await order({ ...series, invceno: 'T00000007' });
    const last = () => waiter.device.ask('device/getticket.php', { place, serial: '0badcafe' });
    // The count starts at 7 from the order's first number. T99999999 is ignored and leaves it
    // there, while T90000000 is accepted and T90000001 moves it on by one. The entries must run in
    // this order, as each count builds on the one before.
    for (const [invceno, count] of Object.entries({ T99999999: 7, T90000000: 9e7, T90000001: 9e7 + 1 })) {
        await waiter.sync(update('TICKET', ticket, { ...series, invceno }));
        expect(await last()).toMatchObject({ last: { T: count } });
    }
});

it('the log says when a debt goes to another account, and who made an order cheaper', async () => {
    const { waiter, owner, place } = bar;
    const accounts = ['Ana', 'Peña'].map(name => insert('PAYACCOUNT', { place, name, status: 'AC' }));
    await owner.sync(...accounts);
    const [account, other] = accounts.map(change => owner.idOf(change));
    const { ticket: owed } = await order({ status: 'PP', payment: 'PAYACCOUNT', account });
    await waiter.sync(update('TICKET', owed, { account: other }));
    // Two entries are expected for one debt, the first with the old account and the second with
    // the new one.
    expect((await logOf(owed)).map(entry => entry['account'])).toEqual([account, other]);

    const sale = insert('TICKET', { place, status: 'AC', price: '2.50', created: at(0) });
    const line = { product: bar.product, price: '2.50', charge: '2.50', status: 'AC' };
    const unit = insert('TICKETPRODUCT', line, { ticket: sale.relation });
    await owner.sync(sale, unit);
    await waiter.catchUp();
    // Only the unit is changed, and by the waiter, although the owner made the sale. The last
    // entry must still show the order's new price of 0.10 and the session of the waiter.
    await waiter.sync(update('TICKETPRODUCT', owner.idOf(unit), { charge: '0.10', fixed: '1' }));
    const entries = await logOf(owner.idOf(sale));
    expect(entries.at(-1)).toMatchObject({ price: '0.10', session: sessionOf('waiter') });
});
