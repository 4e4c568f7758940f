/*
 * Runs `storeService` against in-memory stores and checks what survives a restart, a second tab, a
 * full disk or a cut-off write. A `Device` holds the disk and the small store, and each `start()`
 * builds a new service on them, so two runs share nothing but what was stored. A `Browser` adds
 * tabs and a common lock table, from which pages learn whether another page is still open. Before
 * each test `device` and `store` are made anew; the tests of cached rows replace `store` through
 * `restart()`, which must first wait for pending writes. Some tests reach private members by
 * bracket access, so renaming those breaks tests.
 */
import { Injector } from '@angular/core';
import type { ChangeRecord, UpdateRow } from '@wire/records';
import { toServerTime } from '@wire/time';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { StoredCart, StoredSlip, storeService } from './store-service';
import { MemoryDatabase, database, smallStore } from './store/database';
import { OpenPages, Pages, openPages } from './store/open-pages';
import { addressToken } from './store/page-address';

/** A browser with several tabs. */
class Browser {
    /**
     * Lock name to the page that holds it. An entry stays until `end()` of that page, whatever the
     * callback of the request returns.
     */
    private readonly _held = new Map<string, OpenPages>();

    /** Opens a page; the next one of the same tab comes with the same `tab`. */
    Open(tab = new MemoryDatabase()) {
        // Each page has its own event target, so a `pagehide` reaches this page and not its
        // neighbours.
        const window = new EventTarget();
        // Answers at once and never queues: a name that is taken gives `null`, as the Web Locks
        // API does for a request with `ifAvailable`. The options are ignored.
        const request = async (name: string, _: LockOptions, granted: (lock: Lock | null) => unknown) => {
            if (this._held.has(name)) return granted(null);
            // `page` is assigned further down, so this line may run only after the constructor of
            // `OpenPages` has returned.
            this._held.set(name, page);
            return granted({ name, mode: 'exclusive' });
        };
        const page = new OpenPages({ request: request as LockManager['request'] }, tab, window);
        // Frees the locks of this page without any event, like a page that is simply gone.
        // Removing entries of a `Map` during its `forEach` is allowed.
        const end = () => this._held.forEach((holder, name) => holder === page && this._held.delete(name));
        // `leave` only sends the event and keeps the locks, so a test can have a page that is
        // leaving but has not ended.
        return { page, tab, end, leave: () => window.dispatchEvent(new Event('pagehide')) };
    }
}

/** The disk of one device. Each `start()` is a new run of the application on it. */
class Device {
    readonly disk = new MemoryDatabase();
    readonly small = new MemoryDatabase();
    address: string | null = null;

    /**
     * Without pages `DrawNumber` has nobody to ask and takes the first number that its counter
     * gives.
     */
    start(pages: Pages | null = null): storeService {
        // A new injector for each run, since the service keeps caches, counters, staged lists and
        // its token in fields. These begin empty, while disk, small store and address carry over.
        return Injector.create({
            providers: [
                { provide: database, useValue: async () => this.disk },
                { provide: smallStore, useValue: this.small },
                { provide: addressToken, useValue: async (token: string | null) => void (this.address = token) },
                { provide: openPages, useValue: pages },
                { provide: storeService },
            ],
        }).get(storeService);
    }
}

/**
 * `fields` come last and so replace the defaults, `_actn` included. The id is stored as text,
 * which is why the tests of the order use ids of different length.
 */
const row = (objid: number, fields: Partial<UpdateRow> = {}, table = 'TICKET') =>
    ({ table, objid: String(objid), _actn: 'do_update', created: '', updated: '', ...fields }) as UpdateRow;
/**
 * The second argument is a count, not the last id: `many(2, 599)` gives the ids 2 to 600.
 */
const many = (from: number, count: number, fields?: Partial<UpdateRow>) =>
    Array.from({ length: count }, (_, at) => row(from + at, fields));
const change = (id: string) => ({ relation: { table: 'TICKET', _uuid: id } }) as unknown as ChangeRecord;

let device: Device;
let store: storeService;
beforeEach(() => {
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    device = new Device();
    // The constructor starts claiming and restoring without being awaited. A test that needs the
    // counters of an earlier run has to await `CountersRestored` itself.
    store = device.start();
});

