/*
 * Plays out what happens when two devices change one ticket at the same time, and checks that both
 * end up showing the same. A single server with two tills signed in to it serves all the tests, so
 * each test places an order of its own and picks its products by position. A conflict is made by
 * cutting the network of one till, changing the ticket on both, and mending the line; the test
 * then polls until the tills agree. The last test follows an order on account through its
 * settlement to the sums of the till.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { AccountInvoice } from '../../src/app/modules/model/account-invoice';
import { Audit } from '../../src/app/modules/model/audit';
import { PayAccount } from '../../src/app/modules/model/pay-account';
import type { Product } from '../../src/app/modules/model/product';
import type { QrCode } from '../../src/app/modules/model/qr-code';
import type { Ticket } from '../../src/app/modules/model/ticket';
import * as waiter from '../../src/app/modules/model/orders/ticket-actions';
import type { TicketProduct } from '../../src/app/modules/model/ticket-product';
import { reportService } from '../../src/app/modules/report-service';
import { serve, type TestServer } from '../testing/serve';
import { closeTill, openTill, until, type Till } from '../testing/tills';

let server: TestServer;
let tills: Till[];
let one: Till;
let other: Till;

/**
 * Spying twice on the same method does no harm, so this can run before all tests and again before
 * each. With LOUD set, the console stays as it is.
 */
function quiet(): void {
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
}

beforeAll(async () => {
    quiet();
    server = await serve({ demoVenue: true });
    // Opened one after the other, so `one` is the owner's till and `other` the waiter's.
    tills = [await openTill(server, 'owner@zentabo.example'), await openTill(server, 'waiter@zentabo.example')];
    [one, other] = tills;
});
beforeEach(quiet);
afterAll(async () => {
    tills.forEach(closeTill);
    await server.close();
});

/**
 * Leaves out groups and whatever has no price or a price of zero. The product numbers in the tests
 * are positions in this list, up to 2, so the venue needs three such products.
 */
const priced = ({ place }: Till) => place.products.filter(({ price, isgroup }) => price && !isgroup) as Product[];
/**
 * Looks the ticket up afresh on each call, so a test sees the object that the till holds now. The
 * cast hides that there may be none yet, which is why `orderAt` asks with `?.`.
 */
const at = ({ data }: Till, { objid }: { objid: string | null }) => data.storage.GetByRef('TICKET', objid) as Ticket;
const add = (till: Till, ticket: Ticket, product: number) =>
    waiter.add(ticket, ticket.ToCart(priced(till)[product], []));

/** An order at the bar, which both devices know. */
const order = (...products: number[]) => orderAt(null, ...products.map(product => priced(one)[product]));

/**
 * Returns one ticket as two objects, first that of `one`, then that of `other`. A change to the
 * first shows on the second only after it has travelled through the server.
 */
async function orderAt(table: QrCode | null, ...products: Product[]): Promise<[Ticket, Ticket]> {
    const ticket = one.place.CreateTicket(table);
    waiter.add(ticket, ...products.map(product => ticket.ToCart(product, [])));
    waiter.placeOrder(ticket);
    await ticket.DoCommit();
    // Without this wait a test could cut the network before the second till has the whole order,
    // and would then work on half a ticket.
    const known = () => at(other, ticket)?.IsLoaded && at(other, ticket).IsComplete;
    await until(() => expect(known()).toBe(true));
    return [ticket, at(other, ticket)];
}

async function openAccount(): Promise<PayAccount> {
    const account = Object.assign(new PayAccount(null, one.data), { name: 'Peña', isbusiness: false, status: 'AC' });
    account.place = one.place;
    await account.DoCommit();
    one.place.AddPayAccount(account);
    return account;
}

/** Waits until both devices show the same. */
async function agree(ticket: Ticket, expected: object): Promise<void> {
    // A till whose change is still queued may already show the expected values by itself. Only
    // with both queues empty do equal values mean that the server has taken the changes.
    for (const { device } of tills) await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    // Reads just the keys named in `expected`, getters included. The cast to 'price' serves the
    // type checker alone.
    const read = (till: Till) =>
        Object.fromEntries(Object.keys(expected).map(key => [key, at(till, ticket)[key as 'price']]));
    for (const till of tills) await until(() => expect(read(till)).toEqual(expected));
}

it('an order that was ready before the payment of another device arrives is both', async () => {
    const [ticket, same] = await order(0, 1);
    other.network.Cut();
    same.payment = 'PAYCASH';
    // Not awaited, because no answer can come before `Mend`. The ready status set below therefore
    // reaches the server first, and the payment second.
    void same.DoCommit();
    ticket.status = 'RD';
    await ticket.DoCommit();
    other.network.Mend();
    await agree(ticket, { payment: 'PAYCASH', IsPaid: true, IsReady: true });
    // Both must still hold after a further update of the ticket, not just at the moment the news
    // arrived.
    ticket.DoUpdate();
    expect([ticket.IsPaid, ticket.IsReady]).toEqual([true, true]);
});

