import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { Device } from '../../server/testing/serve';
import { Follower, insert } from '../../server/testing/venue';
import { DEMO_PASSWORD, OWNER, openDemo } from './demo';
import { PHONE } from './devices';

/** The demo bar as its owner follows it on a device of the staff. */
export function followBar(url: string, name?: string): Promise<Follower> {
    return followVenue(url, 'Bar La Esquina', OWNER, DEMO_PASSWORD, name);
}

/** The demo bar with its free tables, and what was ordered at one of them since. */
export async function openBar() {
    const demo = await openDemo();
    const start = new Date().toISOString().slice(0, 19).replace('T', ' ');
    const owner = await followBar(demo.url);
    const ordersOf = async (table: number) => {
        await owner.catchUp();
        const { place } = owner.target;
        const { objid } = owner.all('QRCODE').find(row => row.place === place && row.number === String(table))!;
        return owner.all('TICKET').filter(({ qrcode, created }) => qrcode === objid && created >= start);
    };
    return { demo, owner, tables: freeTables(owner), ordersOf };
}

/** A venue as its owner follows it on another device. */
export async function followVenue(
    url: string,
    venue: string,
    email: string,
    password: string,
    name = 'OWNER-DEVICE',
): Promise<Follower> {
    const device = new Device(() => `${url}zbo-server/`, name);
    await device.login(email, password);
    const owner = await new Follower(device).connect();
    await owner.sync();
    owner.target = { place: owner.all('PLACE').find(({ name }) => name === venue)!.objid };
    owner.timestamp = '0';
    await owner.sync();
    return owner;
}

/** Switches an option of the venue on for the device of this page, as its settings do. */
export async function switchOnHere(page: Page, opkey: string): Promise<void> {
    const value = await page.evaluate(() => localStorage.getItem('zbo-stored-deviceuuid-v2'));
    const owner = await followBar(`${new URL(page.url()).origin}/`, value!);
    await owner.sync(insert('PLACEOPT', { place: owner.target.place, opkey, value }));
}

/** The numbers of the tables at which nobody has an open order, those with a supplement last. */
export function freeTables(owner: Follower): number[] {
    const open = owner.all('TICKET').filter(({ status }) => !['PD', 'CC', 'DE'].includes(status as string));
    const taken = new Set(open.map(({ qrcode }) => qrcode));
    const tables = owner.all('QRCODE').filter(({ place, objid }) => place === owner.target.place && !taken.has(objid));
    const dear = new Set(owner.all('EXTRATABLE').map(({ qrcode }) => qrcode));
    const [plain, rest] = [false, true].map(isDear => tables.filter(({ objid }) => dear.has(objid) === isDear));
    return [...plain, ...rest].map(({ number }) => Number(number));
}

/** The address behind the code on a table. */
export function linkOf(owner: Follower, number: number): string {
    const { place } = owner.target;
    const table = owner.all('QRCODE').find(row => row.place === place && row.number === String(number))!;
    return `qr-access?validQR=${table.authorization}&table=${table.objid}`;
}

/** Where the bar stands. */
export function positionOf(owner: Follower) {
    const venue = owner.rows.get(`PLACE${owner.target.place}`)!;
    const { latitude, longitude } = owner.rows.get(`ADDRESS${venue.address as string}`)!;
    return { latitude: Number(latitude), longitude: Number(longitude), accuracy: 20 };
}

/** A guest's phone at the bar, which tells where it is. */
export async function phoneAt(
    browser: Browser,
    owner: Follower,
    address: string,
    options: BrowserContextOptions = {},
): Promise<Page> {
    const context = await browser.newContext({
        locale: 'es-ES',
        ...PHONE,
        permissions: ['geolocation'],
        geolocation: positionOf(owner),
        ...options,
    });
    const page = await context.newPage();
    await page.goto(address);
    return page;
}
