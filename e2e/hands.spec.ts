/*
 * Drives the app in a browser the way hands do, with taps, keys and the Back button, and checks
 * what reaches the server, where the focus goes and where things lie on the screen. The tests
 * share one venue; those that take cash first find a free table through a follower, then reach the
 * cash dialog by one common path from the table over the menu to the tickets. Each test enters in
 * its own context and closes it, so that insets and patched browser objects do not reach the next.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { OrderMenu } from './screens/order-menu';
import { Settings } from './screens/settings';
import { TablesTab } from './screens/tables-tab';
import { TicketsTab } from './screens/tickets-tab';
import { UserEditor } from './screens/user-editor';
import { DESKTOP, OWNER, PHONE, journey } from './support/journey';
import { followBar, freeTables } from './support/tables';

const bar = journey();

/**
 * Stands for the whole dialog: while this button is there the dialog is open, and once it is
 * detached the dialog has closed.
 */
const cash = (page: Page) => page.getByTestId('ticketcash-submit-button');

/** An order with its cash dialog open. */
async function askCash(page: Page, table: number): Promise<TicketsTab> {
    await new TablesTab(page).card(table).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tap('gilda', 'gilda');
    await menu.finish('prepare');
    const tickets = await new TicketsTab(page).open();
    await tickets.show(table);
    await tickets.at('paycash-button').click();
    await cash(page).waitFor();
    return tickets;
}

it('a till takes taps and keys for one amount: Enter confirms it, Escape leaves it', async () => {
    const staff = await followBar(bar.url);
    const table = freeTables(staff).at(-1)!;
    // Playwright's tap() throws in a context without hasTouch, so the desktop profile gets it
    // added.
    const { page } = await bar.enter(OWNER, { ...DESKTOP, hasTouch: true });
    const tickets = await askCash(page, table);
    await page.keyboard.press('Escape');
    await cash(page).waitFor({ state: 'detached' });
    await tickets.at('paycash-button').click();
    // The digits fill the amount from the cents up: 2, 0, 0, 0 must arrive as 20.00. The pattern
    // below takes 20 or 20.00, but neither 2000 nor 200.00.
    for (const digit of '2000') await page.getByTestId(`ticketcash-numpad_${digit}`).tap();
    await page.keyboard.press('Enter');
    await cash(page).waitFor({ state: 'detached' });
    await expect
        .poll(async () => {
            await staff.sync();
            return staff.all('TICKET').findLast(({ given }) => given)?.given;
        })
        .toMatch(/^20(\.0+)?$/);
    await page.context().close();
});

it('the keyboard goes on beside what it has pressed, also when that rests or has gone', async () => {
    const owner = await bar.enter(OWNER, DESKTOP);
    const { page } = owner;
    // The focus may rest inside the element that bears the id, so the search climbs from it. A
    // focus that fell back to the body gives 'lost'.
    const focused = () =>
        page.evaluate(() => document.activeElement!.closest('[data-id]')?.getAttribute('data-id') ?? 'lost');
    await owner.choose('editplace');
    const settings = await new Settings(page).shown();
    await settings.tap('placeedit-device-footer', 'placedevice-scrollbar-check');
    // A key goes to the field before it, unlike a click, if the button still rests.
    const enter = (id: string) => page.locator(`[data-id="${id}"]:enabled`).press('Enter');
    await enter('placedevice-submit-button');
    await expect.poll(focused).toBe('placeedit-device-tab');
    await owner.choose('edituser');
    await new UserEditor(page).set('lastname', 'Ibarra');
    await enter('user-edit-submit-button');
    await expect.poll(focused).toBe('main-menu-button');
    await page.context().close();
});

