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
    async cash(): Promise<number> {
        const amount = await this.page.getByTestId('tabcash-brief-total').locator('ui-amount').textContent();
        return Number(amount!.replace('€', '').replace(',', '.'));
    }
}
