import type { Locator, Page } from 'playwright-core';
import { Venue } from './venue';

/** The owner's catalogue: the products tab and the editor of a product. */
export class Catalogue {
    constructor(readonly page: Page) {}

    async open(): Promise<this> {
        await new Venue(this.page).choose('placeproducts');
        await this.page.getByTestId('tabproducts-options-button').waitFor();
        return this;
    }

    /** A product or group by its name in the address of its card. */
    card(name: string): Locator {
        return this.page.getByTestId(`tabproducts-product-${name}-thumb`);
    }

    async choose(...names: string[]): Promise<void> {
        for (const name of names) await this.card(name).locator('.face').click();
    }

    /** From then on the cards can be dragged. */
    async sort(): Promise<void> {
        await this.page.getByTestId('tabproducts-options-button').click();
        const choice = this.page.getByTestId('tabproducts-sorting-check');
        // Its menu closes at once: nobody could look whether it is checked.
        await choice.click();
        // Until then that lies over the cards.
        await choice.waitFor({ state: 'detached' });
    }

    names(): Promise<string[]> {
        const names = this.page.locator('ui-tab-products .zb-product:not(.tool) .name');
        return names.evaluateAll(found => found.map(name => name.textContent!.trim()));
    }

    async fill(field: string, text: string): Promise<void> {
        await this.page.getByTestId(`productedit-${field}-text`).locator('input').fill(text);
    }

    async edit(): Promise<void> {
        await this.page.getByTestId('productedit-edit-button').click();
    }

    async accept(): Promise<void> {
        await this.page.getByTestId('productedit-submit-button').click();
        await this.page.getByTestId('productedit-edit-button').waitFor();
    }
}
