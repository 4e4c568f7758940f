/*
 * Starts the server as a process of its own, lets ten devices sell without a pause while that
 * process is killed four times, and then compares what the devices were told with what is stored.
 * All rounds use one data directory, so whatever a round has stored must carry over to the next
 * start. A follower created at the end reads the result, so nothing that the selling followers
 * have in memory can hide a loss.
 */
import type { ChangeRecord } from '@wire/records';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { childServer, type Child } from '../testing/child';
import { Device } from '../testing/serve';
import { Follower, insert } from '../testing/venue';

const DEVICES = 10;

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

it('keeps every confirmed order whole and once, whenever the server is killed', async () => {
    server = await start(dataDir);
    const followers: Follower[] = [];
    for (let index = 0; index < DEVICES; index++) {
        // The address is a function because each restart assigns a new server; a string taken here
        // would go on naming the first one.
        const device = new Device(() => `${server.url}zbo-server/`, `BROWSER-${index}`);
        await device.login();
        followers.push(await new Follower(device).connect());
    }
    const venue = insert('PLACE', { name: 'Bar', status: 'AC' });
    await followers[0].sync(venue);
    const place = followers[0].idOf(venue);

    const order = (): ChangeRecord[] => {
        const ticket = insert('TICKET', { place, status: 'AC' });
        const line = () => insert('TICKETPRODUCT', { status: 'AC' }, { ticket: ticket.relation });
        return [ticket, line(), line(), line()];
    };
    const confirmed: string[] = [];
    let isOpen = true;
    const sell = async (follower: Follower): Promise<void> => {
        follower.target = { place };
        while (isOpen) {
            const changes = order();
            // A retry sends the very same records, relations included. If the server had stored
            // them before it died, the retry must lead to that same ticket, or the comparison of
            // ids below finds one too many.
            while (!(await arrives(follower, changes))) await pause(20);
            expect(follower.last).toMatchObject({ errorcode: 0 });
            expect(follower.last.refused).toBeUndefined();
            confirmed.push(follower.idOf(changes[0]));
        }
    };
    const work = Promise.all(followers.map(sell));
    for (let round = 0; round < 4; round++) {
        await pause(Math.random() * 400);
        // The listener is set up before the kill so that the exit cannot slip by, and the next
        // start waits for it, so two processes do not share the directory.
        const ended = once(server.process, 'exit');
        server.process.kill('SIGKILL');
        await ended;
        server = await start(dataDir);
    }
    // Each loop still finishes the order it is on, so no order is left half confirmed when the
    // comparison starts.
    isOpen = false;
    await work;

    const fresh = new Follower(followers[0].device, { place });
    await fresh.sync();
    const tickets = fresh.all('TICKET');
    expect(confirmed.length).toBeGreaterThanOrEqual(DEVICES);
    // Sorted lists of ids are compared whole: a lost ticket, a doubled one and one that nobody was
    // told of all fail here.
    expect(tickets.map(({ objid }) => objid).sort()).toEqual(confirmed.sort());
    expect(new Set(tickets.map(({ orderno }) => orderno)).size).toBe(tickets.length);
    const lines = fresh.all('TICKETPRODUCT');
    for (const { objid, products } of tickets) {
        expect(products).toHaveLength(3);
        expect(lines.filter(({ ticket }) => ticket === objid)).toHaveLength(3);
    }
    expect(await server.stop()).toBe(0);
});

/** Whether an answer came back. Without one, nobody knows whether the server has taken the changes. */
async function arrives(follower: Follower, changes: readonly ChangeRecord[]): Promise<boolean> {
    try {
        await follower.sync(...changes);
        return true;
    } catch (error) {
        // A connection that breaks while the answer is read leaves half of it.
        if (error instanceof TypeError || error instanceof SyntaxError) return false;
        throw error;
    }
}