describe('stored records', () => {
    it('have an order, its slips and the cart that it has left in one step, whatever is stored meanwhile', async () => {
        const [slip, later] = ['one', 'two'].map(id => ({ id }) as StoredSlip);
        const [sent, next] = ['a', 'b'].map(uuid => ({ uuid }) as StoredCart);
        await store.SetCarts([sent]);
        store.StageCarts([]);
        store.StageSlips([slip]);
        // Both lists are staged by now, so these calls only replace the staged ones and answer
        // true without writing. That is why the disk still shows `[sent]` and no slips below.
        await Promise.all([store.SetCarts([next]), store.SetSlips([slip, later])]);
        // Reads through a new run, because staged lists live only in the memory of the service
        // that staged them.
        const kept = async () => {
            const run = device.start();
            return [await run.GetChanges(), await run.GetCarts(), await run.GetSlips()];
        };
        expect(await kept()).toEqual([null, [sent], []]);
        // Takes the staged lists, empties the stage and hands them to `SetWith` together with the
        // changes, so the three lists appear on the disk together.
        await store.SetChanges([change('a')]);
        expect(await kept()).toEqual([[change('a')], [next], [slip, later]]);
    });

    it('reads what was asked to be written before, also after a removal', async () => {
        // Neither write is awaited: the read below has to come after both and give the later one.
        void store.SetChanges([change('a')]);
        void store.SetChanges([change('b')]);
        expect(await store.GetChanges()).toEqual([change('b')]);
        void store.ClearChanges();
        await store.SetChanges([change('c')]);
        expect(await device.start().GetChanges()).toEqual([change('c')]);
    });

    it('keeps the changes of two pages apart, and gives those of a page that has ended to the next', async () => {
        const browser = new Browser();
        const [one, two] = [browser.Open(), browser.Open()];
        const [first, second] = [device.start(one.page), device.start(two.page)];
        await first.SetChanges([change('a')]);
        expect(await second.GetChanges()).toBeNull();
        await second.SetChanges([change('b')]);
        expect(await first.GetChanges()).toEqual([change('a')]);
        two.end();
        const three = browser.Open();
        expect(await device.start(three.page).GetChanges()).toEqual([change('b')]);

        one.end();
        three.end();
        const last = device.start(browser.Open().page);
        const found = (await last.GetChanges()) ?? [];
        // One list of each ended page. After they are stored again with a third change the list
        // has 3 entries and not 5, so what was taken over is no longer found at its old place.
        expect(found).toHaveLength(2);
        await last.SetChanges([...found, change('c')]);
        expect(await last.GetChanges()).toHaveLength(3);
    });

    it('gives an open page what another one that was closed meanwhile has left behind, once', async () => {
        const browser = new Browser();
        const [one, two, three] = [browser.Open(), browser.Open(), browser.Open()];
        const [first, second, third] = [one, two, three].map(({ page }) => device.start(page));
        await first.SetChanges([change('a')]);
        await second.SetChanges([change('b')]);
        await third.SetChanges([change('c')]);
        // `keep` stores the page's own changes together with those left behind, as `AdoptChanges`
        // expects of its caller.
        const adopt = async (store: storeService, own: ChangeRecord[]) => {
            await store.AdoptChanges(left => store.SetChanges([...own, ...left]));
            return store.GetChanges();
        };
        expect(await adopt(first, [change('a')])).toEqual([change('a')]);
        two.end();
        expect(await adopt(first, [change('a')])).toEqual([change('a'), change('b')]);
        expect(await adopt(third, [change('c')])).toEqual([change('c')]);
        // With an empty own list, a call of `keep` with nothing left behind would store an empty
        // list. That `a` and `b` are still there shows that it is not called then.
        expect(await adopt(first, [])).toEqual([change('a'), change('b')]);
    });

    it('finds its changes after a reload, also while the page before has not ended yet', async () => {
        const browser = new Browser();
        const one = browser.Open();
        await device.start(one.page).SetChanges([change('a')]);
        // The same tab storage while the first page still holds its locks, as with a duplicated
        // tab: the copy must not take the changes of the open page.
        const copy = browser.Open(one.tab);
        expect(await device.start(copy.page).GetChanges()).toBeNull();
        // The first page says that it is leaving but keeps its locks. The next page of the tab
        // must find the changes all the same, as a reload may start before the old page is gone.
        one.leave();
        expect(await device.start(browser.Open(one.tab).page).GetChanges()).toEqual([change('a')]);
    });

    it('does not take a refused read for an empty store', async () => {
        await store.SetChanges([change('a')]);
        // Only the first `get` after this line fails. An answer of `null` would tell the caller
        // that no changes are waiting.
        vi.spyOn(device.disk, 'get').mockRejectedValueOnce(new Error('connection lost'));
        expect(await device.start().GetChanges()).toEqual([change('a')]);
    });

    it('frees the offline images when the disk is full, and says while changes stay unstored', async () => {
        // One cached image that can be given up. Deleting it empties the list and raises the quota
        // from 10 to 1000, so the first write succeeds when it is tried again.
        const images = new Map([['ngsw:/:data:images:cache', ['/a.png']]]);
        vi.stubGlobal('caches', {
            keys: async () => [...images.keys()],
            open: async (name: string) => ({
                keys: async () => images.get(name) ?? [],
                delete: async () => images.set(name, []) && ((device.disk.quota = 1000), true),
            }),
        });
        const unsaved: boolean[] = [];
        store.OnUnsaved.subscribe(value => unsaved.push(value));
        device.disk.quota = 10;
        expect(await store.SetChanges([change('a')])).toBe(true);
        // The disk is full again, but no image is left to delete, so the quota stays at 10 and the
        // write is refused.
        device.disk.quota = 10;
        expect(await store.SetChanges([change('a'), change('b')])).toBe(false);
        expect(await store.GetChanges()).toEqual([change('a')]);
        device.disk.quota = Infinity;
        expect(await store.SetChanges([change('a'), change('b')])).toBe(true);
        // The first false is the value that a `BehaviorSubject` gives on subscribing. The first
        // stored list adds nothing, because `SetChanges` reports only a change of state; then come
        // the refusal and the recovery.
        expect(unsaved).toEqual([false, true, false]);
        vi.unstubAllGlobals();
    });

    it('gives the login only to its device, and the token record only under the current token', async () => {
        const login = { deviceid: 'D', session: 'S', username: 'ana' };
        store.SetStoredLogin(login);
        expect([await store.GetStoredLogin('E'), await store.GetStoredLogin('D')]).toEqual([null, login]);

        const record = { session: 'S', placeid: '7', orderid: null };
        store.UpdateToken(record);
        expect(await store.RecoverToken()).toBeNull();
        // Not awaited on purpose: `SetToken` sets its field before its first `await`, so the
        // update on the next line already has a token to write under.
        void store.SetToken('_1a');
        store.UpdateToken(record);
        expect(await store.RecoverToken()).toEqual(record);
        expect(device.address).toBe('_1a');
        // Each update names one field, and neither may undo the other: the record ends with place
        // 8, session T and the order it had.
        store.UpdateToken({ placeid: '8' });
        store.UpdateToken({ session: 'T' });
        expect(await store.RecoverToken()).toEqual({ session: 'T', placeid: '8', orderid: null });
        // Removes the record before it forgets the token. Setting the same token again therefore
        // finds nothing.
        await store.ReleaseToken();
        expect(device.address).toBeNull();
        await store.SetToken('_1a');
        expect(await store.RecoverToken()).toBeNull();
    });

    it('keeps the device identifier when one of its two places is cleared', async () => {
        store.SetDevice('D');
        // `SetDevice` returns nothing to wait for. Awaiting a later write lets its disk write
        // finish before the small store is cleared, after which `GetDevice` falls back to the
        // disk.
        await store.SetChanges([]);
        device.small.values.clear();
        expect(await device.start().GetDevice()).toBe('D');
    });
});

