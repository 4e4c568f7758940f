import type { BrowserContextOptions } from 'playwright-core';
import { expect, it } from 'vitest';
import { Device } from '../server/testing/serve';
import { Follower, update } from '../server/testing/venue';
import { LoginScreen } from './screens/login';
import { Venue } from './screens/venue';
import { VenueChooser } from './screens/venue-chooser';
import { isInstalled } from './support/installed';
import { DEMO_PASSWORD, DESKTOP, PHONE, TABLET, journey } from './support/journey';

const OWNER = 'owner@zentabo.example';
const WAITER = 'waiter@zentabo.example';

const bar = journey();

async function enter(email = OWNER, device: BrowserContextOptions = PHONE, remember = false) {
    const page = await bar.open('', device);
    const login = await new LoginScreen(page).shown();
    if (remember) await login.remember();
    await login.login(email, DEMO_PASSWORD);
    const chooser = await new VenueChooser(page).shown();
    await chooser.venue('bar_la_esquina').click();
    return { page, chooser, venue: await new Venue(page).shown() };
}

/** The owner on another device, who follows the venue. */
async function owner(): Promise<Follower> {
    const device = new Device(() => `${bar.url}zbo-server/`, 'ANOTHER-DEVICE');
    await device.login(OWNER, DEMO_PASSWORD);
    const follower = await new Follower(device).connect();
    await follower.sync();
    follower.target = { place: follower.all('PLACE').find(({ name }) => name === 'Bar La Esquina')!.objid };
    follower.timestamp = '0';
    await follower.sync();
    return follower;
}

const common = ['edituser', 'logout', 'openbar', 'openkit', 'placeorder', 'placeproducts', 'placeoffers'];

it.each([
    ['the owner on a phone', OWNER, PHONE, ['editplace', 'exit', 'placetickets', 'placewaiters']],
    ['a waiter on a phone', WAITER, PHONE, ['placetickets']],
    ['a waiter on a tablet', WAITER, TABLET, []],
])('offers %s what is theirs', async (_person, email, device, own) => {
    const { page, venue } = await enter(email, device);
    const entries = await (await venue.openMenu()).entries();
    const always = ['placeaccounts', 'reload', 'maximize', 'minimize', 'showabout'];
    expect(entries.filter(entry => !always.includes(entry)).sort()).toEqual([...common, ...own].sort());
    await page.context().close();
});

it.each([
    ['a phone', PHONE],
    ['a desktop', DESKTOP],
])('leads through the modes from the side menu on %s', async (_name, device) => {
    const { page, chooser, venue } = await enter(OWNER, device);
    await venue.choose('placeproducts');
    expect(await venue.title('placeview-lpanel-view')).toBe('Productos');
    await venue.choose('editplace');
    await venue.panel('placeedit-rpanel-edit').waitFor();
    expect(await venue.panel('placeedit-lpanel-reports').isVisible()).toBe(device === DESKTOP);
    await venue.choose('placeaccounts');
    await venue.panel('placeview-rpanel-account').waitFor();
    expect(await venue.panel('placeview-lpanel-view').isVisible()).toBe(device === DESKTOP);
    await venue.choose('placeorder');
    await venue.shown();
    expect(await venue.panel('placeview-rpanel-account').isVisible()).toBe(false);

    await venue.openMenu();
    await venue.entry('showabout').click();
    await page.getByTestId('about-server-version').getByText(/\d/).waitFor();
    await page.getByTestId('about-close-button').click();
    await venue.entry('edituser').click();
    await page.getByTestId('user-edit-submit-button').waitFor();
    await page.getByTestId('useredit-close-button').locator('visible=true').click();
    if (device === DESKTOP) await page.getByTestId('place-close-button').click();
    else await (await venue.openMenu()).entry('exit').click();
    await chooser.shown();
    await page.context().close();
});

it('opens and closes the bar and the kitchen for everybody', async () => {
    const { page, venue } = await enter(WAITER);
    const other = await enter(OWNER, TABLET);
    const isOpen = (name: string) => other.venue.entry(name).getAttribute('aria-pressed');
    await venue.openMenu();
    await other.venue.openMenu();
    const before = [await isOpen('openbar'), await isOpen('openkit')];
    await venue.entry('openbar').click();
    await expect.poll(() => isOpen('openbar'), { timeout: 10_000 }).not.toBe(before[0]);
    expect(await isOpen('openkit')).toBe(before[1]);
    await other.venue.entry('openkit').click();
    await expect
        .poll(() => venue.entry('openkit').getAttribute('aria-pressed'), { timeout: 10_000 })
        .not.toBe(before[1]);

    const follower = await owner();
    const values = ['barIsOpen', 'kitIsOpen'].map(
        key => follower.all('PLACEOPT').find(row => row.opkey === key)!.value,
    );
    expect(values).toEqual(before.map(open => (open === 'true' ? '0' : '1')));
    await page.context().close();
    await other.page.context().close();
});

it('is there again after a reload, and after a restart without a network, until the logout', async () => {
    const { page, venue } = await enter(OWNER, PHONE, true);
    await page.reload();
    await venue.shown();
    await venue.openMenu();
    await venue.entry('reload').click();
    await page.waitForEvent('load');
    await venue.shown();
    await isInstalled(page);
    await page.reload();
    await venue.shown();

    const context = page.context();
    await context.setOffline(true);
    await page.close();
    const restarted = await context.newPage();
    await restarted.goto(bar.url);
    const again = await new Venue(restarted).shown();
    await restarted.getByTestId('place-offline-warning').waitFor();
    await context.setOffline(false);
    await restarted.getByTestId('place-offline-warning').waitFor({ state: 'detached' });
    await again.logout();
    await new LoginScreen(restarted).shown();
    await restarted.goto(bar.url);
    await new LoginScreen(restarted).shown();
    await context.close();
});

it('sends out a waiter who is removed', async () => {
    const { page } = await enter(WAITER);
    const follower = await owner();
    const user = follower.all('USER').find(({ email }) => email === WAITER)!.objid;
    const staff = follower.all('STAFF').find(row => row.user === user)!.objid;
    await follower.sync(update('STAFF', staff, { status: 'DE' }));
    await page.getByTestId('modal-alert-button-ok').click();
    const login = await new LoginScreen(page).shown();
    await login.login(WAITER, DEMO_PASSWORD);
    expect(await (await new VenueChooser(page).shown()).names()).toEqual([]);
    await page.context().close();
});
