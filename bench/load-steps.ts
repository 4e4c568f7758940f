import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Browser, Page, chromium } from 'playwright-core';
import { chromiumPath } from '../e2e/support/chromium';
import { DEMO_OWNER } from '../server/settings';
import { childServer } from '../server/testing/child';
import { PASSWORD } from '../server/testing/serve';
import { bigVenue } from './first-answer';
import { Bench, figure } from './measure';

const VENUE = '[data-id^="user-place-"][data-id$="-select"]';

/** The best wireless line that a venue may have, in bytes a second. */
const LINE = { offline: false, latency: 2, downloadThroughput: 50_000_000, uploadThroughput: 50_000_000 };

interface TraceEvent {
    readonly name: string;
    readonly pid: number;
    readonly tid: number;
    readonly ts: number;
    readonly dur?: number;
    /** Processor time in microseconds: what else the machine does must not count. */
    readonly tdur?: number;
    readonly args: {
        readonly name?: string;
        readonly src_file?: string;
        readonly chrome_mojo_event_info?: { readonly watcher_notify_interface_tag?: string };
    };
}

/**
 * The longest that a page is held while it loads a venue of 100,000 rows, from the server and from the device's own copy.
 * The floor is to parse the answer at one go.
 */
export const loadSteps: Bench = async () => {
    const dataDir = await mkdtemp(join(tmpdir(), 'zentabo-'));
    const place = await bigVenue(dataDir);
    const server = await (await childServer())(dataDir);
    const browser = await chromium.launch({ executablePath: chromiumPath() });
    try {
        const context = await browser.newContext({ locale: 'es-ES', serviceWorkers: 'block' });
        const page = await context.newPage();
        const line = await context.newCDPSession(page);
        await line.send('Network.enable');
        await line.send('Network.emulateNetworkConditions', LINE);
        await page.goto(server.url);
        await page.fill('[data-id="login-username-text"] input', DEMO_OWNER);
        await page.fill('[data-id="login-password-text"] input', PASSWORD);
        await page.check('[data-id="login-remember-check"]');
        await page.click('[data-id="login-submit-button"]');
        await page.waitForSelector(VENUE);
        const steps = [await longestStep(browser, () => loaded(page, () => page.click(VENUE)))];
        // The second start of a device asks the server for everything once more.
        await loaded(page, () => page.reload());
        steps.push(await longestStep(browser, () => loaded(page, () => page.reload())));

        const device = server.device('BROWSER-bench');
        await device.login();
        const answer = await (await device.fetch('model/synchronize.php', { timestamp: 0, place }, [])).text();
        const start = performance.now();
        JSON.parse(answer);
        return figure('load-longest-step', 'ms', Math.max(...steps), Math.round(performance.now() - start));
    } finally {
        await browser.close();
        await server.stop();
        await rm(dataDir, { recursive: true, force: true });
    }
};

/** Ends when all rows live and the device has had time to store them. */
async function loaded(page: Page, begin: () => Promise<unknown>): Promise<void> {
    const last = page.waitForEvent('console', message => message.text().includes('[PLACE - 9]'));
    await begin();
    await last;
    await page.waitForTimeout(4_000);
}

/** The longest task of the browser's pages while the work is done, in milliseconds. */
export async function longestStep(browser: Browser, work: () => Promise<void>): Promise<number> {
    const trace = join(tmpdir(), `zentabo-trace-${process.pid}.json`);
    await browser.startTracing(undefined, { path: trace, categories: ['toplevel', '__metadata'] });
    await work();
    const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] };
    await rm(trace, { force: true });
    const thread = ({ pid, tid }: TraceEvent) => `${pid}.${tid}`;
    // The browser draws its own surface in renderers as well, which have names of their own.
    const renderers = traceEvents.filter(({ name, args }) => name === 'process_name' && args.name === 'Renderer');
    const processes = new Set(renderers.map(({ pid }) => pid));
    const mains = traceEvents.filter(({ pid, args }) => args.name === 'CrRendererMain' && processes.has(pid));
    const pages = new Set(mains.map(thread));
    const tasks = traceEvents.filter(event => event.name.endsWith('RunTask') && pages.has(thread(event)));
    const copies = traceEvents.filter(event => isCopy(event) && pages.has(thread(event)));
    const holds = ({ ts, dur = 0 }: TraceEvent, other: TraceEvent) => ts <= other.ts && other.ts < ts + dur;
    const steps = tasks.map(task => {
        const copied = copies.filter(copy => thread(copy) === thread(task) && holds(task, copy));
        return copied.reduce((time, { tdur = 0 }) => time - tdur, task.tdur ?? 0);
    });
    if (!steps.length) throw new Error('the browser told of no steps');
    return Math.round(Math.max(...steps) / 1000);
}

/** A driven browser reads through its own copy of each answer, at its end: nobody else's does. Scripts come after it. */
function isCopy({ args }: TraceEvent): boolean {
    const source = args.src_file ?? args.chrome_mojo_event_info?.watcher_notify_interface_tag;
    return /\/(response_body_loader|background_url_loader|data_pipe_bytes_consumer)\.cc$/.test(source ?? '');
}
