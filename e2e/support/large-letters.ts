import type { Page } from 'playwright-core';

/** What people move sideways anyway: tables of many columns, the plan of a room, and cards with buttons behind them. */
const WIDE = '.ag-root-wrapper, ui-tables-floor, .slide';

/** A page at 150 % has that much less room. */
const ZOOM = 1.5;

/**
 * Fails when large letters push a button, a field or a picture out of sight, or a button out of its bar, or have people
 * scroll sideways: letters of twice the size, as a browser's settings make them, and on a phone all that is on the page at
 * one and a half times its size, as its own settings do.
 */
export async function holdsLargeLetters(page: Page): Promise<void> {
    const letters = (size: string) =>
        page.evaluate(async fontSize => {
            document.documentElement.style.fontSize = fontSize;
            await new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));
        }, size);
    await letters('200%');
    const faults = await faultsOf(page);
    await letters('');
    const { width, height } = page.viewportSize()!;
    if (width < height) {
        await page.setViewportSize({ width: Math.round(width / ZOOM), height: Math.round(height / ZOOM) });
        await letters('');
        faults.push(...(await faultsOf(page)).map(fault => `on a zoomed page, ${fault}`));
        await page.setViewportSize({ width, height });
        await letters('');
    }
    if (faults.length) throw new Error(faults.join('\n'));
}

function faultsOf(page: Page): Promise<string[]> {
    return page.evaluate(wide => {
        const nameOf = (element: Element) =>
            `${element.localName}.${element.className} in ${element.closest('[data-id]')?.getAttribute('data-id')}`;
        const seen = [...document.querySelectorAll<HTMLElement>('body *')].filter(
            element => !element.closest(wide) && element.checkVisibility({ visibilityProperty: true }),
        );
        const slides = seen.filter(
            element =>
                /auto|scroll/.test(getComputedStyle(element).overflowX) &&
                element.scrollWidth > element.clientWidth + 1 &&
                element.clientWidth > 0,
        );
        const hidden = seen.filter(element => {
            if (!element.matches('button, input, textarea, a[href], img')) return false;
            const { left, right, width } = element.getBoundingClientRect();
            return width > 1 && left < innerWidth && right > 0 && (left < -1 || right > innerWidth + 1);
        });
        const fallen = seen.filter(element => {
            if (!element.matches('footer > button')) return false;
            return element.getBoundingClientRect().bottom > element.parentElement!.getBoundingClientRect().bottom + 1;
        });
        return [
            ...slides.map(element => `scrolls sideways: ${nameOf(element)}`),
            ...hidden.map(element => `reaches out of the window: ${nameOf(element)}`),
            ...fallen.map(element => `reaches out of its bar: ${nameOf(element)}`),
        ];
    }, WIDE);
}
