/*
 * Checks what a person hears who cannot see the screen, for staff taking an order and for a guest
 * at a table. `listen` plants a recorder in the page that collects focused names and status
 * messages, and `hears` drains it until the expected words turn up. The recorder lives in the
 * document, so it must be started after the page is there and would be lost with a reload.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import { DESKTOP, OWNER, PHONE, journey } from './support/journey';
import { followBar, linkOf, phoneAt } from './support/tables';

const bar = journey();

/** What a screen reader says by itself: the name of what gets the focus, and what the page tells. */
function listen(page: Page): Promise<void> {
    return page.evaluate(() => {
        // The same array is kept on `window`, because `hears` reads it in a later call into the
        // page.
        const said: string[] = ((window as unknown as { said: string[] }).said = []);
        const status = document.querySelector('app-root > [role=status]')!;
        new MutationObserver(() => said.push(status.textContent)).observe(status, {
            characterData: true,
            childList: true,
            subtree: true,
        });
        document.addEventListener('focusin', ({ target }) => {
            const element = target as HTMLElement;
            // A label wins over the text, as it does in a screen reader. `??` falls back only when
            // there is no label at all.
            said.push(element.ariaLabel ?? element.textContent);
        });
    });
}

/**
 * `splice(0)` empties the record with each poll, so words from an earlier step cannot satisfy a
 * later one. Calls must therefore follow the order in which things are said.
 */
const hears = (page: Page, text: string) =>
    expect
        .poll(() => page.evaluate(() => (window as unknown as { said: string[] }).said.splice(0).join('\n')))
        .toContain(text);

it.each([
    ['a desktop', DESKTOP],
    ['a phone', PHONE],
])('whoever takes an order on %s without seeing it hears where they are and what it costs', async (_, device) => {
    const { page } = await bar.enter(OWNER, device);
    await listen(page);
    await new TablesTab(page).card(7).click();
    await hears(page, 'Mesa 7');
    const menu = await new OrderMenu(page).shown();
    await menu.tap('gilda');
    await hears(page, 'Gilda. Total 2,40€');
    await menu.tap('raciones');
    await hears(page, 'Raciones');
    const search = page.getByTestId('tabselect-searchbar').locator('input');
    await search.fill('xyz');
    await hears(page, 'No hay resultados');
    await search.fill('');
    // The button has another id depending on the layout, so both are named and the visible one is
    // clicked.
    await page
        .locator('[data-id=tabselect-cash-footer], [data-id=ticketedit-paycash-button]')
        .locator('visible=true')
        .click();
    await page.getByTestId('ticketcash-oncash_05').click();
    // The note of 5 less 2,40 for the gilda leaves 2,60.
    await hears(page, 'Cambio 2,60€');
});

it('a guest who cannot see the menu hears what opens, and what the order costs', async () => {
    const owner = await followBar(bar.url);
    // This page is opened only to get at the running browser, in which the guest then has a phone
    // of their own.
    const browser = (await bar.open()).context().browser()!;
    const page = await phoneAt(browser, owner, bar.url + linkOf(owner, 6));
    await page.getByTestId('guest-make-order').waitFor();
    await listen(page);
    await page.getByTestId('guest-make-order').click();
    await hears(page, '¿Quieres pedir?');
    await page.getByTestId('order-product-agua_mineral-thumbnail').click();
    await hears(page, 'Agua mineral');
    await page.getByTestId('productview-add-button').click();
    await hears(page, 'Total 1,80€');
});
