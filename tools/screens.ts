/*
 * Describes how to reach each screen that is photographed, as a name with a function that drives a
 * Playwright page there. Entries with `path` get a page to work on, while entries with `inside`
 * get the demo venue and go on from it. The helpers tap elements found by their test ids and
 * mostly end by waiting for one that belongs to the wanted screen, so a screen that doesn't appear
 * makes the promise reject. They build on one another, as `tableCode` does on `order` and
 * `reports` on `settings`, and the table at the end ties them to names. `tools/pictures.ts`
 * selects from that table by the beginning of a name.
 */
import type { Page } from 'playwright-core';
import { OrderMenu } from '../e2e/screens/order-menu';
import { TablesTab } from '../e2e/screens/tables-tab';
import { TillTab } from '../e2e/screens/till';
import type { Venue } from '../e2e/screens/venue';
import { logIn } from '../e2e/support/enter';
import { followBar, linkOf, positionOf } from '../e2e/support/tables';

/** One screen to be photographed and checked, and the way there: from an address, or from inside the demo venue. */
export type Screen = { readonly name: string } & (
    | { readonly path: string; readonly open: (page: Page) => Promise<unknown> }
    | { readonly inside: (venue: Venue) => Promise<unknown> }
);

/**
 * Gives back a function and touches no page yet, so that the table can be built without a browser.
 * `waitFor` resolves once the element is visible and rejects when its time runs out.
 */
const shows = (id: string) => (page: Page) => page.getByTestId(id).waitFor();

/**
 * Curried like `shows`. The wait for `to` matters because a click resolves before what it opens
 * has been drawn.
 */
const click = (from: string, to: string) => async (page: Page) => {
    await page.getByTestId(from).click();
    await page.getByTestId(to).waitFor();
};

/**
 * Logs in first, since the form is opened from what `logIn` returns. The submit button tells that
 * the form is there.
 */
async function account(page: Page): Promise<void> {
    await (await logIn(page)).editUser();
    await page.getByTestId('user-edit-submit-button').waitFor();
}

/**
 * Shows one area of the tables, `salon` unless told otherwise. The tab is returned so that an
 * entry can go on from it, as `table-calls` does with `tap(4)` and `area` with `edit()`.
 */
async function plan(venue: Venue, area = 'salon'): Promise<TablesTab> {
    const tables = new TablesTab((await venue.shown()).page);
    await tables.choose(area);
    return tables;
}

/**
 * The wait names one product of the demo venue, so this breaks if `cafes_e_infusiones` is renamed
 * there.
 */
async function products(venue: Venue): Promise<void> {
    await venue.choose('placeproducts');
    await venue.page.getByTestId('tabproducts-product-cafes_e_infusiones-thumb').waitFor();
}

/**
 * Goes down step by step: `raciones` has to be opened before `calamares_a_la_romana` can be
 * tapped, and Playwright's click waits for each to appear. `first()` is there because a click on a
 * locator that matches several buttons throws.
 */
async function productEdit(venue: Venue): Promise<void> {
    await products(venue);
    const { page } = venue;
    await page.getByTestId('tabproducts-product-raciones-thumb').getByRole('button').first().click();
    await page.getByTestId('tabproducts-product-calamares_a_la_romana-thumb').getByRole('button').first().click();
    await page.getByTestId('productedit-edit-button').click();
    await page.getByTestId('productedit-submit-button').waitFor();
}

/**
 * Opens the first offer in the list, whichever that is, so the demo venue must have at least one.
 */
async function offers(venue: Venue): Promise<void> {
    await venue.choose('placeoffers');
    await venue.page.getByTestId('taboffers-offer-thumb').first().click();
    await venue.page.getByTestId('offeredit-name-text').waitFor();
}

