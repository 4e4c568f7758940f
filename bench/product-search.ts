import { BIG_VENUE, demoVenue, updateRows } from '../demo/demo-venue';
import type { Place } from '../src/app/modules/model/place';
import { TestSurroundings } from '../src/app/modules/model/testing/test-surroundings';
import { Bench, figure, percentile } from './measure';

const ROUNDS = 20;
/** What people type, key by key. */
const TYPED = ['c', 'ca', 'caf', 'café', 'café ', 'café l', 'café leche', 'tortilla', 'vino blanco', 'qwerty'];

/**
 * How long a search for products takes in a venue of 3,000, so that the list can follow each key. The floor looks for
 * the same texts in the bare names.
 */
export const productSearch: Bench = async () => {
    const { tables, place: id } = demoVenue({ ...BIG_VENUE, size: 41 });
    const data = new TestSurroundings();
    const catalogue = ['PLACE', 'PRODUCT', 'CATEGORY', 'PRODUCTOPT'];
    data.Apply(...updateRows(tables).filter(({ table }) => catalogue.includes(table)));
    const place = data.Get<Place>('PLACE', String(id));
    const names = place.products.map(({ name }) => (name ?? '').toLowerCase());
    if (names.length < 3000) throw new Error(`only ${names.length} products`);
    const [searches, bare]: [number[], number[]] = [[], []];
    for (let round = 0; round < ROUNDS; round++) {
        for (const text of TYPED) {
            searches.push(timed(() => place.ProductSearch(text)));
            bare.push(timed(() => names.filter(name => name.includes(text))));
        }
    }
    return figure('product-search', 'ms', percentile(searches, 0.95), percentile(bare, 0.95));
};

function timed(work: () => unknown): number {
    const start = performance.now();
    work();
    return performance.now() - start;
}
