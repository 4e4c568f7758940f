/*
 * Drives the tab of tables in a browser while a follower syncs with the same server as one more
 * device. What one side changes is awaited on the other, by polling where it arrives in its own
 * time. Each test closes the browser contexts it has opened once it is through.
 */
import { readFile } from 'node:fs/promises';
import { expect, it } from 'vitest';
import { insert, update } from '../server/testing/venue';
import { AreaEditor } from './screens/area-editor';
import { TablesTab } from './screens/tables-tab';
import { Venue } from './screens/venue';
import { DESKTOP, OWNER, PHONE, TABLET, WAITER, journey } from './support/journey';
import { codesOf } from './support/sheet-codes';
import { followBar, linkOf, phoneAt } from './support/tables';

const bar = journey();

async function tables(email = OWNER, device = DESKTOP): Promise<TablesTab> {
    const venue = await bar.enter(email, device);
    return new TablesTab(venue.page);
}

it.each([
    ['a phone', PHONE],
    ['a tablet', TABLET],
])('opens the order of a table from its card and from the plan on %s', async (_name, device) => {
    const tab = await tables(WAITER, device);
    await tab.card(1).click();
    await tab.order.waitFor();
    // The card has led to the order, so the menu has to bring back the tables before the plan gets
    // its turn.
    await new Venue(tab.page).choose('placeorder');
    await tab.choose('comedor');
    await tab.tap(9);
    await tab.order.waitFor();
    await tab.page.context().close();
});

it('settles what a table asks for on one device, and closes it on the others', async () => {
    const owner = await followBar(bar.url);
    // Other venues may use the same number, so the place is compared as well. Numbers are text in
    // these rows.
    const table = owner.all('QRCODE').find(({ place, number }) => place === owner.target.place && number === '6')!;
    const [one, other] = [await tables(WAITER, PHONE), await tables(OWNER, TABLET)];
    // This device shows a plan while the first stays with the cards, so both views have to follow
    // the call.
    await other.choose('salon');
    // The call comes from neither browser: both have to learn of it from the server.
    await owner.sync(insert('ASKWAITER', { qrcode: table.objid, status: 'AC', reason: null }));
    await one.card(6).getByText('¡Camarero!').waitFor();
    await expect.poll(() => other.nameOf(6)).toContain('¡Camarero!');
    await other.tap(6);
    await other.calls.waitFor();
    await one.card(6).click();
    await one.page.getByTestId('tableview-attended-done').click();
    // Nobody touches this device after its list of calls has opened. The list has to go away
    // because the other one settled the call.
    await other.calls.waitFor({ state: 'detached' });
    await expect.poll(() => other.nameOf(6)).toContain('Libre');
    for (const { page } of [one, other]) await page.context().close();
});

it('draws an area, forgets it, and draws it again while somebody else furnishes the room', async () => {
    const owner = await followBar(bar.url);
    const tab = await tables();
    const editor = new AreaEditor(tab.page);
    const draw = async () => {
        await (await tab.openMenu()).option('addarea').click();
        await editor.shown();
        await editor.fill('areaedit-name-text', 'Patio');
        await editor.fill('areaedit-width-text', '600');
        await editor.fill('areaedit-height-text', '400');
        await editor.chooseTables(1, 2);
    };
    await draw();
    await editor.cancel();
    // After the cancel the tab has to count all 19 tables again, not the two chosen for the area.
    await expect.poll(() => tab.title).toBe('Tienes 19 mesas');
    await draw();
    // The corners go round a room of 600 by 400, 10 inside each wall. Entries count from 0 and
    // vertices from 1, so [590, 10] becomes vertex 2.
    for (const [at, [x, y]] of [
        [10, 10],
        [590, 10],
        [590, 390],
        [10, 390],
    ].entries())
        await editor.addVertex(at + 1, x, y);
    await editor.addItem('SOFA');
    await editor.save();
    await expect.poll(() => tab.title).toBe('Mostrando 2 mesas en Patio');

    // Until the saved area has reached the follower, patio is undefined and no item of an area
    // matches. The polls then simply ask again.
    const rows = async (type: string) => {
        await owner.catchUp();
        const patio = owner.all('PLACEAREA').find(({ name }) => name === 'Patio')!;
        return owner
            .all('DRAWITEM')
            .filter(row => row.area === patio?.objid && row.type === type && row.status === 'AC');
    };
    await expect.poll(async () => (await rows('VERTEX')).map(({ sort }) => sort)).toEqual(['1', '2', '3', '4']);
    const [sofa] = await rows('SOFA');
    await tab.edit();
    await owner.sync(update('DRAWITEM', sofa.objid, { coord_w: '200', coord_h: '80' }));
    // Only what the other device gave the sofa makes it large enough to take hold of.
    const drag = () => tab.drag({ w: 600, h: 400 }, { x: 40, y: 40 }, { x: 300, y: 200 });
    // A drag that comes before the new size takes hold of nothing and leaves the button disabled,
    // so the poll drags again.
    await expect.poll(() => drag().then(() => editor.accept.isEnabled())).toBe(true);
    await editor.save();
    // The save of this editor must keep the width that the other device has set in the meantime.
    await expect.poll(async () => (await rows('SOFA'))[0].coord_w).toBe('200');
    await tab.page.context().close();
});

it('prints the codes of all tables on a sheet, and each opens its table', async () => {
    const owner = await followBar(bar.url);
    const tab = await tables();
    await tab.openMenu();
    // The wait begins before the click, as a download that started earlier would be missed.
    const downloaded = tab.page.waitForEvent('download');
    await tab.option('qrcodes').click();
    const sheet = await downloaded;
    expect(sheet.suggestedFilename()).toBe('Bar La Esquina - QR.pdf');
    const codes = await codesOf(await readFile(await sheet.path()));
    // The order counts too: codes[0] has to lead to table 1 and codes[18] to table 19.
    expect(codes).toEqual(Array.from({ length: 19 }, (_, at) => bar.url + linkOf(owner, at + 1)));
    // The guest gets a context of their own in the same browser, without the login of the staff.
    // codes[2] is that of table 3.
    const guest = await phoneAt(tab.page.context().browser()!, owner, codes[2]);
    await guest.getByTestId('guest-call-waiter').waitFor();
    for (const page of [guest, tab.page]) await page.context().close();
});
