import type { Locator, Page } from 'playwright-core';
import { insert } from '../../server/testing/venue';
import { followBar } from '../support/tables';
import type { Venue } from './venue';

/** The till of a device that is one of the venue's terminals. */
export class TillTab {
    constructor(readonly page: Page) {}

    /** Makes this device a terminal, as its settings do, and opens the till. */
    static async open(venue: Venue): Promise<TillTab> {
        const { page } = venue;
        const device = await page.evaluate(() => localStorage.getItem('zbo-stored-deviceuuid-v2'));
        const owner = await followBar(`${new URL(page.url()).origin}/`, device!);
        const { place } = owner.target;
        await owner.sync(insert('PLACEOPT', { place, opkey: 'optionPosTerminal', value: device }));
        await venue.openMenu();
        await venue.entry('viewtill').click();
        const till = new TillTab(page);
        await till.close.waitFor();
        return till;
    }

    get close(): Locator {
        return this.page.getByTestId('tabcash-audit-button');
    }

    /** What one line of the takings says. */
    async figure(name: string): Promise<string> {
        const amount = this.page.getByTestId(`tabcash-brief-${name}`).locator('ui-amount');
        return (await amount.textContent())!.trim();
    }
}
