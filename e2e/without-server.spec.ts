import { expect, it } from 'vitest';
import { LoginScreen } from './screens/login';
import { Venue } from './screens/venue';
import { logIn } from './support/enter';
import { isInstalled } from './support/installed';
import { DEMO_PASSWORD, OWNER, PHONE, journey } from './support/journey';

const bar = journey();

it('a device that was started twice opens its venue without the server, and work goes on there', async () => {
    const venue = await bar.enter(OWNER, PHONE, true);
    const { page } = venue;
    await isInstalled(page);
    await page.reload();
    await venue.shown();

    const start = await bar.stop();
    await page.reload();
    await venue.shown();
    await page.getByTestId('place-offline-warning').waitFor();
    await venue.openMenu();
    const isOpen = () => venue.entry('openbar').getAttribute('aria-pressed');
    const before = await isOpen();
    await venue.entry('openbar').click();
    await expect.poll(isOpen).not.toBe(before);

    await start();
    await page.getByTestId('place-offline-warning').waitFor({ state: 'detached' });
    await page.context().close();
});

it('a venue that the device has not stored says what it needs, and can be left', async () => {
    const page = await bar.open('', PHONE);
    const chooser = await logIn(page);
    const start = await bar.stop();
    await page.getByTestId('user-offline-warning').waitFor();
    await chooser.venue('bar_la_esquina').click();
    await page.getByText('este local necesita la red').waitFor();
    await page.screenshot({ path: '/tmp/sync-prof/needs.png' });
    await page.getByTestId('place-leave-button').click();
    await chooser.shown();
    await page.screenshot({ path: '/tmp/sync-prof/chooser.png' });

    await start();
    await page.getByTestId('user-offline-warning').waitFor({ state: 'detached' });
    await chooser.venue('bar_la_esquina').click();
    await new Venue(page).shown();
    await page.context().close();
});

it('a server that is away is told in words alone', async () => {
    const page = await bar.open('', PHONE);
    const login = await new LoginScreen(page).shown();
    await isInstalled(page);
    await page.reload();
    await login.shown();
    const start = await bar.stop();
    const messages: string[] = [];
    page.on('console', message => messages.push(message.text()));
    await login.login(OWNER, DEMO_PASSWORD);
    await page.getByText('Error de conexión con el servidor').waitFor();
    expect(messages.filter(text => text.includes('[504]'))).toEqual([]);
    await start();
    await page.context().close();
});
