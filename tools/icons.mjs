// Draws the favicon and the icons of the installed application from the logo, which is a full square: a platform may
// cut any shape out of it.
import { mkdir, readFile } from 'node:fs/promises';
import { chromium } from 'playwright-core';

const SIZES = [72, 96, 128, 144, 152, 192, 384, 512];
const images = new URL('../public/assets/', import.meta.url).pathname;
const logo = await readFile(`${images}images/logo-icon.svg`, 'utf8');

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' });
const page = await browser.newPage();

async function draw(size, path, style = '') {
    await page.setViewportSize({ width: size, height: size });
    await page.setContent(`<style>body{margin:0}svg{display:block;width:100vw;height:100vh;${style}}</style>${logo}`);
    await page.screenshot({ path: images + path, omitBackground: true });
}

await mkdir(`${images}icon`, { recursive: true });
await mkdir(`${images}icons`, { recursive: true });
await draw(64, 'icon/favicon.png', 'border-radius:22%');
for (const size of SIZES) await draw(size, `icons/icon-${size}x${size}.png`);
await browser.close();
