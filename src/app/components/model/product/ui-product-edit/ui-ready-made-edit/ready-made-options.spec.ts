/*
 * Follows one ready-made choice through `ReadyMadeOptions`: a dish at 8 with sides at 1, 2 and 4,
 * and a sauce at 0.50 that is asked only with the first side.
 */
import { expect, it } from 'vitest';
import { ProductSelect } from '../../../../../modules/model/product-select';
import { openBar } from '../../../../../modules/model/testing/test-bar';
import { ReadyMadeOptions } from './ready-made-options';

it('takes no more than its most, keeps what has run out, and drops what is no longer asked', () => {
    const bar = openBar();
    const dish = bar.sell(8, 1, 2, 4);
    const [sides] = dish.categories;
    const [chips, salad, rice] = sides.options;
    for (const option of sides.options) option.name = String(option.price);
    Object.assign(sides, { type: 'FIXED', fxmin: 1, fxmax: 2 });
    bar.data.Apply({ table: 'PRODUCTOPT', objid: '900', category: '901', status: 'AC', name: 'Hot', price: '0.50' });
    bar.data.Apply({ table: 'CATEGORYDEP', objid: '902', category: '901', productopt: chips.objid });
    const sauce = { product: dish.objid, type: 'SINGLE', options: ['900'], depends: ['902'], sort: '1' };
    bar.data.Apply({ table: 'CATEGORY', objid: '901', ...sauce });
    dish.AddCategory(bar.data.Get('CATEGORY', '901'));
    const select = new ProductSelect(null, bar.data);
    select.AddSelection(rice);
    // Runs out after it was selected, which is the case the first expectation is about.
    rice.available = false;

    const choice = new ReadyMadeOptions(dish, select);
    // The price still includes the side that has run out: 8 + 4 = 12.
    expect([choice.Options, choice.IsComplete, choice.Price]).toEqual([[rice], true, 12]);
    choice.Choose(sides, chips);
    // The first side brings up the sauce, still unanswered. Another side fits, as only one
    // available side counts towards the most of 2.
    expect([choice.IsComplete, choice.CanChoose(sides, salad)]).toEqual([false, true]);
    const [hot] = dish.categories[1].options;
    choice.Choose(dish.categories[1], hot);
    // 8 + 4 + 1 + 0.5 = 13.5.
    expect([choice.IsComplete, choice.Price]).toEqual([true, 13.5]);
    choice.Choose(sides, chips);
    expect([choice.Options, choice.Price]).toEqual([[rice], 12]);
});
