import type { Product } from '../product';

const SEPARATORS = /[|/ .:,;\n\t\-_]+/;
const PLAIN: Readonly<Record<string, string>> = {
    á: 'a',
    à: 'a',
    ä: 'a',
    é: 'e',
    è: 'e',
    ë: 'e',
    í: 'i',
    ì: 'i',
    ï: 'i',
    ó: 'o',
    ò: 'o',
    ö: 'o',
    ú: 'u',
    ù: 'u',
    ü: 'u',
};
/** Below this length a typed word says little, and scores half. */
const SHORT_WORD = 4;
const LEAST_SHORT_SCORE = 35;

/** The words of each product, with the text that they were read from: people search at each key that they type. */
const KNOWN = new WeakMap<Product, { readonly text: string; readonly words: readonly string[] }>();

function wordsOf(text: string): string[] {
    const folded = text.toLowerCase().replace(/[áàäéèëíìïóòöúùü]/g, letter => PLAIN[letter]);
    return folded.split(SEPARATORS).filter(Boolean);
}

/** Finds products by parts of their words, and of those of their options and groups. */
export class searchTool {
    /** The words of each group, which all its products share. */
    private readonly _groups = new Map<Product, readonly string[]>();

    /** The products that score above `threshold`, best first. Groups are never hits. */
    doSearch(text: string, products: readonly Product[], threshold = 0): readonly Product[] {
        const typed = wordsOf(text);
        if (!typed.length) return [];
        return products
            .filter(product => !product.isgroup)
            .map(product => ({ product, score: this._score(typed, product) }))
            .filter(({ score }) => score > threshold)
            .sort((one, other) => other.score - one.score)
            .map(({ product }) => product);
    }

    private _score(typed: readonly string[], product: Product): number {
        let best = 0;
        const words = [this._ownWords(product), this._groupWords(product.parent)];
        for (const list of words) {
            for (const word of list) for (const part of typed) best = Math.max(best, this._is_similar_word(part, word));
        }
        return best;
    }

    private _is_similar_word(typed: string, word: string): number {
        if (typed.length > word.length || !word.includes(typed)) return 0;
        const score = (100 * typed.length) / word.length;
        return typed.length < SHORT_WORD ? Math.max(score / 2, LEAST_SHORT_SCORE) : score;
    }

    private _ownWords(product: Product): readonly string[] {
        let text = `${product.name ?? ''}/${product.description ?? ''}`;
        for (const { options } of product.categories) for (const { name } of options) text += `;${name ?? ''}`;
        const known = KNOWN.get(product);
        if (known?.text === text) return known.words;
        const words = wordsOf(text);
        KNOWN.set(product, { text, words });
        return words;
    }

    private _groupWords(group: Product | null): readonly string[] {
        if (!group) return [];
        const known = this._groups.get(group);
        if (known) return known;
        // Before its parent's words are asked for, so that groups in a circle come to an end.
        this._groups.set(group, []);
        const words = [...this._ownWords(group), ...this._groupWords(group.parent)];
        this._groups.set(group, words);
        return words;
    }
}
