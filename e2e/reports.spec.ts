/*
 * Reads the owner's reports on a desktop and checks them against themselves: totals against
 * payment methods, days against tickets, the screen against the printout. `amount` and `sum` turn
 * the displayed texts into numbers for this. The figures load after the page, so most comparisons
 * are polled. The last test puts a ticket of its own into the bar through a follower, then finds
 * it in the report and writes an invoice for it.
 */
import { toServerTime } from '@wire/time';
import { expect, it } from 'vitest';
import { insert } from '../server/testing/venue';
import { fromLocalTime } from '../server/zone';
import { localTime } from '../src/app/modules/model/values/local-time';
import { Reports } from './screens/reports';
import { isAccessible } from './support/accessible';
import { DESKTOP, OWNER, journey } from './support/journey';
import { followBar } from './support/tables';

const bar = journey();
const ZONE = 'Europe/Madrid';

/**
 * Reads Spanish figures: "1.234,50 €" loses its dot and sign, the comma becomes a point, and the
 * result is 1234.5. A minus is kept.
 */
const amount = (text: string) => Number(text.replace(/[^\d,-]/g, '').replace(',', '.'));
/**
 * Rounded to cents, because adding decimal fractions leaves tiny remainders that would break the
 * exact comparisons below.
 */
const sum = (amounts: readonly string[]) =>
    Math.round(amounts.reduce((all, text) => all + amount(text), 0) * 100) / 100;

it('tells the income of a week by its tickets, also on paper', async () => {
    const reports = await Reports.open(await bar.enter(OWNER, DESKTOP));
    await reports.part('reportperiod-step-week-button').click();
    const total = reports.part('reportincome-brief-info').locator('.total');
    const methods = reports.part('reportincome-payment-label').locator('b');
    const rest = async () => sum(await methods.allInnerTexts()) - amount(await total.innerText());
    await expect.poll(rest).toBe(0);

    const grid = 'reportincome-ticketlist-data-grid';
    await reports.part(grid).scrollIntoViewIfNeeded();
    await reports.sort(grid, 'price');
    const isSorted = async () => {
        const prices = (await reports.column(grid, 'price')).map(amount);
        // An empty or half-loaded list would pass as sorted, hence the demand for more than twenty
        // rows.
        return prices.length > 20 && prices.every((price, at) => at === 0 || prices[at - 1] <= price);
    };
    await expect.poll(isSorted).toBe(true);

    const printed = await reports.print();
    // The paper writes its sums with a decimal point and commas for thousands, unlike the screen,
    // so the total is formatted anew before the search.
    expect(printed).toContain(amount(await total.innerText()).toLocaleString('en-US', { minimumFractionDigits: 2 }));
});

it('keeps its figures while the network is away', async () => {
    const venue = await bar.enter(OWNER, DESKTOP);
    const reports = await Reports.open(venue);
    const brief = reports.part('reportincome-brief-info');
    const before = await brief.innerText();
    await venue.page.context().setOffline(true);
    // Going back online before the page has noticed the loss would test nothing, so the notice is
    // awaited first.
    await venue.page.getByText('Esperando conexión con el servidor').waitFor();
    await venue.page.context().setOffline(false);
    await brief.waitFor();
    await expect.poll(() => brief.innerText()).toBe(before);
});

it('downloads the month day by day, with sums that are those of its tickets', async () => {
    const reports = await Reports.open(await bar.enter(OWNER, DESKTOP));
    await reports.choose('monthly');
    // The demo has sold for three weeks.
    const lastWeek = new Date(Date.now() - 7 * 86_400_000);
    // Early in a month there may be few sales to add up. On the 3rd, a week ago lies in the month
    // before, and the report steps back to it.
    if (lastWeek.getMonth() !== new Date().getMonth()) await reports.part('reportmonth-prev-button').click();
    await reports.part('reportmonth-brief-info').first().waitFor();
    const lines = (await reports.download()).map(line => line.split(';'));
    // The first line with a single cell ends the table of days. Before it come a heading, skipped
    // by `slice(1, end)`, and one line per day; the tickets follow after it.
    const end = lines.findIndex(cells => cells.length === 1);
    const days = sum(lines.slice(1, end).map(cells => cells[3]));
    const tickets = lines.slice(end).filter(cells => /^\d{8}-\d+$/.test(cells[0]));
    // Two empty lists would also have equal sums, so there must be real income first.
    expect(days).toBeGreaterThan(100);
    expect(sum(tickets.map(cells => cells[7]))).toBe(days);
});

it.each(['income', 'products', 'monthly', 'clients', 'activity'] as const)(
    'can be used by whoever cannot see or touch the %s report',
    async report => {
        const venue = await bar.enter(OWNER, DESKTOP);
        const reports = await Reports.open(venue);
        await reports.part('reportperiod-step-month-button').click();
        await reports.choose(report);
        await reports.part(`placereports-${report}-report`).locator('.scroll').waitFor();
        await isAccessible(venue.page);
    },
);

it('writes an invoice for a company that asks for it the day after', async () => {
    const staff = await followBar(bar.url);
    // By the clock of the bar, whose till was closed half an hour after midnight.
    const [yesterday] = localTime(Date.now() - 86_400_000, ZONE).split(' ');
    const created = fromLocalTime(`${yesterday} 23:30:00`, ZONE);
    // Created yesterday but paid today, with a sum that is easy to find. The report has to be
    // turned back one period to show it.
    const paid = { status: 'PD', payment: 'PAYCASH', price: '777.70', created, paidon: toServerTime(Date.now()) };
    await staff.sync(insert('TICKET', { place: staff.target.place, ...paid, series: 'S1', invceno: 'T777' }));
    const reports = await Reports.open(await bar.enter(OWNER, DESKTOP));
    await reports.part('reportperiod-prev-button').click();
    await reports.part('reportincome-ticketlist-data-grid').getByText('777,70').click();

    await reports.part('modalticket-options-button').click();
    const entry = reports.part('modalticket-invoice-edit');
    // Tests a point one pixel inside the top edge and one inside the bottom edge. If the menu is
    // cut off or covered there, another element is hit and the entry is not whole.
    const isWhole = (row: Element) => {
        const { top, bottom, left, width } = row.getBoundingClientRect();
        return [top + 1, bottom - 1].every(y => row.contains(document.elementFromPoint(left + width / 2, y)));
    };
    await expect.poll(() => entry.evaluate(isWhole)).toBe(true);
    await entry.click();
    const form = reports.part('modalticket-print-invoice');
    await form.getByText('Librería Papel Mojado').click();
    await form.getByTestId('ticketinvoice-create-button').click();
    await reports.part('modalticket-print-ticket').getByText('Librería Papel Mojado').waitFor();
});
