/*
 * Fills in the account form and sends it with `accept`. The password goes its own way:
 * `changePassword` opens its fields, fills them and presses a separate submit button, so it needs
 * no `accept`.
 */
import type { Page } from 'playwright-core';

/** The editor of one's own account. */
export class UserEditor {
    constructor(readonly page: Page) {}

    /**
     * Replaces what the field held; an empty `text` clears it.
     */
    async set(field: 'firstname' | 'lastname' | 'phonenumber' | 'email', text: string): Promise<void> {
        await this.page.getByTestId(`user-edit-${field}-text`).locator('input').fill(text);
    }

    accept(): Promise<void> {
        return this.page.getByTestId('user-edit-submit-button').click();
    }

    async changePassword(previous: string, next: string): Promise<void> {
        await this.page.getByTestId('user-edit-password-action').click();
        await this.page.getByTestId('user-edit-previous-password').locator('input').fill(previous);
        await this.page.getByTestId('user-edit-updated-password1').locator('input').fill(next);
        await this.page.getByTestId('user-edit-updated-password2').locator('input').fill(next);
        await this.page.getByTestId('user-edit-submit-password').click();
    }

    async chooseLanguage(name: string): Promise<void> {
        // The opener is sought inside the language picker, but the options and the close button in
        // the whole page.
        await this.page.getByTestId('user-edit-language-picker').getByTestId('picker-show-option').click();
        await this.page.getByTestId(`picker-${name}-option`).click();
        await this.page.getByTestId('picker-close-button').click();
    }
}
