import type { Page } from 'playwright-core';
import { LoginScreen } from '../e2e/screens/login';
import { Venue } from '../e2e/screens/venue';
import { VenueChooser } from '../e2e/screens/venue-chooser';

/** Of the demo venue's people. */
export const PASSWORD = 'pictures-password';

/** One screen that `npm run pictures` photographs. */
export interface Screen {
    readonly name: string;
    readonly path: string;
    /** Leads from the address to the screen, and ends when the screen shows what it is for. */
    readonly open?: (page: Page) => Promise<unknown>;
}

const shows = (id: string) => (page: Page) => page.getByTestId(id).waitFor();

const click = (from: string, to: string) => async (page: Page) => {
    await page.getByTestId(from).click();
    await page.getByTestId(to).waitFor();
};

async function venues(page: Page): Promise<VenueChooser> {
    await new LoginScreen(page).login('owner@zentabo.example', PASSWORD);
    const chooser = await new VenueChooser(page).shown();
    await page.waitForLoadState('networkidle');
    return chooser;
}

async function account(page: Page): Promise<void> {
    await (await venues(page)).editUser();
    await page.getByTestId('user-edit-submit-button').waitFor();
}

async function venue(page: Page): Promise<Venue> {
    await (await venues(page)).venue('bar_la_esquina').click();
    return new Venue(page).shown();
}

export const SCREENS: readonly Screen[] = [
    { name: 'login', path: 'index', open: shows('login-submit-button') },
    { name: 'login-recover', path: 'index', open: click('login-recover-link', 'recover-submit-button') },
    { name: 'login-register', path: 'index', open: click('login-register-button', 'register-submit-button') },
    { name: 'venues', path: 'index', open: venues },
    { name: 'account', path: 'index', open: account },
    { name: 'venue', path: 'index', open: venue },
    { name: 'venue-menu', path: 'index', open: async page => (await venue(page)).openMenu() },
    { name: 'venue-settings', path: 'index', open: async page => (await venue(page)).choose('editplace') },
    { name: 'guest-entry', path: 'qr-access', open: shows('access-page') },
    { name: 'delivery-entry', path: 'delivery', open: shows('delivery-page') },
    { name: 'server-update', path: 'update', open: shows('update-page') },
    { name: 'activation', path: 'on-activate?result=SUCCESS', open: shows('activate-success-info') },
    { name: 'mail-change', path: 'on-mailchng?result=SUCCESS', open: shows('mailchange-success-info') },
    { name: 'password-change', path: 'on-password?result=SUCCESS', open: shows('passwordchange-success-info') },
    { name: 'payment-success', path: 'on-payment/success?result=SUCCESS', open: shows('on-payment-success') },
    { name: 'payment-failure', path: 'on-payment/failure?result=FAILURE', open: shows('on-payment-failure') },
];
