/*
 * Drives the whole sync service on a simulated device against a simulated server, over a network
 * whose faults each test sets, and checks that confirmed work survives crashes, lost answers,
 * refusals, changes of venue and the end of a session. `server`, `network` and `device` are built
 * anew before each test, and `start` boots a run on the device, filling `sync`, `model` and
 * `expired`. Calling it again after `device.Crash()` gives a fresh run over what the disk still
 * holds. Tests act through `model` or `sync`, look at the rows, inserts and calls that the server
 * has recorded, and poll with `until` for what happens in the background.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ChangeRecord } from '@wire/records';
import { alertService } from './common/alert-service';
import { sharedTime } from './model/values/shared-clock';
import { storeService } from './store-service';
import { Dice } from './sync/testing/dice';
import { ModelRow, RowModel, record } from './sync/testing/row-model';
import type { LeftWork } from './sync/stored-changes';
import { RowServer } from './sync/testing/row-server';
import { TestDevice } from './sync/testing/test-device';
import { STEADY, UnsteadyNetwork } from './sync/testing/unsteady-network';
import type { syncService } from './sync-service';

const SYNC = 'model/synchronize.php';
const DAY_MS = 24 * 60 * 60 * 1000;
const place = { objid: '1', objref: '1', user: null };
const user = (objid: string) => ({ objid });

let server: RowServer;
let network: UnsteadyNetwork;
let device: TestDevice;
let sync: syncService;
let model: RowModel;
let expired: number;

/** Starts the application on the device, as its user after a login. */
async function start(session = 's1', who = '7', venue: typeof place | null = place): Promise<void> {
    // Each start replaces `sync` and `model`, so an object made before a crash belongs to the
    // former run. After a restart tests use its `_uuid` or fetch the row again with `model.Get`.
    ({ sync } = device.Start());
    model = new RowModel(sync);
    expired = 0;
    // Subscribed before the session starts, so that an expiry during the very first requests is
    // counted too.
    sync.OnExpired.subscribe(() => expired++);
    sync.Access = 'LOGIN';
    await sync.Start(session);
    await sync.SetUser(user(who));
    if (venue) await sync.SetPlace(venue);
}

/**
 * Repeats the check until it no longer throws. An async check fits as well, because `waitFor` also
 * waits for a returned promise and tries again when it rejects.
 */
const until = (check: () => void) => vi.waitFor(check, { interval: 10 });
const ready = () => until(() => expect(sync.LoadStage).toBe(9));
/**
 * One list for each synchronize call, in the order of arrival. A request that only asks for news
 * has an empty list, so `bodies().flat()` counts the changes and not the requests.
 */
const bodies = () => server.CallsTo(SYNC).map(({ body }) => body as ChangeRecord[]);
/**
 * The key is built at each call: an object that has no server id yet finds no row, and the same
 * lookup inside `until` succeeds once the id has come.
 */
const serverRow = (object: ModelRow) => server.rows.get(`${object.table}@${object.objid}`);

beforeEach(() => {
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    server = new RowServer();
    network = new UnsteadyNetwork(server.Transport, new Dice(1));
    // The device reaches the server only through `network`, so cuts and faults hit its requests,
    // while `server.Put` changes rows directly, as somebody else's work would.
    device = new TestDevice(network.Transport);
    server.Put('PLACE', '1', { name: 'Bar' });
});

afterEach(() => {
    device.Crash();
    // A failed assertion skips the rest of its test, so the real clock is brought back here for
    // the tests that faked it.
    vi.useRealTimers();
});

