/*
 * Measures how long orders wait under load by replaying one order from many devices at once. The
 * application's own code places that order a single time, and the change records it sends are
 * caught on their way to the server. Each follower then sends copies with identifiers of its own,
 * on a schedule shifted against the others. All followers push into the same two arrays, orders
 * and probes, from which the figure is made at the end.
 */
import '@angular/compiler';
import { invoiceNumber } from '@wire/invoice-numbers';
import type { ChangeRecord } from '@wire/records';
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { DEMO_OWNER } from '../server/settings';
import { childServer, type Child } from '../server/testing/child';
import { PASSWORD } from '../server/testing/serve';
import { Follower } from '../server/testing/venue';
import { dataService } from '../src/app/modules/data-service';
import type { Place } from '../src/app/modules/model/place';
import { placeOrder } from '../src/app/modules/model/orders/ticket-actions';
import { TestDevice } from '../src/app/modules/sync/testing/test-device';
import { viewService } from '../src/app/modules/view-service';
import { Bench, figure, percentile } from './measure';

const DEVICES = 50;
const EVERY = 10_000;
const ORDERS = 3;

/**
 * Fifty devices follow the demo venue, and each sends an order every ten seconds. Measured is how long a device waits
 * for the answer to its order; the floor is the bare probe, asked between the orders.
 */
export const fiftyDevices: Bench = async () => {
    const dataDir = await mkdtemp(join(tmpdir(), 'zentabo-'));
    const server = await (await childServer())(dataDir);
    try {
        const followers: Follower[] = [];
        for (let index = 0; index < DEVICES; index++) {
            const device = server.device(`BENCH${index}`);
            await device.login();
            followers.push(await new Follower(device).connect());
        }
        // The venue's id has to be known before the followers can be pointed at it, so one of them
        // syncs first and looks it up for all.
        await followers[0].sync();
        const place = followers[0].all('PLACE').find(({ name }) => name === 'Bar La Esquina')!.objid;
        const order = await sentOrder(server);
        const [orders, probes]: [number[], number[]] = [[], []];
        await Promise.all(
            followers.map(async (follower, index) => {
                follower.target = { place };
                await follower.sync();
                // Spreads the devices over one interval in steps of 200 ms, so that the orders do
                // not come in one burst: index 0 gets 0, index 1 gets 200 and index 49 gets 9,800.
                await work(follower, order, (index / DEVICES) * EVERY, orders, probes);
            }),
        );
        return figure('fifty-devices-p95', 'ms', percentile(orders, 0.95), percentile(probes, 0.95));
    } finally {
        await server.stop();
        await rm(dataDir, { recursive: true, force: true });
    }
};

/** What the application sends for an order of three drinks at a table. */
async function sentOrder(server: Child): Promise<readonly ChangeRecord[]> {
    const sent: ChangeRecord[] = [];
    const device = new TestDevice((input, init) => {
        const { pathname, search } = new URL(String(input));
        if (pathname.endsWith('synchronize.php'))
            sent.push(...(JSON.parse(String(init?.body ?? '[]')) as ChangeRecord[]));
        return fetch(server.url.slice(0, -1) + pathname + search, init);
    });
    const { injector, sync } = device.Start();
    injector.get(viewService).Access = 'LOGIN';
    const data = injector.get(dataService);
    await data.DoLogin(DEMO_OWNER, PASSWORD);
    const place = (data.user!.places as readonly Place[]).find(({ name }) => name === 'Bar La Esquina')!;
    await data.SetPlace(place);
    while (sync.LoadStage < 9) await pause(50);
    const cart = place.CreateTicket(place.tables.find(({ extras, IsValid }) => IsValid && !extras.length)!);
    const product = place.products.find(({ price, IsValid, categories }) => price && IsValid && !categories.length)!;
    for (let count = 0; count < 3; count++) cart.CartAdd(cart.ToCart(product, []));
    // Forgets what login and loading have sent, so that only the order's records remain. The array
    // is emptied in place because the transport above pushes into this same one.
    sent.length = 0;
    await placeOrder(cart).DoCommit(true);
    device.Crash();
    return sent;
}

/** The same order once more, as the next one of this device. */
async function another(order: readonly ChangeRecord[], follower: Follower, count: number) {
    const { device, target } = follower;
    const [serial, former] = [device.name, order[0].entrynfo];
    const { ticket } = await device.ask('device/newticket.php', { place: target.place!, serial, invoice: 0 });
    // Pairs of old and new value. Each _uuid gets a fresh one, or a second order would repeat the
    // identifiers of the first; records without one add no pair.
    const changed = [
        [former['objid'], ticket.objid],
        [former['session'], follower.all('SESSION').find(({ id }) => id === device.session)!.objid],
        [former['series'], `S${serial}`],
        [former['invceno'], invoiceNumber('T', count)],
        ...order.flatMap(({ relation: { _uuid } }) => (_uuid ? [[_uuid, randomUUID()]] : [])),
    ];
    // Replaces whole JSON strings, quotes included, so that "12" is not found inside "123". All
    // records are one text here, so a value that several of them share changes everywhere alike.
    const text = changed.reduce(
        (all, [from, to]) => all.replaceAll(JSON.stringify(from), JSON.stringify(to)),
        JSON.stringify(order),
    );
    return JSON.parse(text) as ChangeRecord[];
}

async function work(
    follower: Follower,
    order: readonly ChangeRecord[],
    delay: number,
    orders: number[],
    probes: number[],
): Promise<void> {
    // Due times are fixed from here, so a slow answer does not move the later ones: with a delay
    // of 2,000 the orders are due 3, 13 and 23 seconds from now.
    const start = Date.now() + 1000 + delay;
    for (let count = 0; count < ORDERS; count++) {
        const due = start + count * EVERY;
        while (Date.now() < due) {
            // Asks for a cancel at the due time, so that a sync still under way does not hold up
            // the order. A sync that returns earlier clears the timer.
            const timer = setTimeout(() => void follower.device.ask('model/conn/cancel.php'), due - Date.now());
            await follower.sync();
            clearTimeout(timer);
            // The pause that applications make between two requests.
            await pause(Math.min(500, Math.max(0, due - Date.now())));
        }
        // Only the probe and the sync with the order are timed; the request for a new ticket
        // between them counts for neither.
        probes.push(await timed(() => follower.device.ask('base/online.php')));
        const next = await another(order, follower, count + 1);
        orders.push(await timed(() => follower.sync(...next)));
        if (follower.last.errorcode !== 0 || follower.last.refused) throw new Error('an order was refused');
    }
}

async function timed(work: () => Promise<unknown>): Promise<number> {
    const start = performance.now();
    await work();
    return performance.now() - start;
}
