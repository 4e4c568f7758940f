/*
 * Takes the server or the network away from a device at different moments and checks that it goes
 * on selling, or says plainly why it can't. `bar.stop()` returns the function that starts the
 * server again, and each test that stops it has to call that, since all share one server. What was
 * sold meanwhile is judged by a follower who connects after the return, not by the selling page.
 */
import { fromServerTime } from '@wire/time';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import type { Follower } from '../server/testing/venue';
import { LoginScreen } from './screens/login';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import { Venue } from './screens/venue';
import { logIn } from './support/enter';
import { isInstalled } from './support/installed';
import { loseDatabase } from './support/lost-database';
import { DEMO_PASSWORD, OWNER, PHONE, journey } from './support/journey';
import { followBar } from './support/tables';

const bar = journey();

/** What was put on the newest order. */
async function lastOrder(staff: Follower) {
    // Catching up comes first, so that each poll sees new records. While there is no ticket at
    // all, `?.` keeps this from throwing and the poll goes on.
    await staff.catchUp();
    return staff.all('TICKETPRODUCT').filter(({ ticket }) => ticket === staff.all('TICKET').at(-1)?.objid);
}

const WEEK_MS = 7 * 24 * 3600_000;

/** From its next start on the page believes that it is a week ago. */
const setBack = (page: Page) =>
    page.addInitScript(week => {
        // This body runs inside the page, where the constants of this module don't exist, so the
        // week comes in as an argument. On the 15th `new Date()` and `Date.now()` give the 8th,
        // while `new Date(0)` and the other static functions stay as they are.
        const Real = Date;
        const late = () => Real.now() - week;
        globalThis.Date = new Proxy(Real, {
            construct: (_, args) => Reflect.construct(Real, args.length ? args : [late()]) as Date,
            get: (_, name) => (name === 'now' ? late : Reflect.get(Real, name)),
        });
    }, WEEK_MS);

it('a device that was started twice opens its venue without the server, and sells there tonight by a wrong clock', async () => {
    const venue = await bar.enter(OWNER, PHONE, true);
    const { page } = venue;
    await isInstalled(page);
    await page.reload();
    await venue.shown();

    const start = await bar.stop();
    // The script takes effect with the next load, so the reload must follow it. By then the server
    // is gone and cannot correct the page's idea of the time before the sale.
    await setBack(page);
    await page.reload();
    await venue.shown();
    await page.getByTestId('place-offline-warning').waitFor();
    await new TablesTab(page).card(7).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tapTimes('agua_mineral', 2);
    await menu.finish('card');

    await start();
    const staff = await followBar(bar.url);
    await expect.poll(() => lastOrder(staff)).toHaveLength(2);
    const { status, created, paidon } = staff.all('TICKET').at(-1)!;
    expect(status).toBe('PD');
    for (const time of [created, paidon as string]) {
        // Five minutes are 300,000 ms and the clock is wrong by 604,800,000, so a time taken
        // unchanged from the device would fail clearly.
        expect(Math.abs(Date.now() - Number(fromServerTime(time)))).toBeLessThan(5 * 60_000);
    }
    await page.context().close();
});

it('an order outlives its page although that has lost its database before', async () => {
    const venue = await bar.enter(OWNER, PHONE, true);
    const { page } = venue;
    await isInstalled(page);
    await page.reload();
    await venue.shown();
    const start = await bar.stop();
    await loseDatabase(page);
    await new TablesTab(page).card(8).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tapTimes('agua_mineral', 2);
    await menu.finish('card');
    // The server is still away here, so the order cannot have been sent yet. It has to come
    // through the reload by what the device itself keeps.
    await page.reload();
    await venue.shown();
    await start();
    const staff = await followBar(bar.url);
    await expect.poll(() => lastOrder(staff)).toHaveLength(2);
    await page.context().close();
});

it('a venue that the device has not stored says what it needs, and can be left', async () => {
    // `open` and `logIn` stop at the list of venues. The venue is never entered while the server
    // is there, so the device has nothing of it.
    const page = await bar.open('', PHONE);
    const chooser = await logIn(page);
    await isInstalled(page);
    const start = await bar.stop();
    await page.getByTestId('user-offline-warning').waitFor();
    await chooser.venue('bar_la_esquina').click();
    await page.getByText('este local necesita la red').waitFor();
    await page.getByTestId('place-leave-button').click();
    await chooser.shown();

    await start();
    await page.getByTestId('user-offline-warning').waitFor({ state: 'detached' });
    // The same venue must open now: the earlier failure may not stick.
    await chooser.venue('bar_la_esquina').click();
    await new Venue(page).shown();
    await page.context().close();
});

it('a server that is away is told in words alone', async () => {
    const page = await bar.open('', PHONE);
    const login = await new LoginScreen(page).shown();
    await isInstalled(page);
    await page.reload();
    await login.shown();
    const start = await bar.stop();
    const messages: string[] = [];
    // Listening starts after the reload and before the login, so the list holds what the failed
    // attempt writes.
    page.on('console', message => messages.push(message.text()));
    await login.login(OWNER, DEMO_PASSWORD);
    await page.getByText('Error de conexión con el servidor').waitFor();
    expect(messages.filter(text => text.includes('[504]'))).toEqual([]);
    await start();
    await page.context().close();
});

it('a browser that keeps no files of the application still says what went wrong', async () => {
    const page = await bar.open('', { ...PHONE, serviceWorkers: 'block' });
    let asked = Date.now();
    // Each request moves `asked` forward, so the poll below ends after more than three seconds of
    // quiet. Without a service worker, a file that has not come by then could not be loaded
    // offline.
    page.on('request', () => (asked = Date.now()));
    const login = await new LoginScreen(page).shown();
    // The screens come ahead of need, and the messages after them.
    await expect.poll(() => Date.now() - asked).toBeGreaterThan(3_000);
    await page.context().setOffline(true);
    await login.register('new@bar.example', 'long-enough');
    await page.getByText('Error de conexión con el servidor').waitFor();
    await page.context().close();
});
