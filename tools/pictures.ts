// Photographs the screens on three devices in both themes: npm run pictures [-- NAME.. [DEVICE..]]
//
// NAME is a screen's name in `tools/screens.ts`, or the beginning of some: `venue` takes `venue` and `venue-menu`.
// DEVICE is phone, tablet or desktop. The pictures lie in `pictures/`, as `venue-phone-dark.png`. They show what was
// built last: with this running beside your editor, a changed screen can be photographed a moment later.
//
//     npx ng build --configuration development --watch
//
// A new screen gets one line in `tools/screens.ts`: `inside` leads there from the demo venue, where its owner has just
// entered; `open` leads there from an address. Both end when the screen shows what it is for. The same line has the screen
// checked for people who can't see or touch it, in `e2e/accessibility.spec.ts`.
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { BrowserContextOptions, Page } from 'playwright-core';
import { openDemo } from '../e2e/support/demo';
import { DESKTOP, PHONE, TABLET } from '../e2e/support/devices';
import { THEMES, isAtRest, wear, type Theme } from '../e2e/support/themes';
import { Tour } from '../e2e/support/tour';
import { SCREENS } from './screens';

const FOLDER = 'pictures';
const DEVICES = { phone: PHONE, tablet: TABLET, desktop: DESKTOP };

const asked = process.argv.slice(2);
const named = asked.filter(name => !(name in DEVICES));
const screens = SCREENS.filter(({ name }) => !named.length || named.some(start => name.startsWith(start)));
const devices = Object.entries(DEVICES).filter(([name]) => named.length === asked.length || asked.includes(name));
if (!screens.length) throw new Error(`No such screen. There are: ${SCREENS.map(({ name }) => name).join(', ')}`);

await mkdir(FOLDER, { recursive: true });
const demo = await openDemo();

async function photographAll(device: string, options: BrowserContextOptions, theme: Theme): Promise<void> {
    const tour = new Tour(demo, { ...options, reducedMotion: 'reduce' }, theme);
    for (const screen of screens) {
        const name = `${screen.name}-${device}-${theme}`;
        const photograph = async (page: Page) => {
            await isAtRest(page);
            await wear(page, theme);
            await page.screenshot({ path: join(FOLDER, `${name}.png`), animations: 'disabled' });
        };
        await tour.visit(screen, photograph).catch((error: Error) => {
            console.error(`${name}: ${error.message}`);
            process.exitCode = 1;
        });
    }
}

try {
    for (const theme of THEMES)
        await Promise.all(devices.map(([device, options]) => photographAll(device, options, theme)));
} finally {
    await demo.close();
}
console.log(`The pictures are in ${FOLDER}/`);
