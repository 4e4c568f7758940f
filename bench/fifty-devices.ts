import { randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { childServer } from '../server/testing/child';
import { Follower, insert } from '../server/testing/venue';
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
            const device = server.device(`BROWSER-${index}`);
            await device.login();
            followers.push(await new Follower(device).connect());
        }
        await followers[0].sync();
        const place = followers[0].all('PLACE').find(({ name }) => name === 'Bar La Esquina')!.objid;
        const [orders, probes]: [number[], number[]] = [[], []];
        await Promise.all(
            followers.map(async (follower, index) => {
                follower.target = { place };
                await follower.sync();
                await work(follower, place, (index / DEVICES) * EVERY, orders, probes);
            }),
        );
        return figure('fifty-devices-p95', 'ms', percentile(orders, 0.95), percentile(probes, 0.95));
    } finally {
        await server.stop();
        await rm(dataDir, { recursive: true, force: true });
    }
};

async function work(
    follower: Follower,
    place: string,
    delay: number,
    orders: number[],
    probes: number[],
): Promise<void> {
    const product = follower.all('PRODUCT').find(({ price }) => price)!.objid;
    const start = Date.now() + 1000 + delay;
    for (let count = 0; count < ORDERS; count++) {
        const due = start + count * EVERY;
        while (Date.now() < due) {
            const timer = setTimeout(() => void follower.device.ask('model/conn/cancel.php'), due - Date.now());
            await follower.sync();
            clearTimeout(timer);
            // The pause that applications make between two requests.
            await pause(Math.min(500, Math.max(0, due - Date.now())));
        }
        probes.push(await timed(() => follower.device.ask('base/online.php')));
        const ticket = insert('TICKET', { place, status: 'AC', price: '7.50', series: 'S1', invceno: null });
        const line = () =>
            insert(
                'TICKETPRODUCT',
                { product, status: 'AC', price: '2.50' },
                { ticket: ticket.relation },
                randomUUID(),
            );
        orders.push(await timed(() => follower.sync(ticket, line(), line(), line())));
        if (follower.last.errorcode !== 0 || follower.last.refused) throw new Error('an order was refused');
    }
}

async function timed(work: () => Promise<unknown>): Promise<number> {
    const start = performance.now();
    await work();
    return performance.now() - start;
}
