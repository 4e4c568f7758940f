/*
 * Follows one bar from the sign-up of its owner to orders sent by guests on their own devices. The
 * owner fills in the place, creates three tables and prices a beer. Guests then open the links of
 * those tables with positions of their own. The steps build on each other: the first guest orders
 * before the bar has a position, and the later two after the owner has set it, when distance
 * decides. A follower signed in as the owner confirms what really arrived.
 */
import { expect, it } from 'vitest';
import { Catalogue } from './screens/catalogue';
import { Guest } from './screens/guest';
import { Venue } from './screens/venue';
import { DESKTOP, PHONE, TABLET, journey } from './support/journey';
import { newOwner } from './support/new-owner';
import { followVenue, linkOf } from './support/tables';

const bar = journey();

/** Where people really stand: the bar, a table on its terrace, and the station of the town. */
const BAR = { latitude: 41.23574, longitude: 1.81141, accuracy: 20 };
/**
 * By these coordinates the terrace lies some 35 metres from the bar and the station some 410. The
 * first must pass as present and the second must not.
 */
const TERRACE = { latitude: 41.23601, longitude: 1.81163, accuracy: 35 };
const STATION = { latitude: 41.23911, longitude: 1.80935, accuracy: 20 };

it('leads a stranger with a bar in a small town to the first order of a guest', async () => {
    const located = { permissions: ['geolocation'], geolocation: BAR };
    const settings = await newOwner(bar, 'marina@zentabo.example', 'long-enough', { ...TABLET, ...located });
    const { page } = settings;
    await settings.fill({ 'editinfo-name-text': 'Bar Marina' });
    await settings.locate('editinfo-place-address', 'Carrer Major, 12', '08870 Sitges');
    await settings.tap('editinfo-company-radio', 'editinfo-tableservice-check', 'editinfo-qrorders-check');
    await settings.accept();
    await page.getByText('ábrelas en el menú').waitFor();
    const venue = new Venue(page);
    await venue.openMenu();
    for (const entry of ['openbar', 'openkit', 'placeorder']) await venue.entry(entry).click();

    await settings.tap('taborder-notables-create');
    await page.getByTestId('modal-alert-input-text').locator('input').fill('3');
    await settings.tap('modal-alert-button-continuar');
    const catalogue = await new Catalogue(page).open();
    await settings.tap('tabproducts-catalog-button');
    await catalogue.choose('cervezas', 'cana');
    // Key presses go to whatever has the focus. Typing before the price field has it would lose
    // digits.
    await expect
        .poll(() => page.evaluate(() => document.activeElement?.getAttribute('data-id')))
        .toBe('keyboard-price');
    await page.keyboard.type('180');
    await page.keyboard.press('Enter');
    await page.getByTestId('productedit-edit-button').waitFor();

    const owner = await followVenue(bar.url, 'Bar Marina', 'marina@zentabo.example', 'long-enough');
    // The guest's own `geolocation` comes last in the spread, or the position of the bar inside
    // `located` would win and every guest would stand at the counter.
    const sitDown = async (table: number, geolocation: typeof BAR, device = PHONE) => {
        const guest = new Guest(await bar.open(linkOf(owner, table), { ...device, ...located, geolocation }));
        await guest.shown();
        await guest.tap('guest-make-order', 'order-product-cervezas-thumbnail');
        await guest.choose('cana');
        return guest;
    };
    const orders = async () => {
        await owner.catchUp();
        return owner.all('TICKET').length;
    };

    // Nobody knows yet where the bar is.
    const first = await sitDown(1, TERRACE);
    first.isLocated = true;
    await first.send();
    await expect.poll(orders).toBe(1);

    await venue.choose('editplace');
    await settings.standAt('editinfo-place-address');
    await settings.accept();
    // The owner's browser stands at `BAR`, so its latitude must come back, stored as text. Polling
    // waits until the newest address row has reached the follower.
    await expect.poll(() => owner.catchUp().then(() => owner.all('ADDRESS').at(-1)!.latitude)).toBe('41.23574');
    expect(owner.all('ADDRESS').at(-1)!.formatted).toBe('Carrer Major, 12, 08870 Sitges, Barcelona, España');
    const near = await sitDown(2, TERRACE, { ...DESKTOP, viewport: { width: 480, height: 800 } });
    await near.send();
    const away = await sitDown(3, STATION);
    await away.tapHere('order-submit-ticket');
    await away.page.getByText('Alejado del local').waitFor();
    // One order from the first guest and one from the terrace. The guest at the station was told
    // to be too far away and adds none.
    await expect.poll(orders).toBe(2);
    // The whole journey is a single test, hence five minutes for it.
    for (const { page } of [settings, first, near, away]) await page.context().close();
}, 300_000);
