/*
 * Compares the work of everyday requests before and after a great many old tickets are planted in
 * the database, and checks that a sanitize run over them does not block the server. beforeAll
 * takes the first figures and plants the tickets, so the tests find the full database.
 */
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Store } from './store/store';
import { openDemo, type DemoBar } from './testing/demo';
import { follow, insert, update } from './testing/venue';
import { plantYears } from './testing/years';

const TICKETS = 100_000;
/** How much more work than without the years, in milliseconds. */
const MORE = 20;

let bar: DemoBar;
let first: readonly number[];

const now = Date.now() / 1000;
/**
 * The last twelve hours, in seconds, and a minute ahead for what is paid during the test.
 */
const day = { dateini: now - 43_200, dateend: now + 60, timestamp: 0 };
/**
 * Each entry prepares its case and returns the act itself, so that the preparation is not
 * measured.
 */
const ACTS = {
    "a guest's answer to what staff change": async () => {
        const guest = await bar.guestAt(3);
        // A random number makes this a real change in each try.
        await bar.owner.sync(update('PLACE', bar.place, { phone: String(Math.random()) }));
        return () => guest.sync();
    },
    "a device's first load": async () => {
        const device = await follow(bar.server, 'waiter@zentabo.example');
        // Sets the device back to the start, so that the measured sync loads everything.
        Object.assign(device, { target: { place: bar.place }, timestamp: '0' });
        return () => device.sync();
    },
    'the closing of a till': async () => {
        const closing = insert('AUDIT', { place: bar.place, status: 'AC' });
        return () => bar.owner.sync(closing);
    },
    'the tickets that were paid today': async () => () =>
        bar.owner.device.ask('place/ticketlst.php', { ...day, place: bar.place, updated: 'true' }),
} satisfies Record<string, () => Promise<() => Promise<unknown>>>;

/** What this process has worked since, in milliseconds: on a busy machine the clock counts the work of others as well. */
function workSince(start: NodeJS.CpuUsage): number {
    // The figures come in microseconds: 30,000 of user and 5,000 of system time make 35.
    const { user, system } = process.cpuUsage(start);
    return (user + system) / 1000;
}

/** The least of some tries: in some of them memory is tidied up, too. */
async function least(prepare: () => Promise<() => Promise<unknown>>): Promise<number> {
    const tries: number[] = [];
    for (let run = 0; run < 5; run++) {
        const act = await prepare();
        const start = process.cpuUsage();
        await act();
        tries.push(workSince(start));
    }
    return Math.min(...tries);
}

async function measure(): Promise<number[]> {
    const work: number[] = [];
    // One after another, since the CPU time is that of the whole process and acts side by side
    // would count each other's work.
    for (const prepare of Object.values(ACTS)) work.push(await least(prepare));
    return work;
}

beforeAll(async () => {
    bar = await openDemo();
    first = await measure();
    // The server is stopped while the tickets are written straight into its database file.
    const startAgain = await bar.server.stop();
    const store = new Store(join(bar.server.dataDir, 'zentabo.sqlite'));
    plantYears(store, bar.place, TICKETS);
    store.close();
    await startAgain();
    // The connections to the former server are gone.
    await bar.owner.device.ask('device/getuuid.php').catch(() => null);
});
afterAll(() => bar.server.close());

it(`costs with ${TICKETS} old tickets what it costs without them`, async () => {
    const now = await measure();
    const table = Object.keys(ACTS).map((name, at) => [name, Math.round(first[at]), Math.round(now[at])]);
    // With 12 before, 32 still passes and 33 fails. The rows that remain name the act and both
    // figures.
    expect(table.filter(([, before, after]) => Number(after) > Number(before) + MORE)).toEqual([]);
});

it('checks all of them without keeping anybody waiting', async () => {
    const { device } = bar.owner;
    let start = process.cpuUsage();
    await device.ask('update/run_sanitize.php');
    let longest = workSince(start);
    let progress;
    // Asks for progress until the run is over. A long stretch of checking shows up in the work of
    // the request that has to wait for it.
    do {
        start = process.cpuUsage();
        progress = (await device.ask('update/get_update.php')).jsondata;
        longest = Math.max(longest, workSince(start));
    } while (progress.status === 'running');
    expect(longest).toBeLessThan(500);
    expect(progress.tasks.flatMap((task: { logs: unknown[] }) => task.logs)).toEqual([]);
});
