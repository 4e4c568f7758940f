import type { Locator, Page } from 'playwright-core';

/** The list of orders, and the one that lies over it. */
export class TicketsTab {
    constructor(readonly page: Page) {}

    /** On a phone the list is a tab of its own. */
    async open(chooser: 'all' | 'opn' | 'cls' = 'opn'): Promise<this> {
        const button = this.page.getByTestId(`tabtickets-${chooser}-button`);
        if (!(await button.isVisible())) await this.page.getByTestId('placeview-tickets-footer').click();
        await button.click();
        return this;
    }

    card(table: number): Locator {
        const cards = this.page.locator('ui-tab-tickets .list ui-ticket-thumbnail').locator('visible=true');
        return cards.filter({ has: this.page.getByText(String(table), { exact: true }) }).first();
    }

    /** The numbers of the orders in the list, from the top. */
    numbers(): Promise<string[]> {
        return this.page.locator('ui-tab-tickets .list').getByTestId('title-field-orderno').allTextContents();
    }

    /** What marks an order as ready, on its card. */
    ready(number: string): Locator {
        const card = this.page.locator('ui-tab-tickets .list ui-ticket-thumbnail').filter({
            has: this.page.getByText(number, { exact: true }),
        });
        return card.getByTestId('ticketthumb-prepare-button');
    }

    async show(table: number): Promise<this> {
        await this.card(table).locator('.face').click();
        await this.at('header-price').waitFor();
        return this;
    }

    /** A part of the order that lies over the list. */
    at(name: string): Locator {
        return this.page.getByTestId(`ticketview-${name}`).locator('visible=true');
    }

    async choose(option: string): Promise<void> {
        await this.at('options-button').click();
        await this.at(`${option}-option`).click();
    }

    /** Takes one unit of a product back from the order that is shown. */
    async takeBack(product: string): Promise<void> {
        await this.choose('return');
        const line = this.at('product-info').filter({ hasText: product });
        await line.getByTestId('productticket-expand-product-check').first().click();
        await this.at('submit-return').click();
    }

    /** Types the amount that was handed over, in cents, and takes it. */
    async takeCash(cents: number): Promise<string> {
        for (const digit of String(cents)) await this.page.getByTestId(`ticketcash-numpad_${digit}`).click();
        const accept = this.page.getByTestId('ticketcash-submit-button');
        await accept.filter({ hasText: 'Cambio' }).waitFor();
        const answer = (await accept.innerText()).trim();
        await accept.click();
        return answer;
    }
}
