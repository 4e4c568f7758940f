/*
 * Checks how a ProductChoice follows conditions, availability, bounds and typed prices. sell()
 * turns a short description into rows for product 7 and returns helpers that speak of options by
 * name, so no test depends on an id. These come from a counter that runs on from test to test.
 */
import { beforeEach, expect, it } from 'vitest';
import type { Product } from '../product';
import { ProductChoice } from './product-choice';
import type { ProductOption } from '../product-option';
import { TestSurroundings } from '../testing/test-surroundings';

let data: TestSurroundings;
let ids = 0;

beforeEach(() => {
    data = new TestSurroundings();
    data.Apply({ table: 'PLACE', objid: '1', status: 'AC' });
});

interface Written {
    readonly type?: string;
    readonly bounds?: [fxmin: number, fxmax: number];
    /** Names with their prices; a name that ends with "-" can't be had. */
    readonly options: Readonly<Record<string, number>>;
    readonly when?: string;
    readonly sort?: number;
}

/** A product for 2.00 and its options by their names. */
function sell(categories: readonly Written[], flags = '00000') {
    // Option names must differ within a product, also between categories, since this map finds the
    // id by name alone.
    const known = new Map<string, string>();
    const rows = categories.map(({ type = 'SINGLE', bounds, options, when, sort = 0 }) => {
        const category = String(++ids);
        const names = Object.keys(options).map((name, at) => {
            const objid = String(++ids);
            known.set(name, objid);
            // Sorts the options against the order in which they are written, so a list that
            // ignores sort shows up: chips, salad is asked as "salad chips".
            const fields = { category, product: '7', price: String(options[name]), sort: String(-at) };
            data.Apply({ table: 'PRODUCTOPT', objid, status: name.endsWith('-') ? 'UN' : 'AC', ...fields });
            return objid;
        });
        const [fxmin, fxmax] = (bounds ?? []).map(String);
        return { when, row: { objid: category, product: '7', type, fxmin, fxmax, sort: String(sort), options: names } };
    });
    // A second pass, because a condition may name an option of a category that is written further
    // down, whose id isn't known before.
    for (const { when, row } of rows) {
        const depend = String(++ids);
        if (when) {
            data.Apply({ table: 'CATEGORYDEP', objid: depend, category: row.objid, productopt: known.get(when)! });
        }
        data.Apply({ table: 'CATEGORY', ...row, depends: when ? [depend] : [] });
    }
    const fixed = { place: '1', status: 'AC', isgroup: '0', generic: '0', flags };
    data.Apply({ table: 'PRODUCT', objid: '7', ...fixed, price: '2.00', categories: rows.map(({ row }) => row.objid) });
    const product = data.Get<Product>('PRODUCT', '7');
    const option = (name: string) => data.Get<ProductOption>('PRODUCTOPT', known.get(name)!);
    const nameOf = (option: ProductOption) => [...known].find(([, objid]) => objid === option.objid)![0];
    return {
        product,
        start: (...names: string[]) => new ProductChoice(product, names.map(option)),
        choose: (choice: ProductChoice, name: string, isChosen = true) =>
            choice.Choose(option(name).category!, option(name), isChosen),
        canChoose: (choice: ProductChoice, name: string) => choice.CanChoose(option(name).category!, option(name)),
        shown: (choice: ProductChoice) => ({
            asked: choice.Categories.map(category => choice.OptionsOf(category).map(nameOf).join(' ')),
            chosen: choice.Options.map(nameOf).join(' '),
            price: choice.IsComplete ? choice.PriceOf(null, null) : null,
        }),
    };
}

it('a chain of conditions closes in one step, whatever its order, and opens again with nothing chosen', () => {
    const dish = sell([
        { options: { blue: 1, mild: 0 }, when: 'sauce', sort: 3 },
        { options: { sauce: 0.5, dry: 0 }, when: 'chips', sort: 2 },
        { options: { chips: 0, salad: 0 }, sort: 1 },
    ]);
    const choice = dish.start('chips', 'sauce', 'blue');
    expect(dish.shown(choice)).toEqual({
        asked: ['salad chips', 'dry sauce', 'mild blue'],
        chosen: 'chips sauce blue',
        price: 3.5,
    });
    // Without chips the sauce category closes, and without sauce the one with blue. That takes
    // repeated passes: the first drops sauce, the next drops blue, and the price falls from 3.50
    // to 2.00.
    dish.choose(choice, 'salad');
    expect(dish.shown(choice)).toEqual({ asked: ['salad chips'], chosen: 'salad', price: 2 });
    // Sauce was forgotten, not hidden: its category is asked again and empty, so there is no price
    // yet.
    dish.choose(choice, 'chips');
    expect(dish.shown(choice)).toEqual({ asked: ['salad chips', 'dry sauce'], chosen: 'chips', price: null });
});

it('what can not be had is neither chosen nor charged, and is missing where one has to be chosen', () => {
    const dish = sell([
        { options: { 'rare-': 1, done: 0 } },
        { type: 'MULTIPLE', options: { 'bacon-': 1, cheese: 0.8 } },
    ]);
    const choice = dish.start('rare-', 'bacon-', 'cheese');
    expect(dish.shown(choice)).toEqual({ asked: ['done', 'cheese'], chosen: 'cheese', price: null });
    dish.choose(choice, 'done');
    expect(dish.shown(choice).price).toBe(2.8);
});

it('a category with bounds takes no more than its most, also when all were chosen in advance', () => {
    const dish = sell([{ type: 'FIXED', bounds: [1, 2], options: { a: 0.1, b: 0.2, c: -0.3 } }]);
    const choice = dish.start('a', 'b');
    // Both places are taken, so c has to wait. The chosen a and b still answer true, or nobody
    // could untick them.
    expect(['a', 'b', 'c'].map(name => dish.canChoose(choice, name))).toEqual([true, true, false]);
    dish.choose(choice, 'a', false);
    expect([dish.canChoose(choice, 'c'), dish.shown(choice).price]).toEqual([true, 2.2]);
    // Nothing is left where at least one is required, hence no price.
    dish.choose(choice, 'b', false);
    expect(dish.shown(choice).price).toBeNull();
});

it.each<[string, number | null, number | null, number]>([
    ['00000', 9, 500, 2.2],
    ['00010', 9.5, null, 9.7],
    ['00001', null, 333, 0.87],
    ['00011', 12, 333, 4.2],
])('with the flags %s, %s typed and %s grams, a unit costs %s', (flags, typed, grams, price) => {
    const dish = sell([{ options: { more: 0.2 } }], flags);
    // The fourth flag takes the typed price, the fifth charges by weight. 333 grams at 2.00 a kilo
    // is 0.666, rounded to 0.67 before the option's 0.20 is added: 0.87. The option's price isn't
    // weighed.
    expect(dish.start('more').PriceOf(typed, grams)).toBe(price);
});
