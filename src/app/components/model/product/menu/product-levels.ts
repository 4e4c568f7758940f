import { compareTexts } from '../../../../modules/common/compare-texts';
import { inOrder } from '../../../../modules/model/catalogue/in-order';
import type { Place } from '../../../../modules/model/place';
import type { Product } from '../../../../modules/model/product';
import type { ProductSelect } from '../../../../modules/model/product-select';

/** Products as their house has sorted them; templates and then items of the shared catalogue follow, by their names. */
export function compareProducts(one: Product, other: Product): number {
    const kind = ({ IsCatalog, IsGeneric }: Product) => (IsCatalog ? 2 : IsGeneric ? 1 : 0);
    return kind(one) - kind(other) || (kind(one) ? compareTexts(one.name, other.name) : one.sort - other.sort);
}

/** What somebody chooses from at one place of the menu: the top, a group, or a product with ready-made choices. */
export interface Level {
    readonly parent: Product | null;
    readonly products: readonly Product[];
    readonly directs: readonly ProductSelect[];
}

/** The menu of a venue as somebody walks through it. */
export class ProductLevels {
    private readonly _children = new Map<Product | null, Product[]>([[null, []]]);

    constructor(place: Place | null, isOffered: (product: Product) => boolean = () => true) {
        const products = (place?.products ?? []).filter(product => {
            const { IsValid, IsVarious, IsCatalog } = product;
            return IsValid && !IsVarious && !IsCatalog && isOffered(product);
        });
        for (const product of products) if (product.isgroup) this._children.set(product, []);
        for (const product of products) this._children.get(product.parent)?.push(product);
        for (const children of this._children.values()) children.sort(compareProducts);
    }

    get IsEmpty(): boolean {
        return [...this._children.values()].every(children => !children.length);
    }

    /** Null when there is nothing to choose from any longer. */
    Open(parent: Product | null): Level | null {
        const products = this._children.get(parent);
        if (products) return { parent, products, directs: [] };
        if (!parent?.IsValid || !parent.HasDirects || !this._children.get(parent.parent)?.includes(parent)) return null;
        const directs = parent.directs.filter(direct => direct.IsValid && direct.IsAvailable && direct.IsCompleted);
        return { parent, products: [], directs: inOrder(directs) };
    }
}
