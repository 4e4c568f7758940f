import type { Locator, Page } from 'playwright-core';

/** The menu from which an order is filled, with the order under it on a phone. */
export class OrderMenu {
    constructor(readonly page: Page) {}

    async shown(): Promise<this> {
        await this.page.getByTestId('tabselect-searchbar').waitFor();
        return this;
    }

    /** Taps on cards, one after the other: "cervezas" and then "cana". */
    async tap(...names: string[]): Promise<this> {
        for (const name of names) await this._face(name).click();
        return this;
    }

    /** Holds a card until it asks how many, and answers. */
    async tapTimes(name: string, amount: number): Promise<this> {
        await this._face(name).click({ delay: 1_100 });
        for (const digit of String(amount)) await this.page.getByTestId(`productcount-numpad-${digit}`).click();
        await this.page.getByTestId('productcount-submit-button').click();
        return this;
    }

    /** How far the menu is scrolled, after it was scrolled `by` so many pixels. */
    scrolled(by = 0): Promise<number> {
        const list = this.page.locator('ui-ticket-select .content');
        return list.evaluate((element, pixels) => (element.scrollBy(0, pixels), element.scrollTop), by);
    }

    async home(): Promise<this> {
        await this.page.getByTestId('tabselect-home-button').click();
        return this;
    }

    /** Chooses options by their names, types what is asked for, and adds the product. */
    async choose(options: readonly string[], typed: Readonly<Record<string, string>> = {}): Promise<this> {
        for (const option of options) await this.page.locator(`[data-id^="productview_${option}_"]`).click();
        for (const [field, text] of Object.entries(typed)) {
            await this.page.getByTestId(field).locator('input, textarea').fill(text);
        }
        await this.page.getByTestId('productview-add-button').click();
        return this;
    }

    /** How many units the order holds, and what it costs: under the menu of a phone, beside it elsewhere. */
    get order(): Promise<string> {
        const order = this.page.locator('ui-ticket-footer .order, ui-ticket-modify header').locator('visible=true');
        return order
            .locator('.size, .total')
            .allTextContents()
            .then(texts => texts.map(text => text.trim()).join(' '));
    }

    /** How many lines the buttons under the menu of a phone take. */
    get footerLines(): Promise<number> {
        const buttons = this.page.locator('ui-ticket-footer .square').locator('visible=true');
        return buttons.evaluateAll(found => new Set(found.map(button => button.getBoundingClientRect().y)).size);
    }

    /** On a phone the order is finished under the menu. */
    async finish(how: 'prepare' | 'cash' | 'card' | 'cancel'): Promise<void> {
        const beside = { prepare: 'send', cash: 'paycash', card: 'paycard', cancel: 'cancel' }[how];
        const buttons = `[data-id=tabselect-${how}-footer], [data-id=ticketedit-${beside}-button]`;
        await this.page.locator(buttons).locator('visible=true').click();
        await this.page.getByTestId('placeview-lpanel-view').locator('visible=true').waitFor();
    }

    private _face(name: string): Locator {
        return this.page.locator(`[data-id$="-${name}-thumb"] .face`).locator('visible=true');
    }
}