describe('a confirmed change', () => {
    it('outlives a crash without a network, and arrives once', async () => {
        await start();
        await ready();
        network.Cut();
        const ticket = model.Make('TICKET', { price: '3.00' });
        // The answer is true although nothing can be sent: a commit is confirmed once the device
        // keeps it, not once the server has it.
        expect(await model.Commit([ticket])).toBe(true);
        device.Crash();

        await start();
        network.Mend();
        await until(() => expect(server.inserts.get(ticket._uuid)).toBe(1));
        // The crash must wait until the answer has been dealt with. Otherwise the third run would
        // still have the ticket to send, and the test would no longer show that a finished change
        // stays finished.
        await until(() => expect(sync.Changes).toHaveLength(0));
        device.Crash();
        await start();
        await ready();
        // Looks at all inserts, not only at this ticket's: a second one would show as a count of 2
        // under the same `_uuid` or as another entry under a new one.
        expect([...server.inserts.values()]).toEqual([1]);
    });

    it('is there after a crash just behind its answer, also without a network, and is not sent again', async () => {
        server.Put('TICKET', '50', { price: '5.00', place: '1' });
        await start();
        await ready();
        // The venue's rows must be on the disk before the crash, or the start without a network
        // further down would have nothing to show.
        await until(() => expect([...device.disk.values.keys()].join()).toContain('ddbb_place_1'));
        const ticket = model.Get('TICKET', '50')!;
        ticket.fields['price'] = '7.50';
        const line = model.Make('TICKETPRODUCT', { price: '2.50' }, { ticket });
        // A load that still goes on keeps the answer's rows from the disk.
        vi.spyOn(sync.Pending, 'WhenIdle').mockReturnValue(new Promise(() => undefined));
        await model.Commit([ticket, line], true);
        // The server has confirmed both objects and the list is empty, while their new rows are
        // still kept from the venue's cache. The crash falls into just this gap.
        expect(sync.Changes).toHaveLength(0);
        await device.Run.injector.get(storeService).GetChanges();
        device.Crash();

        network.Cut();
        await start();
        await ready();
        // The row that was stored first says 5.00 and the network is cut, so 7.50 can only come
        // from what the device kept of the confirmed change.
        expect(model.Get('TICKET', '50')?.fields).toMatchObject({ price: '7.50' });
        expect([...model.objects].map(({ fields }) => fields['price'])).toContain('2.50');
        // Somebody else has taken the money meanwhile.
        server.Put('TICKET', '50', { price: '0.00' });
        network.Mend();
        await until(() => expect(model.Get('TICKET', '50')?.fields).toMatchObject({ price: '0.00' }));
        // If the confirmed change were sent again after the restart, it would put 7.50 over the
        // 0.00 that was written meanwhile.
        expect(server.rows.get('TICKET@50')).toMatchObject({ price: '0.00' });
        const stored = device.Run.injector.get(storeService);
        // What bridged the gap must also go away in the end, or later starts would lay the old
        // price over newer rows.
        await until(async () => expect(await stored.GetChanges()).toEqual([]));
    });

    it('is sent again after a lost answer, with what was changed since, as the same object', async () => {
        await start();
        await ready();
        // Requests still reach the server, as the insert count below shows, but the device never
        // hears of it and has to treat the ticket as unsent.
        network.faults = { ...STEADY, lostAnswer: 1 };
        const ticket = model.Make('TICKET', { price: '3.00' });
        await model.Commit([ticket], true);
        expect(server.inserts.get(ticket._uuid)).toBe(1);
        ticket.fields['price'] = '4.00';
        await model.Commit([ticket]);
        network.faults = STEADY;
        await until(() => expect(ticket.objid).toBeTruthy());
        expect(serverRow(ticket)).toMatchObject({ price: '4.00' });
        expect(server.inserts.get(ticket._uuid)).toBe(1);
        // The two are the PLACE row from `beforeEach` and the ticket. A third would mean that the
        // server's row was taken for a new object instead of being matched by its `_uuid`.
        expect(model.objects.size).toBe(2);
    });

    it('has its id before any row comes that may name it, such as that of a part before its ticket', async () => {
        await start();
        await ready();
        const ticket = model.Make('TICKET', { price: '3.00' });
        const line = model.Make('TICKETPRODUCT', { price: '3.00' }, { ticket });
        const known: string[] = [];
        let isSeen = false;
        // Collects tables only until the first row is announced. An id that comes later is missing
        // from `known` and fails the comparison, which sorts because the order among the ids does
        // not matter.
        sync.OnIdentity.subscribe(row => !isSeen && known.push(row.table));
        sync.OnChange.subscribe(() => (isSeen = true));
        await model.Commit([ticket, line], true);
        expect(known.sort()).toEqual(['TICKET', 'TICKETPRODUCT']);
    });

    it('waits while an older one is being sent, and keeps its values when the older answer comes', async () => {
        await start();
        await ready();
        const ticket = model.Make('TICKET', { price: '3.00' });
        let changed: Promise<boolean> | undefined;
        server.answers.set(SYNC, ({ body }) => {
            // Returning undefined leaves the request to the server's usual handling. Only the
            // first request that carries changes gets past this line, so the second commit happens
            // once, while 3.00 is already on its way.
            if (!(body as unknown[]).length || changed) return undefined;
            ticket.fields = { price: '4.00' };
            const line = model.Make('TICKETPRODUCT', { price: '1.00' }, { ticket });
            changed = model.Commit([ticket, line]);
            return undefined;
        });
        const prices = new Set<unknown>();
        // The answer to the older request brings 3.00 when the object already says 4.00.
        // Announcing that row would set the user's newer price back, so 3.00 must not turn up
        // here.
        sync.OnChange.subscribe(row => row.table === 'TICKET' && prices.add(row['price']));
        await model.Commit([ticket]);
        await until(() => expect(serverRow(ticket)).toMatchObject({ price: '4.00' }));
        expect(await changed).toBe(true);
        // The prefix `TICKETP` matches the keys of TICKETPRODUCT but not those of TICKET, which go
        // on with `@`.
        await until(() => expect([...server.rows.keys()].filter(key => key.startsWith('TICKETP'))).toHaveLength(1));
        await until(() => expect(sync.Changes).toHaveLength(0));
        expect(prices).not.toContain('3.00');
        // The ticket is sent twice, with 3.00 and then with 4.00, yet inserted once; the other
        // insert is its line.
        expect([...server.inserts.values()]).toEqual([1, 1]);
    });

    it('goes out at once when it is forced, although the server holds a request', async () => {
        await start();
        await ready();
        // A timestamp other than 0 shows that the first full load is over and that the device now
        // asks for news only, which is the kind of request that the server holds open.
        await until(() => expect(server.CallsTo(SYNC).at(-1)?.query.get('timestamp')).not.toBe('0'));
        const ticket = model.Make('TICKET', {});
        const begin = performance.now();
        await model.Commit([ticket], true);
        expect(ticket.objid).toBeTruthy();
        expect(performance.now() - begin).toBeLessThan(2000);
        const nothingLeft = performance.now();
        // With nothing to send there is no change to hurry the server along, so a forced refresh
        // must get past the held request by itself.
        await sync.ForceRefresh();
        expect(performance.now() - nothingLeft).toBeLessThan(2000);
        const next = model.Make('TICKET', {});
        await model.Commit([next], true);
        expect(next.objid).toBeTruthy();
    });

    it('is sent in the name of who made it by a colleague who uses the device at that venue, and by nobody else', async () => {
        await start('s1', '7');
        await ready();
        network.Cut();
        const ticket = model.Make('TICKET', {});
        await model.Commit([ticket]);
        device.Crash();

        network.Mend();
        server.Put('PLACE', '2', { name: 'Café' });
        await start('s2', '8', { ...place, objid: '2' });
        // This forced commit serves as a fence: once it is back, a request of this session has
        // been through, so the missing ticket was held back and is not merely late.
        await model.Commit([model.Make('CASHCHANGE', {})], true);
        expect(server.inserts.has(ticket._uuid)).toBe(false);
        device.Crash();

        await start('s3', '8');
        await until(() => expect(server.inserts.get(ticket._uuid)).toBe(1));
        const left = server.CallsTo('device/changes.php');
        // The colleague works in session `s3`, but the change travels by its own path and names
        // venue 1 and `s1`, the session in which it was made.
        expect(left.map(({ query, body }) => [query.get('place'), (body as LeftWork).session])).toEqual([['1', 's1']]);
        await until(() => expect([...device.disk.values.values()].join()).not.toContain(ticket._uuid));
    });

    it('that somebody left without a network goes out when they are back', async () => {
        // Without a venue the change belongs to its user alone. User 8 must therefore leave it on
        // the device, even at a venue, and user 7 sends it from a new session.
        await start('s1', '7', null);
        network.Cut();
        const made = model.Make('USERADDRESS', {});
        await model.Commit([made]);
        device.Crash();
        network.Mend();
        await start('s2', '8');
        await model.Commit([model.Make('CASHCHANGE', {})], true);
        expect(server.inserts.has(made._uuid)).toBe(false);
        device.Crash();
        await start('s3', '7');
        await until(() => expect(server.inserts.get(made._uuid)).toBe(1));
    });

    it('is sent before the session ends', async () => {
        await start();
        await ready();
        const ticket = model.Make('TICKET', {});
        await model.Commit([ticket]);
        await sync.Stop();
        // Checked without polling: the insert must have happened by the time `Stop` resolves,
        // since nobody would send it afterwards.
        expect(server.inserts.get(ticket._uuid)).toBe(1);
    });
});

