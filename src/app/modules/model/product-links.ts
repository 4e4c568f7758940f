import type { Product } from './product';
import type { ProductOption } from './product-option';

/** The options of a saved product's new record, by those of the record that it replaces. */
export type OptionMap = ReadonlyMap<ProductOption, ProductOption>;

/**
 * Which option of `next` stands for which of `old`. To be taken while `next` still is a copy of `old`; later only the
 * names tell.
 */
export function mapOptions(old: Product, next: Product): OptionMap {
    const map = new Map<ProductOption, ProductOption>();
    const options = next.categories.flatMap(category => category.options);
    for (const option of old.categories.flatMap(category => category.options)) {
        const copy = options.find(other => other.CopyOf === option);
        const named = (other: ProductOption) =>
            other.name === option.name && other.category?.name === option.category?.name;
        const match = copy ?? options.find(named);
        if (match) map.set(option, match);
    }
    return map;
}

/** Whether a list of products and groups takes in a product: itself, or a group above it. */
export function takesIn(list: readonly (Product | null)[], product: Product | null): boolean {
    if (!product) return false;
    return list.some(entry => entry !== null && (entry === product || (entry.isgroup && product.IsChild(entry))));
}
