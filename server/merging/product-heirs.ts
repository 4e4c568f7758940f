import type { TableName } from '@wire/tables';
import type { Row, Store } from '../store/store';

/** What names products: the link, what holds it, and the options that it names as well. */
const LINKS = [
    ['OFFERPRODUCT', 'OFFER', 'offer', 'OFFERPRODUCTOPT'],
    ['EXTRAPRODUCT', 'EXTRA', 'extra', 'EXTRAPRODUCTOPT'],
    ['PRINTERPRODUCT', 'PRINTER', 'printer', 'PRINTERPRODUCTOPT'],
] as const;

const isLive = (row: Row | null): row is Row => row !== null && row.status !== 'DE';

/**
 * A product that is saved anew takes its offers, supplements and printers along, as far as its device knows of them. What
 * another device puts together at the same time still names the old record, and follows it here, whichever comes first.
 */
export function followProducts(changed: readonly { table: TableName; objid: string }[], store: Store): void {
    const named = changed.flatMap(({ table, objid }) => {
        if (table === 'PRODUCT') return objid;
        return LINKS.some(([link]) => link === table)
            ? ((store.get(table, objid)?.product as string | null) ?? [])
            : [];
    });
    for (const id of new Set(named)) {
        const product = store.get('PRODUCT', id);
        if (product?.status === 'DE') follow(product, store);
    }
}

/**
 * Whoever removes an empty group may not have heard of what somebody else is putting into it. Nobody could order that there:
 * it stands a level higher then.
 */
export function leaveGroups(changed: readonly { table: TableName; objid: string }[], store: Store): void {
    for (const { table, objid } of changed) {
        const product = table === 'PRODUCT' ? store.get(table, objid) : null;
        if (!product) continue;
        const inside = () => (product.isgroup === '1' ? store.find('PRODUCT', { parent: objid }).filter(isLive) : []);
        for (const item of isLive(product) ? [product] : inside()) {
            const parent = openGroup(item, store);
            if (parent !== item.parent) store.update('PRODUCT', item.objid, { parent });
        }
    }
}

/** The nearest group above that is still there. */
function openGroup({ parent }: Row, store: Store): string | null {
    const passed = new Set<string>();
    let group = store.get('PRODUCT', parent as string | null);
    while (group?.status === 'DE' && !passed.has(group.objid)) {
        passed.add(group.objid);
        group = store.get('PRODUCT', group.parent as string | null);
    }
    return group?.objid ?? null;
}

function follow(old: Row, store: Store): void {
    const found = LINKS.flatMap(([table, holder, by, options]) => {
        const links = store.find(table, { product: old.objid }).filter(isLive);
        const open = links.filter(link => isLive(store.get(holder, link[by] as string)));
        return open.map(({ objid }) => ({ table, objid, options }));
    });
    const heir = found.length > 0 && heirOf(old, store);
    if (!heir) return;
    const next = optionsOf(heir, store);
    for (const { table, objid, options } of found) {
        store.update(table, objid, { product: heir.objid });
        for (const { objid: chosen, prodopt } of store.find(options, { product: objid }).filter(isLive)) {
            const name = optionsOf(old, store).find(([, id]) => id === prodopt)?.[0];
            const same = next.find(([other]) => other === name)?.[1];
            store.update(options, chosen, same ? { prodopt: same } : { status: 'DE' });
        }
    }
}

function heirOf({ place, name, parent }: Row, store: Store): Row | null {
    const where = { place: place as string, name: name as string | null, parent: parent as string | null };
    const sold = store.find('PRODUCT', { ...where, status: ['AC', 'UN'] });
    return sold.findLast(({ isgroup }) => isgroup !== '1') ?? null;
}

/** The options of a product, each by its name and that of its category. */
function optionsOf({ objid }: Row, store: Store): readonly [name: string, id: string][] {
    return store.find('PRODUCTOPT', { product: objid }).map(({ objid: id, name, category }) => {
        return [JSON.stringify([store.get('CATEGORY', category as string)?.name, name]), id];
    });
}