describe('a refused change', () => {
    it('leaves the list as it was when it needs an object that nobody has', async () => {
        await start();
        network.Cut();
        const ticket = model.Make('TICKET', { price: '1.00' });
        await model.Commit([ticket]);
        // The ticket's own record with the requirements of one of its lines, so that there is a
        // relation which the next line can point at an object that does not exist.
        const stray = { ...record(ticket), requires: record(model.Make('TICKETPRODUCT', {}, { ticket })).requires };
        stray.requires['ticket'].relation = { table: 'QRCODE', _uuid: 'nobody' };
        expect(await sync.CommitChanges([stray])).toBe(false);
        expect(device.messages).toEqual(['@commit_error_relation_not_found']);
        // The refused commit speaks of the same ticket as the waiting one. Neither may it replace
        // that change nor take it along: the price of 1.00 stays.
        expect(sync.Changes).toEqual([
            expect.objectContaining({ entrynfo: expect.objectContaining({ price: '1.00' }) }),
        ]);
    });

    it('is taken out when the server names it, and the user is told once', async () => {
        await start();
        await ready();
        const answer = { errorcode: 0, updates: [], timestamp: '2030-01-01 00:00:00', reference: 1, expired: false };
        server.answers.set(SYNC, ({ body }) => {
            // Names every change of the request as refused. Requests without changes are answered
            // as usual, so that only the commit meets the refusal.
            const refused = (body as ChangeRecord[]).map(({ relation }) => relation);
            return refused.length ? { ...answer, refused } : undefined;
        });
        await model.Commit([model.Make('TICKET', {})], true);
        expect(sync.Changes).toHaveLength(0);
        expect(device.messages).toHaveLength(1);
    });

    it('is kept through errors of the server, which are told once and asked less and less often', async () => {
        // Faked before the start, so that every timer of this run obeys the advance below and the
        // pauses can be measured exactly.
        vi.useFakeTimers();
        await start();
        await ready();
        const asked: number[] = [];
        server.answers.set(SYNC, () => {
            asked.push(Date.now());
            return { errorcode: 7 };
        });
        await model.Commit([model.Make('TICKET', {})]);
        await vi.advanceTimersByTimeAsync(40_000);
        const pauses = asked.slice(1).map((time, at) => time - asked[at]);
        // Pauses double up to a limit of 10 s. Counted from the first request, the others come
        // after 1, 3, 7, 15, 25 and 35 s; the next would come after 45 s, beyond the 40 s that are
        // played through. Seven errors thus lead to a single message.
        expect(pauses).toEqual([1000, 2000, 4000, 8000, 10_000, 10_000]);
        expect(device.messages).toHaveLength(1);
        expect(sync.Changes).toHaveLength(1);
        server.answers.clear();
        await model.Commit([model.Make('TICKET', {})]);
        // The new commit and the one that was kept through the errors both go out once the server
        // answers properly again.
        await until(() => expect(sync.Changes).toHaveLength(0));
    });
});

