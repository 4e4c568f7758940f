/*
 * Each extra of a menu becomes one EXTRA row, whose id then ties its period, table and product
 * rows to it, so that row has to come first. Products are looked up by name in the catalogue, and
 * their options hang from the product link, not from the extra.
 */
import { idOf, type Catalogue } from './catalogue';
import type { Menu } from './menu';
import { euros, type DemoRows } from './rows';
import type { Extra, Table } from './venue';

/** Writes the table supplements with the tables, products and hours that they are for. */
export function writeExtras(
    rows: DemoRows,
    place: number,
    menu: Menu,
    catalogue: Catalogue,
    tables: readonly Table[],
    at: number,
): Extra[] {
    return menu.extras.map(extra => {
        const { name, description, type, price, area, items = [], periods = [] } = extra;
        // No periods means the whole day and no items means every product. An ITEMPCNT price of 10
        // is stored as "10", without passing through euros.
        const id = rows.add('EXTRA', at, {
            status: 'AC',
            place,
            name,
            description,
            type,
            allday: periods.length === 0,
            allprd: items.length === 0,
            price: type === 'ITEMPCNT' ? String(price) : euros(price),
        });
        for (const period of periods)
            rows.add('EXTRAPERIOD', at, { extra: id, status: 'AC', timezone: -60, ...period });
        for (const table of tables) {
            if (table.area === area) rows.add('EXTRATABLE', at, { status: 'AC', extra: id, qrcode: table.id });
        }
        const ids = items.map(item => idOf(catalogue.byName, item));
        for (const product of ids) {
            const link = rows.add('EXTRAPRODUCT', at, { status: 'AC', extra: id, product });
            for (const option of optionsBelow(catalogue, product)) {
                rows.add('EXTRAPRODUCTOPT', at, { status: 'AC', product: link, prodopt: option });
            }
        }
        // For a group the set holds the id of the group, not those of its products.
        return { id, extra, items: new Set(ids) };
    });
}

/**
 * Matches the entry itself and its direct children, so the id of a single product works as well as
 * that of a group.
 */
function optionsBelow(catalogue: Catalogue, group: number): number[] {
    const products = catalogue.products.filter(({ id, group: parent }) => id === group || parent === group);
    return products.flatMap(({ categories }) => categories.flatMap(({ options }) => options.map(({ id }) => id)));
}
