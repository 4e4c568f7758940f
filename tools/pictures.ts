// Photographs the screens on three devices in both themes: npm run pictures [-- NAME.. [DEVICE..]]
//
// NAME is a screen's name in `tools/screens.ts`, or the beginning of some: `venue` takes `venue` and `venue-menu`.
// DEVICE is phone, tablet or desktop. The pictures lie in `pictures/`, as `venue-phone-dark.png`. They show what was
// built last: with this running beside your editor, a changed screen can be photographed a moment later.
//
//     npx ng build --configuration development --watch
//
// A new screen gets one line in `tools/screens.ts`: `inside` leads there from the demo venue, where its owner has just
// entered; `open` leads there from an address. Both end when the screen shows what it is for.
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { BrowserContextOptions, Page } from 'playwright-core';
import type { Venue } from '../e2e/screens/venue';
import { openDemo } from '../e2e/support/demo';
import { DESKTOP, PHONE, TABLET } from '../e2e/support/devices';
import { enter } from '../e2e/support/enter';
import { SCREENS } from './screens';

const FOLDER = 'pictures';
const DEVICES = { phone: PHONE, tablet: TABLET, desktop: DESKTOP };
const THEMES = ['dark', 'light'];

const asked = process.argv.slice(2);
const named = asked.filter(name => !(name in DEVICES));
const screens = SCREENS.filter(({ name }) => !named.length || named.some(start => name.startsWith(start)));
const devices = Object.entries(DEVICES).filter(([name]) => named.length === asked.length || asked.includes(name));
if (!screens.length) throw new Error(`No such screen. There are: ${SCREENS.map(({ name }) => name).join(', ')}`);

await mkdir(FOLDER, { recursive: true });
const demo = await openDemo();

/** All screens on one device. Those of the venue share a login: whoever has entered once is there again at each start. */
async function visit(device: string, options: BrowserContextOptions): Promise<void> {
    const start = async () => {
        const context = await demo.browser.newContext({ locale: 'es-ES', serviceWorkers: 'block', ...options });
        return context.newPage();
    };
    let venue: Venue | null = null;
    for (const screen of screens) {
        const page: Page = 'inside' in screen && venue ? venue.page : await start();
        try {
            await page.goto(demo.url + ('path' in screen ? screen.path : ''));
            if ('open' in screen) await screen.open(page);
            else await screen.inside((venue = venue ? await venue.shown() : await enter(page, undefined, true)));
            await photograph(page, `${screen.name}-${device}`);
        } catch (error) {
            console.error(`${screen.name} on ${device}:`, error);
            process.exitCode = 1;
        }
        if (page !== venue?.page) await page.context().close();
    }
}

async function photograph(page: Page, name: string): Promise<void> {
    await page.waitForFunction(() => [...document.images].every(image => image.complete || image.loading === 'lazy'));
    await page.evaluate(() => document.fonts.ready);
    for (const theme of THEMES) {
        await page.evaluate(wanted => {
            document.body.classList.remove('dark', 'light');
            document.body.classList.add(wanted);
        }, theme);
        // What is drawn on a canvas takes the new colours when it is drawn anew.
        const size = page.viewportSize()!;
        for (const height of [size.height + 1, size.height]) {
            await page.setViewportSize({ ...size, height });
            await page.waitForTimeout(50);
        }
        await page.screenshot({ path: join(FOLDER, `${name}-${theme}.png`), animations: 'disabled' });
    }
}

try {
    await Promise.all(devices.map(([device, options]) => visit(device, options)));
} finally {
    await demo.close();
}
console.log(`The pictures are in ${FOLDER}/`);
