/*
 * Three journeys through a venue's settings, run one after another against a single demo server
 * and its data folder. Each works the browser through screen objects and then looks for the
 * outcome elsewhere: in the rows that a follower of the server's data receives, or in the pages
 * that a printer has left in the spool folder. Saving, syncing and printing go on after a tap has
 * returned, so these checks poll instead of reading once. What one journey stores in the demo bar
 * is still there for the next.
 */
import { expect, it } from 'vitest';
import { textOf } from '../server/printing/text-pdf';
import { testCertificate } from '../src/app/modules/model/testing/test-certificate';
import { Catalogue } from './screens/catalogue';
import { OrderMenu } from './screens/order-menu';
import { Settings } from './screens/settings';
import { TablesTab } from './screens/tables-tab';
import { Venue } from './screens/venue';
import { VenueChooser } from './screens/venue-chooser';
import { OWNER, PHONE, TABLET, journey } from './support/journey';
import { newOwner } from './support/new-owner';
import { printedPages } from './support/paper';
import { followBar, followVenue, freeTables } from './support/tables';

const bar = journey();

it('leads a new owner from the registration to a venue that sells, prints and signs', async () => {
    const email = 'nora@zentabo.example';
    const settings = await newOwner(bar, email, 'long-enough', PHONE);
    const { page } = settings;
    const chooser = new VenueChooser(page);
    // The footer for devices is missing until the venue has been accepted for the first time;
    // further down it is tapped to add a printer.
    expect(await settings.part('placeedit-device-footer').count()).toBe(0);
    await settings.fill({ 'editinfo-name-text': 'Bar Nuevo', 'editinfo-phonenumber-text': '555 010 200' });
    await settings.locate('editinfo-place-address', 'Calle Ledesma', 'Bilbao');
    await settings.tap('editinfo-company-radio');
    // The tax number goes in as b-1234567-4 and is expected as B12345674 on the receipt and in its
    // TBAI code, so this also covers how the form tidies it.
    await settings.fill({
        'editinfo-businessname-text': 'Bares, Copas y Más, S.L.',
        'editinfo-businesstaxid-text': 'b-1234567-4',
    });
    await settings.locate('editinfo-placefiscal-address', 'Calle Ledesma', 'Bilbao');
    await settings.accept();

    // Only a business in one of the Basque provinces is offered the reports to them.
    await settings.tap('editinfo-ticketbai-check');
    // The state is part of the selector, so waiting for this element means waiting until the
    // settings show that very state.
    const status = (state: string) => page.locator(`[data-id="editinfo-pemfile-status"][data-state="${state}"]`);
    // The order matters: the submit button is disabled while a file is in the state danger, so the
    // file that is ready has to come last, or the form could not be accepted after the loop.
    for (const [file, state] of await certificates()) {
        await settings.choose('editinfo-certfile-select', 'cert.pem', file);
        await status(state).waitFor();
        await expect.poll(() => settings.part('editinfo-submit-button').isDisabled()).toBe(state === 'danger');
    }
    await settings.accept();

    await settings.tap('placeedit-device-footer', 'placedevice-printsvc-check');
    await settings.fill({ 'placedevice-printsvc-text': 'bar-nuevo' });
    await settings.tap('placedevice-addprinter-button', 'deviceprinter-oncash-check');
    // The device text names the spool folder, not the name shown to people: the pages are looked
    // up below under barra, not Barra.
    await settings.fill({ 'deviceprinter-name-text': 'Barra', 'deviceprinter-device-text': 'barra' });
    await settings.tap('deviceprinter-submit-button');
    await settings.accept('placedevice');

    const catalogue = await new Catalogue(page).open();
    await settings.tap('tabproducts-product-create', 'modal-alert-button-producto');
    await catalogue.fill('name', 'Caña');
    // The price is typed in cents without a separator: 180 appears as 1.80€ on the receipt.
    await catalogue.fill('price', '180');
    await settings.tap('productedit-bar-radio');
    await catalogue.accept();
    await new Venue(page).choose('placeorder');
    await settings.tap('tablesthumb-bar-button');
    const menu = await new OrderMenu(page).shown();
    // Products are found by their name in small letters without accents, so Caña becomes cana.
    await menu.tap('cana');
    await menu.finish('cash');

    // The follower signs in as the new owner, since the venue belongs to this account and not to
    // the demo owner.
    const owner = await followVenue(bar.url, 'Bar Nuevo', email, 'long-enough');
    const paper = () => printedPages(bar.dataDir, owner, 'barra').flatMap(textOf);
    const lines = ['Bares, Copas y Más, S.L.', 'NIF: B12345674', 'Total 1.80€'];
    // The lines of all pages are put into one list, in which the expected ones may stand in any
    // order and among others.
    await expect.poll(paper).toEqual(expect.arrayContaining([...lines, expect.stringMatching(/^TBAI-B12345674-/)]));
    // Catching up comes first because the rows are read from what the follower already holds. A
    // missing error is turned into null to give the comparison one fixed form: exactly one
    // document, valid and without error.
    const documents = async () => {
        await owner.catchUp();
        return owner.all('TICKETBAI').map(({ valid, error }) => [Boolean(valid), error ?? null]);
    };
    await expect.poll(documents).toEqual([[true, null]]);

    await new Venue(page).choose('editplace');
    await settings.tap('editinfo-remove-button', 'modal-alert-button-si');
    await chooser.shown();
    // The removed venue was the only one of this owner, so the list must end up empty.
    await expect.poll(() => chooser.names()).toEqual([]);
    await page.context().close();
}, 300_000);

