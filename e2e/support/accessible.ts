import axe from 'axe-core';
import type { Page } from 'playwright-core';
import { inBothThemes } from './themes';

const off = { enabled: false };
const RULES = {
    // What a field is for is said to browsers where they shall fill it in, and nowhere else.
    'autocomplete-valid': off,
    // The toolkit makes a landmark of each page, around those of its panels.
    'landmark-main-is-top-level': off,
    'landmark-banner-is-top-level': off,
    'landmark-contentinfo-is-top-level': off,
    'landmark-no-duplicate-main': off,
    'landmark-no-duplicate-banner': off,
    'landmark-no-duplicate-contentinfo': off,
    'landmark-unique': off,
};

/**
 * Fails when people with a screen reader, a keyboard or weak eyes can't use what is open now, in either theme. Every
 * screen of `tools/screens.ts` is checked by itself in `accessibility.spec.ts`; a journey calls this where it has opened
 * something that the list doesn't reach, such as a dialog or a form with errors.
 */
export async function isAccessible(page: Page): Promise<void> {
    const faults = new Set<string>();
    await page.evaluate(axe.source);
    await inBothThemes(page, async () => {
        const found = await page.evaluate(async rules => {
            const finite = document
                .getAnimations()
                .filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity);
            finite.forEach(animation => animation.finish());
            // Short messages fade away meanwhile, and nobody can read them then.
            const context = { exclude: ['ion-toast'] };
            const { violations } = await (window as unknown as { axe: typeof axe }).axe.run(context, { rules });
            return violations.flatMap(({ id, help, nodes }) =>
                nodes.map(({ target, any }) => `${id} at ${target.join(' ')}: ${any[0]?.message ?? help}`),
            );
        }, RULES);
        found.forEach(fault => faults.add(fault));
    });
    if (faults.size) throw new Error([...faults].join('\n'));
}
