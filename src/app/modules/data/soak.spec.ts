/*
 * Runs the soak for the fixed seeds 1 to 5, side by side and with the console muted; the seed
 * picks the kind of venue and stands in the title.
 */
import { afterEach, beforeEach, it, vi } from 'vitest';
import { kindOf } from './testing/kinds';
import { soak } from './testing/soak';

beforeEach(() => {
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
});

afterEach(() => vi.restoreAllMocks());

it.concurrent.each([1, 2, 3, 4, 5].map(seed => [kindOf(seed), seed] as const))(
    'devices, slips and books agree at the end of an evening, whatever happens on the way (%s, seed %i)',
    async (kind, seed) => {
        await soak(seed, 8, kind);
    },
);
