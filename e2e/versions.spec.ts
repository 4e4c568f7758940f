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

/** What the browser's worker tells of a version that it could not store. */
const FAILED = 'VERSION_INSTALLATION_FAILED';

async function installed() {
    const context = await demo.browser.newContext({ locale: 'es-ES', ...PHONE });
    const page = await context.newPage();
    await page.goto(demo.url);
    const venue = await enter(page);
    await isInstalled(page);
    return { context, page, venue };
}

const manifest = () => JSON.parse(readFileSync(list, 'utf8')) as { hashTable: Record<string, string> };

it('a device follows its server to a new version, back to the one of before, and forward again', async () => {
    const { context, page, venue } = await installed();
    const first = manifest();
    const second = { ...first, timestamp: 1 };
    const notice = page.getByTestId('place-update-warning');
    for (const version of [second, first, second]) {
        writeFileSync(list, JSON.stringify(version));
        await page.reload();
        await notice.click();
        await expect.poll(() => notice.count()).toBe(0);
        await venue.shown();
    }
    await context.close();
});

it('a device still opens its venue without a network when a new version has come in part', async () => {
    const { context, page, venue } = await installed();
    const { hashTable, ...rest } = manifest();
    writeFileSync(list, JSON.stringify({ ...rest, hashTable: { ...hashTable, '/index.html': 'lost' } }));
    const failed = page.waitForEvent('console', message => message.text() === FAILED);
    await page.addInitScript(type => {
        navigator.serviceWorker.addEventListener('message', ({ data }: MessageEvent<{ type: string }>) => {
            if (data.type === type) console.log(type);
        });
    }, FAILED);
    await page.reload();
    await failed;
    await context.setOffline(true);
    await page.reload();
    await venue.shown();
    await context.close();
});
