import type { Locator, Page } from 'playwright-core';

/** The settings of a venue, and those of the device in it. */
export class Settings {
    constructor(readonly page: Page) {}

    part(id: string): Locator {
        return this.page.getByTestId(id);
    }

    async shown(): Promise<this> {
        await this.part('editinfo-submit-button').waitFor();
        return this;
    }

    /** Texts by the names of their fields. */
    async fill(texts: Readonly<Record<string, string>>): Promise<void> {
        for (const [id, text] of Object.entries(texts)) await this.part(id).getByRole('textbox').fill(text);
    }

    async tap(...ids: string[]): Promise<void> {
        for (const id of ids) await this.part(id).click();
    }

    /** Chooses a file in a hidden field. */
    choose(id: string, name: string, content: string): Promise<void> {
        return this.part(id).setInputFiles({ name, mimeType: '', buffer: Buffer.from(content) });
    }

    async locate(id: string, street: string, town: string): Promise<void> {
        await this.part(id).getByTestId('address-show-option').click();
        await this.fill({ 'address-street-text': street, 'address-locality-text': town });
        await this.tap('address-validate-button');
        await this._acceptAddress();
    }

    /** Keeps where this device is as the place of an address. */
    async standAt(id: string): Promise<void> {
        await this.part(id).getByTestId('address-show-option').click();
        await this.tap('address-locate-button');
        await this._acceptAddress();
    }

    private async _acceptAddress(): Promise<void> {
        await this.tap('address-submit-button');
        await this.part('address-submit-button').waitFor({ state: 'detached' });
    }

    /** Saves, and waits until nothing is left to save. */
    async accept(page: 'editinfo' | 'placedevice' = 'editinfo'): Promise<void> {
        await this.tap(`${page}-submit-button`);
        await this.page.locator(`[data-id="${page}-submit-button"]:disabled`).waitFor();
    }
}
