/*
 * Imitates new versions of the application by rewriting the service worker's list of files,
 * `ngsw.json`, in a temporary copy of the build. The demo server serves that copy, so the build
 * itself stays untouched. Both tests change the same list, and the ones that spoil it must put it
 * back for whoever comes next.
 */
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
    // The packed copies would still hold the old list after the plain file is rewritten. Without
    // `force` this throws if one is missing, so the build must have made both.
    for (const packed of ['.br', '.gz']) rmSync(list + packed);
    demo = await openDemo(folder);
});
afterAll(async () => {
    // If the demo never came up, `demo` is unset, and the folder must still be removed.
    await demo?.close();
    rmSync(folder, { recursive: true });
});

/** What the browser's worker tells a page that has asked for a new version. */
const CHECKED = 'OPERATION_COMPLETED';

async function installed() {
    const context = await demo.browser.newContext({ locale: 'es-ES', ...PHONE });
    const page = await context.newPage();
    await page.goto(demo.url);
    const venue = await enter(page);
    await isInstalled(page);
    return { context, page, venue };
}

type Manifest = { readonly hashTable: Record<string, string> };
const manifest = () => JSON.parse(readFileSync(list, 'utf8')) as Manifest;

it('a device follows its server to a new version, back to the one of before, and forward again', async () => {
    const { context, page, venue } = await installed();
    const first = manifest();
    // Angular's worker tells versions apart by a hash over this list. Another timestamp is
    // therefore enough for a new version, and writing `first` again brings back the earlier one.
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

it.each([
    [
        'has come in part',
        ({ hashTable, ...rest }: Manifest) => ({ ...rest, hashTable: { ...hashTable, '/index.html': '' } }),
    ],
    ['is being built', () => null],
])('a device still opens its venue without a network while a new version %s', async (_, version) => {
    const { context, page, venue } = await installed();
    const before = manifest();
    const next = version(before);
    if (next) writeFileSync(list, JSON.stringify(next));
    else rmSync(list);
    // The wait begins before the reload and is awaited after it, or the message could pass
    // unheard. The init script runs ahead of the page's own scripts for the same reason.
    const checked = page.waitForEvent('console', message => message.text() === CHECKED);
    await page.addInitScript(type => {
        navigator.serviceWorker.addEventListener('message', ({ data }: MessageEvent<{ type: string }>) => {
            if (data.type === type) console.log(type);
        });
    }, CHECKED);
    await page.reload();
    await checked;
    // A worker that still runs would hide for a while that its files are gone.
    expect(await page.evaluate(async () => (await caches.keys()).length)).toBeGreaterThan(1);
    await context.setOffline(true);
    await page.reload();
    await venue.shown();
    // The next case reads the list at its start, which would fail if it were still deleted.
    writeFileSync(list, JSON.stringify(before));
    await context.close();
});
