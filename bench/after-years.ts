import { addYears, dailyWork, type DailyAct } from '../server/testing/daily-work';
import { openDemo } from '../server/testing/demo';
import { Bench, figure, percentile } from './measure';

/** What a busy venue sells in two years. */
const TICKETS = 200_000;

/** Years take a minute to plant: one venue gives all figures. */
let measured: ReturnType<typeof measure> | null = null;

async function measure() {
    const bar = await openDemo();
    try {
        const first = await dailyWork(bar);
        await addYears(bar, TICKETS);
        return { first, now: await dailyWork(bar) };
    } finally {
        await bar.server.close();
    }
}

/** What the server works for something that people do all day, after years of sales. The floor is the same on the first day. */
export const afterYears =
    (act: DailyAct): Bench =>
    async () => {
        const { first, now } = await (measured ??= measure());
        return figure(`${act}-after-years`, 'ms', percentile([now.get(act)!], 1), percentile([first.get(act)!], 1));
    };
