import type { Locator, Page } from 'playwright-core';
import { switchOnHere } from '../support/tables';
import type { Venue } from './venue';

/** The till of a device that is one of the venue's terminals. */
export class TillTab {
    constructor(readonly venue: Venue) {}

    get page(): Page {
        return this.venue.page;
    }

    /** Makes this device a terminal, as its settings do, and opens the till. */
    static async open(venue: Venue): Promise<TillTab> {
        const { page } = venue;
        await switchOnHere(page, 'optionPosTerminal');
        await venue.choose('viewtill');
        const till = new TillTab(venue);
        await till.close.waitFor();
        return till;
    }

    get close(): Locator {
        return this.page.getByTestId('tabcash-audit-button');
    }

    /** The cash that has to be in it. */
    cash(): Promise<number> {
        return this._amount('total');
    }

    /** What was paid by card since the last closing. */
    card(): Promise<number> {
        return this._amount('card');
    }

    /** Closes it; the next day begins at nothing. */
    async closeTill(): Promise<void> {
        await this.close.click();
        await this.page.getByTestId('modal-alert-button-si').click();
    }

    private async _amount(line: string): Promise<number> {
        const amount = await this.page.getByTestId(`tabcash-brief-${line}`).locator('ui-amount').textContent();
        return Number(amount!.replace('€', '').replace(',', '.'));
    }
}
