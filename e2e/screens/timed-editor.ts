import type { Locator, Page } from 'playwright-core';

/** The editor of an offer or of a supplement: the names of its elements begin with `name`. */
export class TimedEditor {
    constructor(
        readonly page: Page,
        readonly name: 'offeredit' | 'extraedit',
    ) {}

    async fill(field: string, text: string): Promise<void> {
        await this._at(field).locator('input').fill(text);
    }

    async tick(box: string): Promise<void> {
        await this._at(box).check();
    }

    /** Adds products or whole groups that stand at the top of the catalogue, by their names. */
    async addProducts(...names: string[]): Promise<void> {
        await this._at(this.name === 'offeredit' ? 'setproducts-button' : 'products-show').click();
        await this._isCovered();
        for (const name of names) await this.page.getByTestId(`product-thumb-check-${name}-button`).click();
        await this.page.getByTestId('selectproducts-submit-button').click();
    }

    async addTables(...numbers: number[]): Promise<void> {
        await this._at('tables-show').click();
        await this._isCovered();
        for (const number of numbers) await this.page.getByTestId(`selecttables-table-${number}-thumb`).click();
        await this.page.getByTestId('selecttables-submit-button').click();
    }

    async accept(): Promise<void> {
        await this._at('submit-button').click();
        await this._at('submit-button').waitFor({ state: 'detached' });
    }

    /** What is chosen from takes the place of the form. */
    private _isCovered(): Promise<void> {
        return this._at('submit-button').waitFor({ state: 'hidden' });
    }

    private _at(element: string): Locator {
        return this.page.getByTestId(`${this.name}-${element}`);
    }
}