/** The list of orders, and one of them in the state that its class tells. */
async function tickets(venue: Venue, chooser: 'all' | 'opn' | 'cls' = 'all'): Promise<Page> {
    // `shown()` has to come before the look at the list: `isVisible` answers at once without
    // waiting, and on a page still loading it would say no even where the list has its place.
    const { page } = await venue.shown();
    const list = page.locator('ui-tab-tickets');
    // It stands beside the tables where there is room.
    if (!(await list.isVisible())) await page.getByTestId('placeview-tickets-footer').click();
    // The chooser becomes part of a test id, so `opn` taps `tabtickets-opn-button`. An empty list
    // makes the wait below fail, since it needs one thumbnail.
    await page.getByTestId(`tabtickets-${chooser}-button`).click();
    await page.locator('ui-ticket-thumbnail').first().waitFor();
    return page;
}

/**
 * Opens the first of the open orders, then taps the ids in the order given. The close button of
 * the ticket is awaited last, so the taps must leave the ticket on the screen.
 */
async function ticket(venue: Venue, ...taps: string[]): Promise<void> {
    const page = await tickets(venue, 'opn');
    await page.locator('ui-ticket-thumbnail .face').first().click();
    for (const id of taps) await page.getByTestId(id).click();
    await page.getByTestId('ticketview-close-button').waitFor();
}

async function extras({ page }: Venue): Promise<void> {
    await new TablesTab(page).openMenu();
    await page.getByTestId('taborder-extras-option').click();
    await page.getByTestId('tabextra-extra-thumb').first().click();
    await page.getByTestId('extraedit-name-text').waitFor();
}

/** The order of a table, with what was tapped in its menu. */
async function order(venue: Venue, ...taps: string[]): Promise<OrderMenu> {
    // Table 7 serves all screens that start from an order. Without taps the menu is returned as it
    // opened.
    await new TablesTab((await venue.shown()).page).card(7).click();
    return (await new OrderMenu(venue.page).shown()).tap(...taps);
}

/**
 * The product has to be tapped first, for its options are looked up in the view that this opens.
 */
async function orderOptions(venue: Venue): Promise<void> {
    await order(venue, 'bocadillos', 'hamburguesa_la_esquina');
    for (const option of ['Al punto', 'Blanco', 'Queso']) {
        // Only the beginning of `data-id` is compared, as more follows the option's name. The
        // quotes are needed for names with a space, such as `Al punto`.
        await venue.page.locator(`[data-id^="productview_${option}_"]`).click();
    }
}

async function orderVarious(venue: Venue): Promise<void> {
    await order(venue);
    await venue.page.getByTestId('tabselect-other-thumb').locator('button').click();
    await venue.page.getByTestId('variousview-price-text').waitFor();
}

/** The code of a table, to be scanned from the screen. */
async function tableCode(venue: Venue): Promise<void> {
    // The footer's button is tapped only where it is visible; elsewhere the button for the table
    // is looked for directly.
    const { page } = await order(venue);
    const beneath = page.locator('ui-ticket-footer .order').locator('visible=true');
    if (await beneath.isVisible()) await beneath.click();
    await page.getByTestId('ticketedit-table-button').click();
    await page.getByTestId('tableview-image-qrcode').locator('img').last().waitFor();
}

/** A guest scans the code of a table with an open bill, taps on these and waits for the last. */
const scan =
    (...ids: string[]) =>
    async (page: Page) => {
        // The page already stands at the entry's own address, and its origin is reused for the
        // link of table 4. The permission and the position must be set before `goto`, so that the
        // guest's page finds them from its start. With `guest-pay-bill`, `payment-show-button` and
        // `payment-cash-button`, the first two are tapped and the third is awaited. At least one
        // id is required.
        const { origin } = new URL(page.url());
        const owner = await followBar(`${origin}/`);
        await page.context().grantPermissions(['geolocation'], { origin });
        await page.context().setGeolocation(positionOf(owner));
        await page.goto(`${origin}/${linkOf(owner, 4)}`);
        const seen = (id: string) => page.getByTestId(id).filter({ visible: true }).first();
        for (const id of ids.slice(0, -1)) await seen(id).click();
        await seen(ids.at(-1)!).waitFor();
    };

