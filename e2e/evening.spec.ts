/*
 * Plays one evening with the owner, two waiters and a guest at the same time, and compares till
 * and reports with what they said before. `openDesk` takes the first readings, three helpers each
 * make one sale, and the test adds their amounts up. Readings must be complete before the first
 * sale, and sales must be settled before the till is closed.
 */
import { expect, it } from 'vitest';
import { Guest } from './screens/guest';
import { OrderMenu } from './screens/order-menu';
import { Reports } from './screens/reports';
import { TablesTab } from './screens/tables-tab';
import { TicketsTab } from './screens/tickets-tab';
import { TillTab } from './screens/till';
import type { Venue } from './screens/venue';
import { DESKTOP, OWNER, PHONE, TABLET, WAITER, journey } from './support/journey';
import { followBar, freeTables, linkOf, positionOf } from './support/tables';

const bar = journey();

/** The owner's desk, with what its reports and its till say before the evening. */
async function openDesk() {
    const owner = await bar.enter(OWNER, DESKTOP, true);
    const reports = await Reports.open(owner);
    // The readings are taken before anything is sold, because the bar may already have sales of
    // its own.
    await reports.showDaysAround();
    const sold = await reports.income();
    const till = await TillTab.open(owner);
    return { owner, reports, till, sold, cash: await till.cash(), card: await till.card() };
}

/** Two beers and croquettes for 12.10, of which one beer for 1.80 goes back. */
async function serveInCash({ page }: Venue, table: number): Promise<void> {
    await new TablesTab(page).card(table).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tap('cervezas', 'cana', 'cana');
    // The beer lies inside a category, so the menu goes back to its start before the croquettes
    // can be tapped.
    await (await menu.home()).tap('croquetas_de_jamon');
    await menu.finish('prepare');
    const tickets = await new TicketsTab(page).open();
    await tickets.show(table);
    await tickets.takeBack('Caña');
    // 12,10 less one beer of 1,80 is 10,30. Waiting for it keeps the old total from being paid.
    await expect.poll(() => tickets.at('header-price').textContent()).toContain('10,30');
    await tickets.at('paycash-button').click();
    // The amount handed over is in cents: 20,00 less 10,30 gives 9,70 back.
    expect(await tickets.takeCash(2000)).toBe('Cambio 9,70€');
}

/** Tapas and a water for 6.60, while the network fails. */
async function sellByCard({ page }: Venue, table: number): Promise<void> {
    await new TablesTab(page).card(table).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tap('gilda', 'gilda', 'agua_mineral');
    // The network goes after the order is put together and returns after it is finished, so the
    // payment itself is made offline and has to be delivered later.
    await page.context().setOffline(true);
    await menu.finish('card');
    await page.context().setOffline(false);
}

/** A hake for 14.50, for which a waiter comes with the card reader. */
async function orderAndCall(guest: Guest): Promise<void> {
    await guest.choose('merluza_a_la_plancha');
    await guest.send();
    await guest.tap('guest-pay-bill', 'payment-show-button', 'payment-card-button');
    await guest.at('guest-view-waiter').waitFor();
}

it('owner, two waiters and a guest work an evening, and till and reports say what was sold', async () => {
    const staff = await followBar(bar.url);
    // Each sale gets a table of its own, as they run at the same time.
    const [first, second, third] = freeTables(staff);
    // The guest's phone stands where the venue is and may tell so.
    const here = { ...PHONE, permissions: ['geolocation'], geolocation: positionOf(staff) };
    const [desk, phone, tablet, guest] = await Promise.all([
        openDesk(),
        bar.enter(WAITER, PHONE),
        bar.enter(WAITER, TABLET),
        bar.open(linkOf(staff, third), here).then(page => new Guest(page).shown()),
    ]);
    // Starts only after the desk has its first readings.
    await Promise.all([serveInCash(phone, first), sellByCard(tablet, second), orderAndCall(guest)]);
    const tables = new TablesTab(tablet.page);
    // The tablet was without a network just now.
    await tables.card(third).and(tablet.page.locator(':has([data-state=calling])')).click();
    await tables.calls.waitFor();
    await tablet.page.getByTestId('ticketthumb-paycard-button').locator('visible=true').first().click();
    await guest.at('guest-view-paid').waitFor();

    const { owner, reports, till } = desk;
    // `toBeCloseTo` is used because sums of decimals are not exact in floating point.
    await expect.poll(() => till.cash()).toBeCloseTo(desk.cash + 10.3);
    await expect.poll(() => till.card()).toBeCloseTo(desk.card + 6.6 + 14.5);
    // Closing empties the till, so its amounts are checked before, while the reports must keep all
    // three sales: 10.30 + 6.60 + 14.50 = 31.40 more than at the start.
    await till.closeTill();
    await expect.poll(() => till.cash()).toBe(0);
    await Reports.open(owner);
    await expect.poll(() => reports.income()).toBeCloseTo(desk.sold + 10.3 + 6.6 + 14.5);
});