/** What owners choose until they have the right file, with the state that the settings show for it. */
async function certificates(): Promise<[string, string][]> {
    const holder = (name: string, taxid: string) => `CN=Bares ${taxid}, O=${name}, C=ES`;
    // The commas belong to the company's name; without the backslashes they would end the O part
    // of the holder.
    const own = holder('Bares\\, Copas y Más\\, S.L.', 'B12345674');
    const [right, expired, other] = [
        await testCertificate(undefined, own),
        await testCertificate('2026-12-31', own),
        await testCertificate(undefined, holder('Otros Bares', 'B60599263')),
    ];
    // The first two files have a certificate and its key but fail for their date or their holder.
    // The third has the right certificate without its key, and only the fourth has both.
    return [
        [expired.certificate + expired.key, 'danger'],
        [other.certificate + other.key, 'danger'],
        [right.certificate, 'danger'],
        [right.certificate + right.key, 'ready'],
    ];
}

it('keeps what two devices change in the settings at once', async () => {
    const [phone, tablet] = [await bar.enter(OWNER, PHONE), await bar.enter(OWNER, TABLET)];
    const open = async (venue: typeof phone) => {
        await venue.choose('editplace');
        return new Settings(venue.page).shown();
    };
    // Both forms are open before either is changed, so both start from the same old values. The
    // phone saves last, with a form opened before the tablet changed the tax rate: if it sent all
    // its fields and not just the changed ones, the old rate would come back.
    const [one, other] = [await open(phone), await open(tablet)];
    await one.fill({ 'editinfo-phonenumber-text': '555 010 300' });
    await other.tap('editinfo-rate3-radio');
    await other.accept();
    await one.accept();
    const owner = await followBar(bar.url);
    const place = owner.target.place;
    // The phone number is a column of the venue's PLACE row, while the tax rate is a PLACEOPT row
    // of its own, found by venue and key.
    const rate = () => owner.all('PLACEOPT').find(row => row.place === place && row.opkey === 'optionTaxRate')!.value;
    const stored = async () => {
        await owner.sync();
        return [owner.rows.get(`PLACE${place}`)!.phone, rate()];
    };
    await expect.poll(stored, { timeout: 10_000 }).toEqual(['555 010 300', '21']);
    // The phone's form, still open, must also take over the rate that the tablet has chosen.
    await expect.poll(() => one.part('editinfo-rate3-radio').isChecked()).toBe(true);
    for (const { page } of [phone, tablet]) await page.context().close();
});

it('prints on a new printer what its settings say, on its paper and as often as wanted', async () => {
    const { page } = await bar.enter(OWNER, TABLET);
    await new Venue(page).choose('editplace');
    const settings = await new Settings(page).shown();
    await settings.tap('placeedit-device-footer', 'placedevice-addprinter-button', 'deviceprinter-spc-radio');
    // The four margins all differ, so two sides that were mixed up would show in the rules checked
    // below.
    const paper = { width: '72', font: '16', margintop: '5', marginright: '4', marginbottom: '9', marginleft: '6' };
    const fields = Object.entries({ device: 'postres', ...paper, copies: '2' });
    // Each name becomes the id of its field: width, for example, fills deviceprinter-width-text
    // with 72.
    await settings.fill(Object.fromEntries(fields.map(([name, text]) => [`deviceprinter-${name}-text`, text])));
    await settings.tap('deviceprinter-products-show');
    await settings.part('selectproducts-product-postres-thumb').getByRole('checkbox').click();
    await settings.tap('selectproducts-submit-button', 'deviceprinter-submit-button');
    await settings.accept('placedevice');

    const owner = await followBar(bar.url);
    await new Venue(page).choose('placeorder');
    await new TablesTab(page).card(freeTables(owner)[0]).click();
    const menu = await new OrderMenu(page).shown();
    // The dessert is reached through postres, the one entry chosen for the new printer; the
    // croquettes lie outside it.
    await menu.tap('croquetas_de_jamon', 'postres', 'tarta_de_queso');
    await menu.finish('prepare');

    const pages = (printer: string) => printedPages(bar.dataDir, owner, printer);
    // One order must give two pages, as the printer is set to two copies.
    await expect.poll(() => pages('postres').length).toBe(2);
    const [sheet, copy] = pages('postres');
    expect(copy).toBe(sheet);
    // Only the width comes from the settings, so any whole number of millimetres will do for the
    // height.
    expect(sheet).toMatch(/size: 72mm \d+mm;/);
    for (const rule of ['top: 5mm', 'right: 4mm', 'bottom: 9mm', 'left: 6mm'])
        expect(sheet).toContain(`margin-${rule};`);
    expect(sheet).toContain('font-size: 16px !important;');
    const [dessert, starter] = ['Tarta de queso', 'Croquetas de jamón'].map(name => expect.stringContaining(name));
    expect(textOf(sheet)).toEqual(expect.arrayContaining([dessert]));
    expect(textOf(sheet)).not.toEqual(expect.arrayContaining([starter]));
    // The kitchen's printer still gets both dishes: the new printer takes nothing away from it.
    // Its pages are awaited separately, as they may come out later.
    await expect.poll(() => pages('cocina').flatMap(textOf)).toEqual(expect.arrayContaining([starter, dessert]));
    await page.context().close();
});