/** The venue's settings, down to a part of them. */
async function settings(venue: Venue, part?: string): Promise<void> {
    // The submit button shows that the form is there before a part of it is scrolled into view.
    await venue.choose('editplace');
    await venue.page.getByTestId('editinfo-submit-button').waitFor();
    if (part) await venue.page.getByTestId(part).evaluate(found => found.scrollIntoView());
}

/** The reports, which have a tab of their own where there is no room for them beside the settings. */
async function reports(venue: Venue): Promise<void> {
    // `settings` has waited for its form, so `isVisible`, which doesn't wait, can tell whether the
    // tab exists in this layout.
    await settings(venue);
    const tab = venue.page.getByTestId('placeedit-reports-footer');
    if (await tab.isVisible()) await tab.click();
    await venue.page.getByTestId('reportincome-brief-info').waitFor();
}

/** The settings of the device, or the form of a new printer in them. */
async function device(venue: Venue, ...taps: string[]): Promise<void> {
    await settings(venue);
    for (const id of ['placeedit-device-footer', ...taps]) await venue.page.getByTestId(id).first().click();
    await venue.page.getByTestId('placedevice-submit-button').waitFor();
}

/**
 * These chains are meant to be extended. `PAID` alone taps two ids and waits for
 * `payaccount-paid-ticket`; with `modalticket-print-ticket` added, that ticket is tapped too and
 * the new id is awaited.
 */
const ACCOUNT = ['payaccount-thumb-name'];
const PAID = [...ACCOUNT, 'payaccount-paid-show', 'payaccount-paid-ticket'];
const PAYMENT = [...ACCOUNT, 'payaccount-paid-show', 'payaccount-paid-payment'];

/** The customers' accounts, and what each tap opens, up to the last part: that one is only waited for. */
async function accounts(venue: Venue, ...parts: readonly string[]): Promise<void> {
    // Needs at least one part. A single one is awaited without any tap.
    await venue.choose('placeaccounts');
    for (const part of parts.slice(0, -1)) await venue.page.getByTestId(part).first().click();
    await venue.page.getByTestId(parts.at(-1)!).first().waitFor();
}

/** The till, and what one of its buttons opens. */
async function till(venue: Venue, button?: string, opened?: string): Promise<void> {
    // Stops at the till itself unless both the button and what it opens are given.
    const { page } = await TillTab.open(venue);
    if (!button || !opened) return;
    await page.getByTestId(button).first().click();
    await page.getByTestId(opened).waitFor();
}

/**
 * A name becomes part of the picture's file name, so it must be unique or one picture overwrites
 * another. It is also matched by its beginning: asking for `order` takes `order-options` and
 * `order-various` as well.
 */
