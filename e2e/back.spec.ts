import { expect, it } from 'vitest';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import { VenueChooser } from './screens/venue-chooser';
import { OWNER, PHONE, journey } from './support/journey';

const bar = journey();

it('Back closes what lies on top, one after the other, and a reload keeps the session', async () => {
    const venue = await bar.enter(OWNER, PHONE);
    const { page } = venue;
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
    expect(await venue.entry('showabout').isVisible()).toBe(true);
    await page.goBack();
    await page.locator('ion-menu.show-menu').waitFor({ state: 'detached' });

    await venue.openMenu();
    for (const leave of [() => page.goBack(), () => page.keyboard.press('Escape')]) {
        await venue.entry('logout').click();
        await page.getByTestId('modal-alert-button-no').waitFor();
        await leave();
        await page.getByTestId('modal-alert-button-no').waitFor({ state: 'detached' });
    }
    await page.goBack();
    await page.locator('ion-menu.show-menu').waitFor({ state: 'detached' });
    expect(page.url()).toBe(address);

    const table = new TablesTab(page).card(6);
    const menu = new OrderMenu(page);
    await table.click();
    await (await menu.shown()).tap('agua_mineral');
    await page.goBack();
    await table.click();
    await expect.poll(() => menu.order).toMatch(/^1\s/);
    await page.goBack();
    await table.waitFor();
    expect(page.url()).toBe(address);

    await page.reload();
    await venue.shown();
    await page.context().close();
});

it('nothing is left for Back to close once the menu has led out of the venue', async () => {
    const venue = await bar.enter(OWNER, PHONE);
    const { page } = venue;
    await venue.leave();
    await new VenueChooser(page).shown();
    await expect.poll(() => page.evaluate(() => history.state.layers ?? 0)).toBe(0);
    await page.context().close();
});
