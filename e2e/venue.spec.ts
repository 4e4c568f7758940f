/*
 * Walks through a venue's side menu as owner and as waiter, on phone, tablet and desktop, and
 * checks what each is offered and where it leads. Every test enters with a browser context of its
 * own, but they share one server, so what one test changes in the records stays for the next.
 * Where the screen alone would prove too little, a second device or the follower from `owner`
 * looks at the same venue through the server.
 */
import { expect, it } from 'vitest';
import { Device } from '../server/testing/serve';
import { Follower, update } from '../server/testing/venue';
import { LoginScreen } from './screens/login';
import { OrderMenu } from './screens/order-menu';
import { TablesTab } from './screens/tables-tab';
import { Venue } from './screens/venue';
import { VenueChooser } from './screens/venue-chooser';
import { isAccessible } from './support/accessible';
import { logIn } from './support/enter';
import { isInstalled } from './support/installed';
import { DEMO_PASSWORD, DESKTOP, OWNER, PHONE, TABLET, WAITER, journey } from './support/journey';

const bar = journey();

/** The owner on another device, who follows the venue. */
async function owner(): Promise<Follower> {
    const device = new Device(() => `${bar.url}zbo-server/`, 'ANOTHER-DEVICE');
    await device.login(OWNER, DEMO_PASSWORD);
    const follower = await new Follower(device).connect();
    // This first round runs without a target and serves to learn the venue's id. With the target
    // set, the timestamp goes back to '0', so that the second round asks for the venue's records
    // from the beginning and not just for what is newer than the first.
    await follower.sync();
    follower.target = { place: follower.all('PLACE').find(({ name }) => name === 'Bar La Esquina')!.objid };
    follower.timestamp = '0';
    await follower.sync();
    return follower;
}

const common = ['edituser', 'logout', 'openbar', 'openkit', 'placeorder', 'placeproducts', 'placeoffers'];

it.each([
    ['the owner on a phone', OWNER, PHONE, ['editplace', 'exit', 'placetickets', 'placewaiters']],
    ['a waiter on a phone', WAITER, PHONE, ['exit', 'placetickets']],
    ['a waiter on a tablet', WAITER, TABLET, []],
])('offers %s what is theirs', async (_person, email, device, own) => {
    const venue = await bar.enter(email, device);
    const entries = await (await venue.openMenu()).entries();
    const always = ['placeaccounts', 'reload', 'maximize', 'minimize', 'showabout'];
    // The entries in `always` are taken out before comparing, so their presence is not judged
    // here. Both sides are sorted, so the menu's order doesn't matter either. For the waiter on a
    // tablet `own` is empty, and exactly the seven common entries must remain.
    expect(entries.filter(entry => !always.includes(entry)).sort()).toEqual([...common, ...own].sort());
    await venue.page.context().close();
});

it.each([
    ['a phone', PHONE],
    ['a desktop', DESKTOP],
])('leads through the modes from the side menu on %s', async (_name, device) => {
    const venue = await bar.enter(OWNER, device);
    const { page } = venue;
    // A desktop shows two panels at once where a phone shows one. After 'placeaccounts' the
    // desktop must list the view and the account, the phone the account alone. The lists are
    // compared in order, so the extra panel has to stand at its right place.
    const beside = (panel: string) => (device === DESKTOP ? [panel] : []);
    const steps: [string, string[]][] = [
        ['editplace', ['placeedit-rpanel-edit', ...beside('placeedit-lpanel-reports')]],
        ['placeaccounts', [...beside('placeview-lpanel-view'), 'placeview-rpanel-account']],
        ['placeproducts', ['placeview-lpanel-view', ...beside('placeview-rpanel-tickets')]],
    ];
    for (const [choice, panels] of steps) {
        await venue.choose(choice);
        await expect.poll(() => venue.panels()).toEqual(panels);
    }

    await venue.openMenu();
    await venue.entry('showabout').click();
    await page.getByTestId('about-server-version').getByText(/\d/).waitFor();
    await isAccessible(page);
    await page.getByTestId('about-close-button').click();
    await venue.entry('edituser').click();
    await page.getByTestId('user-edit-submit-button').waitFor();
    // Playwright refuses to click when a locator matches several elements, so the search is
    // narrowed to the button that can be seen.
    await page.getByTestId('useredit-close-button').locator('visible=true').click();
    await venue.leave();
    await new VenueChooser(page).shown();
    await page.context().close();
});

