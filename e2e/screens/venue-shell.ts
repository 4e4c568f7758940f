import type { Page } from 'playwright-core';

/** The screen around everything that happens in a venue. */
export class VenueShell {
    constructor(readonly page: Page) {}

    async shown(): Promise<this> {
        await this.page.getByTestId('place-close-button').waitFor();
        return this;
    }

    leave(): Promise<void> {
        return this.page.getByTestId('place-close-button').click();
    }
}
