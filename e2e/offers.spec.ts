/*
 * Sells products under offers, supplements and a happy hour, and checks the sum in the footer of
 * the order after each step. Prices come from the demo's menu, so a change there shifts the
 * expected sums. The tests enter the same bar through `bar.enter` on separate pages, and what one
 * device saves has to reach the other before it can affect an order there. The last two tests deal
 * with time and with edits that overlap: a clock moved inside the page, and two owners who save
 * one after the other.
 */
import { expect, it } from 'vitest';
import { Catalogue } from './screens/catalogue';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import { TicketsTab } from './screens/tickets-tab';
import { TimedEditor } from './screens/timed-editor';
import { Venue } from './screens/venue';
import { OWNER, PHONE, TABLET, WAITER, journey } from './support/journey';

const bar = journey();

it('makes an offer of two groups, which a waiter sells seconds later', async () => {
    // The awaits inside the array run one after the other, so the owner is in before the waiter
    // begins to enter.
    const [owner, waiter] = [await bar.enter(OWNER, TABLET), await bar.enter(WAITER, PHONE)];
    await new TablesTab(waiter.page).card(8).click();
    const menu = new OrderMenu(waiter.page);
    // 5.50 for the cake and 1.40 for the coffee
    await menu.tap('postres', 'tarta_de_queso');
    await menu.home();
    await menu.tap('cafes_e_infusiones', 'cafe_solo');
    await expect.poll(() => menu.order).toBe('2 6,90€');
    await menu.finish('card');

    await owner.choose('placeoffers');
    await owner.page.getByTestId('taboffers-offer-thumb').last().click();
    const offer = new TimedEditor(owner.page, 'offeredit');
    await offer.fill('name-text', 'Merienda');
    // Prices are typed in cents without a separator: 500 is the 5,00€ that the waiter's order
    // shows below.
    await offer.fill('price-text', '500');
    await offer.addProducts('postres');
    await offer.addProducts('cafes_e_infusiones');
    await offer.tick('allday-check');
    await offer.accept();

    // An order takes in the offers that its device knows.
    await waiter.choose('placeoffers');
    await waiter.page.getByTestId('taboffers-offer-thumb').getByText('Merienda').waitFor();
    await waiter.choose('placeorder');
    await new TablesTab(waiter.page).card(8).click();
    await menu.tap('postres', 'tarta_de_queso');
    await menu.home();
    await menu.tap('cafes_e_infusiones', 'cafe_solo');
    // The same two products that cost 5.50 + 1.40 = 6.90 before the offer now cost its fixed
    // price.
    await expect.poll(() => menu.order).toBe('2 5,00€');
    for (const { page } of [owner, waiter]) await page.context().close();
});

it('charges a supplement at its tables, and no longer once the order has moved to another one', async () => {
    const { page } = await bar.enter(OWNER, TABLET);
    const tables = new TablesTab(page);
    await tables.openMenu();
    await tables.option('extras').click();
    await page.getByTestId('tabextra-extra-thumb').last().click();
    const extra = new TimedEditor(page, 'extraedit');
    await extra.fill('name-text', 'Mirador');
    await extra.tick('itemfixed-radio');
    // 50 cents on top of the coffee's 1.40 make the 1,90€ expected at table 12.
    await extra.fill('price-input', '50');
    await extra.tick('allproducts-check');
    // Only table 12 gets the supplement. The move to table 9 below must therefore bring the coffee
    // back to 1.40, though the order has already been sent.
    await extra.addTables(12);
    await extra.tick('allday-check');
    await extra.accept();

    await new Venue(page).choose('placeorder');
    await tables.card(12).click();
    const menu = new OrderMenu(page);
    await menu.tap('cafes_e_infusiones', 'cafe_solo');
    await expect.poll(() => menu.order).toBe('1 1,90€');
    await menu.finish('prepare');
    const tickets = await new TicketsTab(page).open();
    await tickets.show(12);
    await tickets.choose('table');
    await page.getByTestId('ticketview_Mesa 9_radio').click();
    await expect.poll(() => tickets.at('header-price').textContent()).toContain('1,40');
    await page.context().close();
});

