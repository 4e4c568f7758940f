/*
 * Takes orders as a waiter on several kinds of device and compares two views of them: the count
 * and sum in the footer while the order is being made, and the rows that reach another device of
 * the staff. `stored()` gives the second view and is polled, since an order needs time to arrive.
 * The cases cover a set menu, goods by weight, options, notes, units taken back, work without a
 * network and an amount typed on an on-screen keypad.
 */
import { expect, it } from 'vitest';
import type { Follower } from '../server/testing/venue';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import { TicketsTab } from './screens/tickets-tab';
import { PHONE, TABLET, WAITER, journey } from './support/journey';
import { followBar, switchOnHere } from './support/tables';

const bar = journey();

/** The newest order of a table as another device of the staff sees it: its sum, status, notes and units. */
async function stored(staff: Follower, table: number) {
    await staff.catchUp();
    const place = staff.target.place;
    // Tickets point to the row of a table's code, not to its number, so the number is looked up
    // first. It is stored as text, hence `String(table)`.
    const code = staff.all('QRCODE').find(row => row.place === place && row.number === String(table))!;
    const ticket = staff
        .all('TICKET')
        .filter(row => row.qrcode === code.objid)
        .sort((one, other) => Number(other.objid) - Number(one.objid))[0];
    // A unit that was taken back no longer has status AC and drops out of both the count and the
    // notes.
    const units = staff.all('TICKETPRODUCT').filter(({ ticket: of, status }) => of === ticket.objid && status === 'AC');
    return {
        sum: Number(ticket.price),
        status: ticket.status,
        payment: ticket.payment,
        notes: units.flatMap(({ comments }) => (comments as string | null) ?? []),
        units: units.length,
    };
}

// Each device gets a table of its own, so `stored()` cannot pick up the order of the other run.
it.each([
    ['phone', PHONE, 5],
    ['tablet', TABLET, 7],
])('takes an order for six on a %s, another without a network, and is paid', async (_name, device, table) => {
    const staff = await followBar(bar.url);
    const { page } = await bar.enter(WAITER, device);
    const tables = new TablesTab(page);
    const menu = new OrderMenu(page);
    await tables.card(table).click();
    await menu.shown();

    // A salad and a hake make the menu of the day: 15.90 in place of 22.00
    await menu.tap('ensalada_mixta', 'merluza_a_la_plancha');
    await expect.poll(() => menu.order).toBe('2 15,90€');
    await menu.tapTimes('agua_mineral', 6);
    // 15.90 for the menu of the day and 6 x 1.80 for the water.
    await expect.poll(() => menu.order).toBe('8 26,70€');
    if (device === PHONE) {
        // The footer must hold on one line on a narrower phone too. The usual size is put back
        // because the rest of the test goes on with it.
        await page.setViewportSize({ width: 360, height: 640 });
        expect(await menu.footerLines).toBe(1);
        await page.setViewportSize(PHONE.viewport!);
    }
    // 1,250 g at 42.00 a kilogram
    await menu.tap('raciones', 'chuleton_de_vaca');
    await menu.choose([], {
        'porductview-weight-text': '1250',
        'productview-notes-area': 'Alergia a los frutos secos',
    });
    await menu.home();
    // Two cakes are tapped, dropped together after a confirmation, and one is tapped again. A
    // single 5.50 remains in the sum.
    await menu.tap('postres', 'tarta_de_queso', 'tarta_de_queso');
    await page.locator('[data-id$="-tarta_de_queso-thumb"] .drop').locator('visible=true').click();
    await page.getByTestId('modal-alert-button-si').click();
    await menu.tap('tarta_de_queso');
    // 15.90 + 10.80 + 52.50 + 5.50
    await expect.poll(() => menu.order).toBe('10 84,70€');
    expect(await menu.footerLines).toBe(device === PHONE ? 1 : 0);
    await menu.home();
    await expect.poll(() => menu.scrolled(50)).toBeGreaterThan(0);
    await menu.finish('prepare');
    // Ten units: two dishes of the menu, six waters, one steak and one cake. The weight changes
    // the price of the steak, not its count.
    const sent = { sum: 84.7, status: 'AC', payment: null, notes: ['Alergia a los frutos secos'], units: 10 };
    await expect.poll(() => stored(staff, table)).toEqual(sent);

    // The second order is made and paid by card with no network at all. Once the page is online
    // again it must arrive by itself, as the newest ticket of the same table.
    await page.context().setOffline(true);
    await tables.card(table).click();
    await menu.shown();
    await expect.poll(() => menu.scrolled()).toBe(0);
    // The oat milk is an option of the last coffee. It adds to the sum but not to the three units.
    await menu.tap('cafes_e_infusiones', 'cafe_solo', 'cafe_solo', 'cafe_con_leche', 'con_leche_de_avena');
    // 2 x 1.40 + 1.70 with oat milk for 0.30
    await expect.poll(() => menu.order).toBe('3 4,80€');
    await menu.finish('card');
    await page.context().setOffline(false);
    await expect
        .poll(() => stored(staff, table))
        .toEqual({ sum: 4.8, status: 'PD', payment: 'PAYCARD', notes: [], units: 3 });
    await page.context().close();
});

