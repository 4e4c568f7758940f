import type { BrowserContextOptions, Page } from 'playwright-core';
import { afterAll, beforeAll, expect } from 'vitest';
import type { Venue } from '../screens/venue';
import { Demo, openDemo } from './demo';
import { DESKTOP, PHONE } from './devices';
import { enter } from './enter';

export { DEMO_PASSWORD, OWNER, WAITER } from './demo';
export { DESKTOP, PHONE, TABLET } from './devices';

export interface Journey {
    readonly url: string;
    readonly dataDir: string;
    /** A page of a browser of its own: nothing is remembered from other pages. */
    open(path?: string, device?: BrowserContextOptions): Promise<Page>;
    /** Such a page inside the demo venue. */
    enter(email?: string, device?: BrowserContextOptions, remembered?: boolean): Promise<Venue>;
    /** Ends the server: devices have a network, but nobody answers. What comes back starts it again. */
    stop(): Promise<() => Promise<void>>;
}

/** A server with a fresh data folder and a browser, for all journeys of one file; `build` is a folder of `dist`. */
export function journey(build?: string): Journey {
    let demo: Demo;
    beforeAll(async () => void (demo = await openDemo(build)), 120_000);
    /** What the server's content policy has kept from a page. */
    const blocked: string[] = [];
    afterAll(async () => {
        await demo?.close();
        expect(blocked).toEqual([]);
    });

    async function open(path = '', device = DESKTOP): Promise<Page> {
        const context = await demo.browser.newContext({ locale: 'es-ES', ...device });
        const page = await context.newPage();
        page.on('console', message => {
            if (message.text().includes('Content Security Policy')) blocked.push(message.text());
        });
        await page.goto(demo.url + path);
        return page;
    }

    return {
        get url() {
            return demo.url;
        },
        get dataDir() {
            return demo.dataDir;
        },
        open,
        stop: () => demo.stop(),
        enter: async (email, device = PHONE, remembered) => enter(await open('', device), email, remembered),
    };
}
