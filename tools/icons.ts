// Draws the favicon and the icons of the installed application from the logo, which is a full square: a platform may
// cut any shape out of it.
import { mkdir, readFile } from 'node:fs/promises';
import { chromium } from 'playwright-core';
import { chromiumPath } from '../e2e/support/chromium';

const SIZES = [72, 96, 128, 144, 152, 192, 384, 512];
const ASSETS = 'public/assets/';

const logo = await readFile(`${ASSETS}images/logo-icon.svg`, 'utf8');
const browser = await chromium.launch({ executablePath: chromiumPath() });
const page = await browser.newPage();

async function draw(size: number, path: string): Promise<void> {
    const style = 'body{margin:0}svg{display:block;width:100vw;height:100vh}';
    await page.setViewportSize({ width: size, height: size });
    await page.setContent(`<style>${style}</style>${logo}`);
    await page.screenshot({ path: ASSETS + path, omitBackground: true });
}

await mkdir(`${ASSETS}icon`, { recursive: true });
await mkdir(`${ASSETS}icons`, { recursive: true });
// An iPhone takes this one for its home screen, and fills what is clear with black.
await draw(180, 'icon/favicon.png');
for (const size of SIZES) await draw(size, `icons/icon-${size}x${size}.png`);
await browser.close();
