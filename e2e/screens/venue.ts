import type { Locator, Page } from 'playwright-core';

/** The venue: its panels, its header, and its side menu. */
export class Venue {
    constructor(readonly page: Page) {}

    async shown(): Promise<this> {
        await this.panel('placeview-lpanel-view').waitFor();
        return this;
    }

    panel(id: string): Locator {
        return this.page.getByTestId(id);
    }

    /** What the panel names itself. */
    title(id: string): Promise<string> {
        return this.panel(id).locator('.zb-title:visible').innerText();
    }

    async openMenu(): Promise<this> {
        await this.page.getByTestId('main-menu-button').locator('visible=true').click();
        await this.entry('showabout').waitFor();
        return this;
    }

    entry(name: string): Locator {
        return this.page.getByTestId(`menu-${name}-button`);
    }

    /** The entries of the open menu, by their names. */
    async entries(): Promise<string[]> {
        const ids = await this.page
            .locator('ui-user-menu [data-id]:visible')
            .evaluateAll(found => found.map(entry => entry.getAttribute('data-id')!));
        return ids.flatMap(id => /^menu-(\w+)-button$/.exec(id)?.[1] ?? []);
    }

    async choose(name: string): Promise<void> {
        await this.openMenu();
        await this.entry(name).click();
        await this.page.locator('ion-menu.show-menu').waitFor({ state: 'detached' });
    }

    async logout(): Promise<void> {
        await this.openMenu();
        await this.entry('logout').click();
        await this.page.getByTestId('modal-alert-button-si').click();
    }
}