it('opens and closes the bar and the kitchen for everybody', async () => {
    const venue = await bar.enter(WAITER);
    const other = await bar.enter(OWNER, TABLET);
    // Read on the owner's tablet while the waiter's phone does the first click, so a change shows
    // only if it has travelled through the server. The kitchen is then switched the other way
    // round, from the owner to the waiter.
    const isOpen = (name: string) => other.entry(name).getAttribute('aria-pressed');
    await venue.openMenu();
    await other.openMenu();
    // The state at the start is not assumed but remembered, and everything below is relative to
    // it.
    const before = [await isOpen('openbar'), await isOpen('openkit')];
    await venue.entry('openbar').click();
    await expect.poll(() => isOpen('openbar'), { timeout: 10_000 }).not.toBe(before[0]);
    expect(await isOpen('openkit')).toBe(before[1]);
    await other.entry('openkit').click();
    await expect
        .poll(() => venue.entry('openkit').getAttribute('aria-pressed'), { timeout: 10_000 })
        .not.toBe(before[1]);

    const follower = await owner();
    const values = ['barIsOpen', 'kitIsOpen'].map(
        key => follower.all('PLACEOPT').find(row => row.opkey === key)!.value,
    );
    // Each switch was pressed once, so the stored value is the opposite of the start: a bar that
    // was 'true' before must now be '0'.
    expect(values).toEqual(before.map(open => (open === 'true' ? '0' : '1')));
    await venue.page.context().close();
    await other.page.context().close();
});

it('is there again after a reload, and after a restart without a network, until the logout', async () => {
    const venue = await bar.enter(OWNER, PHONE, true);
    const { page } = venue;
    await page.reload();
    await venue.shown();
    await venue.openMenu();
    await venue.entry('reload').click();
    await page.waitForEvent('load');
    await venue.shown();
    // Without the installed files the start without a network further down would have nothing to
    // load.
    await isInstalled(page);
    await page.reload();
    await venue.shown();

    const context = page.context();
    await context.setOffline(true);
    // A new page in the same context keeps what the browser has stored but nothing that the old
    // page held in memory, just as after a restart.
    await page.close();
    const restarted = await context.newPage();
    await restarted.goto(bar.url);
    const again = await new Venue(restarted).shown();
    await restarted.getByTestId('place-offline-warning').waitFor();
    await context.setOffline(false);
    await restarted.getByTestId('place-offline-warning').waitFor({ state: 'detached' });
    await again.logout();
    await new LoginScreen(restarted).shown();
    // Loading the address again shows that the logout has also removed the stored login and has
    // not merely changed the screen.
    await restarted.goto(bar.url);
    await new LoginScreen(restarted).shown();
    await context.close();
});

it('sends out a waiter who is removed', async () => {
    const { page } = await bar.enter(WAITER);
    const follower = await owner();
    const user = follower.all('USER').find(({ email }) => email === WAITER)!.objid;
    const staff = follower.all('STAFF').find(row => row.user === user)!.objid;
    // The membership is changed, not the user. That is why the same person can still log in below,
    // and then finds an empty list of venues.
    await follower.sync(update('STAFF', staff, { status: 'DE' }));
    await page.getByTestId('modal-alert-button-ok').click();
    expect(await (await logIn(page, WAITER)).names()).toEqual([]);
    await page.context().close();
});

it('takes an order in a window that is narrower than its second column', async () => {
    const { page } = await bar.enter(OWNER, { viewport: { width: 420, height: 800 } });
    await new TablesTab(page).card(7).click();
    const menu = await new OrderMenu(page).shown();
    await menu.tap('agua_mineral');
    await expect.poll(() => page.getByTestId('placeticket-rpanel-ticket').innerText()).toContain('Agua mineral');
    await page.context().close();
});
