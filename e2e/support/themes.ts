import type { Page } from 'playwright-core';

/** Does the same in the dark and in the light theme, once the screen has all its pictures and letters. */
export async function inBothThemes(page: Page, work: (theme: string) => Promise<void>): Promise<void> {
    await page.waitForFunction(() => [...document.images].every(image => image.complete || image.loading === 'lazy'));
    await page.evaluate(() => document.fonts.ready);
    for (const theme of ['light', 'dark']) {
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
        await work(theme);
    }
}