describe('invoice numbers', () => {
    const place = { objid: '7' };
    const last = (invoice: string) => ({ created: '01-01-2027', series: 'SA', invoice, tbai: null });

    it('counts on over a restart, for each venue and serial by itself', () => {
        expect(store.GetLastTicket(place, 'A', 'T')).toBe('T00000001');
        expect(device.start().GetLastTicket(place, 'A', 'T')).toBe('T00000002');
        expect(store.GetLastTicket(place, 'B', 'T')).toBe('T00000001');
        // The number has eight digits, so after 99,999,999 the series goes on with F00000000 and
        // then F00000001.
        store.SetLastTicket(place, 'A', { F: 99_999_999 });
        expect(store.GetLastTicket(place, 'A', 'F')).toBe('F00000000');
        expect(store.GetLastTicket(place, 'A', 'F')).toBe('F00000001');
    });

    it('gives two windows that sell at the same moment different ones', async () => {
        const browser = new Browser();
        // What one window writes has not reached the other yet.
        const windows = [new Device(), new Device()].map(device => device.start(browser.Open().page));
        // The disks are separate, so both counters propose T00000001 and only the pages can tell
        // the draws apart. The window that is refused goes round the loop in `DrawNumber` and gets
        // T00000002.
        const numbers = await Promise.all(windows.map(window => window.DrawNumber(place, 'A', 'T')));
        expect(numbers).toEqual(['T00000001', 'T00000002']);
    });

    it('chains the next one to the last of another window, also before the small store of this one has it', async () => {
        const other = Object.assign(new Device(), { disk: device.disk }).start();
        // Both runs must have finished restoring before the invoice is stored. Otherwise the
        // restore at the start could bring it, and the one inside `ReadLastTicket` would not be
        // tested.
        await Promise.all([store.CountersRestored, other.CountersRestored]);
        store.SetLastTicket(place, 'A', { last: last('T00000001') });
        expect(await other.ReadLastTicket(place, 'A')).toEqual(last('T00000001'));
    });

    it('never gives the number of an invoice again that the server has not seen yet', () => {
        store.SetLastTicket(place, 'A', { T: 41, R: 3, last: last('T00000041') });
        store.GetLastTicket(place, 'A', 'T');
        store.SetLastTicket(place, 'A', { last: last('T00000042') });
        // The server is behind for T, where 42 is already used here, and ahead for R. Each letter
        // keeps the higher count, so T goes on with 43 and R with 6, and the last invoice stays at
        // 42.
        store.SetLastTicket(place, 'A', { T: 41, R: 5, last: last('T00000041') });
        expect(store.GetLastTicket(place, 'A')).toEqual(last('T00000042'));
        expect(store.GetLastTicket(place, 'A', 'T')).toBe('T00000043');
        expect(store.GetLastTicket(place, 'A', 'R')).toBe('R00000006');
        // T stood at 43 here, so invoice 50 is news from the server and becomes the last one.
        store.SetLastTicket(place, 'A', { T: 50, last: last('T00000050') });
        expect(store.GetLastTicket(place, 'A')).toEqual(last('T00000050'));
        // Signed late, under a number that the server has.
        store.SetLastTicket(place, 'A', { last: last('T00000049') });
        store.SetLastTicket(place, 'A', { T: 50, last: last('T00000050') });
        expect(store.GetLastTicket(place, 'A')).toEqual(last('T00000049'));
        // The server has given a number away whose answer was lost, and has not seen what was signed last.
        store.SetLastTicket(place, 'A', { last: last('R00000006') });
        // T rises from 50 to 51, but the invoice sent along is T00000050, which was counted
        // before. It must not replace R00000006, to which the next invoice is chained.
        store.SetLastTicket(place, 'A', { T: 51, R: 6, last: last('T00000050') });
        expect(store.GetLastTicket(place, 'A')).toEqual(last('R00000006'));
        // A server that has seen no number of this device yet.
        store.SetLastTicket(place, 'A', { last: null });
        expect(store.GetLastTicket(place, 'A')).toEqual(last('R00000006'));
    });

    it('gives no number again that a power cut has taken from the small store, or somebody who clears it', async () => {
        store.GetLastTicket(place, 'A', 'T');
        store.GetLastTicket(place, 'A', 'T');
        store.SetLastTicket(place, 'A', { last: last('T00000002') });
        device.small.values.clear();
        // This uses up number 3, although the small store is empty. The run after it must
        // therefore go on with 4.
        expect(store.GetLastTicket(place, 'A', 'T')).toBe('T00000003');
        device.small.values.clear();
        const next = device.start();
        // The small store is empty, so the new run knows the used numbers only once they are read
        // back from the disk.
        await next.CountersRestored;
        // The server has heard of the first one alone.
        next.SetLastTicket(place, 'A', { T: 1, last: last('T00000001') });
        expect(next.GetLastTicket(place, 'A')).toEqual(last('T00000002'));
        expect(next.GetLastTicket(place, 'A', 'T')).toBe('T00000004');
    });

    it('goes on counting while the disk refuses the counter, also when a document looks for the last invoice', async () => {
        device.small.quota = device.disk.quota = 0;
        expect(store.GetLastTicket(place, 'A', 'T')).toBe('T00000001');
        // Started but not awaited, so a number is drawn while the search runs. Its result must not
        // set the counter back: 3 follows 2 also after it has ended.
        const search = store.ReadLastTicket(place, 'A');
        expect(store.GetLastTicket(place, 'A', 'T')).toBe('T00000002');
        await search;
        expect(store.GetLastTicket(place, 'A', 'T')).toBe('T00000003');
    });
});

