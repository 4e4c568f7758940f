/*
 * Drives the editor of an area for other tests: it adds corner points and items, picks tables, and
 * leaves with or without saving. The submit button stands for the editor itself: `shown()` waits
 * for it to appear, and `cancel()` and `save()` return only once it is gone.
 */
import type { Locator, Page } from 'playwright-core';

/** The editor of an area, beside its plan. */
export class AreaEditor {
    constructor(readonly page: Page) {}

    /**
     * Returns the editor, so that a caller can wait and go on in one expression.
     */
    async shown(): Promise<this> {
        await this.accept.waitFor();
        return this;
    }

    get accept(): Locator {
        return this.page.getByTestId('areaedit-submit-button');
    }

    async fill(field: string, text: string): Promise<void> {
        await this.page.getByTestId(field).locator('input').fill(text);
    }

    async addVertex(position: number, x: number, y: number): Promise<void> {
        // Two buttons share this test id. The first opens the panel for a vertex, the last, used
        // by `addItem`, the choice of items.
        await this.page.getByTestId('areaedit-add-items').first().click();
        const panel = this.page.getByTestId('areaedit-addvertex-panel');
        // The keys are the middle part of the test ids of the fields: `vindex` fills
        // `tableview-vindex-text`.
        for (const [field, value] of Object.entries({ vindex: position, coordx: x, coordy: y }))
            await panel.getByTestId(`tableview-${field}-text`).locator('input').fill(String(value));
        await panel.locator('button').click();
    }

    async addItem(type: string): Promise<void> {
        await this.page.getByTestId('areaedit-add-items').last().click();
        await this.page.getByTestId(`areaedit-add-${type}`).click();
    }

    async chooseTables(...numbers: number[]): Promise<void> {
        await this.page.getByTestId('areaedit-show-tables').click();
        for (const number of numbers) await this.page.getByTestId(`selecttables-table-${number}-thumb`).click();
        await this.page.getByTestId('selecttables-submit-button').click();
    }

    /** Leaves without saving, and says so when asked. */
    async cancel(): Promise<void> {
        await this.page.getByTestId('areaedit-cancel-button').click();
        await this.page.getByTestId('modal-alert-button-si').click();
        await this.accept.waitFor({ state: 'detached' });
    }

    async save(): Promise<void> {
        await this.accept.click();
        // If the editor refuses to close, this wait times out and the failure shows up here, not
        // in a later step.
        await this.accept.waitFor({ state: 'detached' });
    }
}
