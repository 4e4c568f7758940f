import type { ChangeRecord } from '@wire/records';
import { build } from 'esbuild';
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Device, PASSWORD } from './testing/serve';
import { Follower, insert } from './testing/venue';

// Beside the packages that the program needs.
const program = join(import.meta.dirname, `../node_modules/.cache/killed-server-${process.pid}.mjs`);
let dataDir: string;
let child: ChildProcess;
let url = '';

beforeAll(async () => {
    dataDir = await mkdtemp(join(tmpdir(), 'zentabo-'));
    const form = { bundle: true, platform: 'node', format: 'esm', packages: 'external', logLevel: 'error' } as const;
    await build({ ...form, entryPoints: [join(import.meta.dirname, 'main.ts')], outfile: program });
});

afterAll(async () => {
    child.kill('SIGKILL');
    await rm(dataDir, { recursive: true, force: true });
    await rm(program, { force: true });
});

async function start(): Promise<void> {
    const env = { ...process.env, PORT: '0', DATA_DIR: dataDir, DEMO_PASSWORD: PASSWORD };
    child = spawn(process.execPath, [program], { env, stdio: ['ignore', 'pipe', 'inherit'] });
    for await (const text of child.stdout!) {
        const [, address] = /open at (\S+)/.exec(String(text)) ?? [];
        if (!address) continue;
        url = address;
        return;
    }
    throw new Error('the server did not start');
}

it('keeps every confirmed order whole, whenever the server is killed', async () => {
    await start();
    const device = new Device(() => `${url}zbo-server/`, 'BROWSER-killed');
    await device.login();
    const follower = await new Follower(device).connect();
    const venue = insert('PLACE', { name: 'Bar', status: 'AC' });
    await follower.sync(venue);
    const place = follower.idOf(venue);
    follower.target = { place };

    const order = (): ChangeRecord[] => {
        const ticket = insert('TICKET', { place, status: 'AC' });
        const line = () => insert('TICKETPRODUCT', { status: 'AC' }, { ticket: ticket.relation });
        return [ticket, line(), line(), line()];
    };
    const confirmed = new Set<string>();
    let pending = order();
    for (let round = 0; round < 5; round++) {
        const ended = once(child, 'exit');
        const time = Math.random() * 150;
        setTimeout(() => child.kill('SIGKILL'), time);
        try {
            for (;;) {
                await follower.sync(...pending);
                expect(follower.last).toMatchObject({ errorcode: 0 });
                expect(follower.last.refused).toBeUndefined();
                confirmed.add(follower.idOf(pending[0]));
                pending = order();
            }
        } catch (error) {
            if (!(error instanceof TypeError)) throw error;
        }
        await ended;
        await start();
    }
    await follower.sync(...pending);
    confirmed.add(follower.idOf(pending[0]));

    const fresh = new Follower(device, { place });
    await fresh.sync();
    const tickets = fresh.all('TICKET');
    expect(tickets.map(({ objid }) => objid).sort()).toEqual([...confirmed].sort());
    const lines = fresh.all('TICKETPRODUCT');
    for (const { objid, products } of tickets) {
        expect(products).toHaveLength(3);
        expect(lines.filter(({ ticket }) => ticket === objid)).toHaveLength(3);
    }
    const ended = once(child, 'exit');
    child.kill('SIGTERM');
    expect(await ended).toEqual([0, null]);
}, 60_000);
