import type { Locator, Page } from 'playwright-core';
import { entriesGone } from '../support/history';

/** The venue: its panels, its side menu, and the way out. What stands in a panel has a class of its own. */
export class Venue {
    constructor(readonly page: Page) {}

    async shown(): Promise<this> {
        await this._visible('ui-panel').first().waitFor();
        return this;
    }

    panel(id: string): Locator {
        return this.page.getByTestId(id);
    }

    /** The panels that a person sees beside each other, by their identifiers. */
    panels(): Promise<string[]> {
        return this._visible('ui-panel[data-id*=panel]').evaluateAll(found =>
            found.map(panel => panel.getAttribute('data-id')!),
        );
    }

    async openMenu(): Promise<this> {
        await this._visible('[data-id=main-menu-button]').click();
        await this.entry('showabout').waitFor();
        return this;
    }

    entry(name: string): Locator {
        return this.page.getByTestId(`menu-${name}-button`);
    }

    /** The entries of the open menu, by their names. */
    async entries(): Promise<string[]> {
        const ids = await this._visible('ui-user-menu [data-id]').evaluateAll(found =>
            found.map(entry => entry.getAttribute('data-id')!),
        );
        return ids.flatMap(id => /^menu-(\w+)-button$/.exec(id)?.[1] ?? []);
    }

    async choose(name: string): Promise<void> {
        await this.openMenu();
        await this.entry(name).click();
        await this.page.locator('ion-menu.show-menu').waitFor({ state: 'detached' });
    }

    /** Back to the person's venues: by the header where there is one, otherwise by the menu. */
    async leave(): Promise<void> {
        const exit = this.page.getByTestId('place-close-button');
        if (await exit.isVisible()) await exit.click();
        else await (await this.openMenu()).entry('exit').click();
    }

    async logout(): Promise<void> {
        await this.openMenu();
        await this.entry('logout').click();
        await this.page.getByTestId('modal-alert-button-si').click();
        await entriesGone(this.page);
    }

    private _visible(selector: string): Locator {
        return this.page.locator(selector).locator('visible=true');
    }
}
