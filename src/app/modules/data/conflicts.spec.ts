import { expect, it, vi } from 'vitest';
import { playConflicts } from './testing/conflicts';

/** More of them, with a server that dies: npm run soak -- --conflicts 20 */
const ROUNDS = 1;

it.concurrent.each([1, 2])(
    'whatever two or three people do to one order, money, units and invoices are right in the end (seed %i)',
    async seed => {
        for (const way of ['log', 'warn', 'error'] as const) {
            vi.spyOn(console, way).mockImplementation(() => undefined);
        }
        expect(await playConflicts(seed, ROUNDS, false)).toEqual([]);
    },
);
