/*
 * Works on the list of a person's venues and leads from it to a new venue, the account editor or
 * the logout. Await `shown` first, above all before `names`, which reads the list as it is at that
 * moment.
 */
import type { Locator, Page } from 'playwright-core';
import { entriesGone } from '../support/history';

/** The venues of a person, with the editor of their account. */
export class VenueChooser {
    constructor(readonly page: Page) {}

    async shown(): Promise<this> {
        await this.page.getByTestId('user-place-create-button').waitFor();
        return this;
    }

    /** `name` as it stands in the card's identifier. */
    venue(name: string): Locator {
        return this.page.getByTestId(`user-place-${name}-select`);
    }

    async names(): Promise<string[]> {
        const names = await this.page.locator('ui-user .zb-venue .name').allInnerTexts();
        // The last card is left out: three texts give two names, and one or none gives an empty
        // list.
        return names.slice(0, -1);
    }

    create(): Promise<void> {
        return this.page.getByTestId('user-place-create-button').click();
    }

    async logout(): Promise<void> {
        await this.page.getByTestId('user-exit-button').click();
        await this.page.getByTestId('modal-alert-button-si').click();
        // The logout counts as done only when this has resolved.
        await entriesGone(this.page);
    }

    editUser(): Promise<void> {
        return this.page.getByTestId('user-edit-button').click();
    }
}
