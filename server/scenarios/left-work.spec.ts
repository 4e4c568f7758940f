/*
 * Checks how the server takes in changes that arrive late or from somebody who may no longer make
 * them. One server and one venue are opened once and shared by the tests, so what one books stays
 * for the next, and each test has sale numbers of its own. Records built here are sent through a
 * device or a follower, and the owner's follower is then brought up to date to see what was
 * booked. The last test is one long sequence in which every stage builds on what earlier ones left
 * waiting or decided.
 */
import { ErrorCode } from '@wire/errors';
import type { ChangeRecord } from '@wire/records';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { serve, type TestServer } from '../testing/serve';
import { follow, insert, openVenue, update, type Follower } from '../testing/venue';

let server: TestServer;
let bar: Awaited<ReturnType<typeof openVenue>>;

beforeAll(async () => {
    server = await serve();
    bar = await openVenue(server);
});
// The void matters: Vitest runs a function returned from beforeEach as cleanup, and a spy is
// itself a function.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => undefined));
afterAll(() => server.close());

const DAYS = ['2020-01-01 00:00:00', '2050-01-01 00:00:00'];
const now = () => Math.floor(Date.now() / 1000);

/** A sale with one product, made at a moment in seconds since 1970. */
function sale(number: number, price: number, made: number): ChangeRecord[] {
    const { place, product } = bar;
    // Number 2 becomes T00000002; inBooks cuts off the letter and turns the rest back into 2.
    const invceno = `T${String(number).padStart(8, '0')}`;
    const ticket = insert('TICKET', { place, status: 'PD', payment: 'PAYCASH', price, series: 'S0badcafe', invceno });
    const unit = insert('TICKETPRODUCT', { product, price, charge: price, status: 'AC' }, { ticket: ticket.relation });
    const amounts = { total: price, base: price, rate: 0, taxes: 0 };
    const bill = { reason: 'F', series: 'S0badcafe', invoice: invceno, ...amounts };
    const record = insert('TICKETCHANGE', bill, { ticket: ticket.relation });
    // The ticket stays first, because tests take it out by position to alter it or send it alone.
    return [ticket, unit, record].map(change => ({ ...change, made, place }));
}

/** What the owner sees of the sales with these numbers. */
async function inBooks(...numbers: number[]) {
    await bar.owner.catchUp();
    // A number that was not booked is simply absent, so an empty result means none of them
    // arrived.
    const sold = bar.owner.all('TICKET').filter(({ invceno }) => numbers.includes(Number(String(invceno).slice(1))));
    return sold.map(({ status, price, products }) => [status, price, products!.length]);
}

async function employ(): Promise<{ waiter: Follower; dismiss(): Promise<unknown> }> {
    // Looked up only when dismiss runs: it takes the first active row the owner's follower holds
    // then, and throws if there is none.
    const staff = () => bar.owner.all('STAFF').find(({ status }) => status === 'AC')!;
    return {
        waiter: await follow(server, 'waiter@zentabo.example', { place: bar.place }),
        dismiss: () => bar.owner.sync(update('STAFF', staff().objid, { status: 'DE' })),
    };
}

it('what colleagues have left on a device arrives in their name, from staff alone and from that device alone', async () => {
    const { waiter } = await employ();
    const { place, owner } = bar;
    const changes = sale(1, 7.2, now());
    const { session, name } = waiter.device;
    const left = { session, changes };
    await waiter.device.ask('login/logout.php');

    const colleague = server.device(name);
    await colleague.login('owner@zentabo.example');
    // The same session and changes fail here because the owner asks from another device than the
    // one they were left on.
    expect(await owner.device.ask('device/changes.php', { place }, left)).toMatchObject({
        errorcode: ErrorCode.InvalidParameters,
    });
    expect(await colleague.ask('device/changes.php', { place }, left)).toMatchObject({ errorcode: 0, refused: [] });
    // The answer may have been lost.
    await colleague.ask('device/changes.php', { place }, left);
    // The changes were sent twice, yet there is one sale with one product.
    expect(await inBooks(1)).toEqual([['PD', '7.20', 1]]);
    const { reglog, header } = await owner.device.ask('place/ticketlog.php', { place, ini: DAYS[0], end: DAYS[1] });
    const own = waiter.all('SESSION').find(({ id }) => id === session)!.objid;
    // A single entry, under the waiter's session although the colleague sent it.
    expect(reglog.map((entry: unknown[]) => entry[header.indexOf('session')])).toEqual([own]);
});

it('a whole evening that a colleague has left arrives at once', async () => {
    const { waiter } = await employ();
    // 60 sales of three changes each make 180 changes in one request, numbered 100 to 159.
    const evening = Array.from({ length: 60 }, (_, at) => sale(100 + at, 7.2, now())).flat();
    const left = { session: waiter.device.session, changes: evening };
    expect(await waiter.device.ask('device/changes.php', { place: bar.place }, left)).toMatchObject({
        errorcode: 0,
        refused: [],
    });
});

