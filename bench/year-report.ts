/*
 * Measures how long a report takes to switch to a year full of planted tickets, and how long the
 * page is held on the way. Both benches run inside `withReport`, which plants the rows, starts
 * server and browser, and hands over three measurements on one shared page. `open` and `longest`
 * note the addresses that the page asks for, and `read` fetches those same addresses again. So
 * `read` has to come after one of the other two.
 */
import { toServerTime } from '@wire/time';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { launchBrowser } from '../e2e/support/demo';
import { enter } from '../e2e/support/enter';
import { startServer } from '../server/server';
import { Store } from '../server/store/store';
import { childServer } from '../server/testing/child';
import { PASSWORD } from '../server/testing/serve';
import { longestStep } from './load-steps';
import { Bench, figure, median } from './measure';

/**
 * `readAnswers` repeats this number, because it runs in the page and can't see constants from
 * here; the two have to change together.
 */
const TICKETS = 100_000;
const ROUNDS = 5;
const DAY_MS = 86_400_000;

interface Report {
    /** From the choice of another year until the figures, the charts and the first tickets of it are drawn. */
    readonly open: () => Promise<number>;
    /** From the first request until the same answers have been read. */
    readonly read: () => Promise<number>;
    readonly longest: () => Promise<number>;
}

/** The income report over a year of 100,000 tickets. The floor is to fetch and parse the same answers. */
export const yearReport: Bench = () =>
    withReport(async ({ open, read }) => {
        const [times, floors]: [number[], number[]] = [[], []];
        for (let round = 0; round < ROUNDS; round++) {
            times.push(await open());
            floors.push(await read());
        }
        return figure('year-report', 'ms', Math.round(median(times)), Math.round(median(floors)));
    });

/** The longest that the page is held meanwhile. The floor is to fetch and parse the answers. */
export const yearReportStep: Bench = () =>
    withReport(async ({ longest, read }) =>
        figure('year-report-longest-step', 'ms', await longest(), Math.round(await read())),
    );

async function withReport<T>(work: (report: Report) => Promise<T>): Promise<T> {
    const dataDir = await mkdtemp(join(tmpdir(), 'zentabo-'));
    // Has to finish first: it runs a server and a store of its own on the directory, and closes
    // both before the measured server opens it.
    await plantYear(dataDir);
    const server = await (await childServer())(dataDir);
    const browser = await launchBrowser();
    try {
        const page = await browser.newPage({ locale: 'es-ES', serviceWorkers: 'block' });
        await page.goto(server.url);
        await (await enter(page)).choose('editplace');
        await page.getByTestId('reportincome-brief-info').waitFor();
        let requests: string[] = [];
        page.on('request', asked => {
            if (asked.url().includes('ticketlst.php')) requests.push(asked.url());
        });
        const open = async () => {
            // Goes back to the day first, or the year's figures from the round before would end
            // the wait at once.
            await choose(page, 'day', 0);
            // Emptied after the day is drawn, so that the floor covers only the answers of the
            // year.
            requests = [];
            return choose(page, 'year', TICKETS);
        };
        const longest = async () => {
            await choose(page, 'day', 0);
            requests = [];
            return longestStep(browser, async () => void (await choose(page, 'year', TICKETS)));
        };
        return await work({ open, longest, read: () => page.evaluate(readAnswers, requests) });
    } finally {
        await browser.close();
        await server.stop();
        await rm(dataDir, { recursive: true, force: true });
    }
}

export async function plantYear(dataDir: string): Promise<void> {
    const settings = { port: 0, host: '127.0.0.1', dataDir, appDir: null, publicUrl: null };
    // Leaves a database with the demo venue in it, which is looked up by name below.
    await (await startServer({ ...settings, demoPassword: PASSWORD, demoVenue: true })).close();
    const store = new Store(join(dataDir, 'zentabo.sqlite'));
    const [{ objid: place }] = store.find('PLACE', { name: 'Bar La Esquina' });
    const first = Number(store.nextId('TICKET'));
    const paid = { place, status: 'PD', payment: 'PAYCASH', price: '12.50', taxrate: '10.00', series: 'S1' };
    const rows = Array.from({ length: TICKETS }, (_, at) => {
        // Ticket 0 is 10 days old, ticket 50,000 is 180 and the last just under 350, about 294 a
        // day; none is from today.
        const time = toServerTime(Date.now() - (10 + (340 * at) / TICKETS) * DAY_MS);
        const numbers = { orderno: `2026-${at}`, invceno: `T${at}` };
        const values = { ...paid, ...numbers, created: time, updated: time, paidon: time };
        return { table: 'TICKET' as const, objid: String(first + at), values };
    });
    store.plant(rows);
    store.close();
}

/** Chooses a period, and waits until its report shows at least so many tickets. */
function choose(page: Page, step: string, tickets: number): Promise<number> {
    return page.evaluate(
        async ([button, least]) => {
            const part = (id: string) => document.querySelector<HTMLElement>(`[data-id="${id}"]`);
            const start = performance.now();
            part(button)!.click();
            for (;;) {
                await new Promise(resolve => setTimeout(resolve, 2));
                // -1 while there is no figure yet, which is too low for either period.
                const shown = Number(part('reportincome-brief-info')?.querySelector('b.sum')?.textContent ?? -1);
                // For the year the count must reach 100,000. For the day, with `least` 0, it must
                // lie below 1000, or the year's count still on the screen would pass.
                const isYear = shown >= least && (least > 0 || shown < 1000);
                if (isYear && part('reportincome-ticketlist-data-grid')?.querySelector('.ag-row')) break;
            }
            // A timeout set in an animation frame runs after that frame, so the drawing counts
            // too.
            await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
            return performance.now() - start;
        },
        [`reportperiod-step-${step}-button`, tickets] as const,
    );
}

async function readAnswers(addresses: readonly string[]): Promise<number> {
    const start = performance.now();
    let tickets = 0;
    for (const address of addresses) {
        const answer = (await (await fetch(address)).json()) as { tickets: unknown[] };
        tickets += answer.tickets.length;
    }
    // Without this, a cut-short answer, or no address at all, would pass as a very quick floor.
    if (tickets < 100_000) throw new Error(`only ${tickets} tickets came`);
    return performance.now() - start;
}
