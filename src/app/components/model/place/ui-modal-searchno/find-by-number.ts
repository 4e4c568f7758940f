/*
 * Narrows a venue's products or tables to those whose code starts with the typed text, and singles
 * out the one whose code equals it. Both exported functions first drop what may not be offered,
 * then share find, and sort a copy of its matches.
 */
import { compareTexts } from '../../../../modules/common/compare-texts';
import type { Place } from '../../../../modules/model/place';
import type { Product } from '../../../../modules/model/product';
import type { ProductSelect } from '../../../../modules/model/product-select';
import { type QrCode, byNumber } from '../../../../modules/model/qr-code';

export interface Found<Item> {
    readonly matches: readonly Item[];
    /** The one item that is meant by the whole text. */
    readonly exact: Item | null;
}

/** Codes are texts: "012" is another one than "12". */
function find<Item>(items: readonly Item[], codeOf: (item: Item) => string | null, text: string | null): Found<Item> {
    // Every text starts with an empty one, so without this line an empty field would list
    // everything.
    if (!text) return { matches: [], exact: null };
    // Two items with the same code leave exact null, since the text cannot tell which is meant.
    // With codes 1, 12 and 13, "1" matches all three and 1 is exact.
    const exact = items.filter(item => codeOf(item) === text.trim());
    return {
        matches: items.filter(item => codeOf(item)?.startsWith(text)),
        exact: exact.length === 1 ? exact[0] : null,
    };
}

/** Products, also those that are sold out, and ready-made choices that can be ordered now. */
export function findProducts({ products }: Place, text: string | null): Found<Product | ProductSelect> {
    const sold = products.filter(product => product.IsValid && product.IsPurchased);
    const items = sold.flatMap(product => [
        product,
        ...product.directs.filter(select => select.IsValid && select.IsAvailable),
    ]);
    const { matches, exact } = find(items, ({ code }) => code, text);
    return { matches: [...matches].sort((one, other) => compareTexts(one.code, other.code)), exact };
}

export function findTables({ tables }: Place, text: string | null): Found<QrCode> {
    const valid = tables.filter(({ IsValid }) => IsValid);
    const { matches, exact } = find(valid, ({ number }) => number, text);
    return { matches: [...matches].sort(byNumber), exact };
}
