import { uuidv4 } from '@wire/uuid';
import type { KeyValues } from './key-values';
import type { Pages } from './open-pages';

/**
 * The keys of a list that each page of a browser keeps for itself: two pages that wrote the same one would wipe each
 * other's entries. What a page has left behind goes to the next that opens.
 */
export class PageKeys {
    private _keys: Promise<string[]> | null = null;

    constructor(
        private readonly _values: KeyValues,
        private readonly _pages: Pages | null,
        private readonly _name: string,
    ) {}

    /** The keys that no other page uses, from now on until this one ends. This page writes to the first. */
    Claim(): Promise<string[]> {
        return (this._keys ??= this._claim(this._pages));
    }

    /** The keys that other pages have left behind since then. They are this page's now. */
    async Ended(): Promise<string[]> {
        const own = await this.Claim();
        const pages = this._pages;
        if (!pages) return [];
        const others = (await this._all()).filter(key => !own.includes(key));
        const isTaken = await Promise.all(others.map(key => pages.Take(key)));
        return others.filter((_, at) => isTaken[at]);
    }

    private async _all(): Promise<string[]> {
        const others = (await this._values.Keys()).filter(key => key.startsWith(`${this._name}#`));
        return [this._name, ...others];
    }

    private async _claim(pages: Pages | null): Promise<string[]> {
        if (!pages) return [this._name];
        const keys = await this._all();
        const isTaken = await Promise.all(keys.map(key => pages.Take(key)));
        const own = keys.filter((_, at) => isTaken[at]);
        if (own.length) return own;
        const key = `${this._name}#${uuidv4()}`;
        await pages.Take(key);
        return [key];
    }
}
