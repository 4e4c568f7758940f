/*
 * Checks that guests and staff get through their work although files are lost on the way, and that
 * the installed app recovers from a broken first download. A faulty line stands between browser
 * and demo server, spoils the paths a test picks and records them in a set the tests count. The
 * demo, its owner and the list of free tables are prepared once and shared, and the order tests
 * take their tables off that list. Service workers are blocked where loading by the page itself is
 * tested, and allowed where the installation is.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Guest } from './screens/guest';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import type { Demo } from './support/demo';
import { PHONE } from './support/devices';
import { enter } from './support/enter';
import { isInstalled } from './support/installed';
import { printedPages } from './support/paper';
import { poorLine, type Fault } from './support/poor-line';
import { freeTables, linkOf, openBar, phoneAt } from './support/tables';
import type { Follower } from '../server/testing/venue';

let demo: Demo;
let owner: Follower;
let tables: number[];
let ordersOf: Awaited<ReturnType<typeof openBar>>['ordersOf'];
beforeAll(async () => {
    ({ demo, owner, tables, ordersOf } = await openBar());
});
// The demo is missing if the preparation failed, and closing it regardless would add a second
// error to the first.
afterAll(() => demo?.close());

/**
 * Takes '/main-1.js' but not '/ngsw.json' or '/ngsw-worker.js': the worker's own files are kept
 * out of these faults.
 */
const isFile = (path: string) => /\.(js|css|json)$/.test(path) && !path.includes('ngsw');
/** A dead line is known by its silence: one file stands for all that would wait on it. */
const FAULTS: [Fault, (path: string) => boolean, number][] = [
    ['cut', isFile, 40],
    ['login page', isFile, 40],
    ['silence', path => /main-|styles-|base/.test(path) && isFile(path), 3],
];

/** The page begins to load ahead when its form has stood for a moment. */
const REST_MS = 1_500;

/** Nobody taps on a page that shows dots in place of words. */
const hasTexts = (page: Page) => expect.poll(() => page.locator('body').innerText()).not.toMatch(/\.\.\.|@\w/);

it.each(FAULTS)(
    'a guest orders, calls and asks to pay although files are lost once: %s',
    async (fault, isLost, least) => {
        const line = await poorLine(demo.url, fault, isLost);
        // Removes the table from the shared list, so that the exact list of orders below holds no
        // order of an earlier run.
        const table = tables.pop()!;
        const phone = await phoneAt(demo.browser, owner, line.url + linkOf(owner, table), { serviceWorkers: 'block' });
        const guest = await new Guest(phone).shown();
        await hasTexts(phone);
        await guest.choose('gilda', 'gilda', 'gilda');
        await guest.send();
        await guest.tap('guest-pay-bill', 'payment-show-button', 'payment-cash-button', 'ticketcash-submit-button');
        await guest.tap('guest-view-waiter');
        await expect.poll(async () => (await ordersOf(table)).map(({ status }) => status)).toEqual(['PP']);
        await hasTexts(phone);
        // Counted last, because parts of the app are loaded only when a step first needs them.
        expect(line.spoilt.size).toBeGreaterThanOrEqual(least);
        await phone.context().close();
        line.close();
    },
);

it.each(FAULTS)(
    'staff take an order and its cash, and it is printed, although files are lost once: %s',
    async (fault, isLost, least) => {
        const line = await poorLine(demo.url, fault, isLost);
        const table = tables.pop()!;
        const context = await demo.browser.newContext({ locale: 'es-ES', ...PHONE, serviceWorkers: 'block' });
        const page = await context.newPage();
        await page.goto(line.url);
        await enter(page);
        await new TablesTab(page).card(table).click();
        const menu = await new OrderMenu(page).shown();
        const slips = () => printedPages(demo.dataDir, owner, 'cocina').length;
        // Earlier tests may have printed as well, so the difference counts: 5 slips before and 6
        // after make the one expected.
        const printed = slips();
        await menu.tap('gilda');
        // Not awaited yet: the cash dialog that comes up on the way has to be confirmed first, and
        // waiting here could block for good.
        const finished = menu.finish('cash');
        await page.getByTestId('ticketcash-submit-button').click();
        await finished;
        await expect.poll(async () => (await ordersOf(table)).map(({ status }) => status)).toEqual(['PD']);
        await expect.poll(() => slips() - printed).toBe(1);
        await hasTexts(page);
        expect(line.spoilt.size).toBeGreaterThanOrEqual(least);
        await context.close();
        line.close();
    },
);

