import type { Page } from 'playwright-core';
import { LoginScreen } from '../screens/login';
import { Venue } from '../screens/venue';
import { VenueChooser } from '../screens/venue-chooser';
import { DEMO_PASSWORD, OWNER } from './demo';

/** From the login form to the person's venues. A `remembered` person is there again after a restart. */
export async function logIn(page: Page, email = OWNER, remembered = false): Promise<VenueChooser> {
    const login = await new LoginScreen(page).shown();
    if (remembered) await login.remember();
    await login.login(email, DEMO_PASSWORD);
    return new VenueChooser(page).shown();
}

/** From the login form into the demo venue. */
export async function enter(page: Page, email = OWNER, remembered = false): Promise<Venue> {
    const chooser = await logIn(page, email, remembered);
    await chooser.venue('bar_la_esquina').click();
    return new Venue(page).shown();
}
