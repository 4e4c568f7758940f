/*
 * Orders units of two records of one product, then checks how many belong to the newer one in
 * total, to its ready-made choice, and to none. Both records carry the same product and option
 * names.
 */
import { expect, it } from 'vitest';
import { ProductSelect } from '../../../../modules/model/product-select';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { unitsInCart } from './card-counts';

it('a card counts what was ordered before its product was saved anew, also for its ready-made choices', () => {
    const bar = openBar();
    const [old, now] = [bar.sell(2, 0.5, 0.4), bar.sell(3, 0.5, 0.4)];
    for (const product of [old, now]) {
        product.name = 'Latte';
        product.categories[0].options.forEach((option, at) => (option.name = ['Soya', 'Oat'][at]));
        bar.place.AddProduct(product);
    }
    const direct = new ProductSelect(null, bar.data);
    direct.AddSelection(now.categories[0].options[1]);
    now.AddSelect(direct);
    const [soya, oat] = old.categories[0].options;
    const ticket = bar.order([old, soya], [old, oat], [now, now.categories[0].options[1]]);
    old.status = 'DE';
    const counts = [null, { direct }, { direct: null }].map(choice => unitsInCart(ticket, now, choice).length);
    // All three units; the two with Oat, one from each record; and the one with Soya.
    expect(counts).toEqual([3, 2, 1]);
});
