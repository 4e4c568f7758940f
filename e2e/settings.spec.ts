import { expect, it } from 'vitest';
import { testCertificate } from '../src/app/modules/model/testing/test-certificate';
import { Settings } from './screens/settings';
import { VenueChooser } from './screens/venue-chooser';
import { logIn } from './support/enter';
import { OWNER, PHONE, TABLET, journey } from './support/journey';
import { followBar } from './support/tables';

const bar = journey();

it('sets up a new venue with its tax data, its certificate and its printer', async () => {
    const page = await bar.open('', PHONE);
    await (await logIn(page)).create();
    const settings = await new Settings(page).shown();
    expect(await settings.part('placeedit-device-footer').count()).toBe(0);
    await settings.fill({ 'editinfo-name-text': 'Bar Nuevo', 'editinfo-phonenumber-text': '555 010 200' });
    await settings.locate('editinfo-place-address', 'Calle Ledesma', 'Bilbao');
    await settings.tap('editinfo-company-radio');
    await settings.fill({
        'editinfo-businessname-text': 'Bares, Copas y Más, S.L.',
        'editinfo-businesstaxid-text': 'b-1234567-4',
    });
    await settings.locate('editinfo-placefiscal-address', 'Calle Ledesma', 'Bilbao');
    await settings.tap('editinfo-ticketsii-check');

    const holder = 'CN=Bares B12345674, O=Bares\\, Copas y Más\\, S.L., C=ES';
    const { certificate, key } = await testCertificate(undefined, holder);
    const choose = (content: string) =>
        settings.part('editinfo-certfile-select').setInputFiles({
            name: 'cert.pem',
            mimeType: 'application/x-pem-file',
            buffer: Buffer.from(content),
        });
    const status = (state: string) => page.locator(`[data-id="editinfo-pemfile-status"][data-state="${state}"]`);
    await choose(certificate + key);
    await status('ready').waitFor();
    await choose(certificate);
    await status('danger').waitFor();
    expect(await settings.part('editinfo-submit-button').isDisabled()).toBe(true);
    await choose(certificate + key);
    await status('ready').waitFor();
    await settings.accept();

    await settings.tap('placeedit-device-footer', 'placedevice-printsvc-check');
    await settings.fill({ 'placedevice-printsvc-text': 'bar-nuevo' });
    await settings.tap('placedevice-addprinter-button');
    await settings.fill({ 'deviceprinter-name-text': 'Barra', 'deviceprinter-device-text': 'barra' });
    await settings.tap('deviceprinter-submit-button');
    await settings.accept('placedevice');

    const owner = await followBar(bar.url);
    const venue = owner.all('PLACE').find(({ name }) => name === 'Bar Nuevo')!;
    owner.target = { place: venue.objid };
    owner.timestamp = '0';
    await owner.sync();
    expect(venue.taxid).toBe('B12345674');
    const service = owner.all('RASPPI').find(({ place }) => place === venue.objid)!;
    expect([service.id, service.status]).toEqual(['bar-nuevo', 'ONLINE']);
    const printers = owner.all('PRINTER').filter(({ rasppi }) => rasppi === service.objid);
    expect(printers.map(({ device, width, status }) => [device, Number(width), status])).toEqual([['barra', 58, 'AC']]);

    await settings.tap('placeedit-info-footer', 'editinfo-remove-button', 'modal-alert-button-si');
    const chooser = await new VenueChooser(page).shown();
    await expect.poll(() => chooser.names()).not.toContain('Bar Nuevo');
    await page.context().close();
});

it('keeps what two devices change in the settings at once', async () => {
    const [phone, tablet] = [await bar.enter(OWNER, PHONE), await bar.enter(OWNER, TABLET)];
    const open = async (venue: typeof phone) => {
        await venue.choose('editplace');
        return new Settings(venue.page).shown();
    };
    const [one, other] = [await open(phone), await open(tablet)];
    await one.fill({ 'editinfo-phonenumber-text': '555 010 300' });
    await other.tap('editinfo-rate3-radio');
    await other.accept();
    await one.accept();
    const owner = await followBar(bar.url);
    const place = owner.target.place;
    const rate = () => owner.all('PLACEOPT').find(row => row.place === place && row.opkey === 'optionTaxRate')!.value;
    const stored = async () => {
        await owner.sync();
        return [owner.rows.get(`PLACE${place}`)!.phone, rate()];
    };
    await expect.poll(stored, { timeout: 10_000 }).toEqual(['555 010 300', '21']);
    await expect.poll(() => one.part('editinfo-rate3-radio').isChecked()).toBe(true);
    for (const { page } of [phone, tablet]) await page.context().close();
});
