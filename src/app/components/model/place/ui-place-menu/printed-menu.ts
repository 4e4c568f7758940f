import type { Place } from '../../../../modules/model/place';
import type { Product } from '../../../../modules/model/product';

/** A group of the catalogue on the printed menu, with what of it is printed. */
export interface MenuGroup {
    /** None for what stands in no group. */
    readonly group: Product | null;
    readonly products: readonly Product[];
    readonly groups: readonly MenuGroup[];
}

const sorted = (items: readonly Product[]) => [...items].sort((one, other) => (one.sort ?? 0) - (other.sort ?? 0));

/** What the bar or the kitchen prepares, under its groups. Groups without any of it are left out. */
export function menuSection(place: Place, type: 'BAR' | 'KIT'): readonly MenuGroup[] {
    const printed = place.products.filter(({ IsPurchased, HidePdf }) => IsPurchased && !HidePdf);
    const groups = printed.filter(({ isgroup }) => isgroup);
    const items = printed.filter(item => !item.isgroup && item.type === type);
    const fill = (group: Product | null): MenuGroup[] => {
        const inside = sorted(groups.filter(({ parent }) => parent === group)).flatMap(fill);
        const products = sorted(items.filter(({ parent }) => parent === group));
        return products.length || inside.length ? [{ group, products, groups: inside }] : [];
    };
    // A group whose own group is not printed comes after the others.
    const loose = groups.filter(({ parent }) => parent && !groups.includes(parent)).reverse();
    return [null, ...loose].flatMap(fill);
}
