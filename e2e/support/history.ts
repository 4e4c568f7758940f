import type { Page } from 'playwright-core';

/** The history entries of what was open go a moment after it has closed. That would call off a page that is loaded then. */
export async function entriesGone(page: Page): Promise<void> {
    await page.waitForFunction(() => !history.state?.layers);
}
