/*
 * Follows a month of charged tickets from the database to paper. The rows are inserted directly
 * and synchronised, the account is then settled through the pages on a phone, and the printed
 * summary is read back as text. The number of tickets drives the dates, the pending count and the
 * expected lines.
 */
import { expect, it } from 'vitest';
import { textOf } from '../server/printing/text-pdf';
import { insert } from '../server/testing/venue';
import { PHONE, journey } from './support/journey';
import { printedPages } from './support/paper';
import { followBar } from './support/tables';

const bar = journey();

/**
 * Also the length of November, so the dates built below all exist. At 10.10 each, the tickets come
 * to the 303.00 expected on paper.
 */
const DAYS = 30;

it('a customer settles a month of tickets, and its invoice is printed and read back', async () => {
    const staff = await followBar(bar.url);
    const { place } = staff.target;
    const account = insert('PAYACCOUNT', { place, status: 'AC', name: 'Peña Mensual', isbusiness: '0' });
    const charged = { place, status: 'PP', payment: 'PAYACCOUNT', price: '10.10', series: 'S1' };
    const tickets = Array.from({ length: DAYS }, (_, day) => {
        const created = `2026-11-${String(day + 1).padStart(2, '0')} 12:00:00`;
        return insert('TICKET', { ...charged, created, invceno: `T${day + 1}` }, { account: account.relation });
    });
    await staff.sync(account, ...tickets);

    const venue = await bar.enter(undefined, PHONE);
    const { page } = venue;
    await venue.choose('placeaccounts');
    await page.getByText('Peña Mensual').click();
    await page.getByText(`Hay ${DAYS} tickets pendientes`).waitFor();
    await page.getByTestId('payaccount-pay-button').click();
    await page.getByText('Pagado en efectivo').click();
    await page.getByTestId('modal-alert-button-si').click();
    // Settling is finished when the pending list has gone. The state of the pay button says
    // nothing before that.
    await page.getByTestId('payaccount-pending-show').waitFor({ state: 'detached' });
    expect(await page.getByTestId('payaccount-pay-button').isDisabled()).toBe(true);

    await page.getByTestId('payaccount-paid-show').click();
    await page.getByTestId('payaccount-paid-payment').click();
    await page.getByTestId('modalsummary-print-button').click();
    // Reads the printed pages anew on each call, so that polling sees paper that arrives later.
    const paper = () => printedPages(bar.dataDir, staff, 'barra').flatMap(textOf);
    await expect.poll(paper, { timeout: 15_000 }).toContain('Total 303.00€');
    // One line for each ticket. The total ends in 303.00€ and is not counted among them.
    expect(paper().filter(line => line.endsWith('10.10€'))).toHaveLength(DAYS);
}, 90_000);
