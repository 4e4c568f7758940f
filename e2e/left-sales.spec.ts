/*
 * Follows sales that reach the server after their waiter was removed: the owner sees each in an
 * alert and either adds it or discards it. Two followers act as the owner's and the waiter's
 * devices beside the owner's real page. The test ends with an unsent order on that page and the
 * warnings a logout then shows.
 */
import { expect, it } from 'vitest';
import { Device } from '../server/testing/serve';
import { follow, insert, update } from '../server/testing/venue';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import { OWNER, PHONE, WAITER, journey } from './support/journey';
import { followBar } from './support/tables';

const bar = journey();

it('the owner decides about what a removed waiter has sold, and a logout without a network says what stays behind', async () => {
    const owner = await followBar(bar.url);
    const place = owner.target.place!;
    const device = (name = 'WAITER-DEVICE') => new Device(() => `${bar.url}zbo-server/`, name);
    const waiter = await follow({ device }, WAITER, { place });
    const member = owner.all('STAFF').find(({ email, place: at }) => email === WAITER && at === place)!;
    // The removal has to be stored before the sale is sent, or it would be an ordinary sale of a
    // working waiter.
    await owner.sync(update('STAFF', member.objid, { status: 'DE' }));
    const sale = { place, status: 'PD', payment: 'PAYCASH', price: 7.2, series: 'S0badcafe', invceno: 'T00000007' };
    await waiter.sync(insert('TICKET', sale));

    const venue = await bar.enter(OWNER, PHONE);
    const { page } = venue;
    await page.getByText('T00000007: 7.20€').waitFor();
    await page.getByTestId('modal-alert-button-anadir').click();
    const sold = () => owner.all('TICKET').filter(({ series }) => series === sale.series);
    // Catches up before it reads, on each try. The price was sent as the number 7.2 and comes back
    // as the text '7.20'.
    await expect.poll(async () => (await owner.catchUp(), sold().map(({ price }) => price))).toEqual(['7.20']);

    await waiter.sync(insert('TICKET', { ...sale, price: 3.1, invceno: 'T00000008' }));
    await page.getByText('T00000008: 3.10€').waitFor();
    await page.getByTestId('modal-alert-button-descartar').click();

    // Cuts off just the calls to the server, so the order of 1.80€ stays on the device.
    await page.context().route('**/zbo-server/**', route => route.abort());
    await new TablesTab(page).card(6).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tap('agua_mineral');
    await menu.finish('card');
    await venue.openMenu();
    await venue.entry('logout').click();
    await page.getByText('Sin enviar: 1.80€ (pedidos: 1)').waitFor();
    await page.getByText('Sin red nadie puede iniciar sesión en este dispositivo').waitFor();
    await page.context().close();
});