it('the owner decides about what somebody sends who was removed, whenever they say that it was made', async () => {
    const { waiter, dismiss } = await employ();
    const { owner, place, product } = bar;
    const open = insert('TICKET', { place, status: 'AC', price: 9 });
    const unit = insert('TICKETPRODUCT', { product, price: 9, charge: 9, status: 'AC' }, { ticket: open.relation });
    // The order is booked before the dismissal, so the later changes can name it by its id.
    await owner.sync(open, unit);
    const order = owner.idOf(open);
    await dismiss();
    const cash = insert('CASHCHANGE', { place, concept: 'Hielo', amount: '-100' });
    const paid = update('TICKET', order, { status: 'PD', payment: 'PAYCASH' });
    const dropped = update('TICKET', order, { status: 'DE' });
    // Dated an hour back, before the dismissal, which must not get them through.
    for (const change of [cash, dropped]) await waiter.sync({ ...change, made: now() - 3600 });
    const waiting = () => owner.device.ask('place/refusedlst.php', { place }).then(({ refused }) => refused);
    // There is nothing to sell in these.
    expect(await waiting()).toEqual([]);
    await waiter.sync({ ...paid, made: now() - 3600 });
    await owner.catchUp();
    expect(owner.all('CASHCHANGE')).toEqual([]);
    expect(owner.rows.get(`TICKET${order}`)).toMatchObject({ status: 'AC', payment: null });
    const decide = ({ id }: { id: string }, accept: number) =>
        owner.device.ask('place/refused.php', { place, id, accept });
    const [asked] = await waiting();
    // The payment change carries no price, so the 9 comes from the order it refers to.
    expect(asked.orders).toMatchObject([{ price: 9 }]);
    await decide(asked, 0);

    // Takes in everything so far, so that the STAFF row expected below must come from the next
    // sending.
    await owner.catchUp();
    await waiter.sync(...sale(2, 7.2, now() - 3600), ...sale(3, 4.1, now()));
    expect(waiter.last).toMatchObject({ errorcode: 0, updates: [], undecided: true });
    // Two sales of three changes each, one dated before the dismissal and one after: all 6 are
    // held back alike.
    expect(waiter.last.refused).toHaveLength(6);
    expect(await waiter.catchUp()).toEqual([]);
    expect(waiter.last.errorcode).not.toBe(0);
    // By this a page of the owner that is open hears of them.
    expect((await owner.catchUp()).map(({ table }) => table)).toContain('STAFF');
    expect(await inBooks(2, 3)).toEqual([]);

    const [kept, ...others] = await waiting();
    expect(others).toEqual([]);
    // Both sales sent together form one entry, so a single decision books them both.
    expect(kept.orders).toEqual([
        { number: 'T00000002', price: 7.2 },
        { number: 'T00000003', price: 4.1 },
    ]);
    await decide(kept, 1);
    expect(await waiting()).toEqual([]);
    expect(await inBooks(2, 3)).toEqual([
        ['PD', '7.20', 1],
        ['PD', '4.10', 1],
    ]);
    expect(await waiter.device.ask('place/refusedlst.php', { place })).not.toMatchObject({ errorcode: 0 });

    const [ticket] = sale(4, 1, now());
    // Six million characters of comment are too much to be kept for a decision, so nothing is left
    // waiting.
    await waiter.sync({ ...ticket, entrynfo: { ...ticket.entrynfo, comments: 'x'.repeat(6_000_000) } });
    expect(await waiting()).toEqual([]);

    const [broken, ...parts] = sale(6, 2.2, now());
    await waiter.sync({ ...broken, entrynfo: { ...broken.entrynfo, account: '999999' } }, ...parts);
    await waiter.sync(...sale(7, 1.1, now()));
    await waiter.sync(update('USER', waiter.all('USER')[0].objid, { status: 'DE' }));
    const accept = async () => {
        const answers = await Promise.all((await waiting()).map((entry: { id: string }) => decide(entry, 1)));
        // Sorted so that the order in which entries are listed does not matter.
        return answers.map(({ errorcode }) => errorcode).sort();
    };
    expect(await accept()).toEqual([ErrorCode.Success, ErrorCode.Unapplicable]);
    expect(await inBooks(6, 7)).toEqual([['PD', '1.10', 1]]);
    // The entry that failed is still waiting and fails again, while the accepted one is gone.
    expect(await accept()).toEqual([ErrorCode.Unapplicable]);

    for (let number = 200; number < 320; number++) await waiter.sync(...sale(number, 1, now()));
    // 120 separate sendings must not leave 120 entries for the owner to go through.
    expect((await waiting()).length).toBeLessThan(100);
});
