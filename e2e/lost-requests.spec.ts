/*
 * Sends orders and a waiter call from real browser pages while their connection is broken in
 * different ways, and checks how soon they get through or what the guest reads meanwhile. One demo
 * and one follower of the owner serve the whole run. The tests also share a list of free table
 * numbers and pop from it, so an order never lands on a table that was used before. An order
 * counts as arrived once the follower sees it, as a difference from a count taken before it was
 * placed.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Follower } from '../server/testing/venue';
import { Guest } from './screens/guest';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import type { Demo } from './support/demo';
import { PHONE } from './support/devices';
import { enter } from './support/enter';
import { poorLine } from './support/poor-line';
import { linkOf, openBar, phoneAt } from './support/tables';

/** Two seconds, and what a busy machine takes. */
const SOON_MS = 5_000;
/** How long a phone waits for a sign of life before it asks anew. */
const PROBE_MS = 5_500;

let demo: Demo;
let owner: Follower;
let tables: number[];
beforeAll(async () => {
    ({ demo, owner, tables } = await openBar());
});
// When `openBar()` fails, `demo` is still undefined. The `?.` keeps this hook from adding an error
// of its own to the real one.
afterAll(() => demo?.close());

/**
 * Catches up before counting, as the follower's rows may lag behind the server. Only tickets of
 * status AC count, and callers compare with an earlier result because the demo may hold such
 * tickets already.
 */
async function orders(): Promise<number> {
    await owner.catchUp();
    return owner.all('TICKET').filter(({ status }) => status === 'AC').length;
}

it('an order reaches the others soon after the line has died without a word, and nobody reads that it was sent before', async () => {
    const line = await poorLine(demo.url, 'cut', () => false);
    const context = await demo.browser.newContext({ locale: 'es-ES', ...PHONE, serviceWorkers: 'block' });
    const page = await context.newPage();
    await page.goto(line.url);
    await enter(page);
    const menu = new OrderMenu(page);
    const order = async () => {
        await new TablesTab(page).card(tables.pop()!).click();
        await (await menu.shown()).tap('gilda');
        await menu.finish('prepare');
    };
    // The page waits for news by now.
    await page.waitForTimeout(3_000);
    line.forget();
    const before = await orders();
    await order();
    // The clock starts after the last tap of `order()`, so choosing a table and a dish does not
    // eat into the five seconds.
    const sent = Date.now();
    await expect.poll(orders, { interval: 100 }).toBe(before + 1);
    expect(Date.now() - sent).toBeLessThan(SOON_MS);

    await context.setOffline(true);
    await page.getByTestId('place-offline-warning').waitFor();
    await order();
    await page.getByText('Sin conexión: la comanda se enviará').waitFor();
    await context.setOffline(false);
    await expect.poll(orders).toBe(before + 2);
    await context.close();
    line.close();
});

it('an order from the far end of the beach arrives soon after the line is back, also past the offline worker', async () => {
    const line = await poorLine(demo.url, 'silence', () => false);
    const context = await demo.browser.newContext({ locale: 'es-ES', ...PHONE });
    const page = await context.newPage();
    await page.goto(line.url);
    await enter(page);
    const menu = new OrderMenu(page);
    await page.evaluate(() => navigator.serviceWorker.ready);
    // `ready` promises an active worker, not that it handles this page, which was loaded before
    // the worker was there. The reload hands the page over, and the wait for `controller` makes
    // sure of it before the line dies.
    await page.reload();
    await page.waitForFunction(() => navigator.serviceWorker.controller);
    await new TablesTab(page).card(tables.pop()!).click();
    await (await menu.shown()).tap('gilda');
    const before = await orders();
    line.die();
    await menu.finish('prepare');
    await page.getByTestId('place-offline-warning').waitFor();
    // Each try that the page gives up may hold a connection.
    await page.waitForTimeout(15_000);
    line.revive();
    const back = Date.now();
    // The poll is far more patient than the limit below, 5,500 + 5,000 = 10,500 ms. A late order
    // therefore fails with the time it took, not with a bare timeout.
    await expect.poll(orders, { interval: 100, timeout: 90_000 }).toBe(before + 1);
    expect(Date.now() - back).toBeLessThan(PROBE_MS + SOON_MS);
    await context.close();
    line.close();
});

it('a guest reads at once that nobody has heard of a call yet, and that a payment could not begin', async () => {
    const line = await poorLine(demo.url, 'login page', path => path.includes('checkout'));
    const phone = await phoneAt(demo.browser, owner, line.url + linkOf(owner, tables.pop()!), {
        serviceWorkers: 'block',
    });
    const guest = await new Guest(phone).shown();
    await guest.choose('gilda', 'gilda', 'gilda');
    await guest.send();
    await guest.tap('guest-pay-bill', 'payment-show-button', 'paypal-button');
    await phone.getByText('SIN CONEXIÓN').waitFor();
    await guest.tap('paypal-button');
    await guest.endPayment('Cancelar');
    await guest.tap('paymentcancel-done-button');
    await guest.shown();

    // The panels come ahead of need.
    await phone.waitForTimeout(3_000);
    await phone.context().setOffline(true);
    guest.isLocated = false;
    await guest.tapHere('guest-call-waiter');
    await guest.at('waiter-call-unheard').waitFor({ timeout: SOON_MS });
    await phone.context().setOffline(false);
    // Back online, the same call must get through without another tap: the warning goes and the
    // button to close the request takes its place.
    await guest.at('waiter-call-unheard').waitFor({ state: 'detached' });
    await guest.at('waiter-request-close').waitFor();
    await phone.context().close();
    line.close();
});
