/*
 * Drives the product screens in a browser: a price edit that reaches a second device, an export
 * imported into another venue, and two drags that reorder cards. The tests enter as the owner
 * through the one `bar`, work on pages of their own and close those contexts when done. Results
 * are polled, since they show up some time after the click. The import and the last drag are
 * measured against names read before the change.
 */
import { readFile } from 'node:fs/promises';
import { expect, it } from 'vitest';
import { insert } from '../server/testing/venue';
import { Catalogue } from './screens/catalogue';
import { DESKTOP, OWNER, PHONE, TABLET, journey } from './support/journey';
import { followBar } from './support/tables';

const bar = journey();

const open = async (device = TABLET) => new Catalogue((await bar.enter(OWNER, device)).page).open();

it('changes a price on a phone, which the others see', async () => {
    const [phone, tablet] = [await open(PHONE), await open()];
    // The tablet stops at the category, where the card is drawn, while the phone goes on into the
    // product. The tablet is not reloaded later, so the new price has to reach it by itself.
    await tablet.choose('cervezas');
    await phone.choose('cervezas', 'cana');
    await phone.edit();
    // The price is typed in cents: 195 is what the tablet then shows as 1,95.
    await phone.fill('price', '195');
    await phone.accept();
    const price = tablet.card('cana').getByTestId('product-thumb-price-info');
    await expect.poll(() => price.textContent()).toMatch(/^\s*1,95/);
    for (const { page } of [phone, tablet]) await page.context().close();
});

it('exports the catalogue, and imports it into a new venue with its groups, prices and options', async () => {
    const { page } = await open();
    await page.getByTestId('tabproducts-options-button').click();
    // Listening starts before the click, because a download that begins at once would otherwise be
    // missed.
    const [download] = await Promise.all([
        page.waitForEvent('download'),
        page.getByTestId('tabproducts-export-button').click(),
    ]);
    // `path` waits until the download is complete. The file is deleted with the browser context,
    // which therefore stays open until the import has read it.
    const file = await download.path();
    await page.getByTestId('modal-alert-button-ok').click();
    const catalogue = new Catalogue(page);
    const before = await catalogue.names();
    const owner = await followBar(bar.url);
    const user = owner.all('PLACE').find(({ name }) => name === 'Bar La Esquina')!.user;
    // The new venue gets the user of the existing one, so that this same login can choose it.
    await owner.sync(
        insert('PLACE', { name: 'Bar Nuevo', status: 'AC' }, { user: { table: 'USER', objid: user as string } }),
    );
    await page.getByTestId('place-close-button').click();
    await page.getByTestId('user-place-bar_nuevo-select').click();
    await catalogue.open();
    await page.getByTestId('tabproducts-options-button').click();
    await page.getByTestId('tabproducts-import-catalog').setInputFiles({
        name: 'catalog.zip',
        mimeType: 'application/zip',
        buffer: await readFile(file),
    });
    // Both lists are sorted, so this compares which names arrived and not their order.
    await expect.poll(async () => (await catalogue.names()).sort()).toEqual(before.sort());
    await catalogue.choose('raciones', 'entrecot_a_la_brasa');
    const shown = page.locator('ui-product-edit');
    await expect.poll(() => shown.textContent()).toContain('Patatas fritas');
    await expect.poll(() => page.getByTestId('productedit-price-text').textContent()).toContain('17.90');
    await page.context().close();
});

it('scrolls while a card is held at the edge, and puts it where it is let go', async () => {
    const catalogue = await open(PHONE);
    const { page } = catalogue;
    await catalogue.sort();
    const list = page.locator('ui-tab-products .zb-scroll');
    const handle = (await page.getByTestId('tabproducts-product-drag').first().boundingBox())!;
    const { x, y, height } = (await list.boundingBox())!;
    await page.mouse.move(handle.x + 15, handle.y + 15);
    await page.mouse.down();
    // The pointer ends 6 pixels above the lower edge and rests there. No further move is sent
    // while the scroll position is polled.
    await page.mouse.move(x + 100, y + height - 6, { steps: 15 });
    await expect.poll(() => list.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(300);
    await page.mouse.up();
    await page.getByTestId('tabproducts-done-button').click();
    await expect.poll(async () => (await catalogue.names())[0]).toBe('Vinos');
    await page.context().close();
});

it('a card that is dropped behind the last one is the last', async () => {
    const catalogue = await open(DESKTOP);
    const { page } = catalogue;
    // The first cards are drawn before the rest.
    await catalogue.card('comida_del_personal').waitFor();
    const before = await catalogue.names();
    await catalogue.sort();
    const handle = (await page.getByTestId('tabproducts-product-drag').first().boundingBox())!;
    const last = (await page.locator('ui-product-sort .cell').last().boundingBox())!;
    await page.mouse.move(handle.x + 15, handle.y + 15);
    await page.mouse.down();
    // One and a half widths from the left edge is half a width beyond the card: at x 100 and width
    // 80 the pointer stops at 220, while the card ends at 180.
    await page.mouse.move(last.x + 1.5 * last.width, last.y + last.height / 2, { steps: 10 });
    await page.mouse.up();
    await page.getByTestId('tabproducts-done-button').click();
    // Only the dragged card changes its place: A, B, C becomes B, C, A.
    await expect.poll(() => catalogue.names()).toEqual([...before.slice(1), before[0]]);
    await page.context().close();
});
