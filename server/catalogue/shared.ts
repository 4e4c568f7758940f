/** A product or group of the shared catalogue. Keys without a value are left out, for devices take a null as it is. */
export interface SharedEntry {
    /**
     * Groups carry a plain word, as `cervezas`; their products add a place in the list, as
     * `cervezas-2` for Clara. A product put into the middle shifts the refs of all that follow it
     * in its group.
     */
    readonly ref: string;
    readonly name: string;
    readonly description?: string;
    /**
     * A file name with its ending. `group` and `items` add `.webp`, while entries written out in
     * full carry it themselves.
     */
    readonly photo?: string;
    readonly isgroup?: boolean;
    readonly type: 'BAR' | 'KIT';
    /**
     * The `ref` of the group that holds the product; groups have none here.
     */
    readonly parent?: string;
    readonly categories?: readonly SharedCategory[];
    readonly selects?: readonly {
        readonly name: string;
        readonly photo?: string;
        /**
         * Refs of options in the entry's own categories, not names: `leche-1` and `cafe-1` are
         * Entera and Descafeinado. The translation passes them by, as they stand under no `name`
         * key.
         */
        readonly options: readonly string[];
    }[];
}

interface SharedCategory {
    readonly name: string;
    readonly type: 'SINGLE' | 'MULTIPLE' | 'FIXED';
    readonly fixed?: readonly [number, number];
    readonly options: readonly { readonly ref: string; readonly name: string }[];
    /**
     * Refs of options in another category of the same product: Con el té lists `sabor-3` and
     * `sabor-4`, which are Té verde and Té negro.
     */
    readonly depends?: readonly string[];
}

/**
 * Numbers the options from 1 in the order given: `choices('leche', 'Entera', 'Semidesnatada')`
 * gives `leche-1` and `leche-2`. The lists in `depends` and `selects` name these refs as plain
 * text, so another order here would make them point at other options without any error.
 */
const choices = (product: string, ...names: string[]): { ref: string; name: string }[] =>
    names.map((name, index) => ({ ref: `${product}-${index + 1}`, name }));

/**
 * The `ref` must be the very text that the products give as their parent; nothing checks that the
 * two agree.
 */
const group = (ref: string, name: string, photo: string, type: 'BAR' | 'KIT'): SharedEntry => ({
    ref,
    name,
    photo: `${photo}.webp`,
    isgroup: true,
    type,
});

/**
 * Turns pairs of name and photo into products: the second pair of `raciones` becomes `raciones-2`,
 * Croquetas, with `croquettes.webp`. Counting starts anew with each call, so a second call for the
 * same parent would repeat its refs.
 */
const items = (parent: string, type: 'BAR' | 'KIT', ...list: readonly [string, string][]): SharedEntry[] =>
    list.map(([name, photo], index) => ({ ref: `${parent}-${index + 1}`, name, photo: `${photo}.webp`, type, parent }));

/**
 * Takes the product's ref so that the options of two drinks differ: Cola, `refrescos-1`, gets
 * `refrescos-1-gusto-1` for Con hielo.
 */
const ice = (ref: string): SharedCategory => ({
    name: 'Al gusto',
    type: 'MULTIPLE',
    options: choices(`${ref}-gusto`, 'Con hielo', 'Con limón'),
});

