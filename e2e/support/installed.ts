import type { Page } from 'playwright-core';
import { expect } from 'vitest';

/**
 * Resolves once the browser has stored all that the application needs to start without a network. It does so in the
 * background: hence the list is asked for past its worker, which that would wake.
 */
export async function isInstalled(page: Page): Promise<void> {
    const answer = await page.request.get(new URL('/ngsw.json', page.url()).href);
    const { assetGroups } = (await answer.json()) as { assetGroups: { urls: string[] }[] };
    const urls = assetGroups.flatMap(group => group.urls);
    const missing = (all: string[]) =>
        Promise.all(all.map(url => caches.match(url))).then(stored => stored.filter(answer => !answer).length);
    await expect.poll(() => page.evaluate(missing, urls), { timeout: 120_000, interval: 500 }).toBe(0);
}
