/*
 * Turns a menu into rows and returns the same menu as objects that carry the new ids, for the code
 * that makes orders and extras from it. Products and groups come first, then a lookup from names
 * to ids, and last the offers, which name their products, groups and options as text. A product or
 * group that the lookup lacks throws. Rows get prices through `euros`, while the returned objects
 * keep the menu's plain numbers.
 */
import type { Menu, MenuCategory, MenuItem, MenuPeriod } from './menu';
import { euros, type DemoRows } from './rows';

/**
 * `id` is a PRODUCTOPT row, and `price` is what the option adds to that of the product, 0 for one
 * that the menu gives as bare text.
 */
export interface Choice {
    readonly id: number;
    readonly name: string;
    readonly price: number;
}

/**
 * `least` and `most` are 0 where the menu gives none; in the rows, only a `FIXED` category gets
 * them, as `fxmin` and `fxmax`.
 */
export interface Category {
    readonly type: MenuCategory['type'];
    readonly least: number;
    readonly most: number;
    readonly options: readonly Choice[];
    /** Ids of the options that open this category; none when it is always open. */
    readonly when: readonly number[];
}

export interface Product {
    readonly id: number;
    readonly item: MenuItem;
    readonly group: number | null;
    readonly categories: readonly Category[];
}

export interface Offer {
    readonly id: number;
    readonly isMenu: boolean;
    readonly price: number;
    readonly periods: readonly MenuPeriod[];
    /** Ids of products and groups, one set for each course. */
    readonly courses: readonly ReadonlySet<number>[];
    /**
     * Ids of the options that the offer's `included` names, whichever product they belong to.
     */
    readonly included: ReadonlySet<number>;
}

export interface Catalogue {
    readonly products: readonly Product[];
    readonly offers: readonly Offer[];
    /** Ids of products and groups by name. */
    readonly byName: ReadonlyMap<string, number>;
}

/** Writes a venue's products, options, ready-made choices and offers. `copies` repeats the menu to make a very long one. */
export function writeCatalogue(rows: DemoRows, place: number, menu: Menu, at: number, copies: number): Catalogue {
    const products: Product[] = [];
    const byName = new Map<string, number>();
    for (let copy = 0; copy < copies; copy++) {
        // The first copy lies at the top level. Each further one gets a group of its own: with 3
        // copies there are also `Carta 2` and `Carta 3`, sorted at 101 and 102.
        const section =
            copy > 0 ? writeGroup(rows, place, `Carta ${copy + 1}`, 'menu', 'KIT', null, copy + 100, at) : null;
        const name = (text: string): string => (copy > 0 ? `${text} ${copy + 1}` : text);
        // Moves codes by 1000 for each copy, so code 12 becomes 2012 in the third. They stay
        // distinct as long as the menu's own codes lie below 1000.
        const renamed = (item: MenuItem): MenuItem => ({
            ...item,
            name: name(item.name),
            code: item.code + 1000 * copy,
            readyMade: item.readyMade?.map(choice => ({ ...choice, code: choice.code + 1000 * copy })),
        });
        menu.groups.forEach(({ name: title, photo, type, items }, sort) => {
            const group = writeGroup(rows, place, name(title), photo, type, section, sort, at);
            if (copy === 0) byName.set(title, group);
            items.forEach((item, index) => {
                products.push(writeProduct(rows, place, renamed(item), item.type ?? type, group, index, at));
            });
        });
        menu.items.forEach((item, index) => {
            // Counts on from the groups, which share the level: behind 5 groups the first single
            // item gets 5.
            const sort = menu.groups.length + index;
            products.push(writeProduct(rows, place, renamed(item), item.type ?? 'BAR', section, sort, at));
        });
    }
    // The first holder of a name keeps it, so a group wins over a product of the same name, and
    // the first product over later ones.
    for (const { id, item } of products) if (!byName.has(item.name)) byName.set(item.name, id);
    const options = products.flatMap(({ categories }) => categories.flatMap(category => category.options));
    const offers = menu.offers.map(({ name, description, price, photo, isMenu, periods, courses, included = [] }) => {
        const id = rows.add('OFFER', at, {
            status: 'AC',
            place,
            name,
            description,
            price: euros(price),
            photo: `${photo}.webp`,
            ismenu: isMenu,
            allday: periods.length === 0,
        });
        for (const period of periods)
            rows.add('OFFERPERIOD', at, { offer: id, status: 'AC', timezone: -60, ...period });
        // One name can stand for many options, as several products and all copies can have it;
        // each of them counts.
        const free = options.filter(option => included.includes(option.name)).map(option => option.id);
        const sets = courses.map((course, grouped) => {
            const ids = course.map(entry => idOf(byName, entry));
            for (const product of ids) {
                const link = rows.add('OFFERPRODUCT', at, { status: 'AC', offer: id, product, grouped });
                // A group isn't among `products`, so an offer that names one gets no option rows
                // for it.
                const own = products.find(entry => entry.id === product)?.categories ?? [];
                for (const option of own.flatMap(category => category.options).filter(({ id }) => free.includes(id))) {
                    rows.add('OFFERPRODUCTOPT', at, { status: 'AC', product: link, prodopt: option.id });
                }
            }
            return new Set(ids);
        });
        return { id, isMenu, price, periods, courses: sets, included: new Set(free) };
    });
    return { products, offers, byName };
}

