import type { Product } from '../product';
import { ProductChoice } from '../catalogue/product-choice';
import { sharedTime } from '../values/shared-clock';
import type { TicketProduct } from '../ticket-product';
import { optionsOf } from './cart-products';

const HOUR = 3600_000;

/** Whoever edits a product saves it anew, and orders of the old one are still under way. */
export function isOnMenu({ status, updated, IsInOpenGroup }: Product): boolean {
    const isSold = status === 'AC' || (status === 'DE' && sharedTime() - (updated?.getTime() ?? 0) < HOUR);
    return isSold && IsInOpenGroup;
}

/** Whether those who prepare a product take orders of guests now. */
export function isServed({ place, type }: Product): boolean {
    if (type === 'BAR') return place?.IsBarOpen ?? false;
    if (type === 'KIT') return place?.IsKitOpen ?? false;
    return place?.AcceptQR ?? false;
}

/** Whether a guest at a table can order a product now. */
export const canOrder = (product: Product): boolean => isOnMenu(product) && isServed(product);

/** Whether a unit can be had as it was chosen: each of its options, with all that the product asks to choose. */
export function canBeHad(item: TicketProduct): boolean {
    const { product, options } = item;
    if (!product || !isOnMenu(product)) return false;
    const choice = new ProductChoice(product, optionsOf(item));
    return choice.IsComplete && choice.Options.length === options.length;
}
