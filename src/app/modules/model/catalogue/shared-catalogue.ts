import type { Place } from '../place';
import type { Product } from '../product';

/**
 * Puts the items of the shared catalogue in order after products were added or removed. What another device has made the
 * venue's own is no longer there to take, what it has removed is there again, and what lies in a group follows the group
 * that stands for it now.
 */
export function settleCatalogue(place: Place): void {
    for (const gone of place.products) {
        if (gone.IsValid || !gone.Catalog) continue;
        place.AddProduct(gone.Catalog);
        gone.Catalog = null;
    }
    const items = place.products.filter(({ IsCatalog }) => IsCatalog);
    if (!items.length) return;
    const standing = new Map<string | null, Product>(items.map(item => [item.ctgref, item]));
    for (const own of place.products) {
        const item = !own.IsCatalog && own.IsValid && own.ctgref && standing.get(own.ctgref);
        if (!item) continue;
        standing.set(own.ctgref, own);
        if (!item.IsCatalog) continue;
        own.Catalog = item;
        place.DelProduct(item);
    }
    for (const item of items) {
        const group = item.parent && standing.get(item.parent.ctgref);
        // No change of the item's own, which would make it the venue's.
        if (group && group !== item.parent) item.SetChild('parent', group);
    }
}