export const SCREENS: readonly Screen[] = [
    { name: 'login', path: 'index', open: shows('login-submit-button') },
    { name: 'login-recover', path: 'index', open: click('login-recover-link', 'recover-submit-button') },
    { name: 'login-register', path: 'index', open: click('login-register-button', 'register-submit-button') },
    { name: 'venues', path: 'index', open: page => logIn(page) },
    { name: 'account', path: 'index', open: account },
    { name: 'venue', inside: venue => venue.shown() },
    { name: 'tables-menu', inside: venue => new TablesTab(venue.page).openMenu() },
    { name: 'table-calls', inside: async venue => (await plan(venue)).tap(4) },
    { name: 'table-code', inside: tableCode },
    { name: 'area', inside: async venue => (await plan(venue)).edit() },
    { name: 'plan', inside: venue => plan(venue) },
    { name: 'plan-terrace', inside: venue => plan(venue, 'terraza') },
    { name: 'order', inside: venue => order(venue, 'gilda', 'gilda', 'ensalada_mixta', 'merluza_a_la_plancha') },
    { name: 'order-options', inside: orderOptions },
    { name: 'order-various', inside: orderVarious },
    { name: 'products', inside: products },
    { name: 'product-edit', inside: productEdit },
    { name: 'tickets', inside: venue => tickets(venue) },
    {
        name: 'tickets-filter',
        inside: async venue => (await tickets(venue)).getByTestId('tabtickets-options-button').click(),
    },
    { name: 'ticket', inside: venue => ticket(venue) },
    { name: 'ticket-options', inside: venue => ticket(venue, 'ticketview-options-button') },
    {
        name: 'ticket-split',
        inside: venue => ticket(venue, 'ticketview-options-button', 'ticketview-split-option'),
    },
    { name: 'offers', inside: offers },
    { name: 'extras', inside: extras },
    { name: 'accounts', inside: venue => accounts(venue, 'placeaccount-account-thumbnail') },
    {
        name: 'accounts-edit',
        inside: venue => accounts(venue, ...ACCOUNT, 'payaccount-edit-button', 'clientedit-name-text'),
    },
    { name: 'accounts-paid', inside: venue => accounts(venue, ...PAID) },
    { name: 'accounts-ticket', inside: venue => accounts(venue, ...PAID, 'modalticket-print-ticket') },
    { name: 'accounts-invoice', inside: venue => accounts(venue, ...PAYMENT, 'modalsummary-print-button') },
    { name: 'device', inside: venue => device(venue) },
    { name: 'device-printers', inside: venue => device(venue, 'deviceprinter-set-button') },
    { name: 'till', inside: venue => till(venue) },
    { name: 'settings', inside: venue => settings(venue) },
    { name: 'settings-business', inside: venue => settings(venue, 'editinfo-company-radiogroup') },
    { name: 'settings-work', inside: venue => settings(venue, 'editinfo-cashmodal-check') },
    { name: 'reports', inside: reports },
    {
        name: 'reports-brief',
        // `click` only makes a function, which is called here at once with the venue's page after
        // the reports are shown.
        inside: async venue => {
            await reports(venue);
            await click('reportincome-brief-print', 'modalbrief-print-brief')(venue.page);
        },
    },
    { name: 'till-count', inside: venue => till(venue, 'tabcash-inout-button', 'tabcash-change-accept') },
    { name: 'till-report', inside: venue => till(venue, 'audit-thumb-info', 'modalaudit-print-button') },
    { name: 'venue-menu', inside: venue => venue.openMenu() },
    { name: 'venue-settings', inside: venue => venue.choose('editplace') },
    { name: 'guest-entry', path: 'qr-access', open: shows('access-page') },
    { name: 'guest', path: 'qr-access', open: scan('guest-make-order') },
    { name: 'guest-menu', path: 'qr-access', open: scan('guest-make-order', 'order-searchbar') },
    {
        name: 'guest-order',
        path: 'qr-access',
        open: scan(
            'guest-make-order',
            'order-product-agua_mineral-thumbnail',
            'productview-add-button',
            'order-searchbar',
        ),
    },
    { name: 'guest-bill', path: 'qr-access', open: scan('guest-pay-bill', 'payment-show-button') },
    {
        name: 'guest-pay',
        path: 'qr-access',
        open: scan('guest-pay-bill', 'payment-show-button', 'payment-cash-button'),
    },
    {
        name: 'guest-call',
        path: 'qr-access',
        open: scan('guest-call-waiter', 'modal-alert-button-ok', 'waiter-request-close'),
    },
    { name: 'delivery-entry', path: 'delivery', open: shows('delivery-page') },
    { name: 'server-update', path: 'update', open: shows('update-page') },
    { name: 'activation', path: 'on-activate?result=SUCCESS', open: shows('activate-success-info') },
    { name: 'mail-change', path: 'on-mailchng?result=SUCCESS', open: shows('mailchange-success-info') },
    { name: 'password-change', path: 'on-password?result=SUCCESS', open: shows('passwordchange-success-info') },
    { name: 'payment-success', path: 'on-payment/success?result=SUCCESS', open: shows('on-payment-success') },
    { name: 'payment-failure', path: 'on-payment/failure?result=FAILURE', open: shows('on-payment-failure') },
];