/** Products that most bars sell, for venues that would rather choose than type. Groups stand before their products. */
const SPANISH: readonly SharedEntry[] = [
    group('cervezas', 'Cervezas', 'beer', 'BAR'),
    ...items(
        'cervezas',
        'BAR',
        ['Caña', 'beer'],
        ['Clara', 'beer-lemon'],
        ['Tercio', 'beer'],
        ['Cerveza sin alcohol', 'beer-pale'],
    ),
    group('vinos', 'Vinos', 'wine-red', 'BAR'),
    ...items(
        'vinos',
        'BAR',
        ['Copa de tinto', 'wine-red'],
        ['Copa de blanco', 'wine-white'],
        ['Copa de rosado', 'wine-rose'],
    ),
    group('refrescos', 'Refrescos', 'soda-orange', 'BAR'),
    ...items(
        'refrescos',
        'BAR',
        ['Cola', 'soda-cola'],
        ['Naranja', 'soda-orange'],
        ['Limón', 'soda-lemon'],
        ['Tónica', 'soda-tonic'],
    ).map(entry => ({ ...entry, categories: [ice(entry.ref)] })),
    group('cafes', 'Cafés', 'coffee-milk', 'BAR'),
    {
        ref: 'cafes-1',
        name: 'Café con leche',
        photo: 'coffee-milk.webp',
        type: 'BAR',
        parent: 'cafes',
        categories: [
            {
                name: 'Leche',
                type: 'SINGLE',
                options: choices('leche', 'Entera', 'Semidesnatada', 'Sin lactosa', 'Avena'),
            },
            { name: 'Café', type: 'MULTIPLE', options: choices('cafe', 'Descafeinado', 'Con hielo') },
        ],
        selects: [{ name: 'Descafeinado con leche', photo: 'coffee-milk.webp', options: ['leche-1', 'cafe-1'] }],
    },
    {
        ref: 'cafes-2',
        name: 'Infusión',
        photo: 'coffee-tea.webp',
        type: 'BAR',
        parent: 'cafes',
        categories: [
            {
                name: 'Sabor',
                type: 'SINGLE',
                options: choices('sabor', 'Manzanilla', 'Poleo menta', 'Té verde', 'Té negro'),
            },
            {
                name: 'Con el té',
                type: 'MULTIPLE',
                options: choices('te', 'Leche', 'Limón'),
                depends: ['sabor-3', 'sabor-4'],
            },
        ],
    },
    group('raciones', 'Raciones', 'calamari', 'KIT'),
    ...items(
        'raciones',
        'KIT',
        ['Patatas bravas', 'bravas'],
        ['Croquetas', 'croquettes'],
        ['Calamares', 'calamari'],
        ['Tortilla de patatas', 'tortilla'],
        ['Ensalada mixta', 'salad'],
    ),
    group('postres', 'Postres', 'cheesecake', 'KIT'),
    ...items('postres', 'KIT', ['Flan', 'flan'], ['Tarta de queso', 'cheesecake'], ['Tarta de manzana', 'cake-apple']),
];

/** All names above. */
const NAMES: Readonly<Record<string, string>> = {
    Cervezas: 'Beers',
    Caña: 'Small beer',
    Clara: 'Shandy',
    Tercio: 'Bottled beer',
    'Cerveza sin alcohol': 'Alcohol-free beer',
    Vinos: 'Wines',
    'Copa de tinto': 'Glass of red',
    'Copa de blanco': 'Glass of white',
    'Copa de rosado': 'Glass of rosé',
    Refrescos: 'Soft drinks',
    Cola: 'Cola',
    Naranja: 'Orange',
    Limón: 'Lemon',
    Tónica: 'Tonic water',
    'Al gusto': 'To taste',
    'Con hielo': 'With ice',
    'Con limón': 'With lemon',
    Cafés: 'Coffee and tea',
    'Café con leche': 'White coffee',
    Leche: 'Milk',
    Entera: 'Whole',
    Semidesnatada: 'Semi-skimmed',
    'Sin lactosa': 'Lactose-free',
    Avena: 'Oat',
    Café: 'Coffee',
    Descafeinado: 'Decaffeinated',
    'Descafeinado con leche': 'White decaffeinated coffee',
    Infusión: 'Tea',
    Sabor: 'Flavour',
    Manzanilla: 'Camomile',
    'Poleo menta': 'Mint',
    'Té verde': 'Green tea',
    'Té negro': 'Black tea',
    'Con el té': 'With the tea',
    Raciones: 'Dishes to share',
    'Patatas bravas': 'Spicy potatoes',
    Croquetas: 'Croquettes',
    Calamares: 'Fried squid',
    'Tortilla de patatas': 'Spanish omelette',
    'Ensalada mixta': 'Mixed salad',
    Postres: 'Desserts',
    Flan: 'Crème caramel',
    'Tarta de queso': 'Cheesecake',
    'Tarta de manzana': 'Apple tart',
};

/**
 * `JSON.parse` calls this for each key at any depth, so categories and options are translated too,
 * while refs and photos stay the same in both languages. It works on a fresh copy, which leaves
 * the Spanish list as it was. A name that `NAMES` lacks gives undefined, and `JSON.parse` then
 * drops that `name` without an error.
 */
const inEnglish = (key: string, value: unknown) => (key === 'name' ? NAMES[String(value)] : value);

/** The catalogue in each language. */
export const SHARED_CATALOGUE = { ES: SPANISH, EN: JSON.parse(JSON.stringify(SPANISH), inEnglish) as typeof SPANISH };
