/*
 * Checks what the Back button does to layers, tabs and unsent orders in a phone-sized browser. The
 * tests open something, go back and wait for it to be detached before the next step, since a
 * second Back during a closing would hit another layer. The address, the layer count in the
 * history state and a mark on the window show whether the page stayed where it was.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Catalogue } from './screens/catalogue';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import { TicketsTab } from './screens/tickets-tab';
import { VenueChooser } from './screens/venue-chooser';
import { OWNER, PHONE, journey } from './support/journey';

const bar = journey();

it('Back closes what lies on top, one after the other, and a reload keeps the session', async () => {
    const venue = await bar.enter(OWNER, PHONE);
    const { page } = venue;
    // Layers and tabs must leave the address alone, so it is compared again after each group of
    // steps.
    const address = page.url();
    const editor = page.getByTestId('user-edit-submit-button');
    const about = page.getByTestId('about-server-version');

    await venue.openMenu();
    await venue.entry('edituser').click();
    await editor.waitFor();
    await page.goBack();
    await editor.waitFor({ state: 'detached' });

    await venue.openMenu();
    await venue.entry('showabout').click();
    await about.waitFor();
    await page.goBack();
    await about.waitFor({ state: 'detached' });
    // Back took away the top layer alone. The menu beneath is still open and needs a Back of its
    // own.
    expect(await venue.entry('showabout').isVisible()).toBe(true);
    await page.goBack();
    await page.locator('ion-menu.show-menu').waitFor({ state: 'detached' });

    await venue.openMenu();
    // Both ways out of the question must leave the menu open, as the second round clicks the same
    // entry again.
    for (const leave of [() => page.goBack(), () => page.keyboard.press('Escape')]) {
        await venue.entry('logout').click();
        await page.getByTestId('modal-alert-button-no').waitFor();
        await leave();
        await page.getByTestId('modal-alert-button-no').waitFor({ state: 'detached' });
    }
    // One Back has to be enough here. An entry left over from either question would use it up and
    // keep the menu open.
    await page.goBack();
    await page.locator('ion-menu.show-menu').waitFor({ state: 'detached' });
    expect(page.url()).toBe(address);

    const table = new TablesTab(page).card(6);
    const menu = new OrderMenu(page);
    await table.click();
    await (await menu.shown()).tap('agua_mineral');
    await page.goBack();
    await table.click();
    // The drink tapped before going back is still in the order when the table is opened again.
    await expect.poll(() => menu.order).toMatch(/^1\s/);
    await page.goBack();
    await table.waitFor();
    expect(page.url()).toBe(address);

    const catalogue = await new Catalogue(page).open();
    await catalogue.choose('cervezas');
    await catalogue.card('cana').waitFor();
    await page.goBack();
    await catalogue.card('cervezas').waitFor();
    const tickets = await new TicketsTab(page).open();
    await tickets.show(12);
    await page.goBack();
    await tickets.card(12).waitFor();
    expect(page.url()).toBe(address);

    await page.reload();
    // The venue appears without entering again, which shows that the session outlived the reload.
    await venue.shown();
    await page.context().close();
});

it('nothing is left for Back to close once the menu has led out of the venue', async () => {
    const venue = await bar.enter(OWNER, PHONE);
    const { page } = venue;
    await venue.leave();
    await new VenueChooser(page).shown();
    // Polled, because the history may still be stepping back when the chooser is already visible.
    await expect.poll(() => page.evaluate(() => history.state.layers ?? 0)).toBe(0);
    await page.context().close();
});

it('Back closes the menu also where the browser has lost a step back of the application', async () => {
    const venue = await bar.enter(OWNER, PHONE);
    const { page } = venue;
    await venue.openMenu();
    await venue.entry('logout').click();
    await page.getByTestId('modal-alert-button-no').waitFor();
    // Swallows a single step back. The function is an own property that hides the browser's method
    // and deletes itself when called, so later calls reach the real one.
    await page.evaluate(() => {
        history.go = () => Reflect.deleteProperty(history, 'go');
    });
    await page.getByTestId('modal-alert-button-no').click();
    // The property is gone once the application has asked for its step, which proves that the loss
    // took place.
    await page.waitForFunction(() => !Object.hasOwn(history, 'go'));
    await page.waitForTimeout(1_200);
    await venue.entry('edituser').click();
    await page.getByTestId('user-edit-submit-button').waitFor();
    await page.goBack();
    await page.getByTestId('user-edit-submit-button').waitFor({ state: 'detached' });
    await page.context().close();
});

/** A finger draws the page down, as somebody does who scrolls back up. */
async function pull(page: Page): Promise<void> {
    // Raw touch input through the browser's debugging protocol, so that the browser can react with
    // its own gestures, such as pulling to reload.
    const session = await page.context().newCDPSession(page);
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
        session.send('Input.dispatchTouchEvent', { type, touchPoints });
    await touch('touchStart', { x: 200, y: 250 });
    // Moves the finger from 250 down to 740 in steps of 10 with short pauses, since one jump would
    // not be a drag.
    for (let y = 260; y < 750; y += 10) {
        await touch('touchMove', { x: 200, y });
        await page.waitForTimeout(10);
    }
    await page.waitForTimeout(300);
    // The end of a touch carries no points, as the finger has left the screen.
    await touch('touchEnd');
    // A browser that loads anew takes a moment to begin with that.
    await page.waitForTimeout(1_500);
}

it('an order that was not sent survives Back, a reload and a page that the phone ends', async () => {
    const venue = await bar.enter(OWNER, PHONE);
    const { page } = venue;
    const table = new TablesTab(page).card(6);
    const menu = new OrderMenu(page);
    await table.click();
    await (await menu.shown()).tap('cervezas', 'cana');
    // Leaves the category and not the order, so the next tap finds the menu's first level.
    await page.goBack();
    await (await menu.shown()).tap('agua_mineral');
    await expect.poll(() => menu.order).toMatch(/^2\s/);
    // A mark that a reload would wipe out. It is looked for after both pulls, one in the order and
    // one at the tables.
    await page.evaluate(() => Object.assign(window, { isSame: true }));
    await pull(page);
    await page.goBack();
    await table.waitFor();
    await pull(page);
    expect(await page.evaluate(() => 'isSame' in window)).toBe(true);

    // At the tables the next Back would leave the application, so the unsent order brings up a
    // question. Answering no keeps the page.
    await page.goBack();
    const stay = page.getByTestId('modal-alert-button-no');
    await page.getByText('Hay pedidos sin enviar').waitFor();
    await stay.click();
    await stay.waitFor({ state: 'detached' });
    // Whoever loads anew in the moment in which the question's entry goes stays where they are.
    await expect.poll(() => page.evaluate(() => history.state.layers)).toBe(1);
    const address = page.url();
    await page.reload();
    await venue.shown();
    expect(page.url()).toBe(address);
    await table.click();
    // Both items are back after the reload, which the page's own memory could not have kept.
    await expect.poll(() => menu.order).toMatch(/^2\s/);

    await page.goBack();
    await table.waitFor();
    // The first Back closed the order, and this one brings up the question again. Answering yes
    // leads to the blank page on which the browser tab began.
    await page.goBack();
    await page.getByTestId('modal-alert-button-si').click();
    await expect.poll(() => page.url()).toBe('about:blank');
    await page.context().close();
});
