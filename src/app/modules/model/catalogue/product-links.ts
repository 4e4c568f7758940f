import type { Product } from '../product';
import type { ProductOption } from '../product-option';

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

/**
 * Whether two records stand for one product. Saving a product leaves the old record to the orders that were taken before:
 * one of the two is gone then, and the name tells.
 */
export function isSame(one: Product | null, other: Product | null): boolean {
    if (one === other || !one || !other) return one === other;
    const isReplaced = !one.IsValid || !other.IsValid;
    return isReplaced && Boolean(one.name) && one.name === other.name && one.parent === other.parent;
}

/** The record that has taken the place of a saved product, or null when the product is gone. */
export const successorOf = (old: Product): Product | null =>
    old.place?.products.find(other => other.IsValid && isSame(other, old)) ?? null;

/** What is on the menu now in place of a product that was ordered before. */
export const presentOf = (product: Product): Product | null => (product.IsValid ? product : successorOf(product));

/** The same with the options that were chosen; null when one of them is gone. */
export function presentChoice(
    ordered: Product,
    options: readonly (ProductOption | null)[],
): { readonly product: Product; readonly options: readonly ProductOption[] } | null {
    const product = presentOf(ordered);
    if (!product) return null;
    const map = product === ordered ? null : mapOptions(ordered, product);
    const chosen = options.flatMap(option => (option && map ? map.get(option) : option) ?? []);
    return chosen.length === options.length ? { product, options: chosen } : null;
}

/** Whether one more can be had with these options: another price by now does not mean that it has run out. */
export function canHaveAnother(ordered: Product, options: readonly (ProductOption | null)[]): boolean {
    const choice = presentChoice(ordered, options);
    if (!choice) return false;
    const { product } = choice;
    return product.IsVarious || (product.IsAvailable && choice.options.every(({ IsAvailable }) => IsAvailable));
}

/** The same for the options of a product. */
export function isSameOption(one: ProductOption | null, other: ProductOption | null): boolean {
    if (one === other || !one || !other) return one === other;
    return one.name === other.name && one.category?.name === other.category?.name && isSame(one.product, other.product);
}

/** Whether a list of products and groups takes in a product: itself, or a group above it. */
export function takesIn(list: readonly (Product | null)[], product: Product | null): boolean {
    if (!product) return false;
    return list.some(entry => isSame(entry, product) || (entry?.isgroup && product.IsChild(entry)));
}
