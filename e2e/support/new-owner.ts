/*
 * Takes a new person from the login form to the open settings of a first venue, all in one page,
 * so that the session from registering carries over to the mailed link.
 */
import type { BrowserContextOptions } from 'playwright-core';
import { mailTo } from '../../server/testing/mails';
import { LoginScreen } from '../screens/login';
import { Settings } from '../screens/settings';
import { VenueChooser } from '../screens/venue-chooser';
import type { Journey } from './journey';

/** Somebody who registers, proves the address, and begins a venue. */
export async function newOwner(
    bar: Journey,
    email: string,
    password: string,
    device: BrowserContextOptions,
): Promise<Settings> {
    const page = await bar.open('', device);
    await (await new LoginScreen(page).shown()).register(email, password);
    const chooser = await new VenueChooser(page).shown();
    // The chooser has been awaited first, so the registration is complete before this leaves the
    // page.
    await page.goto((await mailTo(bar.dataDir, email)).link);
    await page.getByTestId('activate-login-button').click();
    await (await chooser.shown()).create();
    return new Settings(page).shown();
}