describe('cached rows', () => {
    // T1 is two hours old and T2 one hour, both well within the terms of five and seven days after
    // which a cache is no longer loaded.
    const [T1, T2] = [2, 1].map(hours => toServerTime(Date.now() - hours * 3600_000));

    /** Waits for the writes that were asked for, then starts anew. */
    async function restart(): Promise<void> {
        await store.GetChanges();
        // Waits for the locks of venues 7 and 8, and below for that of the session. A test that
        // uses another venue needs its key here, or the new run may read before the old one has
        // written.
        for (const key of ['7', '8'])
            await store['_cache'](`zbo-stored-ddbb_place_${key}`)['_values'].Lock._GetCompleted(
                `zbo-stored-ddbb_place_${key}`,
            );
        await store['_values'].Lock._GetCompleted('zbo-stored-ddbb_session');
        store = device.start();
    }

    it('are kept on pages that were not opened over HTTPS, which lack a part of the cryptography', async () => {
        // Browsers offer `randomUUID` and `subtle` only in secure contexts. With this object in
        // place, a call of either would fail.
        vi.stubGlobal('crypto', { getRandomValues: (bytes: Uint8Array) => bytes.fill(7) });
        await store.LoadPlaceData('7');
        await store.SavePlaceData('7', [row(1)], T1);
        await restart();
        vi.unstubAllGlobals();
        expect((await store.LoadPlaceData('7'))?.updates).toEqual([row(1)]);
    });

    it('brings back the rows of all answers, merged, by table and ascending id', async () => {
        expect(await store.LoadPlaceData('7')).toBeNull();
        await store.SavePlaceData('7', [row(10, { lines: ['2', '3'], status: 'AC' }), row(9), row(4, {}, 'PLACE')], T1);
        await store.SavePlaceData('7', [row(10, { lines: ['1', '2'], status: 'PD' }), row(3)], T2);
        await restart();
        const cache = await store.LoadPlaceData('7');
        expect(cache?.timestamp).toBe(T2);
        expect(cache?.updates.map(({ table, objid }) => table + objid)).toEqual([
            'TICKET3',
            'TICKET9',
            'TICKET10',
            'PLACE4',
        ]);
        // Lists are united, with new entries at the end: 2, 3 and then 1, 2 give 2, 3, 1. A plain
        // field such as `status` takes the later value.
        expect(cache?.updates[2]).toMatchObject({ lines: ['2', '3', '1'], status: 'PD' });
    });

    it('drops a deleted row from a venue and keeps it in the session, also when pieces were put together', async () => {
        const deleted = { _actn: 'do_delete' as never };
        await store.LoadPlaceData('7');
        await store.SavePlaceData('7', many(1, 600), T1);
        await store.SavePlaceData('7', [row(1, deleted), row(2, deleted)], T1);
        await store.SavePlaceData('7', [row(2, { status: 'AC' })], T1);
        for (let at = 0; at < 40; at++) await store.SavePlaceData('7', [row(5, { status: `${at}` })], T2);
        await restart();
        const place = await store.LoadPlaceData('7');
        expect(place?.updates.map(({ objid }) => Number(objid))).toEqual(
            many(2, 599).map(({ objid }) => Number(objid)),
        );
        expect([place?.updates[0], place?.updates[3]]).toEqual([row(2, { status: 'AC' }), row(5, { status: '39' })]);
        // 43 saves were made for the venue, so fewer than 20 keys are possible only if pieces are
        // put together.
        expect(device.disk.values.size).toBeLessThan(20);

        await store.LoadSessionData('D', 'S');
        const now = new Date().toISOString().slice(0, 19).replace('T', ' ');
        await store.SaveSessionData('D', 'S', [row(1), row(1, deleted)], now);
        await restart();
        expect((await store.LoadSessionData('D', 'S'))?.updates).toEqual([row(1, deleted)]);
    });

    it.each([
        ['another session', 'D', 'S2', 0, false],
        ['another device', 'D2', 'S', 0, false],
        ['nearly five days', 'D', 'S', 5 * 24 * 60 - 1, true],
        ['five days', 'D', 'S', 5 * 24 * 60, false],
    ])('loads the session cache of %s: %s %s after %i minutes: %s', async (_, device, session, minutes, found) => {
        await store.LoadSessionData('D', 'S');
        const time = new Date(Date.now() - minutes * 60_000).toISOString().slice(0, 19).replace('T', ' ');
        await store.SaveSessionData('D', 'S', [row(1)], time);
        await restart();
        expect((await store.LoadSessionData(device, session)) !== null).toBe(found);
        // Adds to the cache if the load above has found it, and replaces it if not, hence the ids
        // 1 and 2 or 2 alone.
        await store.SaveSessionData(device, session, [row(2)], T1);
        await restart();
        const ids = (await store.LoadSessionData(device, session))?.updates.map(({ objid }) => objid);
        expect(ids).toEqual(found ? ['1', '2'] : ['2']);
    });

    it('leaves the rows of a venue that are older than a week to the server, and serves until it has sent them', async () => {
        await store.LoadPlaceData('7');
        await store.SavePlaceData('7', [row(1)], toServerTime(Date.now() - 7 * 24 * 3600_000));
        await restart();
        expect(await store.LoadPlaceData('7')).toBeNull();
        expect((await store.LoadOutdatedData())?.updates).toEqual([row(1)]);
    });

    it('has the last rows also when it is read again, or left, while they are being written', async () => {
        await store.LoadPlaceData('7');
        await store.SavePlaceData('7', [row(1)], T1);
        expect((await store.LoadPlaceData('7'))?.updates).toEqual([row(1)]);
        await store.SavePlaceData('7', [row(2)], T2);
        await store.LoadPlaceData('8');
        expect(await store.LoadPlaceData('7')).toEqual({ timestamp: T2, updates: [row(1), row(2)] });
    });

    it('refuses rows that would leave a gap: of a cache not loaded, left, or purged meanwhile', async () => {
        await store.SavePlaceData('7', [row(1)], T1);
        await store.LoadPlaceData('7');
        await store.LoadPlaceData('8');
        await store.SavePlaceData('7', [row(2)], T1);
        await store.SavePlaceData('8', [row(3)], T1);
        let purged = 0;
        store.OnPurged.subscribe(() => purged++);
        await store.CheckObsoleteData('1', '');
        expect(purged).toBe(0);
        // Stores version 0, which differs from the one that the server names next, so the
        // following check purges.
        await store.ForceObsoleteData();
        await store.CheckObsoleteData('1', '');
        expect(purged).toBe(1);
        await store.SavePlaceData('8', [row(4)], T2);
        await restart();
        // Venue 8 is loaded last because `LoadOutdatedData` asks the cache that was opened last.
        // It gives row 3 at T1; row 4, saved after the purge, was refused.
        expect([await store.LoadPlaceData('7'), await store.LoadPlaceData('8')]).toEqual([null, null]);
        expect(await store.LoadOutdatedData()).toEqual({ timestamp: T1, updates: [row(3)] });
    });

    it('stay when they are outdated, until the first save replaces them', async () => {
        await store.LoadPlaceData('7');
        await store.SavePlaceData('7', [row(1), row(2)], T1);
        await store.ClearPlaceData('7');
        await restart();
        expect(await store.LoadPlaceData('7')).toBeNull();
        expect((await store.LoadOutdatedData())?.updates).toEqual([row(1), row(2)]);
        await store.SavePlaceData('7', [row(3)], T2);
        expect(await store.LoadOutdatedData()).toBeNull();
        await restart();
        expect(await store.LoadPlaceData('7')).toEqual({ timestamp: T2, updates: [row(3)] });
        // A single piece is left: the save has also removed those of the outdated rows.
        expect([...device.disk.values.keys()].filter(key => key.includes('#'))).toHaveLength(1);
    });

    it.each([
        ['stay for a device without a network when the server is updated', '2', 'r', 1],
        ['go at once when the server has gone back to a backup', '1', 's', 0],
    ])('%s', async (_name, version, restored, kept) => {
        await store.CheckObsoleteData('1', 'r');
        await store.LoadPlaceData('7');
        await store.SavePlaceData('7', [row(1)], T1);
        await restart();
        // A new version only outdates the rows, which can then still be shown. A different
        // `restored` drops them, since their ids may now belong to other objects.
        await store.CheckObsoleteData(version, restored);
        expect(await store.LoadPlaceData('7')).toBeNull();
        expect((await store.LoadOutdatedData())?.updates ?? []).toHaveLength(kept);
    });

    it('reads what an older version has stored, each piece in one text', async () => {
        const { values } = device.disk;
        const key = 'zbo-stored-ddbb_place_7';
        const pieces = [many(1, 1000), many(1001, 300)].map((rows, id) => {
            values.set(`${key}#${id}`, JSON.stringify(rows));
            return { id: `${id}`, rows: rows.length };
        });
        // The head names the pieces in order with their row counts, here 1000 and 300, and the
        // rows lie under the key with `#` and the id.
        values.set(key, JSON.stringify({ owner: null, timestamp: T1, pieces, merged: 1300 }));
        expect((await store.LoadPlaceData('7'))?.updates).toEqual(many(1, 1300));
        await store.SavePlaceData('7', [row(1301)], T2);
        await restart();
        expect((await store.LoadPlaceData('7'))?.updates).toEqual(many(1, 1301));
    });

    it('leaves the state before or after, whenever the run is cut off', async () => {
        await store.LoadPlaceData('7');
        await store.SavePlaceData('7', many(1, 2500, { status: 'AC' }), T1);
        await restart();
        const before = new Map(device.disk.values);
        // Every cut is tried: the disk takes no more than the first `writes` steps.
        for (let writes = 0, whole = false; !whole; writes++) {
            device.disk.values.clear();
            before.forEach((text, key) => device.disk.values.set(key, text));
            store = device.start();
            await store.LoadPlaceData('7');
            let left = writes;
            const real = { set: device.disk.set.bind(device.disk), del: device.disk.del.bind(device.disk) };
            let cut!: () => void;
            const end = new Promise<void>(resolve => (cut = resolve));
            // The promise never settles, so the save stops here like a process that was killed. A
            // rejection would let it go on and handle the error.
            const die = () => {
                cut();
                return new Promise<never>(() => undefined);
            };
            device.disk.set = entries => (left-- > 0 ? real.set(entries) : die());
            device.disk.del = keys => (left-- > 0 ? real.del(keys) : die());
            // The race is needed because a save that was cut off never ends.
            await Promise.race([end, store.SavePlaceData('7', many(1, 11_000, { status: 'PD' }), T2)]);
            Object.assign(device.disk, real);
            // A refused step lowers `left` too, so it is above zero only if the save ended with a
            // step to spare. That ends the loop.
            whole = left > 0;
            const cache = await device.start().LoadPlaceData('7');
            const states = new Set(cache?.updates.map(({ status }) => status));
            expect([cache?.timestamp, cache?.updates.length, ...states]).toEqual(
                cache?.timestamp === T1 ? [T1, 2500, 'AC'] : [T2, 11_000, 'PD'],
            );
            // Without this the test would also pass if no save ever reached the new state.
            if (whole) expect(cache?.timestamp).toBe(T2);
        }
    });

    it('keeps what is stored when the disk is full, and asks again from there', async () => {
        await store.LoadPlaceData('7');
        await store.SavePlaceData('7', [row(1)], T1);
        // The first row must be on the disk before the quota falls, or its own write could be
        // refused.
        await store['_values'].Lock._GetCompleted('zbo-stored-ddbb_place_7');
        device.disk.quota = 1500;
        await store.SavePlaceData('7', many(2, 100), T2);
        await store['_values'].Lock._GetCompleted('zbo-stored-ddbb_place_7');
        device.disk.quota = Infinity;
        // There is room again, but rows 2 to 101 are missing. Storing row 500 at T2 would hide
        // that gap, so the cache stays at T1.
        await store.SavePlaceData('7', [row(500)], T2);
        await restart();
        expect(await store.LoadPlaceData('7')).toEqual({ timestamp: T1, updates: [row(1)] });
    });

    it('writes little for a small answer and never holds the page, with 100,000 rows', async () => {
        await store.LoadPlaceData('7');
        const rows = many(1, 100_000, { lines: ['1', '2'], status: 'AC' });
        // Each beat is a moment in which the page can draw and answer.
        let beats = 0;
        const beat = setInterval(() => beats++);
        await store.SavePlaceData('7', rows, T1);
        await restart();
        // Set up after the large save has been written, so only the small one and what loading may
        // write are counted.
        const set = vi.spyOn(device.disk, 'set');
        expect((await store.LoadPlaceData('7'))?.updates.length).toBe(100_000);
        await store.SavePlaceData('7', [row(1)], T2);
        await restart();
        clearInterval(beat);
        const written = set.mock.calls.flatMap(([entries]) => entries.map(([, text]) => text.length));
        expect(written.reduce((sum, length) => sum + length)).toBeLessThan(10_000);
        expect(beats).toBeGreaterThan(5);
    });
});

