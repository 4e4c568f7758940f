import type { Page } from 'playwright-core';
import { expect } from 'vitest';

/**
 * Resolves once the browser has stored all that the application needs to start without a network. It does so in the
 * background, when nothing else has been asked for a while: hence the list is asked for only once.
 */
export async function isInstalled(page: Page): Promise<void> {
    const urls = await page.evaluate(async () => {
        const { assetGroups } = (await (await fetch('ngsw.json')).json()) as { assetGroups: { urls: string[] }[] };
        return assetGroups.flatMap(group => group.urls);
    });
    const missing = (all: string[]) =>
        Promise.all(all.map(url => caches.match(url))).then(stored => stored.filter(answer => !answer).length);
    await expect.poll(() => page.evaluate(missing, urls), { timeout: 120_000, interval: 500 }).toBe(0);
}
