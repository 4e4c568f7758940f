// Photographs the screens on three devices in both themes: npm run pictures [-- NAME..]
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { Page, chromium, selectors } from 'playwright-core';
import { chromiumPath } from '../e2e/support/chromium';
import { DESKTOP, PHONE, TABLET } from '../e2e/support/devices';
import { startServer } from '../server/server';
import { PASSWORD, SCREENS, Screen } from './screens';

const FOLDER = 'pictures';
const DEVICES = { phone: PHONE, tablet: TABLET, desktop: DESKTOP };
const THEMES = ['dark', 'light'];

async function photograph(page: Page, screen: Screen, device: string): Promise<void> {
    await screen.open?.(page);
    await page.evaluate(() => document.fonts.ready);
    for (const theme of THEMES) {
        await page.evaluate(wanted => {
            document.body.classList.remove('dark', 'light');
            document.body.classList.add(wanted);
        }, theme);
        await page.screenshot({ path: join(FOLDER, `${screen.name}-${device}-${theme}.png`), animations: 'disabled' });
    }
}

const asked = process.argv.slice(2);
const screens = SCREENS.filter(({ name }) => !asked.length || asked.includes(name));

selectors.setTestIdAttribute('data-id');
await mkdir(FOLDER, { recursive: true });
const dataDir = await mkdtemp(join(tmpdir(), 'zentabo-'));
const place = { port: 0, host: '127.0.0.1', dataDir, appDir: resolve('dist/app'), publicUrl: null };
const server = await startServer({ ...place, demoPassword: PASSWORD, demoVenue: true });
const browser = await chromium.launch({ executablePath: chromiumPath() });
try {
    for (const [device, options] of Object.entries(DEVICES)) {
        for (const screen of screens) {
            const context = await browser.newContext({ locale: 'es-ES', serviceWorkers: 'block', ...options });
            const page = await context.newPage();
            await page.goto(server.url + screen.path);
            await photograph(page, screen, device).catch((error: Error) => {
                console.error(`${screen.name} on ${device}: ${error.message}`);
                process.exitCode = 1;
            });
            await context.close();
        }
    }
} finally {
    await browser.close();
    await server.close();
    await rm(dataDir, { recursive: true, force: true });
}
console.log(`The pictures are in ${FOLDER}/`);
