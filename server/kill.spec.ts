/*
 * Kills a real server process at random moments while a device sends orders, then compares what a
 * fresh device loads with what was confirmed. All rounds share one data folder, so each new server
 * has to go on from what the killed one left.
 */
import type { ChangeRecord } from '@wire/records';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { childServer, type Child } from './testing/child';
import { Device } from './testing/serve';
import { Follower, insert } from './testing/venue';

let dataDir: string;
let start: Awaited<ReturnType<typeof childServer>>;
let server: Child;

beforeAll(async () => {
    dataDir = await mkdtemp(join(tmpdir(), 'zentabo-'));
    start = await childServer();
});

afterAll(async () => {
    server?.process.kill('SIGKILL');
    await rm(dataDir, { recursive: true, force: true });
});

it('keeps every confirmed order whole, whenever the server is killed', async () => {
    server = await start(dataDir);
    // The address is a function because the server is replaced after each kill.
    const device = new Device(() => `${server.url}zbo-server/`, 'BROWSER-killed');
    await device.login();
    const follower = await new Follower(device).connect();
    const venue = insert('PLACE', { name: 'Bar', status: 'AC' });
    await follower.sync(venue);
    const place = follower.idOf(venue);
    follower.target = { place };

    // A ticket and its three lines go out in one sync, so they must be stored together or not at
    // all.
    const order = (): ChangeRecord[] => {
        const ticket = insert('TICKET', { place, status: 'AC' });
        const line = () => insert('TICKETPRODUCT', { status: 'AC' }, { ticket: ticket.relation });
        return [ticket, line(), line(), line()];
    };
    const confirmed = new Set<string>();
    let pending = order();
    for (let round = 0; round < 4; round++) {
        const ended = once(server.process, 'exit');
        const time = Math.random() * 150;
        setTimeout(() => server.process.kill('SIGKILL'), time);
        try {
            // Ends by a throw alone: once the server is dead, the request fails with a TypeError.
            // A failed expectation is another error and is passed on.
            for (;;) {
                await follower.sync(...pending);
                expect(follower.last).toMatchObject({ errorcode: 0 });
                expect(follower.last.refused).toBeUndefined();
                confirmed.add(follower.idOf(pending[0]));
                // Reached after a confirmation. An order cut off by the kill stays pending and is
                // sent again unchanged, even if the server had stored it before dying.
                pending = order();
            }
        } catch (error) {
            if (!(error instanceof TypeError)) throw error;
        }
        await ended;
        server = await start(dataDir);
    }
    await follower.sync(...pending);
    confirmed.add(follower.idOf(pending[0]));

    const fresh = new Follower(device, { place });
    await fresh.sync();
    const tickets = fresh.all('TICKET');
    // A lost order would be missing here, and one stored twice would be one too many.
    expect(tickets.map(({ objid }) => objid).sort()).toEqual([...confirmed].sort());
    const lines = fresh.all('TICKETPRODUCT');
    for (const { objid, products } of tickets) {
        expect(products).toHaveLength(3);
        expect(lines.filter(({ ticket }) => ticket === objid)).toHaveLength(3);
    }
    expect(await server.stop()).toBe(0);
});
