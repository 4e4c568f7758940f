import type { CatalogueGroup } from '../../../../../modules/jobs/catalogue-file';
import type { Place } from '../../../../../modules/model/place';
import type { Product } from '../../../../../modules/model/product';
import { compareProducts } from '../../../../model/product/menu/product-levels';

/** The whole catalogue of a venue by its groups. */
export class CatalogueLevels {
    readonly products: readonly Product[];
    private readonly _children = new Map<Product | null, Product[]>([[null, []]]);

    constructor({ products }: Place) {
        this.products = products.filter(({ IsValid, IsVarious }) => IsValid && !IsVarious);
        for (const product of this.products) if (product.isgroup) this._children.set(product, []);
        for (const product of this.products) this._placeOf(product).push(product);
        for (const children of this._children.values()) children.sort(compareProducts);
    }

    Has(group: Product | null): boolean {
        return this._children.has(group);
    }

    Of(group: Product | null): readonly Product[] {
        return this._children.get(group) ?? [];
    }

    /** All groups that the venue keeps, each before those within it. */
    get Groups(): readonly CatalogueGroup[] {
        return this._under(null);
    }

    private _under(group: Product | null): readonly CatalogueGroup[] {
        const products = this.Of(group);
        const inner = products.filter(({ isgroup, IsPurchased }) => isgroup && IsPurchased);
        return [{ group, products }, ...inner.flatMap(product => this._under(product))];
    }

    /** What can be ordered under a group, at any depth. */
    CountUnder(group: Product | null): number {
        return this.products.filter(product => !product.isgroup && product.IsPurchased && product.IsChild(group))
            .length;
    }

    /** What lies in a group that has gone shows at the top: it must not be lost. */
    private _placeOf({ parent }: Product): Product[] {
        return this._children.get(parent) ?? this._children.get(null)!;
    }
}