describe('the purge', () => {
    it('takes the caches alone, and sets a term of seven days', async () => {
        // Only `Date` is replaced; timers go on running, so nothing that waits for one gets stuck.
        vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-25T10:00:00') });
        await store.SetChanges([change('a')]);
        const version = async () => {
            await store['_values'].Lock._GetCompleted('zbo-stored-ddbb_version');
            return JSON.parse(device.disk.values.get('zbo-stored-ddbb_version') as string);
        };
        const [purged, restored] = [vi.fn(), vi.fn()];
        store.OnPurged.subscribe(purged);
        store.OnRestored.subscribe(restored);
        await store.CheckObsoleteData('1', 'r');
        // The term is counted in calendar days with `setDate`, so it ends at 10:00 local time even
        // where the clocks change in between.
        const expires = new Date('2027-04-01T10:00:00').getTime();
        expect(await version()).toEqual({ version: '1', restored: 'r', expires });
        vi.setSystemTime(new Date('2027-03-26T10:00:00'));
        await store.CheckObsoleteData('1', 'r');
        // A check that finds nothing new keeps the old end. Otherwise a device used daily would
        // never reach its term.
        expect((await version()).expires).toBe(expires);
        expect(purged).not.toHaveBeenCalled();
        await store.CheckObsoleteData('2', 'r');
        expect(await version()).toMatchObject({ version: '2', expires: new Date('2027-04-02T10:00:00').getTime() });
        expect(purged).toHaveBeenCalledTimes(1);
        expect(restored).not.toHaveBeenCalled();
        await store.CheckObsoleteData('2', 's');
        expect([purged, restored].map(({ mock }) => mock.calls.length)).toEqual([2, 1]);
        // Another page of the device has noticed it meanwhile.
        await store['_values']._SetStorage('zbo-stored-ddbb_version', { version: '2', restored: 't' });
        // The stored record already matches the server, so only the value `s` that this run
        // remembers shows that its rows are from before. Without it the page would neither purge
        // nor report the restore.
        await store.CheckObsoleteData('2', 't');
        expect([purged, restored].map(({ mock }) => mock.calls.length)).toEqual([3, 2]);
        expect(await store.GetChanges()).toEqual([change('a')]);
        vi.useRealTimers();
    });
});
