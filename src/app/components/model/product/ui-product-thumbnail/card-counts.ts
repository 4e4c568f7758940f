import { isSame, mapOptions } from '../../../../modules/model/catalogue/product-links';
import type { Place } from '../../../../modules/model/place';
import type { Product } from '../../../../modules/model/product';
import type { ItemWithOptions, ProductSelect } from '../../../../modules/model/product-select';
import type { Ticket } from '../../../../modules/model/ticket';
import type { TicketProduct } from '../../../../modules/model/ticket-product';
import type { AccessMode } from '../../../../modules/view-service';

/**
 * The units of an order that belong to a product or group. With `choice` only those of a ready-made choice or, without
 * one, those whose options were chosen one by one.
 */
export function unitsInCart(
    ticket: Ticket,
    product: Product,
    choice: { readonly direct: ProductSelect | null } | null = null,
): readonly TicketProduct[] {
    const units = ticket.products.filter(({ status }) => status !== 'DE');
    if (product.isgroup) return units.filter(unit => unit.product?.IsChild(product));
    const own = units.filter(unit => isSame(unit.product, product));
    if (!choice || !own.length) return own;
    const isChosen = (select: ProductSelect, unit: TicketProduct) => select.IsChosen(asOnMenu(unit, product));
    const { direct } = choice;
    if (direct) return own.filter(unit => isChosen(direct, unit));
    return own.filter(unit => unit.options.length && !product.selects.some(select => isChosen(select, unit)));
}

/** What was ordered before the product was saved anew has the options of its old record. */
function asOnMenu(unit: TicketProduct, product: Product): ItemWithOptions {
    if (unit.product === product) return unit;
    const now = mapOptions(unit.product!, product);
    return { options: unit.options.map(({ option }) => ({ option: (option && now.get(option)) ?? null })) };
}

type Counts = ReadonlyMap<Product, number>;

/** Counted once for all cards that are drawn together. */
const counted = new Map<Place, Counts>();

/** How many products a group holds that can be ordered by those who look at it. */
export function orderableIn(group: Product, access: AccessMode | null): number {
    const { place } = group;
    if (!place) return 0;
    let counts = counted.get(place);
    if (!counts) {
        counted.set(place, (counts = countOrderable(place, access)));
        queueMicrotask(() => counted.clear());
    }
    return counts.get(group) ?? 0;
}

function countOrderable(place: Place, access: AccessMode | null): Counts {
    const isHidden = ({ HideApp, HideWeb, IsGeneric }: Product) =>
        (access === 'GUEST' && (HideApp || IsGeneric)) || (access === 'DEVRY' && HideWeb);
    const counts = new Map<Product, number>();
    for (const product of place.products) {
        if (product.isgroup || !product.IsPurchased || isHidden(product)) continue;
        for (const group of product.ancestors) {
            // Nobody gets to what lies in a hidden group.
            if (isHidden(group)) break;
            counts.set(group, (counts.get(group) ?? 0) + 1);
        }
    }
    return counts;
}
