import type { Page } from 'playwright-core';

export const THEMES = ['light', 'dark'] as const;
export type Theme = (typeof THEMES)[number];

/** Ends once the screen has all its pictures and letters, and asks nobody to wait. */
async function isDrawn(page: Page): Promise<void> {
    await page.waitForFunction(() => {
        const pictures = [...document.images].every(image => image.complete || image.loading === 'lazy');
        // A dialog stands on the page for a moment before it begins to appear.
        const dialogs = [...document.querySelectorAll('ion-modal:not(.overlay-hidden)')].every(dialog => {
            const frame = dialog.shadowRoot?.querySelector('.modal-wrapper');
            return !frame || getComputedStyle(frame).opacity === '1';
        });
        const menu = document.querySelector('ion-menu.show-menu')?.shadowRoot?.querySelector('.menu-inner');
        const isOpen = !menu || menu.getBoundingClientRect().left >= 0;
        return pictures && dialogs && isOpen && !document.querySelector('ion-loading');
    });
    await page.evaluate(() => document.fonts.ready);
}

/** Ends once its charts stand as well: then they have told their figures. */
export async function isAtRest(page: Page): Promise<void> {
    await isDrawn(page);
    await page.waitForFunction(() => !document.querySelector('ui-chart:not([print], :has(caption))'));
}

/** Colours what style sheets colour. The rest follows only who switches the theme in the settings. */
export async function wear(page: Page, theme: Theme): Promise<void> {
    await page.evaluate(wanted => {
        document.body.classList.remove('dark', 'light');
        document.body.classList.add(wanted);
    }, theme);
}

/** Does the same in the dark and in the light theme. */
export async function inBothThemes(page: Page, work: (theme: Theme) => Promise<void>): Promise<void> {
    await isDrawn(page);
    for (const theme of THEMES) {
        await wear(page, theme);
        await work(theme);
    }
}
