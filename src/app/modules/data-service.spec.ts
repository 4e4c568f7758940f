/*
 * Runs the data service against a server of rows in memory and a simulated device whose disk
 * outlives a crash, and checks what users see and what the server ends up with. Each test begins
 * with a fresh server and device; it changes rows with server.Put, cuts the network through
 * `online`, and begins another run over the same disk with restart(). `data` and device.Run belong
 * to the present run, so objects taken from an earlier one are of no use after a restart.
 * Synchronization goes on in the background, which is why many checks wait instead of looking
 * once.
 */
import { filter, firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { venueZone } from './common/venue-clock';
import { dataService } from './data-service';
import type { EarlyAccess } from './guest/early-access';
import { AskWaiter } from './model/ask-waiter';
import { Product } from './model/product';
import type { Place } from './model/place';
import type { QrCode } from './model/qr-code';
import type { Ticket } from './model/ticket';
import { placeOrder } from './model/orders/ticket-actions';
import { storeService } from './store-service';
import { RowServer } from './sync/testing/row-server';
import { TestDevice } from './sync/testing/test-device';
import { viewService } from './view-service';

const SYNC = 'model/synchronize.php';

let server: RowServer;
let device: TestDevice;
let data: dataService;
let online: boolean;

/**
 * Begins a run on the present device. The injector is new and with it the services, so `data` is
 * replaced here; what carries over from the run before is what the disk holds.
 */
function start(access: 'LOGIN' | 'GUEST' | 'DEVRY' = 'LOGIN'): dataService {
    const { injector } = device.Start();
    data = injector.get(dataService);
    injector.get(viewService).Access = access;
    return data;
}

/**
 * Ends the run without any farewell to the server and begins the next. The service is destroyed
 * first, so that it doesn't go on beside its successor. The new run has the access 'LOGIN',
 * whatever the old one had; tests of guests therefore do these steps by hand.
 */
function restart(): dataService {
    data.ngOnDestroy();
    device.Crash();
    return start();
}

/**
 * Repeats the check every 10 ms until it stops throwing. After one second, the default of
 * vi.waitFor, the last error fails the test, so whatever is awaited here must come about within
 * that time.
 */
const until = (check: () => void | Promise<void>) => vi.waitFor(check, { interval: 10 });
/**
 * The type is the caller's word and is not checked against the table. Where the row may not have
 * arrived yet, the tests read the result with `?.`.
 */
const get = <T>(table: Parameters<dataService['GetByRef']>[0], objid: string) => data.GetByRef(table, objid) as T;
const view = () => device.Run.injector.get(viewService).View;
const loaded = () => until(() => expect(device.Run.sync.LoadStage).toBe(9));

beforeEach(() => {
    // With LOUD set in the environment the console stays as it is, to read what the services
    // report while a test fails.
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    online = true;
    server = new RowServer();
    // `online` is read at each request, not once: setting the variable cuts or restores the
    // network of a device that is already running. The rejection is a TypeError, as fetch gives
    // when there is no connection.
    device = new TestDevice((input, init) =>
        online ? server.Transport(input, init) : Promise.reject(new TypeError('offline')),
    );
    // Any other password gets a code that DoLogin turns into `false`; it does not reject then.
    server.answers.set('login/login.php', ({ body }) =>
        (body as { password: string }).password === '62a10bc9' ? { errorcode: 0, session: 's1' } : { errorcode: 2 },
    );
    // The session row carries the id that the login hands out, 's1', and leads to user 7; the
    // user's places lead to venue 1, and that to product 5 and table 4. References are ids as
    // strings. Product and table name their venue as well, so a test that adds such a row has to
    // fill both ends.
    server.Put('SESSION', '3', { id: 's1', status: 'AC', user: '7', qrcode: null });
    server.Put('USER', '7', { firstname: 'Ane', lang: 'es', waiter: ['8'], places: ['1'] });
    server.Put('STAFF', '8', { status: 'AC', user: '7', place: '1' });
    server.Put('PLACE', '1', { name: 'La Esquina', user: '7', products: ['5'], tables: ['4'] });
    server.Put('PRODUCT', '5', { name: 'Caña', status: 'AC', place: '1' });
    server.Put('QRCODE', '4', { status: 'AC', place: '1' });
    start();
});

afterEach(() => {
    data.ngOnDestroy();
    device.Crash();
});

/**
 * Logs in and enters venue 1. SetPlace may resolve before the screen has changed and before the
 * rows of the venue are complete, hence the two waits: tests read place.products right after this.
 * The place returned belongs to the present run only.
 */
async function enter(): Promise<Place> {
    await data.DoLogin('ane', 'secret');
    const place = get<Place>('PLACE', '1');
    await data.SetPlace(place);
    await until(() => expect(view()).toBe('PLACE'));
    await loaded();
    return place;
}

/**
 * Makes a product that the server doesn't know yet: no id, linked with its venue in both
 * directions, and not committed. A test can still change it before it goes out.
 */
function product(place: Place, name: string): Product {
    const made = new Product(null, data);
    made.name = name;
    made.place = place;
    place.AddChild('products', made);
    return made;
}

/** Until then a crash would lose what the device knows of the session. */
const remembered = () =>
    until(async () => expect(await device.Run.injector.get(storeService).RecoverToken()).toBeTruthy());

/** Until then a start without a network would not find the venue. */
const kept = () => until(() => expect([...device.disk.values.keys()].join()).toContain('ddbb_place_1'));

/**
 * What the server holds, not what the device shows. The rows of beforeEach count too: after one
 * new product there are 2 of PRODUCT, since 'Caña' was there before.
 */
const rows = (table: string) => [...server.rows.values()].filter(row => row.table === table);

describe('a login', () => {
    it('leads to the user and the venue, and a start of the application finds back to them', async () => {
        // A wrong password leaves the service ready for the next try. The third argument is true
        // in each test that logs in with a password and later expects DoStored to look for that
        // login.
        expect(await data.DoLogin('ane', 'wrong', true)).toBe(false);
        expect(await data.DoLogin('ane', 'secret', true)).toBe(true);
        expect(data.user?.fullname).toBe('Ane');
        expect(view()).toBe('USER');
        await data.SetPlace(get<Place>('PLACE', '1'));
        await until(() => expect(view()).toBe('PLACE'));
        await loaded();
        expect(data.place?.products.map(({ name }) => name)).toEqual(['Caña']);

        // Only when the venue is on the disk may the network go. The next run can't ask the server
        // for anything, so the login and the name 'La Esquina' must both come from the device.
        await kept();
        online = false;
        restart();
        expect(await data.DoStored()).toBe(true);
        await until(() => expect(data.place?.name).toBe('La Esquina'));
    });

    it('hangs the clock of the venue over the screens, wherever the device is', async () => {
        server.Put('ADDRESS', '9', { timezone: 'Atlantic/Canary' });
        // Put merges into the row: the name, products and tables from beforeEach stay, and only
        // the address is added. The zone is reached through that address, from the venue to row 9.
        server.Put('PLACE', '1', { address: '9' });
        await enter();
        expect(venueZone()).toBe('Atlantic/Canary');
    });

    it('is kept after a registration: nobody can log in where a new bar has no network', async () => {
        // A registration is answered with a session at once, so login.php has no part in this.
        // DoRegister isn't told to keep the session, and yet DoStored finds it after the restart.
        server.answers.set('login/register.php', () => ({ errorcode: 0, session: 's1' }));
        expect(await data.DoRegister('ane', 'secret')).toBe(true);
        await data.SetPlace(get<Place>('PLACE', '1'));
        await loaded();
        await kept();
        online = false;
        restart();
        expect(await data.DoStored()).toBe(true);
        await until(() => expect(data.place?.name).toBe('La Esquina'));
    });

    it('of staff asks the browser to keep what is stored', async () => {
        const persist = vi.fn(async () => true);
        vi.stubGlobal('navigator', { storage: { persisted: async () => false, persist } });
        // The failed login comes first, to show that the browser is asked only after one that
        // succeeds.
        await data.DoLogin('ane', 'wrong');
        expect(persist).not.toHaveBeenCalled();
        await data.DoLogin('ane', 'secret');
        await until(() => expect(persist).toHaveBeenCalledOnce());
        vi.unstubAllGlobals();
    });

    it('signs what waits for it once the venue has loaded, and whenever the network is back', async () => {
        await data.DoLogin('ane', 'secret');
        const place = get<Place>('PLACE', '1');
        // The getter is replaced on this one object, so it must happen before SetPlace looks at
        // the venue. Repair is replaced as well: the test counts its calls and signs nothing.
        vi.spyOn(place, 'SendBAIEnabled', 'get').mockReturnValue(true);
        const repair = vi.spyOn(data.documents, 'Repair').mockResolvedValue();
        await data.SetPlace(place);
        await until(() => expect(repair).toHaveBeenCalledTimes(1));
        online = false;
        // The service must have noticed the cut before the network returns. If `online` went off
        // and on at once, there might be no change to react to, and the second call would not
        // come.
        await until(() => expect(device.Run.injector.get(viewService).IsOnline).toBe(false));
        online = true;
        await until(() => expect(repair).toHaveBeenCalledTimes(2));
        await data.SetPlace(null);
    });

    it('shows the venues that came to the user since the device was used last', async () => {
        await data.DoLogin('ane', 'secret', true);
        await remembered();
        // Between these changes and the restart there is no await, so the old run has no chance to
        // fetch them. The new run begins with what it knew, one venue, and must learn of the
        // second by itself.
        server.Put('PLACE', '2', { name: 'El Puerto', user: '7' });
        server.Put('USER', '7', { places: ['1', '2'] });
        restart();
        expect(await data.DoStored()).toBe(true);
        await until(() => expect(data.user?.places.map(({ name }) => name)).toEqual(['La Esquina', 'El Puerto']));
    });

    it('fails when the session cannot be loaded, and leaves room for the next try', async () => {
        // Only intervals are faked. Promises and setTimeout go on in real time, so the requests
        // proceed while the loop below lets long stretches of interval time pass.
        vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
        try {
            server.answers.set(SYNC, () => {
                throw new TypeError('no answer');
            });
            // The rejection becomes a value at once. The promise may fail while the test is still
            // waiting for something else, and without the catch it would then count as unhandled.
            const login = data.DoLogin('ane', 'secret').catch(error => error);
            await until(() => expect(server.CallsTo(SYNC).length).toBeGreaterThan(0));
            online = false;
            await until(() => {
                // Each try moves the faked intervals on by ten seconds, until the service has
                // given up the session.
                vi.advanceTimersByTime(10_000);
                expect(data.session).toBeNull();
            });
            expect(await login).toEqual({ status: 0 });
            online = true;
            // Without an entry of its own the path is answered by the row server again.
            server.answers.delete(SYNC);
            await until(async () => expect(await data.DoLogin('ane', 'secret')).toBe(true));
            expect(data.user?.fullname).toBe('Ane');
        } finally {
            vi.useRealTimers();
        }
    });

    it('of a guest leads to the table', async () => {
        start('GUEST');
        server.answers.set('guest/access.php', ({ body }) =>
            (body as { auth: string }).auth === 'key' ? { errorcode: 0, session: 's2' } : { errorcode: 2 },
        );
        // This session has no user. It names table 4 instead, and the table leads to the venue,
        // which is how data.place is found without a login.
        server.Put('SESSION', '9', { id: 's2', status: 'AC', user: null, qrcode: '4' });
        expect(await data.DoAccess('4', 'other')).toBe(false);
        expect(await data.DoAccess('4', 'key')).toBe(true);
        expect(data.qrcode?.objid).toBe('4');
        expect(data.place?.name).toBe('La Esquina');
        expect(data.serial).toBe('00000000');
    });

    describe('of a guest whose page has asked for a session while it loaded', () => {
        // Plays the page that has asked for access before the application runs. The promise in
        // `answer` holds the session and the first rows; `asked` replaces parts of this, to make
        // it unusable. Each session gets a row of its own: 's2' becomes row 92 and 's3' row 93.
        async function arrive(asked: Partial<EarlyAccess> = {}, session = 's2') {
            start('GUEST');
            server.Put('SESSION', session.replace('s', '9'), { id: session, status: 'AC', user: null, qrcode: '4' });
            // Timestamp 0 asks for everything from the beginning. The same load serves for SESSION
            // and QRCODE below.
            const all = await server.Transport(`http://localhost/zbo-server/${SYNC}?timestamp=0`, { body: '[]' });
            const load = { ...(await all.json()), expired: false };
            const answer = Promise.resolve({ errorcode: 0, session, first: { SESSION: load, QRCODE: load } });
            const own = await device.Run.sync.GetDeviceId();
            globalThis.zboEarlyAccess = { device: own, table: '4', auth: 'key', answer, ...asked };
            server.answers.set('guest/access.php', () => ({ errorcode: 0, session }));
            // The request for the rows above went through the same server and was noted there.
            // Emptied here, the list holds only what the application asks by itself.
            server.calls.length = 0;
            expect(await data.DoAccess('4', 'key')).toBe(true);
            await until(() => expect(data.place?.name).toBe('La Esquina'));
        }

        it('needs no other, nor its first rows, and hears of what comes after them', async () => {
            await arrive();
            await loaded();
            expect(server.CallsTo('guest/access.php')).toEqual([]);
            server.Put('PLACE', '1', { name: 'La Plaza' });
            await until(() => expect(data.place?.name).toBe('La Plaza'));
            // The first rows came with the early answer, so asking from 0 would load them a second
            // time. That 'La Plaza' arrives shows that the later requests still begin early enough
            // to miss nothing.
            const asked = server.CallsTo(SYNC).map(({ query }) => query.get('timestamp'));
            expect(asked).not.toContain('0');
        });

        it.each([
            [1, 'goes out', 1],
            [9, 'stays out', 0],
        ])('what they could not send %i hours before %s', async (hours, _what, calls) => {
            // The request for the waiter is committed without a network and so stays among the
            // changes on the disk. The run is then ended by hand, because restart() would not come
            // back as a guest.
            await arrive();
            await loaded();
            online = false;
            await Object.assign(new AskWaiter(null, data), { qrcode: data.qrcode, status: 'AC' }).DoCommit();
            data.ngOnDestroy();
            device.Crash();
            for (const [key, text] of device.disk.values) {
                // `made` counts seconds, so 9 hours take 9 * 3600 = 32400 from it. The disk is
                // edited while no run is alive, and the next one reads the request as that much
                // older.
                const earlier = (_: string, made: string) => `"made":${Number(made) - hours * 3600}`;
                device.disk.values.set(key, text.replace(/"made":(\d+)/g, earlier));
            }
            online = true;
            await arrive({}, 's3');
            await loaded();
            // The list of changes becomes empty in both cases, by sending or by dropping. Only the
            // rows on the server tell which: one after an hour, none after nine. The new session
            // 's3' shows that a recent change outlives the session in which it was made.
            await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
            expect(rows('ASKWAITER')).toHaveLength(calls);
        });

        it.each([
            ['the answer was lost', { answer: Promise.resolve(null) }],
            ['the phone has another name than the page thought', { device: 'other' }],
        ])('asks again when %s', async (_why, asked) => {
            await arrive(asked);
            expect(server.CallsTo('guest/access.php')).toHaveLength(1);
        });
    });
});

describe('a logout', () => {
    it('uploads what is pending and ends the session on the server', async () => {
        const place = await enter();
        // The watch must be set before the logout, since it hears only what is released
        // afterwards.
        const { released } = watchRelease();
        await product(place, 'Gilda').DoCommit();
        expect(await data.DoLogout()).toBe(true);
        expect(rows('PRODUCT')).toHaveLength(2);
        expect(server.CallsTo('login/logout.php').map(({ query }) => query.get('session'))).toEqual(['s1']);
        expect(released()).toBe(true);
        expect(data.user).toBeNull();
    });

    it('works without a network: nobody is logged in at the next start, and the server hears of it later', async () => {
        await data.DoLogin('ane', 'secret', true);
        const { released } = watchRelease();
        online = false;
        expect(await data.DoLogout()).toBe(true);
        expect(released()).toBe(true);
        // The logout is over before the network returns, so word of it had to wait on the disk.
        // The next run finds no login there, and still tells the server which session has ended.
        online = true;
        restart();
        expect(await data.DoStored()).toBe(false);
        await until(() => expect(server.CallsTo('login/logout.php')).toHaveLength(1));
        expect(server.CallsTo('login/logout.php')[0].query.get('session')).toBe('s1');
    });

    it('that the server has not heard of comes before the next login, which it would end as well', async () => {
        await data.DoLogin('ane', 'secret');
        online = false;
        await data.DoLogout();
        restart();
        const isOnline = () => device.Run.injector.get(viewService).IsOnline;
        // Both states are awaited: the new run has to know that it was offline and that it is
        // online again before the login below. The expected calls then show the kept logout
        // between the two logins.
        await until(() => expect(isOnline()).toBe(false));
        online = true;
        await until(() => expect(isOnline()).toBe(true));
        await data.DoLogin('ane', 'secret');
        restart();
        const calls = server.calls.map(({ path }) => path).filter(path => /login|logout/.test(path));
        expect(calls).toEqual(['login/login.php', 'login/logout.php', 'login/login.php']);
    });

    // Listens to the run that is present when it is called. The result is a function because a
    // plain boolean would be copied when the caller takes it apart, and would stay false.
    function watchRelease() {
        let released = false;
        device.Run.sync.OnReleased.subscribe(() => (released = true));
        return { released: () => released };
    }
});

describe('an order that was not sent', () => {
    const HOUR = 3600_000;
    const inCarts = () => data.place!.cart.flatMap(({ products }) => products.map(({ product }) => product?.name));
    // The text of the stored carts as it lies on the disk. It is '' as long as nothing was written
    // and '[]' once an empty list was written, so waiting for '[]' also proves that a write has
    // taken place.
    const stored = () => [...device.disk.values].find(([key]) => key === 'zbo-stored-carts')?.[1] ?? '';

    // Composes an order for table 4 and leaves it in the cart, unsent. Carts are written a little
    // later by themselves; without the wait a crash right after this could lose the order.
    async function order(): Promise<Ticket> {
        const place = await enter();
        const cart = place.CreateTicket(get<QrCode>('QRCODE', '4'));
        cart.CartAdd(cart.ToCart(place.products[0], []));
        await until(() => expect(stored()).toContain(cart._uuid));
        return cart;
    }

    it('is in the cart again after a crash, for who composed it and for eight hours', async () => {
        await order();
        restart();
        await enter();
        await until(() => expect(inCarts()).toEqual(['Caña']));
        expect(data.place!.cart[0].qrcode?.objid).toBe('4');

        // Session 3 now belongs to user 77, on the same device and in the same venue. What user 7
        // composed must not appear in the cart of somebody else.
        restart();
        server.Put('SESSION', '3', { user: '77' });
        server.Put('USER', '77', { firstname: 'Iker', places: ['1'] });
        await enter();
        await until(() => expect(stored()).toContain('USER@7'));
        expect(inCarts()).toEqual([]);

        restart();
        server.Put('SESSION', '3', { user: '7' });
        // The time in the stored text is set back by nine hours, one more than the limit. It has
        // to happen before the venue is entered; then the order stays out of the cart and the
        // stored list becomes empty.
        device.disk.values.set('zbo-stored-carts', stored().replace(/"at":\d+/, `"at":${Date.now() - 9 * HOUR}`));
        await enter();
        await until(() => expect(stored()).toBe('[]'));
        expect(inCarts()).toEqual([]);
    });

    it('is there once for who has been at another venue and comes back', async () => {
        server.Put('PLACE', '2', { name: 'El Puerto', user: '7' });
        server.Put('USER', '7', { places: ['1', '2'] });
        await order();
        await data.SetPlace(get<Place>('PLACE', '2'));
        const other = data.place!.CreateTicket(null);
        other.comments = 'sin gluten';
        await until(() => expect(stored()).toContain(other._uuid));
        // The text is remembered so that a new write after the return can be noticed. Checked at
        // once, the cart might be looked at before a second copy had any chance to appear.
        const before = stored();
        await data.SetPlace(get<Place>('PLACE', '1'));
        await until(() => expect(stored()).not.toBe(before));
        expect(inCarts()).toEqual(['Caña']);
    });

    it('is kept no longer than until it is sent, also when somebody leaves the venue meanwhile', async () => {
        // Not awaited: the venue is left while the commit is still under way, so the commit can't
        // count on data.place until its end.
        const sent = placeOrder(await order()).DoCommit();
        await data.SetPlace(null);
        expect(await sent).toBe(true);
        await until(() => expect(stored()).toBe('[]'));
    });

    it('is either in the cart or among the changes, whenever the device dies while it is sent', async () => {
        const { _uuid: sent } = await order();
        // The true method is kept before the spy takes its place; the slow version below still has
        // to write with it.
        const { set } = device.disk;
        const isIn = (name: string) => device.disk.getItem(`zbo-stored-${name}`)?.includes(sent);
        const seen = new Set<string>();
        // Notes where the order is at this moment, as the names of the places joined by commas. An
        // empty text would mean that a crash now loses it, and 'cart,changes' that it would come
        // back twice.
        const look = () => {
            const where = { cart: isIn('carts'), changes: isIn('syncdata'), server: rows('TICKET').length > 0 };
            seen.add(
                Object.entries(where)
                    .flatMap(([name, isThere]) => (isThere ? name : []))
                    .join(),
            );
        };
        vi.spyOn(device.disk, 'set').mockImplementation(async entries => {
            // A slow disk, and a fast network.
            await new Promise(resolve => setTimeout(resolve, 400));
            // Looking before and after each write covers the states in which a dying device could
            // leave its disk.
            look();
            await set.call(device.disk, entries);
            look();
        });
        await placeOrder(data.place!.cart[0]).DoCommit(false);
        // Whether a write still happens after the server has the order depends on timing, so this
        // state may be missing and is taken out. The set keeps the order of insertion: first the
        // cart alone, then the changes alone.
        seen.delete('changes,server');
        expect([...seen]).toEqual(['cart', 'changes']);
    });

    it('is in the cart again when the device dies while a change of it is being signed', async () => {
        // The order goes out completely first, which empties the stored carts. What follows
        // changes an order already sent, by way of a copy that is put into the cart.
        const ticket = placeOrder(await order());
        await ticket.DoCommit(true);
        await until(() => expect(stored()).toBe('[]'));
        const { place } = data;
        const copy = ticket.Copy();
        place!.AddCart(copy);
        copy.CartAdd(copy.ToCart(place!.products[0], []));
        await until(() => expect(stored()).toContain(copy._uuid));

        let sign!: () => void;
        // The next call of LogTicketAction hangs until sign() is called. That holds the commit of
        // the copy halfway, for as long as the test needs to store something else.
        vi.spyOn(data, 'LogTicketAction').mockReturnValueOnce(new Promise(resolve => (sign = resolve)));
        const isSent = placeOrder(copy).DoCommit(false);
        // Another order is composed meanwhile, and kept as well.
        const other = place!.CreateTicket(null);
        other.comments = 'sin gluten';
        await until(() => expect(stored()).toContain(other._uuid));
        // Storing the other order writes the whole list anew. The copy must still be in it,
        // because its change isn't finished and a crash now would leave no other trace of it.
        expect(stored()).toContain(copy._uuid);
        sign();
        await isSent;
        expect(stored()).not.toContain(copy._uuid);
    });

    it('does not come back as a second one when its change was sent while something else was being saved', async () => {
        const ticket = placeOrder(await order());
        await ticket.DoCommit(true);
        const { place } = data;
        const copy = ticket.Copy();
        place!.AddCart(copy);
        copy.CartAdd(copy.ToCart(place!.products[0], []));
        await until(() => expect(stored()).toContain(copy._uuid));
        // The commit takes place inside an open transaction, so its change leaves together with
        // that. Once InTransaction has resolved, the copy must be out of the stored carts already:
        // nothing waits here.
        await data.InTransaction(async () => void (await placeOrder(copy).DoCommit(false)));
        expect(stored()).not.toContain(copy._uuid);
    });

    it('does not come back when the disk was full while it was sent', async () => {
        await order();
        // Each write fails from here on, so the disk still shows the old cart although the order
        // itself goes to the server.
        const disk = vi.spyOn(device.disk, 'set').mockRejectedValue(new Error('QuotaExceededError'));
        await placeOrder(data.place!.cart[0]).DoCommit(true);
        // Until then its cart would be stored again by itself.
        await new Promise(resolve => setTimeout(resolve, 300));
        disk.mockRestore();
        // An unrelated change gives the device a reason to write once more, now that the disk
        // works again. With that the cart left behind must go as well.
        data.place!.name = 'El Puerto';
        await data.place!.DoCommit(true);
        await until(() => expect(stored()).toBe('[]'));
    });

    it('is there once after a restart without a network, also when the device died just after the answer', async () => {
        const cart = await order();
        await data.DoLogin('ane', 'secret', true);
        const { set } = device.disk;
        // As soon as the server has the ticket, writes of the changes hang for good, while other
        // writes still pass. The disk is left with a change that looks unsent beside a venue that
        // may already list the ticket.
        vi.spyOn(device.disk, 'set').mockImplementation(async entries => {
            // It dies before the changes are written anew.
            const isTaken = rows('TICKET').length > 0 && entries.some(([key]) => key.includes('syncdata'));
            await (isTaken ? new Promise(() => undefined) : set.call(device.disk, entries));
        });
        await placeOrder(cart).DoCommit(true);
        server.Put('PLACE', '1', { tickets: rows('TICKET').map(({ objid }) => objid) });
        await until(() => expect(data.place!.tickets[0].objid).toBeTruthy());
        // Half a second for the other writes, so that the venue can reach the disk together with
        // its ticket.
        await new Promise(resolve => setTimeout(resolve, 500));
        online = false;
        restart();
        await data.DoStored();
        await loaded();
        // The next run meets the ticket twice, as a pending change and as a row of the venue, and
        // must see that both are one.
        expect(data.place!.tickets).toHaveLength(1);
    });

    it('is not there a second time once it has been sent', async () => {
        const cart = await order();
        // The text with the cart in it is put back after the commit, so that the disk holds the
        // order both in the cart and among the changes. The next run must trust the change: it
        // empties the cart and sends the order once.
        const before = stored();
        online = false;
        expect(await placeOrder(cart).DoCommit()).toBe(true);
        // The page ended before the cart was written.
        device.disk.values.set('zbo-stored-carts', before);
        online = true;
        restart();
        await enter();
        await until(() => expect(stored()).toBe('[]'));
        expect(inCarts()).toEqual([]);
        await until(() => expect(rows('TICKET')).toHaveLength(1));
    });
});

describe('a commit', () => {
    it('that is refused leaves the changes with their objects, and says so', async () => {
        const place = await enter();
        const parent = product(place, 'Group');
        const child = product(place, 'Gilda');
        // The child points to a parent that has no id yet and isn't part of this commit, so the
        // server could not resolve the reference. DoCommit answers false, and the child stays
        // marked for insertion. Once the parent has been committed, the same call succeeds.
        child.parent = parent;
        expect(await child.DoCommit()).toBe(false);
        expect(child.ToInsert).toBe(true);
        await parent.DoCommit();
        expect(await child.DoCommit(true)).toBe(true);
        await until(() => expect(child.objid).toBeTruthy());
        expect(rows('PRODUCT')).toHaveLength(3);
    });

    it('is not overtaken by an earlier one of the same object that takes longer', async () => {
        const place = await enter();
        const made = product(place, 'Gilda');
        let read!: (content: string) => void;
        // The first commit hangs while it reads the picture. The second one, of another product,
        // refers to the unfinished object as its parent; it has to wait, or it would be refused as
        // having a parent that isn't on its way.
        vi.spyOn(data, 'ReadPicture').mockReturnValueOnce(new Promise(resolve => (read = resolve)));
        made.photo = 'blob:picture';
        const first = made.DoCommit();
        const other = get<Product>('PRODUCT', '5');
        other.parent = made;
        const second = other.DoCommit();
        read('cGljdHVyZQ==');
        expect(await Promise.all([first, second])).toEqual([true, true]);
    });

    it('is not undone by an older row that had come and not been applied yet', async () => {
        const [beer] = (await enter()).products;
        online = false;
        // Lays a row among those that have come but are not applied. It holds the old name 'Caña'
        // beside the new description. The change made here must win for the name, while the
        // description is still taken over.
        void device.Run.sync.Pending.Concat([server.Put('PRODUCT', '5', { description: 'Cold' })]);
        beer.name = 'Cerveza';
        expect(await beer.DoCommit()).toBe(true);
        await until(() => expect(device.Run.sync.Pending.Length).toBe(0));
        expect([beer.name, beer.description]).toEqual(['Cerveza', 'Cold']);
    });

    it('of an order that has changed again before its answer came takes in what a colleague has put onto it', async () => {
        await enter();
        server.Put('TICKET', '60', { place: '1', status: 'AC' });
        await until(() => expect(get<Ticket>('TICKET', '60')?.IsLoaded).toBe(true));
        const ticket = get<Ticket>('TICKET', '60');
        // Waits for the first request that carries changes; an empty list is left to the server's
        // usual answer, which `undefined` stands for. Before that answer is given, a colleague's
        // line is added and the ticket is changed and committed again here.
        server.answers.set(SYNC, async ({ body }) => {
            if (!(body as unknown[]).length) return undefined;
            // The next answer does not come.
            server.answers.set(SYNC, () => new Promise(() => undefined));
            server.Put('TICKETPRODUCT', '61', { ticket: '60', status: 'AC' });
            server.Put('TICKET', '60', { products: ['61'] });
            ticket.comments = 'sin hielo';
            await ticket.DoCommit(false);
            return undefined;
        });
        ticket.comments = 'con hielo';
        await ticket.DoCommit(false);
        await until(() => expect(ticket.products).toHaveLength(1));
        expect(ticket.comments).toBe('sin hielo');
    });

    it('takes the answer of the server, also when that comes before a slow disk has stored what was sent', async () => {
        await enter();
        server.Put('TICKET', '60', { place: '1', status: 'AC', flags: '00000' });
        await until(() => expect(get<Ticket>('TICKET', '60')?.IsLoaded).toBe(true));
        const ticket = get<Ticket>('TICKET', '60');
        // Earlier writes have to be finished first; from the next line on the disk doesn't answer
        // any more.
        await device.Run.sync.Changeset.Written;
        vi.spyOn(device.disk, 'set').mockReturnValue(new Promise(() => undefined));
        // `printed` is the first of the five flags: '00000' becomes '10000'. The commit isn't
        // awaited, as the write it starts has no end.
        ticket.printed = true;
        void ticket.DoCommit(false);
        await until(() => expect(server.rows.get('TICKET@60')!['flags']).toBe('10000'));
        // A colleague has served it before the server heard of this.
        server.Put('TICKET', '60', { flags: '10100' });
        // The third flag comes from the server and the first from here. The answer has to be
        // applied even though the device hasn't finished storing what it sent.
        await until(() => expect(ticket.flags).toBe('10100'));
    });

    it('has its answer when it is forced, also when the request before took it along', async () => {
        await enter();
        const table = get<QrCode>('QRCODE', '4');
        const request = Object.assign(new AskWaiter(null, data), { qrcode: table, status: 'AC' });
        table.AddChild('requests', request);
        const { sync } = device.Run;
        // Listens before the commit, and resolves at the first completed refresh after which the
        // server has the row. By then an ordinary request has taken the change along.
        const isTaken = firstValueFrom(sync.OnRefreshCompleted.pipe(filter(() => rows('ASKWAITER').length > 0)));
        await request.DoCommit();
        await isTaken;
        // There may be nothing left to send for this call. It must still not resolve before the
        // answer to that change has been applied, which InCommit shows.
        await sync.ForceRefresh();
        expect(request.InCommit).toBe(false);
    });

    it('is shown again after a crash, with all that it hangs on', async () => {
        await enter();
        await kept();
        online = false;
        const table = get<QrCode>('QRCODE', '4');
        const request = new AskWaiter(null, data);
        request.qrcode = table;
        request.status = 'AC';
        request.reason = 'PAYCASH';
        request.amount = 12.5;
        table.AddChild('requests', request);
        await request.DoCommit();

        restart();
        // There is no network for a login, so the token is put together from the session and the
        // id of the device. The request must then come from the changes on the disk, linked with
        // its table again.
        await data.DoToken(data._Token('s1', await device.Run.sync.GetDeviceId()));
        await until(() => expect(get<QrCode>('QRCODE', '4')?.requests).toHaveLength(1));
        const [shown] = get<QrCode>('QRCODE', '4').requests;
        expect(shown).toMatchObject({ reason: 'PAYCASH', amount: 12.5, status: 'AC', IsRecent: true });
        expect(shown.qrcode?.objid).toBe('4');

        online = true;
        await until(() => expect(shown.objid).toBeTruthy());
        // The object that was shown offline receives its id from the server. The row that comes
        // back must not become a second request beside it.
        expect(get<QrCode>('QRCODE', '4').requests).toEqual([shown]);
        expect(rows('ASKWAITER')).toHaveLength(1);
    });
});

describe('an order', () => {
    // Unlike the helper of the same name above, this one doesn't wait for the disk: it returns the
    // ticket placed but not committed.
    const order = (place: Place) => {
        const ticket = place.CreateTicket(get<QrCode>('QRCODE', '4'));
        ticket.isopen = true;
        ticket.CartAdd(ticket.ToCart(place.products[0], []));
        return placeOrder(ticket);
    };

    it('outlives its page, which ends while the server makes room for it, and is one order there', async () => {
        server.answers.set('device/newticket.php', () => new Promise(() => undefined));
        const place = await enter();
        await kept();
        // The commit is true although newticket.php has no answer: the order is kept on the
        // device, and the server has no row yet.
        expect(await order(place).DoCommit(false)).toBe(true);
        expect(rows('TICKET')).toEqual([]);

        restart();
        await data.DoToken(data._Token('s1', await device.Run.sync.GetDeviceId()));
        // newticket.php still hangs in this run. The order goes out nevertheless, under a number
        // drawn on the device, and as a single row.
        await until(() => expect(rows('TICKET')).toMatchObject([{ status: 'AC', invceno: 'T00000001' }]));
        expect(rows('TICKETPRODUCT')).toMatchObject([{ ticket: rows('TICKET')[0].objid, product: '5' }]);
    });

    it('holds up nobody who saves at the same time, on a network that hangs', async () => {
        server.answers.set('device/newticket.php', () => new Promise(() => undefined));
        const ticket = order(await enter());
        const saved = data.InTransaction(transaction => transaction.SendCommit(ticket));
        // The commit races against two seconds. If it waited for the server to make room, 'late'
        // would come first.
        const late = new Promise(resolve => setTimeout(() => resolve('late'), 2000));
        expect(await Promise.race([saved, late])).toBe(true);
    });

    it('goes out under the number that the server has for it', async () => {
        let answer!: (created: object) => void;
        server.answers.set('device/newticket.php', () => new Promise(resolve => (answer = resolve)));
        const ticket = order(await enter());
        // The commit resolves before the server has answered. Until it does, the change is held
        // back even from a forced refresh, so there is neither a row nor an order number.
        expect(await ticket.DoCommit(false)).toBe(true);
        const forced = device.Run.sync.ForceRefresh();
        expect([rows('TICKET'), ticket.orderno]).toEqual([[], null]);
        // The server makes the row itself while it reserves the number. The change of the device
        // must then go onto row 70 and turn its status from 'PA' to 'AC', not add another row. Of
        // '20270101-5' the ticket shows the part behind the hyphen, '5'.
        server.Put('TICKET', '70', { status: 'PA', place: '1', orderno: '20270101-5' });
        answer({ errorcode: 0, ticket: { objid: '70', orderno: '20270101-5', series: null, invceno: null } });
        await forced;
        await until(() => expect(rows('TICKET')).toMatchObject([{ objid: '70', status: 'AC' }]));
        expect([ticket.objid, ticket.OrderNo]).toEqual(['70', '5']);
        expect(rows('TICKETPRODUCT')).toMatchObject([{ ticket: '70' }]);
    });
});

it('shows once what was sent before the venue was entered, though the network fails just then', async () => {
    const place = await enter();
    await kept();
    online = false;
    await product(place, 'Gilda').DoCommit();
    restart();
    online = true;
    await data.DoLogin('ane', 'secret');
    // The product has left the list of changes, while the venue on the disk dates from before it
    // was made. Entering without a network must join the two: 'Gilda' is neither missing nor there
    // twice.
    await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    await until(() => expect(rows('PRODUCT')).toHaveLength(2));
    online = false;
    await data.SetPlace(get<Place>('PLACE', '1'));
    await until(() => expect(data.place?.products.map(({ name }) => name)).toEqual(['Caña', 'Gilda']));
    await loaded();
    expect(data.place?.products).toHaveLength(2);
});

describe('a transaction', () => {
    it('sends its objects and everything committed meanwhile in one piece', async () => {
        const place = await enter();
        const handed: number[] = [];
        const commit = device.Run.sync.CommitChanges.bind(device.Run.sync);
        // Notes how many changes are handed over at each call and passes them on. The method is
        // bound, since it is called without its object here.
        device.Run.sync.CommitChanges = changes => (handed.push(changes.length), commit(changes));
        const transaction = await data.BeginTransaction();
        const [group, item, other] = ['Group', 'Gilda', 'Other'].map(name => product(place, name));
        item.parent = group;
        // Somebody else's commit during an open transaction resolves without waiting for Flush,
        // but its change goes out with the rest.
        await other.DoCommit();
        // The item is sent before the group it belongs to, and then once more by ForceCommit. The
        // transaction must sort this out: one call with three changes, not four, and no refusal
        // because of the parent.
        transaction.SendCommit(item);
        transaction.SendCommit(group);
        transaction.ForceCommit(item);
        expect(await transaction.Flush(true)).toBe(true);
        expect(handed).toEqual([3]);
        expect(rows('PRODUCT')).toHaveLength(4);
        expect(item.parent).toBe(group);
    });

    it('is held by one caller at a time, in the order in which they asked', async () => {
        const order: string[] = [];
        const first = await data.BeginTransaction();
        const others = ['second', 'third'].map(name =>
            data.InTransaction(async () => {
                order.push(name);
                // The first transaction has ended by now. Flushing it again must not free the
                // place that the present holder has, or 'third' would slip in before 'second
                // ends'.
                await first.Flush();
                order.push(`${name} ends`);
            }),
        );
        expect(order).toEqual([]);
        expect(await first.Flush()).toBe(true);
        await Promise.all(others);
        expect(order).toEqual(['second', 'second ends', 'third', 'third ends']);
    });

    it('closes when the work in it fails, without committing half of it', async () => {
        const place = await enter();
        const made = product(place, 'Gilda');
        const failed = data.InTransaction(transaction => {
            transaction.SendCommit(made);
            throw new Error('no');
        });
        await expect(failed).rejects.toThrow('no');
        // The object was handed over before the error, yet it is still marked for insertion. The
        // empty transaction that follows would wait for good if the failed one had kept its place.
        expect(made.ToInsert).toBe(true);
        expect(await data.InTransaction(() => undefined)).toBe(true);
    });
});

describe('numbers', () => {
    it('count on from what the server has seen and given, never twice', async () => {
        // The server has seen T up to 41, so the next is 42, filled up with zeros to eight digits.
        // It says nothing of F, which begins at 1.
        server.answers.set('device/getticket.php', () => ({ errorcode: 0, last: { T: 41, last: null } }));
        const place = await enter();
        expect(await data.NextInvoice('T')).toBe('T00000042');
        expect(await data.NextInvoice('F')).toBe('F00000001');
        const ticket = { objid: '90', orderno: '20270101-1', series: `S${data.serial}`, invceno: 'T00000050' };
        server.answers.set('device/newticket.php', () => ({ errorcode: 0, ticket }));
        // The series is this device's own, so the 50 given here moves its count on and the next
        // number is 51.
        expect(await data.CreateTicket({ _uuid: 'new', place, invoice: null })).toEqual(ticket);
        expect(await data.NextInvoice('T')).toBe('T00000051');
        // The device has gone on by itself: a number from before may stand on an invoice already.
        const reserved = await data.CreateTicket({ _uuid: 'new', place, invoice: null });
        // The same answer comes again, but 50 now lies behind the count of 51. Id and order number
        // are still good; series and invoice number are taken out, so that the number isn't used
        // twice.
        expect(reserved).toEqual({ ...ticket, series: null, invceno: null });
        const query = server.CallsTo('device/newticket.php')[0].query;
        expect([query.get('place'), query.get('invoice'), query.get('serial')]).toEqual(['1', '0', data.serial]);
    });

    it('do not keep the venue waiting on a network that hangs', async () => {
        server.answers.set('device/getticket.php', () => new Promise(() => undefined));
        const begin = performance.now();
        await enter();
        // Logging in and loading the venue are part of this time; the unanswered request for
        // numbers may delay them but not stop them.
        expect(performance.now() - begin).toBeLessThan(3_000);
    });

    it('that the server could not tell when the venue was chosen are asked for again', async () => {
        const last = { created: '01-01-2027', series: 'S1', invoice: 'T00000041', tbai: 'abc' };
        server.answers.set('device/getticket.php', () => {
            // The call being answered is already in the list, so a length of 1 means the first. It
            // fails, and the venue opens without numbers; they come with a later call.
            if (server.CallsTo('device/getticket.php').length === 1) throw new TypeError('no answer');
            return { errorcode: 0, last: { T: 41, last } };
        });
        const place = await enter();
        await until(async () => expect(await data.GetLastInvoice(place)).toEqual(last));
        expect(await data.NextInvoice('T')).toBe('T00000042');
    });

    it('are drawn for a ticket on its way though its venue is being left', async () => {
        const place = await enter();
        const series = `S${data.serial}`;
        // The 50 ms let the venue be left while the request is under way. The refusal then brings
        // no number, and the device must draw one itself for a venue that is no longer data.place.
        server.answers.set('device/newticket.php', async () => {
            await new Promise(resolve => setTimeout(resolve, 50));
            return { errorcode: 4 };
        });
        const ticket = place.CreateTicket(null);
        ticket.CartAdd(ticket.ToCart(place.products[0], []));
        ticket.status = 'AC';
        place.DelCart(ticket);
        const sent = ticket.DoCommit();
        await data.SetPlace(null);
        expect(await sent).toBe(true);
        expect([ticket.series, ticket.invceno]).toEqual([series, 'T00000001']);
    });

    it('chain each invoice to the one before in its own venue, except cancellations', async () => {
        const place = await enter();
        const change = { ticket: { place }, series: 'S1', invoice: 'T00000001', ticketbai: { sign: 'abc' } };
        // Month 2 is March. Half past midnight is a trap: east of Greenwich it is still the day
        // before in UTC, but the invoice must say 05-03-2024.
        const created = new Date(2024, 2, 5, 0, 30);
        // What was signed late may have been sold in a venue that its waiter has left.
        await data.SetPlace(null);
        data.SetLastInvoice({ ...change, reason: 'F', created });
        // With the reason 'C' the call leaves the last invoice as it was: 'T00000001' stays, and
        // 'R00000001' doesn't take its place in the chain.
        data.SetLastInvoice({ ...change, reason: 'C', created, invoice: 'R00000001' });
        const last = { created: '05-03-2024', series: 'S1', invoice: 'T00000001', tbai: 'abc', id: null };
        expect(await data.GetLastInvoice(place)).toMatchObject(last);
    });

    it('are refused before the server knows the venue', async () => {
        await data.DoLogin('ane', 'secret');
        // Place is imported as a type only at the top, so the class itself is loaded here. Made
        // with null it has no id under which numbers could be counted, and NextInvoice answers
        // null.
        const { Place: New } = await import('./model/place');
        await data.SetPlace(new New(null, data));
        expect(await data.NextInvoice('T')).toBeNull();
    });
});

it('hands a file to the user, or says why there is none', async () => {
    // `link` is declared one line further down. That works because the function is called only
    // later, during a download.
    vi.stubGlobal('document', { createElement: () => link });
    const link = { href: '', download: '', click: vi.fn() };
    try {
        server.answers.set('common/download.php', ({ query }) =>
            query.get('url') === 'menu.pdf' ? { errorcode: 0, base64: 'JVBERi0=' } : { errorcode: 3 },
        );
        const headers = { 'Content-Type': 'application/pdf' };
        expect(await data.Download('menu.pdf', 'menu.pdf', headers)).toBe(true);
        expect(link.download).toBe('menu.pdf');
        // The link holds a blob address. Node can turn it back into the blob, which shows that the
        // content was decoded and not just passed on.
        const file = await (await import('node:buffer')).resolveObjectURL(link.href)!.text();
        expect(file).toBe('%PDF-');
        await expect(data.Download('other.pdf', 'menu.pdf', headers)).rejects.toBeTruthy();
        online = false;
        // A data address carries its content along, so it works without the network. The two
        // clicks counted below belong to the two files; the refused one made none.
        expect(await data.Download(`data:application/pdf;base64,${btoa('%PDF-')}`, 'new.pdf', headers)).toBe(true);
        expect(link.download).toBe('new.pdf');
        expect(link.click).toHaveBeenCalledTimes(2);
    } finally {
        vi.unstubAllGlobals();
    }
});

describe('the shared catalogue', () => {
    // Entries are linked by `ref`: 'beer' names 'drinks' as its parent, and its second category
    // depends on the option 'big' of the first. 'unknown' exists nowhere, to see what becomes of
    // such a reference.
    const entries = [
        { ref: 'drinks', name: 'Drinks', isgroup: true },
        {
            ref: 'beer',
            name: 'Beer',
            parent: 'drinks',
            photo: 'beer.png',
            categories: [
                { name: 'Size', fixed: [1, 1], options: [{ ref: 'small', name: 'Small' }, { ref: 'big' }] },
                { name: 'Extra', options: [{ ref: 'lemon' }], depends: ['big', 'unknown'] },
            ],
            selects: [{ name: 'Cold', options: ['small'] }],
        },
        { ref: 'gone', name: 'Gone' },
    ];

    it('joins the venue, beside what the venue has made its own', async () => {
        server.answers.set('catalog/catalog.php', () => entries);
        // `ctgref` ties a product of the venue to an entry. 'Birra' replaces 'Beer' in the list,
        // whereas product 7, with the status 'DE', leaves the entry 'Gone' visible.
        server.Put('PRODUCT', '6', { name: 'Birra', status: 'AC', place: '1', ctgref: '1_beer' });
        server.Put('PRODUCT', '7', { name: 'Old', status: 'DE', place: '1', ctgref: '1_gone' });
        server.Put('PLACE', '1', { products: ['5', '6', '7'] });
        const place = await enter();
        expect(await data.catalog.DoLoad(place)).toBe(true);
        const listed = () => place.products.filter(({ IsCatalog }) => IsCatalog).map(({ name }) => name);
        expect(listed()).toEqual(['Drinks', 'Gone']);
        // The venue is left and entered again with the same object, which may still hold the
        // entries of the first load. The second load must not list them twice.
        await data.SetPlace(null);
        await data.SetPlace(place);
        expect(await data.catalog.DoLoad(place)).toBe(true);
        expect(listed()).toEqual(['Drinks', 'Gone']);

        const beer = get<Product>('PRODUCT', '6').Catalog!;
        expect(beer.photo).toMatch(/catalog\/image\/beer.png$/);
        expect(beer.parent?.name).toBe('Drinks');
        const [size, extra] = beer.categories;
        // `fixed` gives the least and the most; without it the least is 0.
        expect([size.fxmin, size.fxmax, extra.fxmin]).toEqual([1, 1, 0]);
        // The dependency leads to the very option object of the other category. The unknown
        // reference stays in the list, with null for its option.
        expect(extra.depends.map(({ option }) => option)).toEqual([size.options[1], null]);
        await place.DoCommit(true);
        // Still the three rows put there above: a commit of the venue doesn't send the shared
        // entries along.
        expect(rows('PRODUCT')).toHaveLength(3);
    });

    it('gives an item to the venue with its first change, and keeps the item as it was', async () => {
        server.answers.set('catalog/catalog.php', () => entries);
        const place = await enter();
        await data.catalog.DoLoad(place);
        const beer = place.products.find(({ name }) => name === 'Beer')!;
        // Setting a name is enough, without a commit: the object turns into a product of the venue
        // that waits to be inserted. Its Catalog keeps the entry under the old name.
        beer.name = 'Zurito';
        expect(beer.IsCatalog).toBe(false);
        expect(beer.Catalog?.name).toBe('Beer');
        expect(beer.ToInsert).toBe(true);
    });
});
