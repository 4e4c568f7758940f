import type { Page } from 'playwright-core';

/** Fails for fields in which an iPhone could not type without enlarging the page, which then stays so. */
export async function hasNoSmallFields(page: Page): Promise<void> {
    const small = await page.locator('input, textarea, select').evaluateAll(fields =>
        fields
            .filter(field => field.checkVisibility({ visibilityProperty: true }))
            .filter(field => !/checkbox|radio|range|file/.test(field.getAttribute('type') ?? ''))
            .filter(field => parseFloat(getComputedStyle(field).fontSize) < 16)
            .map(field => `${field.getAttribute('placeholder') ?? field.outerHTML}: its letters are too small`),
    );
    if (small.length) throw new Error(small.join('\n'));
}
