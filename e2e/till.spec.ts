import { expect, it } from 'vitest';
import { textOf } from '../server/printing/text-pdf';
import { TillTab } from './screens/till';
import { PHONE, journey } from './support/journey';
import { printedPages } from './support/paper';
import { followBar } from './support/tables';

const bar = journey();

it('the cash is counted, the till closed, its report printed, and the next day begins at nothing', async () => {
    const staff = await followBar(bar.url);
    const till = await TillTab.open(await bar.enter(undefined, PHONE, true));
    const { page } = till;
    const before = await till.cash();
    const last = page.getByTestId('audit-thumb-info').first().locator('time');
    const earlier = await last.textContent();

    await page.getByTestId('tabcash-inout-button').click();
    await page.getByTestId('tabcash-coin-50€').getByTestId('tabcash-delcoin_1').click();
    await page.getByTestId('tabcash-concept-text').locator('input').fill('Caja fuerte');
    await page.getByTestId('tabcash-change-accept').click();
    await expect.poll(() => till.cash()).toBeCloseTo(before - 50);

    await till.close.click();
    await page.getByTestId('modal-alert-button-si').click();
    await expect.poll(() => till.cash()).toBe(0);
    const lines = ['Entrada efectivo 100.00€', `En caja ${(before - 50).toFixed(2)}€`, 'CAJA FUERTE - 50.00€'];
    await expect
        .poll(() => printedPages(bar.dataDir, staff, 'barra').map(textOf), { timeout: 15_000 })
        .toEqual([expect.arrayContaining(lines)]);

    await page.reload();
    await TillTab.open(await till.venue.shown());
    await expect.poll(() => till.cash()).toBe(0);
    await expect.poll(() => last.textContent()).not.toBe(earlier);
}, 90_000);