it('adds to an order that is being prepared, and takes a part of it back', async () => {
    const staff = await followBar(bar.url);
    const { page } = await bar.enter(WAITER, TABLET);
    const menu = new OrderMenu(page);
    await new TablesTab(page).card(9).click();
    await menu.tap('gilda', 'gilda', 'gilda');
    await menu.finish('prepare');
    const tickets = await new TicketsTab(page).open();
    await tickets.show(9);
    await tickets.at('modify-button').click();
    await menu.tap('agua_mineral');
    // 3 x 2.40 + 1.80
    await expect.poll(() => menu.order).toBe('4 9,00€');
    const sent = page.getByTestId('ticketedit-product-info').filter({ hasText: 'Gilda' });
    await sent.getByTestId('productcart-del-button').click();
    // One gilda of three is taken back from what was already sent: 9.00 - 2.40 leaves 2 x 2.40 +
    // 1.80.
    await expect.poll(() => menu.order).toBe('3 6,60€');
    await menu.finish('prepare');
    await expect.poll(() => stored(staff, 9)).toEqual({ sum: 6.6, status: 'AC', payment: null, notes: [], units: 3 });
    await page.context().close();
});

it('takes what is on no menu at a till without a keyboard, whose keys hide no field', async () => {
    const till = { ...TABLET, viewport: { width: 1024, height: 768 }, userAgent: undefined };
    const { page } = await bar.enter(WAITER, till);
    await switchOnHere(page, 'optionVirtualKeyboard');
    const menu = new OrderMenu(page);
    await new TablesTab(page).card(11).tap();
    await page.getByTestId('tabselect-other-thumb').locator('button').tap();
    const price = page.getByTestId('variousview-price-text');
    await price.getByTestId('kbkiosk-price').tap();
    // The string is walked character by character, so the keys 3, 5 and 0 are tapped in turn and
    // give 3.50.
    for (const key of '350') await page.getByTestId(`kiosk-key-${key}`).tap();
    // Asks the browser which element lies at the middle of the amount. If the keypad covered the
    // field, or the field were outside the window, the answer would not be inside the label.
    const isSeen = () =>
        price.locator('.amount').evaluate(amount => {
            const { x, y, width, height } = amount.getBoundingClientRect();
            return amount.closest('label')!.contains(document.elementFromPoint(x + width / 2, y + height / 2));
        });
    await expect.poll(isSeen).toBe(true);
    await expect.poll(() => price.locator('.amount').innerText()).toBe('3.50');
    await page.getByTestId('kiosk-close-button').tap();
    await page.getByTestId('variousview-kit-radio').check();
    await page.getByTestId('variousview-add-button').tap();
    await expect.poll(() => menu.order).toBe('1 3,50€');
    await page.context().close();
});
