import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { chromium } from 'playwright-core';
import { chromiumPath } from '../e2e/support/chromium';
import { startServer } from '../server/server';
import { Bench, figure } from './measure';
import { transferred } from './transfer';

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
        const { bytes, smallest } = await transferred(page, network, server.url, ENTRY);
        return figure('first-visit-bytes', 'B', bytes, smallest);
    } finally {
        await browser.close();
        await server.close();
        await rm(dataDir, { recursive: true, force: true });
    }
};