describe('the rows of a venue', () => {
    it('come from the device after a restart, with the pending changes on top', async () => {
        server.Put('TICKET', '50', { price: '1.00', place: '1' });
        await start();
        await ready();
        await until(() => expect([...device.disk.values.keys()].join()).toContain('ddbb_place_1'));
        network.Cut();
        const ticket = model.Get('TICKET', '50')!;
        ticket.fields['price'] = '2.00';
        await model.Commit([ticket]);
        device.Crash();

        const asked = server.calls.length;
        await start();
        await ready();
        // No call has reached the server since the crash, so the stage became ready from the disk
        // alone.
        expect(server.calls).toHaveLength(asked);
        expect(model.Get('TICKET', '50')?.fields).toMatchObject({ price: '2.00' });
        network.Mend();
        await until(() => expect(server.rows.get('TICKET@50')).toMatchObject({ price: '2.00' }));
        const { query } = server.calls.slice(asked).find(({ path }) => path === SYNC)!;
        // A timestamp of 0 would ask for everything. The stored rows must carry their own time
        // over the restart, so that only what is newer is fetched.
        expect(query.get('timestamp')).not.toBe('0');
    });

    it('have on top what was sent before the venue was entered, though the network fails just then', async () => {
        server.Put('TICKET', '50', { price: '1.00', place: '1' });
        await start();
        await ready();
        await until(() => expect([...device.disk.values.keys()].join()).toContain('ddbb_place_1'));
        network.Cut();
        const ticket = model.Get('TICKET', '50')!;
        ticket.fields['price'] = '2.00';
        await model.Commit([ticket, model.Make('TICKET', { price: '3.00' })]);
        device.Crash();

        network.Mend();
        // Without a venue the waiting changes are sent while the venue's stored rows stay as they
        // were, with 1.00. The network is cut again before the venue is entered, so the sent
        // values have to be laid over those rows from the device.
        await start('s1', '7', null);
        await until(() => expect(sync.Changes).toHaveLength(0));
        network.Cut();
        await sync.SetPlace(place);
        await ready();
        expect([...model.objects].map(({ fields }) => fields['price'])).toEqual(
            expect.arrayContaining(['2.00', '3.00']),
        );
        expect(model.Get('TICKET', '50')?.fields).toMatchObject({ price: '2.00' });
    });

    it('are the newest also when the venue is entered again while they arrive', async () => {
        await start();
        await ready();
        await until(() => expect([...device.disk.values.keys()].join()).toContain('ddbb_place_1'));
        device.Crash();
        server.Put('PLACE', '1', { name: 'Café' });
        await start('s1', '7', null);
        let again: Promise<void> | undefined;
        server.answers.set(SYNC, ({ query }) => {
            // Only the first request for the venue is answered, and during it the venue is entered
            // a second time. All later ones fail like a broken connection, so the new name can
            // come from that one answer alone, which the second entry must not throw away.
            if (again) throw new TypeError('no answer');
            if (query.get('place')) again = sync.SetPlace(place);
            return undefined;
        });
        await sync.SetPlace(place);
        await until(() => expect(again).toBeDefined());
        await again;
        await ready();
        expect(model.Get('PLACE', '1')?.fields).toMatchObject({ name: 'Café' });
    });

    it('are asked for as a whole once a new venue has got its id', async () => {
        const venue = { objid: null as string | null, objref: 'new', user: null };
        await start('s1', '7', venue as typeof place);
        await until(() => expect(server.CallsTo(SYNC).length).toBeGreaterThan(0));
        expect(sync.IsStageReady).toBe(true);
        // The very object that was handed to `SetPlace` gets its id here, without a second call.
        // The forced commit must notice this and ask for venue 1 from timestamp 0, as no rows were
        // fetched for it before.
        venue.objid = '1';
        await model.Commit([model.Make('PLACEOPT', {})], true);
        expect(sync.IsStageReady).toBe(true);
        const { query } = server.CallsTo(SYNC).at(-1)!;
        expect([query.get('place'), query.get('timestamp')]).toEqual(['1', '0']);
    });

    it('are asked for again when those on the device are outdated, which serve until then', async () => {
        server.Put('TICKET', '50', { price: '1.00', place: '1' });
        await start();
        await ready();
        await until(() => expect([...device.disk.values.keys()].join()).toContain('ddbb_place_1'));
        await sync.SetServerVersion('1', 'a');
        const before = server.CallsTo(SYNC).length;
        // The first call made this pair known, so repeating it changes nothing. A different first
        // value then outdates the stored rows, and the cut that follows keeps them from being
        // replaced before the crash.
        expect(await sync.SetServerVersion('1', 'a')).toBe(false);
        expect(await sync.SetServerVersion('2', 'a')).toBe(true);
        network.Cut();
        device.Crash();

        await start();
        await ready();
        expect(model.Get('TICKET', '50')?.fields).toMatchObject({ price: '1.00' });
        server.Put('TICKET', '50', { price: '2.00' });
        network.Mend();
        await until(() => expect(model.Get('TICKET', '50')?.fields).toMatchObject({ price: '2.00' }));
        const later = server.CallsTo(SYNC).slice(before);
        // Outdated rows may still be shown, but their time no longer counts: the first request
        // that names the venue must start from 0.
        expect(later.find(({ query }) => query.get('place'))?.query.get('timestamp')).toBe('0');
    });

    it('are all let go when the server has gone back to a backup', async () => {
        await start();
        await ready();
        let released = 0;
        sync.OnReleased.subscribe(() => released++);
        await sync.SetServerVersion('1', 'a');
        // The first pair of values is only taken note of. Changing the second one from `a` to `b`
        // is what lets the rows go.
        expect(released).toBe(0);
        await sync.SetServerVersion('1', 'b');
        expect(released).toBe(1);
    });

    it('are asked for anew by a page that has slept for a week, once it has sent what waits and the server is there', async () => {
        await start();
        await ready();
        let released = 0;
        sync.OnReleased.subscribe(() => released++);
        // Only the date is faked: timers and requests go on in real time while the clock jumps, as
        // for a page that was asleep.
        vi.useFakeTimers({ now: Date.now(), toFake: ['Date'] });
        try {
            network.Cut();
            await model.Commit([model.Make('TICKET', {})]);
            vi.setSystemTime(Date.now() + 8 * DAY_MS);
            // A real second in which the running page can notice that eight days have gone by.
            await new Promise(resolve => setTimeout(resolve, 1_000));
            network.Mend();
            await until(() => expect(bodies().flat()).toHaveLength(1));
            // In this first round a change was waiting, and it has to arrive before the rows are
            // let go. The second round has nothing to send, so only the missing network holds the
            // release back.
            expect(released).toBe(0);

            network.Cut();
            vi.setSystemTime(Date.now() + 8 * DAY_MS);
            await new Promise(resolve => setTimeout(resolve, 1_000));
            expect(released).toBe(0);
            const before = server.CallsTo(SYNC).length;
            network.Mend();
            await until(() => expect(released).toBe(1));
            // The release must come before the next synchronize request; otherwise the page would
            // first ask for the news of eight days on top of its old rows.
            expect(server.CallsTo(SYNC)).toHaveLength(before);
        } finally {
            vi.useRealTimers();
        }
    });

    it('show at once on a network that hangs, after a restart and in another venue', async () => {
        const other = { objid: '2', objref: '2', user: null };
        await start();
        await ready();
        await sync.SetPlace(other);
        await until(() => expect(server.CallsTo(SYNC).at(-1)?.query.get('place')).toBe('2'));
        await ready();
        const store = device.Run.injector.get(storeService);
        // The second venue must be stored before the crash, since with a hanging network it can
        // come from nowhere else.
        await until(async () => expect(await store.LoadPlaceData('2')).not.toBeNull());
        device.Crash();

        // These answers never settle. Unlike a cut network they raise no error that could tell the
        // device to fall back on its own rows.
        for (const path of [SYNC, 'model/conn/create.php', 'model/conn/update.php', 'model/conn/cancel.php'])
            server.answers.set(path, () => new Promise(() => undefined));
        const begin = performance.now();
        await start('s1', '7', null);
        await sync.ResetStage();
        // Not awaited, because only the stage has to be ready; a promise that waited for the
        // network would never end here.
        void sync.SetPlace(place);
        await ready();
        await sync.ResetStage();
        void sync.SetPlace(other);
        await ready();
        expect(performance.now() - begin).toBeLessThan(3_000);
    });

    it('take nothing more of a slow line once the venue is left', async () => {
        let answer: AbortSignal | undefined;
        // Takes the place of the device from `beforeEach`. A synchronize request for venue 1 gets
        // a response whose body neither delivers nor closes, and everything else goes over the
        // usual network.
        device = new TestDevice(async (input, init) => {
            if (!/synchronize.*place=1/.test(String(input))) return network.Transport(input, init);
            answer = init!.signal!;
            return new Response(new ReadableStream());
        });
        await start();
        // Also waits for the request itself: before it is made `answer` is undefined, which is not
        // false.
        await until(() => expect(answer?.aborted).toBe(false));
        const begin = performance.now();
        await sync.ResetStage();
        await until(() => expect(answer!.aborted).toBe(true));
        expect(performance.now() - begin).toBeLessThan(15_000);
    });

    it('never reach a venue that was chosen while they were on their way', async () => {
        await start();
        await ready();
        const other = { objid: '2', objref: '2', user: null };
        await sync.ResetStage();
        await sync.SetPlace(other);
        await ready();
        const store = device.Run.injector.get(storeService);
        await until(() => expect(server.CallsTo(SYNC).at(-1)?.query.get('place')).toBe('2'));
        const asked = server.CallsTo(SYNC).filter(({ query }) => query.get('place') === '2');
        // The time of venue 1's rows must not be carried over. With it the server would leave out
        // the older rows of venue 2.
        expect(asked[0].query.get('timestamp')).toBe('0');
        // Leaving a venue takes its rows off the stage but not off the device.
        expect(await store.LoadPlaceData('1')).not.toBeNull();
    });
});

