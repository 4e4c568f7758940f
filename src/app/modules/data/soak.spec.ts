import { afterEach, beforeEach, it, vi } from 'vitest';
import { soak } from './testing/soak';

beforeEach(() => {
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
});

afterEach(() => vi.restoreAllMocks());

it.concurrent.each([1])(
    'devices, slips and books agree at the end of an evening, whatever happens on the way (seed %i)',
    async seed => {
        await soak(seed, 8, 'bar');
    },
);