it("a waiter's first tables and products wait for no file any more once the login form rests", async () => {
    const context = await demo.browser.newContext({ locale: 'es-ES', ...PHONE, serviceWorkers: 'block' });
    const page = await context.newPage();
    let heard = Date.now();
    page.on('request', () => (heard = Date.now()));
    await page.goto(demo.url);
    // Each request sets the clock back. If the last one went out at 4.0 seconds, the wait ends
    // soon after 5.5; a page that never falls quiet fails after 20.
    await expect.poll(() => Date.now() - heard, { timeout: 20_000 }).toBeGreaterThan(REST_MS);
    // From here any script that was not loaded ahead fails, so the steps below prove that none is
    // missing.
    await page.route(/\.js$/, route => route.abort());
    await enter(page);
    // Those of the orders that were paid meanwhile are free again.
    await owner.catchUp();
    await new TablesTab(page).card(freeTables(owner)[0]).click();
    await (await new OrderMenu(page).shown()).tap('gilda');
    await context.close();
});

it('a first download that was interrupted goes on by itself, and opens although the disk is full since', async () => {
    const line = await poorLine(demo.url, 'cut', path => /ngsw\.json|lang\/delivery/.test(path));
    const context = await demo.browser.newContext({ locale: 'es-ES', ...PHONE });
    const page = await context.newPage();
    await page.goto(line.url);
    // Waits until all three files have been hit, as the installation must be seen to recover from
    // the loss and not to precede it.
    await expect.poll(() => line.spoilt.size, { timeout: 60_000 }).toBe(3);
    await isInstalled(page);
    const browser = await context.newCDPSession(page);
    // Shrinks the quota only after the installation, so the stored app is complete and just later
    // writes find no room.
    await browser.send('Storage.overrideQuotaForOrigin', { origin: new URL(line.url).origin, quotaSize: 1 });
    // Reloads once with the network and once without; both must reach the login form.
    for (const isOffline of [false, true]) {
        await context.setOffline(isOffline);
        await page.reload();
        await page.getByTestId('login-submit-button').waitFor();
    }
    await context.close();
    line.close();
});

it('a phone that lost files of its first download goes on with that while nothing is asked for but news', async () => {
    let isLost = true;
    const line = await poorLine(demo.url, 'cut', path => {
        // A path is spoilt just once while it is on record. Striking it off again, a microtask
        // later, lets the same file be lost on each new try until the flag turns.
        queueMicrotask(() => line.spoilt.delete(path));
        return isLost && path.includes('lang/delivery');
    });
    const context = await demo.browser.newContext({ locale: 'es-ES', ...PHONE });
    const page = await context.newPage();
    await page.goto(line.url);
    await enter(page);
    // To tell this does not wake the worker.
    const state = () => page.evaluate(async () => (await fetch('ngsw/state')).text());
    // This is the state in which Angular's worker has no complete new version to hand out. The
    // files may come through only after it is reached, or nothing would have to be resumed.
    await expect.poll(state, { timeout: 60_000 }).toContain('EXISTING_CLIENTS_ONLY');
    isLost = false;
    // No reload and no tap precedes this, so the download has to go on without the person's help.
    await isInstalled(page);
    await context.close();
    line.close();
});

it('a phone that keeps no files has its styles although they are lost on their second way', async () => {
    // Starts on an empty page so that the route is in place before the first request for the
    // styles.
    const phone = await phoneAt(demo.browser, owner, 'about:blank', { serviceWorkers: 'block' });
    let asked = 0;
    // The browser keeps nothing of a page whose requests are routed.
    await phone.route('**/styles-*.css', route => (++asked === 2 ? route.abort() : route.continue()));
    await phone.goto(demo.url + linkOf(owner, 4));
    await new Guest(phone).shown();
    // One request went through, the second was cut and the third made up for it. More would mean
    // needless loading, fewer that the loss was never repaired.
    expect(asked).toBe(3);
    expect(await phone.locator('link[rel=stylesheet]').count()).toBe(1);
    await phone.context().close();
});
