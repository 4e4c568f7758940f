import { resolve } from 'node:path';
import { Browser, chromium, selectors } from 'playwright-core';
import { serve } from '../../server/testing/serve';
import { chromiumPath } from './chromium';

export { PASSWORD as DEMO_PASSWORD } from '../../server/testing/serve';
export { DEMO_OWNER as OWNER } from '../../server/settings';
export const WAITER = 'waiter@zentabo.example';

/** A browser that finds elements by their `data-id`. */
export function launchBrowser(): Promise<Browser> {
    selectors.setTestIdAttribute('data-id');
    // As phones do, it loads a page anew that is pulled down.
    return chromium.launch({ executablePath: chromiumPath(), args: ['--pull-to-refresh=1'] });
}

/** The demo venue on a server of its own, and a browser to visit it with; `build` is a folder of `dist`. */
export async function openDemo(build = 'app') {
    const server = await serve({ appDir: resolve('dist', build), demoVenue: true });
    const browser = await launchBrowser();
    return {
        url: server.url,
        dataDir: server.dataDir,
        browser,
        stop: () => server.stop(),
        async close() {
            await browser.close();
            await server.close();
        },
    };
}

export type Demo = Awaited<ReturnType<typeof openDemo>>;
