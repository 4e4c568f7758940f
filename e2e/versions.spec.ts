import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openDemo, type Demo } from './support/demo';
import { PHONE } from './support/devices';
import { enter } from './support/enter';
import { isInstalled } from './support/installed';

const folder = mkdtempSync(join(tmpdir(), 'zentabo-versions-'));
const list = join(folder, 'ngsw.json');
let demo: Demo;
beforeAll(async () => {
    cpSync('dist/app', folder, { recursive: true });
    for (const packed of ['.br', '.gz']) rmSync(list + packed);
    demo = await openDemo(folder);
});
afterAll(async () => {
    await demo?.close();
    rmSync(folder, { recursive: true });
});

it('a device follows its server to a new version, back to the one of before, and forward again', async () => {
    const context = await demo.browser.newContext({ locale: 'es-ES', ...PHONE });
    const page = await context.newPage();
    await page.goto(demo.url);
    const venue = await enter(page);
    await isInstalled(page);
    const first = readFileSync(list, 'utf8');
    const second = JSON.stringify({ ...(JSON.parse(first) as object), timestamp: 1 });
    const notice = page.getByTestId('place-update-warning');
    for (const version of [second, first, second]) {
        writeFileSync(list, version);
        await context.setOffline(true);
        await page.getByTestId('place-offline-warning').waitFor();
        await context.setOffline(false);
        await notice.click();
        await expect.poll(() => notice.count()).toBe(0);
        await venue.shown();
    }
    await context.close();
});
