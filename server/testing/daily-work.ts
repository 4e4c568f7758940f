import { join } from 'node:path';
import { Store } from '../store/store';
import type { DemoBar } from './demo';
import { follow, insert, update, type Follower } from './venue';
import { plantYears } from './years';

/** Prepares an act; what comes back is the act itself. */
type Act = () => Promise<() => Promise<unknown>>;

const GUESTS = 20;

/** What people do all day at the demo bar, whatever it has sold before. */
export function dailyActs(bar: DemoBar) {
    const now = Date.now() / 1000;
    const day = { dateini: now - 43_200, dateend: now + 60, timestamp: 0 };
    const guests: Follower[] = [];
    return {
        'guest-news': async () => {
            const guest = await bar.guestAt(3);
            await bar.owner.sync(update('PLACE', bar.place, { phone: String(Math.random()) }));
            return () => guest.sync();
        },
        'order-among-guests': async () => {
            while (guests.length < GUESTS) guests.push(await bar.guestAt(1 + (guests.length % 4)));
            // Each waits for news, as a phone does that shows the menu.
            for (const guest of guests) void (await guest.connect()).sync();
            await bar.owner.device.ask('base/online.php');
            return async () => {
                await bar.owner.sync(insert('TICKET', { place: bar.place, status: 'AC', price: '2.50' }));
                // It is answered when all who had to be told are.
                await bar.owner.device.ask('base/online.php');
            };
        },
        'device-start': async () => {
            const device = await follow(bar.server, 'waiter@zentabo.example');
            Object.assign(device, { target: { place: bar.place }, timestamp: '0' });
            return () => device.sync();
        },
        closing: async () => {
            const closing = insert('AUDIT', { place: bar.place, status: 'AC' });
            return () => bar.owner.sync(closing);
        },
        'paid-today': async () => () =>
            bar.owner.device.ask('place/ticketlst.php', { ...day, place: bar.place, updated: 'true' }),
    } satisfies Record<string, Act>;
}

export type DailyAct = keyof ReturnType<typeof dailyActs>;

/** What this process has worked since, in milliseconds: on a busy machine the clock counts the work of others as well. */
export function workSince(start: NodeJS.CpuUsage): number {
    const { user, system } = process.cpuUsage(start);
    return (user + system) / 1000;
}

/** The work of each act, as the least of some tries: in some of them memory is tidied up, too. */
export async function dailyWork(bar: DemoBar): Promise<ReadonlyMap<DailyAct, number>> {
    const work = new Map<DailyAct, number>();
    for (const [name, prepare] of Object.entries(dailyActs(bar)) as [DailyAct, Act][]) {
        const tries: number[] = [];
        for (let run = 0; run < 5; run++) {
            const act = await prepare();
            const start = process.cpuUsage();
            await act();
            tries.push(workSince(start));
        }
        work.set(name, Math.min(...tries));
    }
    return work;
}

/** The bar has sold so much before. */
export async function addYears(bar: DemoBar, tickets: number): Promise<void> {
    const startAgain = await bar.server.stop();
    const store = new Store(join(bar.server.dataDir, 'zentabo.sqlite'));
    plantYears(store, bar.place, tickets);
    store.close();
    await startAgain();
    // The connections to the former server are gone.
    await bar.owner.device.ask('device/getuuid.php').catch(() => null);
}