/** Sets the time of day alone. The driver's own way replaces all timers of the page, and now and then a tap never came. */
function setClock(time: number): void {
    // A fixed distance, not a fixed time, so the clock of the page goes on running. This function
    // is sent into the page by `evaluate` and can use nothing from the surrounding module.
    const ahead = time - Date.now();
    // A second call wraps the proxy of the first, and the distances add up. If it is really 09:00,
    // setting 11:50 puts the clock 2:50 ahead. Setting 12:10 right after measures from 11:50 and
    // adds 0:20, which gives 12:10 again.
    window.Date = new Proxy(Date, {
        // Only `new Date()` without arguments is moved. A date built from given parts must stay
        // what it says, or stored times would shift too.
        construct: (clock, parts) => Reflect.construct(clock, parts.length ? parts : [clock.now() + ahead]),
        get: (clock, name) => (name === 'now' ? () => clock.now() + ahead : Reflect.get(clock, name)),
    });
}

it('begins and ends a happy hour while an order is open', async () => {
    const { page } = await bar.enter(WAITER, TABLET);
    // The moment is worked out in the test's own process and time zone, for today's date, and
    // reaches the page as plain milliseconds.
    const at = (hours: number, minutes: number) => page.evaluate(setClock, new Date().setHours(hours, minutes));
    await at(11, 50);
    await new TablesTab(page).card(14).click();
    const menu = new OrderMenu(page);
    // 3.20 and 2.40, from twelve to three together 4.90
    await menu.tap('vermut_de_la_casa', 'gilda');
    await expect.poll(() => menu.order).toBe('2 5,60€');
    await at(12, 10);
    await menu.tap('agua_mineral');
    // The happy hour now covers the two products tapped before noon as well: 4.90 + 1.80 for the
    // water.
    await expect.poll(() => menu.order).toBe('3 6,70€');
    await at(15, 10);
    await menu.tap('agua_mineral');
    // After three the offer is gone for the whole open order, not just for what is added: 3.20 +
    // 2.40 + 2 x 1.80.
    await expect.poll(() => menu.order).toBe('4 9,20€');
    await page.context().close();
});

it('an offer is changed while somebody else changes the price of one of its products, and both hold', async () => {
    const [editor, other] = await Promise.all([bar.enter(OWNER, TABLET), bar.enter(OWNER, TABLET)]);
    await editor.choose('placeoffers');
    const thumbs = editor.page.getByTestId('taboffers-offer-thumb');
    await thumbs.filter({ hasText: 'Vermut y gilda' }).click();
    const offer = new TimedEditor(editor.page, 'offeredit');
    // The new name stays unsaved while the other device changes the price of the gilda. The editor
    // was thus opened with the old price, and saving it must not bring that price back.
    await offer.fill('name-text', 'Aperitivo');

    const catalogue = await new Catalogue(other.page).open();
    await catalogue.choose('gilda');
    await catalogue.edit();
    await catalogue.fill('price', '270');
    await catalogue.accept();
    await other.choose('placeoffers');

    await offer.accept();
    for (const { page } of [editor, other]) {
        const names = () => page.getByTestId('taboffers-offer-thumb').allInnerTexts();
        // Looks for the old name as well as the new one, so an offer that was copied instead of
        // renamed would give two.
        await expect.poll(async () => (await names()).filter(name => /Aperitivo|Vermut/.test(name)).length).toBe(1);
        await page.getByTestId('taboffers-offer-thumb').filter({ hasText: 'Aperitivo' }).click();
        await expect.poll(() => page.getByTestId('offerproduct-thumbnail').allInnerTexts()).toHaveLength(2);
        expect((await page.getByTestId('offerproduct-thumbnail').allInnerTexts()).join()).toMatch(/2,70/);
    }
    // Not before: what a device has not sent yet would be gone with it.
    for (const { page } of [editor, other]) await page.context().close();
});
