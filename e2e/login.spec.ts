/*
 * Takes people through the ways in and out of the app: logging in, restarting without a network,
 * registering, recovering a password, changing an account and losing a venue. Most tests start at
 * the login form and go on to the venue chooser, which is shown once the login succeeds. Where a
 * second party is needed, a plain server device or a further browser context plays it, and mailed
 * links and passwords are read from the venue's data directory.
 */
import { expect, it } from 'vitest';
import { mailTo } from '../server/testing/mails';
import { Device } from '../server/testing/serve';
import { Follower, update } from '../server/testing/venue';
import { LoginScreen } from './screens/login';
import { UserEditor } from './screens/user-editor';
import { Venue } from './screens/venue';
import { VenueChooser } from './screens/venue-chooser';
import { isAccessible } from './support/accessible';
import { logIn } from './support/enter';
import { DEMO_PASSWORD, OWNER, PHONE, TABLET, WAITER, journey } from './support/journey';
import { isInstalled } from './support/installed';

const bar = journey();

/**
 * Waits for the login form only. The chooser is handed out before it is on the page, so callers
 * wait for it after they have logged in.
 */
async function entry(path = '', device = PHONE) {
    const page = await bar.open(path, device);
    const login = await new LoginScreen(page).shown();
    return { page, login, chooser: new VenueChooser(page) };
}

/** Speaks with the server as another device of the same person would. */
async function elsewhere(email: string, password = DEMO_PASSWORD): Promise<Device> {
    const device = new Device(() => `${bar.url}zbo-server/`, 'ANOTHER-DEVICE');
    await device.login(email, password);
    return device;
}

it('tells a wrong password from a missing network, and lets the right one in', async () => {
    const { page, login, chooser } = await entry();
    const button = page.getByTestId('login-submit-button');
    // Measured before the failed login and compared after it: the error message must not push the
    // button from under the finger.
    const place = await button.boundingBox();
    await login.login(OWNER, 'not-the-password');
    await expect.poll(() => login.error()).toBe('Los datos de acceso no son válidos.');
    expect(await button.boundingBox()).toEqual(place);
    await isAccessible(page);
    await page.context().setOffline(true);
    await login.login(OWNER, DEMO_PASSWORD);
    await page.getByText('Error de conexión con el servidor').waitFor();
    await page.context().setOffline(false);
    await login.login(OWNER, DEMO_PASSWORD);
    await chooser.shown();
    await expect.poll(() => chooser.names()).toEqual(['Bar La Esquina', 'Taberna Izarra']);
    await page.context().close();
});

it('goes on after a reload, also without a network, until the person logs out', async () => {
    const { page, login, chooser } = await entry('', TABLET);
    let session = '';
    // Keeps the session last seen in a request's address. Requests without one leave the value as
    // it was, so it is still known after the logout.
    page.on('request', request => (session = new URL(request.url()).searchParams.get('session') ?? session));
    await login.remember();
    await login.login(WAITER, DEMO_PASSWORD);
    await chooser.venue('bar_la_esquina').click();
    const shell = await new Venue(page).shown();
    await page.reload();
    await shell.shown();
    await shell.leave();
    await chooser.shown();
    // The worker must have stored the app before the network goes, or the new page below could not
    // load at all.
    await isInstalled(page);

    const context = page.context();
    await context.setOffline(true);
    await page.close();
    // A new page in the same context keeps the stored data, as an app does that is closed and
    // started again.
    const restarted = await context.newPage();
    await restarted.goto(bar.url);
    const again = await new VenueChooser(restarted).shown();
    await expect.poll(() => again.names()).toEqual(['Bar La Esquina']);
    await again.venue('bar_la_esquina').locator('img.picture').waitFor();

    await context.setOffline(false);
    await again.logout();
    await new LoginScreen(restarted).shown();
    await restarted.goto(bar.url);
    await new LoginScreen(restarted).shown();
    // Logging out has to end the session on the server too: a device that presents the old one is
    // refused with error code 2.
    const device = new Device(() => `${bar.url}zbo-server/`, 'ANY');
    device.session = session;
    expect((await device.ask('model/synchronize.php', { access: 'LOGIN', timestamp: 0 }, [])).errorcode).toBe(2);
    await context.close();
});

it('opens an account, which can start a venue, and whose mailed link activates it', async () => {
    const { page, login, chooser } = await entry('', TABLET);
    const email = 'nerea@zentabo.example';
    await login.register(email, 'long-enough');
    await chooser.shown();
    await expect.poll(() => chooser.names()).toEqual([]);
    await chooser.create();
    await (await new Venue(page).shown()).leave();
    await chooser.shown();
    // Starting a venue and leaving it again does not put it on the account's list, which is as
    // empty as before.
    await expect.poll(() => chooser.names()).toEqual([]);
    await page.context().close();

    // Opens the link in a context of its own, where nobody is logged in, so the activation cannot
    // lean on the session that registered.
    const mailed = await bar.open('', PHONE);
    await mailed.goto((await mailTo(bar.dataDir, email)).link);
    await mailed.getByTestId('activate-success-info').waitFor();
    await mailed.getByTestId('activate-login-button').click();
    await (await new LoginScreen(mailed).shown()).login(email, 'long-enough');
    await new VenueChooser(mailed).shown();
    await mailed.context().close();
});

