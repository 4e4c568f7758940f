import { expect, it } from 'vitest';
import { textOf } from '../server/printing/text-pdf';
import { PHONE, journey } from './support/journey';
import { printedPages } from './support/paper';
import { followBar } from './support/tables';

const bar = journey();

it('a customer settles an account, and its invoice is printed and read back', async () => {
    const staff = await followBar(bar.url);
    const venue = await bar.enter(undefined, PHONE);
    const { page } = venue;
    await venue.choose('placeaccounts');
    await page.getByTestId('payaccount-thumb-name').first().click();
    await page.getByTestId('payaccount-pay-button').click();
    await page.getByText('Pagado en efectivo').click();
    await page.getByTestId('modal-alert-button-si').click();
    await page.getByTestId('payaccount-pending-show').waitFor({ state: 'detached' });
    await expect.poll(() => page.getByTestId('payaccount-pay-button').isDisabled()).toBe(true);

    await page.getByTestId('payaccount-paid-show').click();
    const invoice = page.getByTestId('payaccount-paid-payment').first();
    const amount = await invoice.locator('b').textContent();
    await invoice.click();
    await page.getByTestId('modalsummary-print-button').click();
    const paper = () => printedPages(bar.dataDir, staff, 'barra').flatMap(textOf);
    await expect.poll(paper, { timeout: 15_000 }).toEqual(expect.arrayContaining([`Total ${amount}`]));
}, 90_000);
