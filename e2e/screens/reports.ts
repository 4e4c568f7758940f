import type { Locator } from 'playwright-core';
import { expect } from 'vitest';
import type { Venue } from './venue';

/** The reports beside the venue's settings, on a wide screen. */
export class Reports {
    private constructor(private readonly _venue: Venue) {}

    static async open(venue: Venue): Promise<Reports> {
        await venue.choose('editplace');
        const reports = new Reports(venue);
        await reports.part('placereports-title').waitFor();
        return reports;
    }

    part(id: string): Locator {
        return this._venue.page.getByTestId(id);
    }

    async choose(report: 'income' | 'products' | 'monthly' | 'clients' | 'activity'): Promise<void> {
        await this.part('placereports-options-button').click();
        await this.part(`placereports-${report}-radio`).click();
        await this.part('placereports-type-radiogroup').waitFor({ state: 'detached' });
    }

    /** Chooses a week with today in its middle, in which midnight changes nothing. */
    async showDaysAround(): Promise<void> {
        const changes = async (choose: () => Promise<void>) => {
            const before = await this.income();
            await choose();
            await expect.poll(() => this.income()).not.toBe(before);
        };
        await changes(() => this.part('reportperiod-step-week-button').click());
        const first = new Date(Date.now() - 3 * 86_400_000);
        const day = `${first.getDate()}/${first.getMonth() + 1}/${first.getFullYear()}`;
        await this.part('reportperiod-date-button').click();
        await this.part('reportperiod-date-text').locator('input').fill(day);
        await changes(() => this.part('reportperiod-refresh-button').click());
    }

    /** What the report of the income says was sold in its period. */
    async income(): Promise<number> {
        const total = await this.part('reportincome-brief-info').locator('.total').innerText();
        return Number(total.replace(/[^\d,]/g, '').replace(',', '.'));
    }

    /** The cells of a column in the rows that a person sees, from the top. */
    column(grid: string, field: string): Promise<string[]> {
        const cells = this.part(grid).locator(`.ag-row [col-id="${field}"]`);
        return cells.evaluateAll(found => {
            const top = (cell: Element) => cell.getBoundingClientRect().top;
            return found.sort((one, other) => top(one) - top(other)).map(cell => cell.textContent!.trim());
        });
    }

    sort(grid: string, field: string): Promise<void> {
        return this.part(grid).locator(`.ag-header-cell[col-id="${field}"] .ag-header-cell-text`).click();
    }

    /** Prints the report, and answers the page that goes to the printer. */
    async print(): Promise<string> {
        const { page } = this._venue;
        await this.part('placereports-options-button').click();
        const frame = page.waitForEvent('frameattached');
        await this.part('placereports-print-button').click();
        const printed = await frame;
        await printed.waitForLoadState();
        return printed.locator('body').innerText();
    }

    /** Downloads the report's data, and answers their lines. */
    async download(): Promise<string[]> {
        const file = this._venue.page.waitForEvent('download');
        await this.part('placereports-options-button').click();
        await this.part('placereports-data-button').click();
        const chunks: Buffer[] = [];
        for await (const chunk of await (await file).createReadStream()) chunks.push(chunk as Buffer);
        await this.part('modal-alert-button-ok').click();
        return Buffer.concat(chunks).toString().split('\n');
    }
}
