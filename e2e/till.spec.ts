/*
 * Plays the end of a trading day on the till tab in a browser, while a follower reads and changes
 * the same venue's records through the server. Both tests share one venue, so the second starts
 * from whatever the first has left there. The first steers the tax office's answers through a file
 * in the data directory. The second moves cash, closes the till and compares the screen with the
 * printed pages.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { UpdateRow } from '@wire/records';
import { expect, it } from 'vitest';
import { textOf } from '../server/printing/text-pdf';
import { update } from '../server/testing/venue';
import { TillTab } from './screens/till';
import { PHONE, journey } from './support/journey';
import { printedPages } from './support/paper';
import { followBar } from './support/tables';

const bar = journey();

it('a closing with an invoice that the tax office refused is sent again until all is accepted', async () => {
    const staff = await followBar(bar.url, 'TAX-DEVICE');
    const { place } = staff.target;
    const option = staff.all('PLACEOPT').find(row => row.place === place && row.opkey === 'optionSiiEnabled')!;
    // The option is set before the page opens, so the till tab starts with it.
    await staff.sync(update('PLACEOPT', option.objid, { value: '1' }));
    const { page } = await TillTab.open(await bar.enter());
    const closing = page.locator('ui-audit-thumbnail').first();
    // Times are compared as text, without parsing. Without a start value `reduce` throws on an
    // empty list, so the venue must already have a closing and a ticket paid before it.
    const latest = (rows: readonly UpdateRow[], field: string) =>
        rows.reduce((one, other) => (String(one[field]) > String(other[field]) ? one : other));
    const { created } = latest(staff.all('AUDIT'), 'created');
    // A ticket paid after the newest closing cannot belong to it, and an older one may belong to
    // an earlier closing. So the last payment before `created` is taken.
    const paid = staff.all('TICKET').filter(({ status, paidon }) => status === 'PD' && String(paidon) < created!);
    const { series, invceno } = latest(paid, 'paidon');
    // Each call replaces the whole file. Called with nothing it writes an empty list, which ends
    // the refusal.
    const refuse = (...refusedInvoices: unknown[]) =>
        writeFileSync(join(bar.dataDir, 'sandbox.json'), JSON.stringify({ refusedInvoices }));
    refuse(`${series as string}${invceno as string}`);
    await closing.getByTestId('audit-thumb-sii-retry').click();
    await closing.getByText(/SII \(AEAT\): enviados \d+, faltan 1$/).waitFor();
    refuse();
    await closing.getByTestId('audit-thumb-sii-retry').click();
    await closing.getByText(/^\d+ tickets notificados a SII/).waitFor();
    // The retry button lies inside the thumbnail, and its clicks must not have opened a
    // `modal-audit` too.
    expect(await page.locator('modal-audit').count()).toBe(0);
}, 90_000);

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

    // On a slow phone the question takes the keyboard late, and something else may have got it meanwhile.
    const slow = await page.context().newCDPSession(page);
    await slow.send('Emulation.setCPUThrottlingRate', { rate: 6 });
    await till.close.press('Enter');
    await page.getByTestId('modal-alert-button-no').waitFor();
    // Escape may only come once the question is shown, hence the wait for its button. Afterwards
    // the focus has to be back on the button that asked.
    await page.keyboard.press('Escape');
    await expect.poll(() => till.close.evaluate(button => button === document.activeElement)).toBe(true);
    await slow.send('Emulation.setCPUThrottlingRate', { rate: 1 });

    await till.closeTill();
    await expect.poll(() => till.cash()).toBe(0);
    // With 300 in the till before, 50 went out, so the report must say "En caja 250.00€". The
    // outer list below has one element: a second printout would fail too.
    const lines = [`En caja ${(before - 50).toFixed(2)}€`, 'CAJA FUERTE - 50.00€'];
    await expect
        .poll(() => printedPages(bar.dataDir, staff, 'barra').map(textOf), { timeout: 15_000 })
        .toEqual([expect.arrayContaining(lines)]);

    await page.reload();
    await TillTab.open(await till.venue.shown());
    await expect.poll(() => till.cash()).toBe(0);
    await expect.poll(() => last.textContent()).not.toBe(earlier);
}, 90_000);