it('what two devices add at the same time is on the ticket and in its price', async () => {
    const [ticket, same] = await order(0);
    other.network.Cut();
    add(other, same, 1);
    void same.DoCommit();
    add(one, ticket, 2);
    await ticket.DoCommit();
    other.network.Mend();
    // Adds in hundredths and divides once, since sums of fractions drift: 0.1 + 0.2 gives
    // 0.30000000000000004, while (10 + 20) / 100 gives 0.3, and `toEqual` allows no difference.
    const price = [0, 1, 2].reduce((sum, product) => sum + priced(one)[product].price! * 100, 0) / 100;
    await agree(ticket, { Length: 3, price });
});

it.each(['the money', 'the unit'])(
    'a unit that comes onto a ticket while another device takes the money is an order of its own, also when %s is late',
    async late => {
        const [ticket, same] = await order(0, 1);
        const { price } = ticket;
        Object.assign(ticket, { status: 'RD', comments: 'Alergia: nueces' });
        await ticket.DoCommit();
        await agree(ticket, { status: 'RD', comments: 'Alergia: nueces' });
        other.network.Cut();
        // The till of `same` is cut off and that of `ticket` is not, so whatever is done to `same`
        // arrives last. For 'the money' that is the payment, for 'the unit' the added product.
        const [paid, open] = late === 'the money' ? [same, ticket] : [ticket, same];
        paid.payment = 'PAYCASH';
        const unit = open.ToCart(priced(one)[2], []);
        waiter.add(open, unit);
        // Takes the ticket back from ready to 'AC'. The unit's own order has to show this status
        // below, while the paid ticket ends as 'PD'.
        open.status = 'AC';
        void same.DoCommit();
        await ticket.DoCommit();
        other.network.Mend();
        await agree(ticket, { status: 'PD', IsPaid: true, Length: 2, price });

        // Totals of the heads, without those whose reason is 'C'. One total per ticket is
        // expected: the old price on the paid one and the price of the unit on the new one, so
        // nothing is counted twice.
        const standing = ({ heads }: Ticket) => heads.flatMap(({ reason, total }) => (reason === 'C' ? [] : total));
        for (const till of tills) {
            // Finds the new order by way of its unit, as its id is not known here. It is a
            // function because the unit may still hang on the old ticket when first asked.
            const part = () => (till.data.storage.GetByRef('TICKETPRODUCT', unit.objid) as TicketProduct).ticket!;
            await until(() => expect(part().change?.IsLoaded).toBe(true));
            const { status, IsPaid, Length, comments } = part();
            expect([status, IsPaid, Length, part().price]).toEqual(['AC', false, 1, unit.price]);
            expect(comments).toBe('Alergia: nueces');
            await until(() => expect([ticket, part()].map(standing)).toEqual([[price], [unit.price]]));
            expect(till.place.tickets).toContain(part());
        }
    },
);

it.each([
    ['takes off', 'the money', 1],
    ['takes off', 'the news', 1],
    ['cancels', 'the money', 2],
    ['cancels', 'the news', 2],
])(
    'what one device %s while another takes the money is to be given back, also when %s is late',
    async (how, late, lost) => {
        const [ticket, same] = await order(0, 1);
        const { price } = ticket;
        other.network.Cut();
        const [paid, open] = late === 'the money' ? [same, ticket] : [ticket, same];
        paid.payment = 'PAYCASH';
        if (how === 'cancels') waiter.reject(open);
        else waiter.takeBack(open, open.products[0]);
        void same.DoCommit();
        await ticket.DoCommit();
        other.network.Mend();
        // With one unit lost, the price of the first product is owed; with two, that of the whole
        // order. The price of the ticket stays what was paid, and `ToRefund` is text with two
        // decimals, so 4.5 is expected as "4.50".
        const owed = lost === 2 ? price! : priced(one)[0].price!;
        await agree(ticket, { IsPaid: true, IsValid: true, payment: 'PAYCASH', price, ToRefund: owed.toFixed(2) });
    },
);

it.each(['first', 'last', 'before that is sent'])(
    'money that one device gives back is asked for at the table to which another moves the order, when the move is heard %s',
    async heard => {
        // Takes the first two valid tables without extras, so that the move changes no price.
        const [from, to] = one.place.tables.filter(({ IsValid, extras }) => IsValid && !extras.length);
        const [ticket, same] = await orderAt(from, ...priced(one).slice(0, 2));
        same.payment = 'PAYCASH';
        await same.DoCommit();
        await agree(ticket, { IsPaid: true });
        // Cutting `other` lets the move reach the server first, cutting `one` lets the refund do
        // so. In the third case nobody is cut, and the refund waits until its device has heard of
        // the move.
        if (heard !== 'before that is sent') (heard === 'first' ? other : one).network.Cut();
        waiter.moveTo(ticket, to);
        // No `await` stands between this and the move, so the unit is taken back while this device
        // still has the order at the old table, in all three cases.
        waiter.takeBack(same, same.products[0]);
        if (heard === 'last') void ticket.DoCommit();
        else await ticket.DoCommit();
        if (heard === 'before that is sent') await until(() => expect(same.qrcode?.objid).toBe(to.objid));
        void same.DoCommit();
        // Goes first to the till that was never cut and waits until its queue is empty, then mends
        // the other one. Mending both at once would leave the order of arrival to chance.
        for (const till of heard === 'last' ? [other, one] : [one, other]) {
            till.network.Mend();
            await until(() => expect(till.device.Run.sync.Changes).toHaveLength(0));
        }
        const asked = { reason: 'REFUND', amount: priced(one)[0].price };
        for (const till of tills) await until(() => expect(at(till, ticket).request).toMatchObject(asked));
        expect(ticket.qrcode!.objid).toBe(to.objid);
    },
);

