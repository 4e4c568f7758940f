/*
 * Opens screens one after another for a single device and hands each page to the caller's work.
 * Screens with "inside" go through one venue, entered at the first of them and kept in _venue, so
 * later ones reuse its page. The others get a new context each, which is closed even when the work
 * fails.
 */
import type { BrowserContextOptions, Page } from 'playwright-core';
import type { Screen } from '../../tools/screens';
import { Settings } from '../screens/settings';
import type { Venue } from '../screens/venue';
import type { Demo } from './demo';
import { enter } from './enter';
import type { Theme } from './themes';

/**
 * Visits screens on one device, which may be set to the light theme. Those of the venue share a login: whoever has entered
 * once is there at each start.
 */
export class Tour {
    private _venue: Venue | null = null;

    constructor(
        private readonly _demo: Demo,
        private readonly _device: BrowserContextOptions,
        private readonly _theme: Theme = 'dark',
    ) {}

    async visit(screen: Screen, work: (page: Page) => Promise<void>): Promise<void> {
        const page = 'inside' in screen && this._venue ? this._venue.page : await this._start();
        try {
            // A kept page is loaded again too, so a screen does not start from what the last one
            // left open.
            await page.goto(this._demo.url + ('path' in screen ? screen.path : ''));
            if ('open' in screen) await screen.open(page);
            else await screen.inside(await this._enter(page));
            await work(page);
        } finally {
            // On a first entry _enter has set _venue by now, so that page is spared as well.
            if (page !== this._venue?.page) await page.context().close();
        }
    }

    private async _start(): Promise<Page> {
        const context = { locale: 'es-ES', serviceWorkers: 'block', ...this._device } as const;
        return (await this._demo.browser.newContext(context)).newPage();
    }

    private async _enter(page: Page): Promise<Venue> {
        if (this._venue) return this._venue.shown();
        this._venue = await enter(page, undefined, true);
        // Only the first entry gets this far, so the theme is set once and holds for later visits.
        if (this._theme === 'dark') return this._venue;
        await this._venue.choose('editplace');
        const settings = await new Settings(page).shown();
        await settings.tap('placeedit-device-footer', 'placedevice-themechange-button');
        await settings.accept('placedevice');
        await page.goto(this._demo.url);
        return this._venue.shown();
    }
}
