/*
 * Checks how long the server holds a sync request open and what ends the wait: a change by another
 * device, a cancel, a newer request, an unloaded page, a logout or a restart. All tests share one
 * waiter and one owner. The last test logs the waiter out, so it has to stay last.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { serve, type TestServer } from '../testing/serve';
import { openVenue, update, type Follower } from '../testing/venue';

let server: TestServer;
let owner: Follower;
let waiter: Follower;
let product: string;

beforeAll(async () => {
    server = await serve();
    ({ owner, waiter, product } = await openVenue(server));
});
afterAll(() => server.close());

const soon = (time = 100) => new Promise(resolve => setTimeout(resolve, time));

/**
 * Tells whether the request is still unanswered after 100 ms. It only watches and ends nothing, so
 * the same request can be checked again later.
 */
async function waits(request: Promise<unknown>): Promise<boolean> {
    return Promise.race([request.then(() => false), soon().then(() => true)]);
}

it('waits until another device changes something, and brings that', async () => {
    // Without catching up first, the request would be answered at once with what was missed, and
    // nothing would be held.
    await waiter.catchUp();
    const request = waiter.sync();
    expect(await waits(request)).toBe(true);
    await owner.sync(update('PRODUCT', product, { name: 'Caña doble' }));
    expect(await request).toMatchObject([{ table: 'PRODUCT', name: 'Caña doble' }]);
});

it.each(['before', 'after'])('is answered at once when it is cancelled %s it arrives', async when => {
    await waiter.catchUp();
    // A cancel that overtakes its request is not lost: the request that follows it is answered at
    // once.
    if (when === 'before') await waiter.device.ask('model/conn/cancel.php');
    const request = waiter.sync();
    if (when === 'after') {
        expect(await waits(request)).toBe(true);
        await waiter.device.ask('model/conn/cancel.php');
    }
    expect(await waits(request)).toBe(false);
    expect(waiter.last).toMatchObject({ errorcode: 0, updates: [], expired: false });
});

it('answers the older of two requests at once, and keeps the newer one up to date', async () => {
    await waiter.catchUp();
    const older = waiter.sync();
    expect(await waits(older)).toBe(true);
    const newer = waiter.sync();
    expect(await waits(older)).toBe(false);
    expect(await waits(newer)).toBe(true);
    await owner.sync(update('PRODUCT', product, { name: 'Caña' }));
    expect(await waits(newer)).toBe(false);
});

it('holds the requests of two pages with one session, as of a guest who has scanned the code again', async () => {
    await waiter.catchUp();
    const { timestamp, target } = waiter;
    const ask = (turn: string) => waiter.device.ask('model/synchronize.php', { ...target, timestamp, turn });
    // The part of the turn before the dot tells the pages apart. 'one.2' therefore releases
    // 'one.1' but leaves 'other.1' waiting, and a change then answers both pages.
    const [one, other] = [ask('one.1'), ask('other.1')];
    expect([await waits(one), await waits(other)]).toEqual([true, true]);
    const next = ask('one.2');
    expect([await waits(one), await waits(other)]).toEqual([false, true]);
    await owner.sync(update('PRODUCT', product, { name: 'Clara' }));
    expect([await waits(next), await waits(other)]).toEqual([false, false]);
});

it('tells a device whose page was loaded again that it has to connect', async () => {
    await waiter.catchUp();
    await waiter.device.ask('model/conn/create.php', {}, {});
    await fetch(`${server.url}zbo-server/model/conn/unload.php`, { method: 'POST', body: waiter.device.session });
    await waiter.sync();
    expect(waiter.last).toMatchObject({ errorcode: 0, expired: true });
    expect((await waiter.device.ask('model/conn/update.php', {}, {})).errorcode).toBe(0);
});

it('ends with the session, and a stopping server lets nobody wait', async () => {
    await waiter.catchUp();
    await owner.catchUp();
    const [ended, open] = [waiter.sync(), owner.sync()];
    expect(await waits(ended)).toBe(true);
    await waiter.device.ask('login/logout.php');
    await ended;
    expect(waiter.last.errorcode).toBe(2);
    const start = Date.now();
    // The restart has to end the owner's open request itself, in well under three seconds and
    // without an error for the device.
    await Promise.all([server.restart(), open]);
    expect(Date.now() - start).toBeLessThan(3000);
    expect(owner.last.errorcode).toBe(0);
});
