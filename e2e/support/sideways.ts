import type { Page } from 'playwright-core';

const BARS = '.zb-tab-bar button, .zb-foot button';

/**
 * Fails when something lies over a button of a bar while a phone is held sideways: a tap there would do what nobody has
 * asked for.
 */
export async function holdsSideways(page: Page): Promise<void> {
    const upright = page.viewportSize()!;
    await page.setViewportSize({ width: 740, height: 360 });
    const covered = await page.evaluate(async bars => {
        await new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));
        // What lies over the whole screen, such as a dialog, leaves nobody in doubt; nor does what guards a spot for a moment.
        const isOver = (element: Element | null) =>
            !!element?.closest('ion-modal, ion-menu, ion-toast, .around, #cc-main, .zb-cover');
        const buttons = [...document.querySelectorAll(bars)].filter(button =>
            button.checkVisibility({ visibilityProperty: true }),
        );
        return buttons.flatMap(button => {
            const { left, top, width, height } = button.getBoundingClientRect();
            const found = [0.15, 0.5, 0.85].map(part =>
                document.elementFromPoint(left + width / 2, top + height * part),
            );
            const other = found.find(element => !button.contains(element) && !isOver(element));
            if (other === undefined) return [];
            return `${button.getAttribute('data-id')} lies under ${other ? `${other.localName}.${other.className}` : 'nothing: it is out of sight'}`;
        });
    }, BARS);
    await page.setViewportSize(upright);
    if (covered.length) throw new Error(covered.join('\n'));
}