it('mails a new password to who has lost it, which can be changed', async () => {
    const { page, login, chooser } = await entry();
    const email = 'ander@zentabo.example';
    const { errorcode } = await new Device(() => `${bar.url}zbo-server/`, 'ANY').ask(
        'login/register.php',
        {},
        { username: email, password: 'forgotten' },
    );
    expect(errorcode).toBe(0);
    await login.recover(email);
    const mailed = await page.context().newPage();
    // Opening this link is what leads to the next mail, the one with the new password, so the two
    // are read in this order.
    await mailed.goto((await mailTo(bar.dataDir, email, 2)).link);
    await mailed.getByTestId('passwordchange-success-info').waitFor();
    // Takes the first line that is one unbroken word: 'Your new password' has blanks and is passed
    // over, 'k3Xw9' alone on its line matches. Without such a line the destructuring throws and
    // the test fails.
    const [password] = /^\S+$/m.exec((await mailTo(bar.dataDir, email, 3)).text)!;

    await login.login(email, password);
    await chooser.shown();
    await chooser.editUser();
    const editor = new UserEditor(page);
    // A wrong current password must be refused. The form is then cancelled, so that the second
    // attempt starts afresh.
    await editor.changePassword('not-this-one', 'my-own-password');
    await page.getByTestId('user-edit-invalid-password').waitFor();
    await isAccessible(page);
    await page.getByTestId('user-edit-cancel-password').click();
    await editor.changePassword(password, 'my-own-password');
    await page.getByTestId('user-edit-submit-password').waitFor({ state: 'detached' });
    // A login from another device proves that the server took the new password, not just that the
    // form closed.
    expect((await elsewhere(email, 'my-own-password')).session).not.toBeNull();
    await page.context().close();
});

it('shows a changed account and another language on every device', async () => {
    const { page, login, chooser } = await entry();
    await login.login(OWNER, DEMO_PASSWORD);
    await chooser.shown();
    await chooser.editUser();
    const editor = new UserEditor(page);
    await editor.set('firstname', 'Ainhoa');
    await editor.set('email', 'ainhoa@zentabo.example');
    await editor.accept();
    await page.getByText("Se ha enviado un correo a 'ainhoa@zentabo.example'").waitFor();
    await page.getByTestId('modal-alert-button-ok').click();
    expect((await mailTo(bar.dataDir, 'ainhoa@zentabo.example')).link).toContain('for=email');
    await chooser.editUser();
    await editor.chooseLanguage('ingles_(gb)');
    await page.getByText('Accept changes').waitFor();

    // Asks for Spanish in the address, yet the English text is expected after the login: the
    // language stored with the account wins over the one of the page.
    const other = await entry('?lang=es');
    await other.login.login(OWNER, DEMO_PASSWORD);
    await other.chooser.shown();
    await other.page.getByText('Select a place').waitFor();
    await other.chooser.editUser();
    await other.page.getByRole('heading', { name: 'Ainhoa Olmedo Ruiz' }).waitFor();
    await page.context().close();
    await other.page.context().close();
});

it('takes the venue away from a waiter who was removed', async () => {
    const { page, login, chooser } = await entry('', TABLET);
    await login.login(WAITER, DEMO_PASSWORD);
    await chooser.venue('bar_la_esquina').waitFor();
    // The same waiter is now on two pages, one resting at the chooser and one inside the venue.
    // The removal has to reach both.
    const inside = await bar.enter(WAITER, TABLET);

    const owner = await new Follower(await elsewhere(OWNER)).connect();
    // Syncs twice, because the place must be known before it can be the target. The first round
    // brings the list of places, the second the users and staff of the chosen one.
    await owner.sync();
    const place = owner.all('PLACE').find(({ name }) => name === 'Bar La Esquina')!.objid;
    owner.target = { place };
    await owner.sync();
    const user = owner.all('USER').find(({ email }) => email === WAITER)!.objid;
    // Matches user and place together, since a person may have staff rows in more than one place.
    const staff = owner.all('STAFF').find(row => row.user === user && row.place === place)!.objid;
    await owner.sync(update('STAFF', staff, { status: 'DE' }));

    // Nothing is reloaded here, so the venue has to vanish by itself.
    await chooser.venue('bar_la_esquina').waitFor({ state: 'detached' });
    await inside.page.getByTestId('modal-alert-button-ok').click();
    expect(await (await logIn(inside.page, WAITER)).names()).toEqual([]);
    await page.context().close();
    await inside.page.context().close();
});

it('leaves every button within reach while the notice about cookies stands', async () => {
    const { page, login, chooser } = await entry();
    // The notice spares browsers that say they are driven by a program.
    await page.addInitScript(() => Object.defineProperty(navigator, 'webdriver', { value: false }));
    await page.reload();
    await page.getByRole('dialog', { name: 'Cookie Policy' }).waitFor();
    // The notice is not dismissed first: the whole registration has to work while it stands.
    await login.register('cookies@zentabo.example', 'a-good-password');
    await chooser.shown();
    await page.context().close();
});
