import type { Page } from 'playwright-core';

/** One screen that `npm run pictures` photographs. */
export interface Screen {
    readonly name: string;
    readonly path: string;
    /** Leads from the address to the screen, and ends when the screen shows what it is for. */
    readonly open?: (page: Page) => Promise<unknown>;
}

const shows = (id: string) => (page: Page) => page.getByTestId(id).waitFor();

export const SCREENS: readonly Screen[] = [
    { name: 'staff-entry', path: 'index', open: shows('index-page') },
    { name: 'guest-entry', path: 'qr-access', open: shows('access-page') },
    { name: 'delivery-entry', path: 'delivery', open: shows('delivery-page') },
    { name: 'server-update', path: 'update', open: shows('update-page') },
    { name: 'activation', path: 'on-activate?result=SUCCESS', open: shows('on-user-activate-result-page') },
    { name: 'mail-change', path: 'on-mailchng?result=SUCCESS', open: shows('on-mail-change-result-page') },
    { name: 'password-change', path: 'on-password?result=SUCCESS', open: shows('on-password-update-result-page') },
    { name: 'payment-success', path: 'on-payment/success?result=SUCCESS', open: shows('on-payment-success') },
    { name: 'payment-failure', path: 'on-payment/failure?result=FAILURE', open: shows('on-payment-failure') },
];