describe('the session', () => {
    it('connects again when the server has lost the connection', async () => {
        await start();
        await ready();
        const forgotten = vi.fn();
        sync.OnForgotten.subscribe(forgotten);
        server.DropConnections();
        const before = server.CallsTo('model/conn/create.php').length;
        // A change that is made after the connection was lost: it reaches the model only if the
        // new connection goes on asking where the old one stopped.
        server.Put('PLACE', '1', { name: 'Taverna' });
        await until(() => expect(server.CallsTo('model/conn/create.php').length).toBeGreaterThan(before));
        await until(() => expect(model.Get('PLACE', '1')?.fields).toMatchObject({ name: 'Taverna' }));
        expect(forgotten).toHaveBeenCalledOnce();
    });

    it.each(['model/synchronize.php', 'model/conn/create.php', 'model/conn/update.php'])(
        'ends once when %s says that it has expired',
        async path => {
            // Set before the start, because the session may meet this answer while it is still
            // connecting.
            server.answers.set(path, () => ({ errorcode: 2 }));
            await start();
            await until(() => expect(expired).toBe(1));
            const calls = server.CallsTo(SYNC).length;
            // Leaves time for a stray retry or a second notice; neither may follow an expired
            // session.
            await new Promise(resolve => setTimeout(resolve, 700));
            expect(server.CallsTo(SYNC)).toHaveLength(calls);
            expect(expired).toBe(1);
        },
    );

    it.each([
        [
            'says what stays on the device when it has ended before that was sent',
            'TICKET',
            ['@logout_unsent_orders 1 16.30'],
        ],
        ['says nothing of a greeting to colleagues that never left', 'STAFF', []],
    ] as const)('%s', async (_name, table, unsent) => {
        await start();
        await ready();
        const tell = vi.spyOn(device.Run.injector.get(alertService), 'Tell');
        network.Cut();
        const change = record(model.Make(table, { price: '16.30' }));
        // The greeting names no changed fields. It waits in the list like the ticket, but the
        // message at the end must not count it as lost work.
        await sync.CommitChanges([table === 'STAFF' ? { ...change, changed: [] } : change]);
        server.answers.set(SYNC, () => ({ errorcode: 2 }));
        network.Mend();
        await until(() => expect(expired).toBe(1));
        // For the ticket the second line gives the number of unsent orders and their sum, here 1
        // and 16.30. For the greeting only the first line remains.
        const lines = ['@user_session_expired_message', ...unsent];
        expect(tell).toHaveBeenCalledWith('@user_session_expired_title', lines.join('<br>'), true);
    });

    it('ends for a removed waiter only when what they sold without a network has been sent', async () => {
        await start();
        await ready();
        let remove: (() => void) | undefined;
        const refusal = new Promise<object>(resolve => (remove = () => resolve({ errorcode: 2 })));
        // Requests without changes hang until `remove` is called and then say that the session has
        // expired, while those with changes are accepted as usual.
        server.answers.set(SYNC, ({ body }) => ((body as ChangeRecord[]).length ? undefined : refusal));
        const asked = server.CallsTo(SYNC).length;
        // A request that went out before the handler was set may still be held. The new row gets
        // it answered, so that the next one is bound to `refusal`.
        server.Put('PLACE', '1', { name: 'Taverna' });
        await until(() => expect(server.CallsTo(SYNC).length).toBeGreaterThan(asked));

        // Nothing gets out, but the request that was waiting for news is still answered.
        network.faults = { ...STEADY, lostRequest: 1 };
        const sale = model.Make('TICKET', { price: '3.00' });
        await model.Commit([sale]);
        remove!();
        await new Promise(resolve => setTimeout(resolve, 100));
        network.faults = STEADY;
        await until(() => expect(expired).toBe(1));
        // Not polled: when the expiry is announced, the sale must already be with the server,
        // because nothing is sent afterwards.
        expect(server.inserts.get(sale._uuid)).toBe(1);
    });

    it('writes every value of a request so that it arrives as it is', async () => {
        await start();
        // Unescaped, the `&` would end the name and begin a second `session`, the `#` would cut
        // off the rest, and the `+` would arrive as a space.
        await sync.DoRequest('login/recover.php', { username: 'a+b&session=x#%@bar.es', none: null });
        const { query } = server.CallsTo('login/recover.php')[0];
        expect(query.get('username')).toBe('a+b&session=x#%@bar.es');
        expect(query.getAll('session')).toEqual(['s1']);
        expect(query.get('none')).toBe('null');
    });

    it('dates changes by the device until the server has told its time', async () => {
        await start();
        await ready();
        network.Cut();
        await model.Commit([model.Make('TICKET', {})]);
        device.Crash();
        await start();
        // Counts the requests of the first run, so that the slice below holds only what the
        // restarted device has sent.
        const before = bodies().length;
        network.Mend();
        await until(() => expect(bodies().slice(before).flat()).toHaveLength(1));
        const [{ reference }] = bodies().slice(before).flat();
        // `reference` is in seconds and the device's clock in milliseconds. After the restart
        // without a network no server time is known, so the two must agree to within a few
        // seconds.
        expect(Math.abs(reference! - Date.now() / 1000)).toBeLessThan(5);
    });

    it('brings the time of the server to a device whose clock is an hour behind', async () => {
        vi.useFakeTimers({ now: Date.now() - 3600_000, toFake: ['Date'] });
        await start();
        // The gap is measured in hours. One decimal of precision allows 0.05 of an hour, or three
        // minutes, around the expected 1.
        await until(() => expect((sharedTime() - Date.now()) / 3600_000).toBeCloseTo(1, 1));
    });
});
