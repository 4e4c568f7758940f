import { afterAll, beforeAll, describe, it } from 'vitest';
import { SCREENS } from '../tools/screens';
import { isAccessible } from './support/accessible';
import { Demo, openDemo } from './support/demo';
import { DESKTOP, PHONE } from './support/devices';
import { holdsLargeLetters } from './support/large-letters';
import { holdsSideways } from './support/sideways';
import { hasNoSmallFields } from './support/small-fields';
import { Tour } from './support/tour';

// A new screen joins with its line in `tools/screens.ts`, which also has it photographed.

let demo: Demo;
beforeAll(async () => void (demo = await openDemo()));
afterAll(() => demo?.close());

// The devices go through the screens side by side, each through one after the other.
describe.concurrent.each([
    ['a phone', PHONE],
    ['a desktop', DESKTOP],
])('whoever cannot see or touch it can use on %s', (_name, device) => {
    let tour: Tour;
    beforeAll(() => void (tour = new Tour(demo, device)));

    it.sequential.each(SCREENS)('$name', screen =>
        tour.visit(screen, async page => {
            await isAccessible(page);
            await holdsLargeLetters(page);
            if (device !== PHONE) return;
            await hasNoSmallFields(page);
            await holdsSideways(page);
        }),
    );
});