it('on a phone with a notch and a home bar, every button lies beside them, and Back leaves the keypads', async () => {
    const staff = await followBar(bar.url);
    const table = freeTables(staff).at(-1)!;
    const { page } = await bar.enter(OWNER, PHONE);
    const client = await page.context().newCDPSession(page);
    const insets = { top: 47, topMax: 47, bottom: 34, bottomMax: 34 };
    await client.send('Emulation.setSafeAreaInsetsOverride', { insets });
    // Gives the ids of the offending elements, so that a failure names them. What lies in a
    // scrolling area is left out, since it can be moved from under the edges.
    const covered = () =>
        page.evaluate(
            ({ top, bottom }) =>
                [...document.querySelectorAll('button, input')]
                    .filter(element => element.checkVisibility({ visibilityProperty: true }))
                    .filter(element => !element.closest('.scroll, .content, .zb-page, ui-tables-thumb'))
                    .filter(element => {
                        // With a window 800 high, a button that ends at 770 counts as covered,
                        // because 800 - 34 = 766. The insets come in as an argument, as a function
                        // run in the page cannot see the test's variables.
                        const box = element.getBoundingClientRect();
                        return box.width > 1 && (box.top < top || box.bottom > innerHeight - bottom);
                    })
                    .map(element => element.getAttribute('data-id') ?? element.outerHTML),
            insets,
        );
    // A page that has drawn nothing yet would give an empty list too, so the table must be there
    // before the check means anything.
    await new TablesTab(page).card(table).waitFor();
    await expect.poll(covered).toEqual([]);
    await askCash(page, table);
    await expect.poll(covered).toEqual([]);
    // A small phone without a notch, under the browser's own bar.
    await client.send('Emulation.setSafeAreaInsetsOverride', { insets: {} });
    await page.setViewportSize({ width: 360, height: 584 });
    const foot = () => page.getByTestId('ticketcash-numpad_0').evaluate(key => key.getBoundingClientRect().bottom);
    await expect.poll(foot).toBeLessThanOrEqual(584);
    await page.goBack();
    await cash(page).waitFor({ state: 'detached' });
    await page.context().close();
});

it('a finger finds a small table on the plan also beside it', async () => {
    const { page } = await bar.enter(OWNER, PHONE);
    const tables = await new TablesTab(page).choose('salon');
    const { x, y, width, height } = (await tables.drawn(1).boundingBox())!;
    // Taps 22 pixels left of the centre. On a table drawn 30 wide that is 7 pixels outside its
    // edge, and the order menu must open all the same.
    await page.touchscreen.tap(x + width / 2 - 22, y + height / 2);
    await new OrderMenu(page).shown();
    await page.context().close();
});

it('with large letters, a device that has no room says so above the page, not on it', async () => {
    const { page } = await bar.enter(OWNER, PHONE);
    // Makes writes fail as on a full disk. A transaction ended by abort() has no error of its own,
    // hence the fixed one on the prototype. The patch lives in this page alone and would be lost
    // on a reload.
    await page.evaluate(() => {
        const error = new DOMException('The quota has been exceeded.', 'QuotaExceededError');
        Object.defineProperty(IDBTransaction.prototype, 'error', { value: error });
        const { put } = IDBObjectStore.prototype;
        IDBObjectStore.prototype.put = function (...given) {
            const request = put.apply(this, given);
            // Waits for a microtask so that the caller gets its request back before the
            // transaction is aborted.
            queueMicrotask(() => this.transaction.abort());
            return request;
        };
    });
    await new TablesTab(page).card(8).click();
    const menu = await new OrderMenu(page).shown();
    await page.context().setOffline(true);
    await menu.tap('gilda');
    await menu.finish('prepare');
    const notice = page.getByTestId('unsaved-notice');
    await notice.waitFor();
    await page.evaluate(() => (document.documentElement.style.fontSize = '200%'));
    const message = (await notice.locator('span').boundingBox())!;
    const content = (await page.locator('#ion-view-container-root').boundingBox())!;
    // A notice text at 10 with a height of 60 needs the content to begin at 70 or lower, even with
    // the root letters doubled.
    expect(content.y).toBeGreaterThanOrEqual(message.y + message.height);
    await page.context().close();
});
