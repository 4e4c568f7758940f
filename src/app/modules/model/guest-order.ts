import type { Product } from './product';
import type { ProductOption } from './product-option';
import type { TicketProduct } from './ticket-product';

const HOUR = 3600_000;

/** Whoever edits a product saves it anew, and orders of the old one are still under way. */
function isOnMenu({ status, updated }: Product | ProductOption): boolean {
    return status === 'AC' || (status === 'DE' && Date.now() - (updated?.getTime() ?? 0) < HOUR);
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
export function canBeHad({ product, options }: TicketProduct): boolean {
    if (!product || !isOnMenu(product)) return false;
    const chosen = new Set(options.map(({ option }) => option));
    const isOffered = (option: ProductOption | null) =>
        option !== null &&
        isOnMenu(option) &&
        product.categories.some(category => category.options.includes(option) && category.IsOffered(chosen as never));
    if (chosen.size < options.length || ![...chosen].every(isOffered)) return false;
    return product.categories.every(category => category.IsFilled(chosen as ReadonlySet<ProductOption>));
}
