import type { Product } from '../../../../modules/model/product';
import type { ProductSelect } from '../../../../modules/model/product-select';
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
    const own = units.filter(unit => unit.product === product);
    if (!choice || !own.length) return own;
    const { direct } = choice;
    if (direct) return own.filter(unit => direct.IsChosen(unit));
    return own.filter(unit => unit.options.length && !product.selects.some(select => select.IsChosen(unit)));
}

/** How many products a group holds that can be ordered by those who look at it. */
export function orderableIn(group: Product, access: AccessMode | null): number {
    const isHidden = (product: Product) =>
        (access === 'GUEST' && product.HideApp) || (access === 'DEVRY' && product.HideWeb);
    const products = group.place?.products ?? [];
    return products.filter(product => {
        return !product.isgroup && product.IsPurchased && product.IsChild(group) && !isHidden(product);
    }).length;
}
