import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Browser, BrowserContextOptions, Page, chromium } from 'playwright-core';
import { afterAll, beforeAll } from 'vitest';
import { Server, startServer } from '../../server/server';
import { chromiumPath } from './chromium';
import { DESKTOP } from './devices';

export { DESKTOP, PHONE, TABLET } from './devices';

export const DEMO_PASSWORD = 'journey-password';

export interface Journey {
    readonly url: string;
    readonly dataDir: string;
    /** A page of a browser of its own: nothing is remembered from other pages. */
    open(path?: string, device?: BrowserContextOptions): Promise<Page>;
}

/** A server with a fresh data folder and a browser, for all journeys of one file; `build` is a folder of `dist`. */
export function journey(build = 'app'): Journey {
    let server: Server;
    let browser: Browser;
    let dataDir: string;

    beforeAll(async () => {
        dataDir = await mkdtemp(join(tmpdir(), 'zentabo-'));
        const appDir = join(import.meta.dirname, '../../dist', build);
        const place = { port: 0, host: '127.0.0.1', dataDir, appDir };
        server = await startServer({ ...place, publicUrl: null, demoPassword: DEMO_PASSWORD, demoVenue: true });
        browser = await chromium.launch({ executablePath: chromiumPath() });
    }, 120_000);

    afterAll(async () => {
        await browser?.close();
        await server?.close();
        await rm(dataDir, { recursive: true, force: true });
    });

    return {
        get url() {
            return server.url;
        },
        get dataDir() {
            return dataDir;
        },
        async open(path = '', device = DESKTOP) {
            const context = await browser.newContext({ locale: 'es-ES', ...device });
            const page = await context.newPage();
            await page.goto(server.url + path);
            return page;
        },
    };
}