it.each(['cancelled', 'left out the supplement of'])(
    'all that a customer has paid stays in the books when somebody who knew nothing of the account had %s the order',
    async how => {
        // An order at this table has to carry an extra, because the second case changes
        // `extras[0]`.
        const terrace = one.place.tables.find(({ area }) => area?.name === 'Terraza')!;
        const [ticket, same] = await orderAt(terrace, priced(one)[0], priced(one)[1]);
        const { price } = ticket;
        other.network.Cut();
        if (how === 'cancelled') waiter.reject(same);
        else same.extras[0].status = 'UN';
        void same.DoCommit();
        waiter.payOnAccount(ticket, await openAccount());
        await ticket.DoCommit();
        // Cut only after the payment on account has reached the server. What `other` did then
        // arrives unheard by `one`, which takes cash for the order as it knew it. The full price
        // must stand, and only a cancelled order is owed back.
        one.network.Cut();
        other.network.Mend();
        await until(() => expect(other.device.Run.sync.Changes).toHaveLength(0));
        ticket.payment = 'PAYCASH';
        void ticket.DoCommit();
        one.network.Mend();
        await agree(ticket, { status: 'PD', price, ToRefund: how === 'cancelled' ? price!.toFixed(2) : null });
    },
);

it('an account is settled with the tickets that the server kept, and the till closes with the right sums', async () => {
    const account = await openAccount();
    const [ticket] = await order(0, 1);
    ticket.payment = 'PAYACCOUNT';
    ticket.account = account;
    await ticket.DoCommit();
    const { price } = ticket;
    await agree(ticket, { status: 'PP', IsToPay: true, price });

    const reports = other.device.Run.injector.get(reportService);
    const known = other.data.storage.GetByRef('PAYACCOUNT', account.objid) as PayAccount;
    const pending = (await reports.AccountTickets(known))!;
    expect(pending.map(({ objid, price, IsToPay }) => [objid, price, IsToPay])).toEqual([[ticket.objid, price, true]]);
    // As on a device that has not kept the ticket: it is built from what the server answers.
    const kept = at(other, ticket);
    // Products and changes go as well as the ticket, or parts of it would still be found in the
    // storage.
    for (const object of [kept, ...kept.products, ...kept.changes]) other.data.storage.DelObject(object);
    const [settled] = await reports.TicketObjects(pending.map(({ objid }) => objid!));
    expect([settled.IsVolatile, settled.IsComplete]).toEqual([true, true]);
    const invoice = Object.assign(new AccountInvoice(null, other.data), { account: known, amount: settled.price });
    // The invoice has to have its number before it is added to the account and sent.
    expect(await invoice.SetInvoiceNumber()).toBe(true);
    known.AddInvoice(invoice);
    settled.payment = 'PAYCASH';
    settled.invceac = invoice;
    // The account with its new invoice and the settled ticket go out with one `Flush`.
    const transaction = await other.data.BeginTransaction();
    transaction.SendCommit(known);
    transaction.ForceCommit(settled);
    expect(await transaction.Flush(true)).toBe(true);
    // `ticket` belongs to the till that took no part in the settlement, so its new values can only
    // have come through the server. The number is an A with eight digits, such as A00000001.
    await until(() => expect(ticket.invceac?.invoice).toMatch(/^A\d{8}$/));
    expect([ticket.status, ticket.payment, ticket.IsToPay, ticket.price]).toEqual(['PD', 'PAYCASH', false, price]);
    expect(ticket.products.map(item => item.HasEvent('PD'))).toEqual([true, true]);
    // Settling changes how the ticket was paid, not what was ordered, so no second change may
    // appear.
    expect(ticket.changes).toHaveLength(1);

    const audit = new Audit(null, one.data);
    Object.assign(audit, { place: one.place, session: one.data.session, cash: 0 });
    audit.ReloadInfo();
    one.place.AddAudit(audit);
    const totals = ({ auditinfo }: Audit) => {
        const { cash, card, tickets, items } = auditinfo!;
        return { cash, card, tickets, items };
    };
    // Taken before the commit, to be compared with what the other till receives. The check that
    // cash is above zero keeps two empty audits from passing as equal.
    const here = totals(audit);
    await one.place.DoCommit(true);
    const same = () => other.data.storage.GetByRef('AUDIT', audit.objid) as Audit | null;
    await until(() => expect(same()?.auditinfo?.IsLoaded).toBe(true));
    expect(here.cash).toBeGreaterThan(0);
    expect(totals(same()!)).toEqual(here);
});
