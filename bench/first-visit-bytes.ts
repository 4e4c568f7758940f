import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { chromium } from 'playwright-core';
import { chromiumPath } from '../e2e/support/chromium';
import { startServer } from '../server/server';
import { Bench, figure } from './measure';

/** What a person of the staff waits for. */
const ENTRY = '[data-id="login-submit-button"]';

/**
 * Everything that crosses the network, headers included, until the login form shows on a browser's first visit. The
 * floor is the same content at its smallest.
 */
export const firstVisitBytes: Bench = async () => {
    const dataDir = await mkdtemp(join(tmpdir(), 'zentabo-'));
    const place = { port: 0, host: '127.0.0.1', dataDir, appDir: resolve('dist/app'), publicUrl: null };
    const server = await startServer({ ...place, demoPassword: 'bench-password' });
    const browser = await chromium.launch({ executablePath: chromiumPath() });
    try {
        // The offline worker stores the rest of the application later, while the person is already at work.
        const context = await browser.newContext({ locale: 'es-ES', serviceWorkers: 'block' });
        const page = await context.newPage();
        const network = await context.newCDPSession(page);
        await network.send('Network.enable');
        let value = 0;
        const bodies: Promise<Buffer>[] = [];
        network.on('Network.loadingFinished', ({ encodedDataLength }) => (value += encodedDataLength));
        page.on('requestfinished', request => {
            bodies.push(request.response().then(answer => answer?.body() ?? Buffer.alloc(0)));
        });
        await page.goto(server.url);
        await page.locator(ENTRY).waitFor();
        await page.evaluate(() => document.fonts.ready);
        // What arrives from now on is no part of the wait.
        const [transferred, contents] = [value, await Promise.all([...bodies])];
        page.removeAllListeners('requestfinished');
        const floor = contents.reduce((sum, body) => sum + brotliCompressSync(body).length, 0);
        return figure('first-visit-bytes', 'B', Math.round(transferred), floor);
    } finally {
        await browser.close();
        await server.close();
        await rm(dataDir, { recursive: true, force: true });
    }
};