export function idOf(byName: ReadonlyMap<string, number>, name: string): number {
    const id = byName.get(name);
    if (!id) throw new Error(`The menu has no ${name}`);
    return id;
}

/**
 * A group is a PRODUCT row too, so its id can't clash with that of a product, and both `parent`
 * and a course of an offer can name it.
 */
function writeGroup(
    rows: DemoRows,
    place: number,
    name: string,
    photo: string,
    type: string,
    parent: number | null,
    sort: number,
    at: number,
): number {
    const fixed = { status: 'AC', isgroup: true, generic: false, flags: '00000' };
    return rows.add('PRODUCT', at, { ...fixed, place, name, photo: `${photo}.webp`, type, parent, sort });
}

function writeProduct(
    rows: DemoRows,
    place: number,
    item: MenuItem,
    type: string,
    group: number | null,
    sort: number,
    at: number,
): Product {
    const { name, description, photo, price, hidden = false, weighed = false } = item;
    // One digit for each mark: hidden three times, without a price, weighed. A weighed product
    // with a price gives `00001`, a hidden one with a price that isn't weighed `11100`.
    const flags = [hidden, hidden, hidden, price === null, weighed].map(Number).join('');
    const product = rows.add('PRODUCT', at, {
        status: item.unavailable ? 'UN' : 'AC',
        place,
        name,
        code: String(item.code),
        description,
        flags,
        sort,
        price: price === null ? null : euros(price),
        photo: photo && `${photo}.webp`,
        isgroup: false,
        generic: false,
        type,
        parent: group,
    });
    // Option ids by title, filled while the categories are written. `when` can therefore name
    // options of earlier categories or its own, but a later one throws; of two equal titles the
    // later id counts.
    const known = new Map<string, number>();
    const categories = (item.categories ?? []).map((category, index): Category => {
        const { least = 0, most = 0, when = [] } = category;
        const bounds = category.type === 'FIXED' ? { fxmin: least, fxmax: most } : {};
        const values = { product, name: category.name, sort: index, type: category.type, ...bounds };
        const id = rows.add('CATEGORY', at, values);
        const options = category.options.map((option, place): Choice => {
            const [title, more] = typeof option === 'string' ? [option, 0] : option;
            const values = { status: 'AC', product, category: id, catalog: false, name: title, price: euros(more) };
            const choice = rows.add('PRODUCTOPT', at, { ...values, sort: place });
            known.set(title, choice);
            return { id: choice, name: title, price: more };
        });
        const opened = when.map(title => idOf(known, title));
        for (const productopt of opened) rows.add('CATEGORYDEP', at, { category: id, productopt });
        return { type: category.type, least, most, options, when: opened };
    });
    // Comes after all categories, as a ready-made choice can name an option from any of them.
    (item.readyMade ?? []).forEach((choice, index) => {
        const values = { product, name: choice.name, code: String(choice.code) };
        const preselect = rows.add('PRESELECT', at, { ...values, sort: index, photo: photo && `${photo}.webp` });
        for (const option of choice.options) {
            rows.add('PRESELECTOPT', at, { status: 'AC', preselect, prodopt: idOf(known, option) });
        }
    });
    return { id: product, item, group, categories };
}
