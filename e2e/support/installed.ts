import type { Page } from 'playwright-core';

/** Resolves once the browser has stored all that the application needs to start without a network. */
export async function isInstalled(page: Page): Promise<void> {
    await page.waitForFunction(async () => {
        const { assetGroups } = (await (await fetch('ngsw.json')).json()) as { assetGroups: { urls: string[] }[] };
        const stored = await Promise.all(assetGroups[0].urls.map(url => caches.match(url)));
        return stored.every(answer => answer !== undefined);
    });
}
