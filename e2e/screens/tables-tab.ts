import type { Locator, Page } from 'playwright-core';
import { FloorFit, Point, Size } from '../../src/app/modules/floor/floor-fit';

/** The tables of a venue, as cards and on the plans of its areas. */
export class TablesTab {
    constructor(readonly page: Page) {}

    card(number: number): Locator {
        return this.page.getByTestId(`tablesthumb-table-${number}-button`);
    }

    /** The named element that lies over a table of the plan. */
    drawn(number: number): Locator {
        return this.page.getByTestId(`tablesfloor-table-${number}-button`);
    }

    /** What those hear of a table on the plan who don't see it. */
    nameOf(number: number): Promise<string | null> {
        return this.drawn(number).getAttribute('aria-label');
    }

    /** The order that a tap has opened. */
    get order(): Locator {
        return this.page.getByTestId('placeticket-lpanel-select').locator('visible=true');
    }

    /** The work sheet of a table whose guests wait. */
    get calls(): Locator {
        return this.page.getByTestId('tableview-attended-done');
    }

    get title(): Promise<string> {
        return this.page.locator('ui-tab-order .zb-title').first().innerText();
    }

    async openMenu(): Promise<this> {
        await this.page.getByTestId('taborder-options-button').click();
        await this.option('addtables').waitFor();
        return this;
    }

    option(name: string): Locator {
        return this.page.getByTestId(`taborder-${name}-option`).locator('visible=true');
    }

    /** Shows the plan of an area. */
    async choose(area: string): Promise<this> {
        await this._openAreas();
        await this.option(`area-${area}`).click();
        await this.page.locator('[data-id^=tablesfloor-table]').first().waitFor({ state: 'attached' });
        return this;
    }

    /** Opens the editor of the chosen area. */
    async edit(): Promise<void> {
        await this._openAreas();
        await this.option('cfgarea').click();
        await this.page.getByTestId('areaedit-submit-button').waitFor();
    }

    /** Drags on the plan of a room, between two places in centimetres. */
    async drag(room: Size, ...[from, to]: [Point, Point]): Promise<void> {
        const { x, y, width, height } = (await this.page.getByTestId('tablesfloor-draw-canvas').boundingBox())!;
        const fit = FloorFit.Of({ w: width, h: height }, room)!;
        const [start, end] = [from, to].map(point => fit.ToCanvas(point));
        await this.page.mouse.move(x + start.x, y + start.y);
        await this.page.mouse.down();
        await this.page.mouse.move(x + end.x, y + end.y, { steps: 5 });
        await this.page.mouse.up();
    }

    /** Taps on the canvas where a table is drawn. */
    async tap(number: number): Promise<void> {
        const { x, y, width, height } = (await this.drawn(number).boundingBox())!;
        await this.page.mouse.click(x + width / 2, y + height / 2);
    }

    /** On a phone the areas have a menu of their own. */
    private async _openAreas(): Promise<void> {
        const areas = this.page.getByTestId('taborder-mapview-button');
        await areas.or(this.page.getByTestId('taborder-options-button')).first().waitFor();
        if (await areas.isVisible()) await areas.click();
        else await this.openMenu();
    }
}
