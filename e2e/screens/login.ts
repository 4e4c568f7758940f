/*
 * Drives the login page by test ids, for tests that sign in, register or recover an account.
 * `login` and `register` end with their click, so the caller has to wait for whatever comes next;
 * `recover` waits by itself until the form is back. Typing goes through `_type`, which fills the
 * `input` inside the element that carries the id.
 */
import type { Page } from 'playwright-core';

/** The login screen, with registration and recovery. */
export class LoginScreen {
    constructor(readonly page: Page) {}

    async shown(): Promise<this> {
        await this.page.getByTestId('login-submit-button').waitFor();
        return this;
    }

    async fill(username: string, password: string): Promise<void> {
        await this._type('login-username-text', username);
        await this._type('login-password-text', password);
    }

    async login(username: string, password: string): Promise<void> {
        await this.fill(username, password);
        await this.page.getByTestId('login-submit-button').click();
    }

    /**
     * `check` leaves a ticked box ticked, so a second call does no harm.
     */
    remember(): Promise<void> {
        return this.page.getByTestId('login-remember-check').check();
    }

    /**
     * Waits for the element but not for a text in it: while it is empty the answer is ''.
     */
    async error(): Promise<string> {
        return (await this.page.getByTestId('login-error-info').innerText()).trim();
    }

    async register(username: string, password: string): Promise<void> {
        await this.page.getByTestId('login-register-button').click();
        await this._type('register-username-text', username);
        // Both fields get the same password, so two that differ can't be tried from here.
        await this._type('register-password1-text', password);
        await this._type('register-password2-text', password);
        await this.page.getByTestId('register-license-check').check();
        await this.page.getByTestId('register-submit-button').click();
    }

    async recover(username: string): Promise<void> {
        await this.page.getByTestId('login-recover-link').click();
        await this._type('recover-mail-text', username);
        await this.page.getByTestId('recover-submit-button').click();
        await this.page.getByTestId('modal-alert-button-ok').click();
        await this.shown();
    }

    private _type(field: string, text: string): Promise<void> {
        return this.page.getByTestId(field).locator('input').fill(text);
    }
}
