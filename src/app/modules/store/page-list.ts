import type { KeyValues } from './key-values';
import type { Pages } from './open-pages';
import { PageKeys } from './page-keys';

export interface Contents {
    readonly list: PageList<unknown>;
    readonly items: readonly unknown[];
}

/** A list that each page of a browser keeps for itself, with what pages that have ended left behind. */
export class PageList<T> {
    private readonly _keys: PageKeys;

    constructor(
        private readonly _values: KeyValues,
        pages: Pages | null,
        name: string,
    ) {
        this._keys = new PageKeys(_values, pages, name);
    }

    Claim(): Promise<unknown> {
        return this._keys.Claim();
    }

    /** Answers whether the list is stored. */
    async Set(items: readonly T[]): Promise<boolean> {
        const keys = await this._keys.Claim();
        const stored = await this._values._SetStorage(keys[0], items);
        if (stored) this._forget(keys);
        return stored;
    }

    /** Stores other lists in the same step: all or none. */
    async SetWith(others: readonly Contents[], items: readonly T[]): Promise<boolean> {
        const all: readonly Contents[] = [...others, { list: this, items }];
        const keys = await Promise.all(all.map(({ list }) => list._keys.Claim()));
        const stored = await this._values._SetAll(all.map(({ items }, at) => [keys[at][0], items] as const));
        if (stored) for (const list of keys) this._forget(list);
        return stored;
    }

    /** What other pages had left behind is in this list now. */
    private _forget(keys: string[]): void {
        for (const key of keys.splice(1)) void this._values._DelStorage(key);
    }

    /** The newest last. */
    async Get(): Promise<T[] | null> {
        const keys = await this._keys.Claim();
        const lists = await Promise.all(keys.map(key => this._values._GetStorage<T[]>(key)));
        const found = lists.filter(list => list !== null);
        return found.length ? found.reverse().flat() : null;
    }

    /** Hands over what other pages have left behind since this one began. `keep` stores it with this page's own. */
    async Adopt(keep: (items: readonly T[]) => Promise<boolean>): Promise<void> {
        for (const key of await this._keys.Ended()) {
            const items = await this._values._GetStorage<T[]>(key);
            if (items?.length && (await keep(items))) await this._values._DelStorage(key);
        }
    }

    async Clear(): Promise<void> {
        const keys = await this._keys.Claim();
        await Promise.all(keys.map(key => this._values._DelStorage(key)));
    }
}
