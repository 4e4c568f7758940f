/*
 * Measures what a demo bar's daily acts cost, adds a large pile of old tickets, and lets no act
 * become dearer by more than a fixed margin. The second test has the server check its rows and
 * limits the work of each request meanwhile. Both use the one bar from beforeAll, whose steps must
 * keep their order: the first measurement has to come before the tickets.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { addYears, dailyWork, workSince, type DailyAct } from '../testing/daily-work';
import { openDemo, type DemoBar } from '../testing/demo';

const TICKETS = 100_000;
/** How much more work than without the years, in milliseconds. */
const MORE = 20;

let bar: DemoBar;
let first: ReadonlyMap<DailyAct, number>;

beforeAll(async () => {
    bar = await openDemo();
    first = await dailyWork(bar);
    await addYears(bar, TICKETS);
});
afterAll(() => bar.server.close());

it(`costs with ${TICKETS} old tickets what it costs without them`, async () => {
    const now = await dailyWork(bar);
    // With 30 before, an act passes at 50 and fails at 51; whatever fails stays in the table with
    // its name and both figures.
    const table = [...first].map(([name, work]) => [name, Math.round(work), Math.round(now.get(name)!)]);
    expect(table.filter(([, before, after]) => Number(after) > Number(before) + MORE)).toEqual([]);
});

it('checks all of them without keeping anybody waiting', async () => {
    const { device } = bar.owner;
    let start = process.cpuUsage();
    await device.ask('update/run_sanitize.php');
    let longest = workSince(start);
    let progress;
    do {
        // The measurement starts anew for each request, so longest is the worst single stretch and
        // not the sum.
        start = process.cpuUsage();
        progress = (await device.ask('update/get_update.php')).jsondata;
        longest = Math.max(longest, workSince(start));
    } while (progress.status === 'running');
    expect(longest).toBeLessThan(500);
    expect(progress.tasks.flatMap((task: { logs: unknown[] }) => task.logs)).toEqual([]);
});
