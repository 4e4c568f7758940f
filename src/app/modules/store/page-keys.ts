import { InjectionToken } from '@angular/core';
import { uuidv4 } from '@wire/uuid';
import type { KeyValues } from './key-values';

/** Locks that all pages of one browser share; none on pages that were not opened over HTTPS. */
export type PageLocks = Pick<LockManager, 'request'>;

export const pageLocks = new InjectionToken<PageLocks | null>('pageLocks', {
    providedIn: 'root',
    factory: () => globalThis.navigator?.locks ?? null,
});

/** A page that is loaded again may meet the last moments of the one before. */
const PATIENCE_MS = 300;

/**
 * The keys of a list that each page of a browser keeps for itself: two pages that wrote the same one would wipe each
 * other's entries. What a page has left behind goes to the next that opens.
 */
export class PageKeys {
    private _keys: Promise<string[]> | null = null;

    constructor(
        private readonly _values: KeyValues,
        private readonly _locks: PageLocks | null,
        private readonly _name: string,
    ) {}

    /** The keys that no other page uses, from now on until this one ends. This page writes to the first. */
    Claim(): Promise<string[]> {
        return (this._keys ??= this._claim());
    }

    private async _claim(): Promise<string[]> {
        if (!this._locks) return [this._name];
        const others = (await this._values.Keys()).filter(key => key.startsWith(`${this._name}#`));
        const keys = [this._name, ...others];
        const isHeld = await Promise.all(keys.map(key => this._hold(key)));
        const free = keys.filter((_, at) => isHeld[at]);
        if (free.length) return free;
        const key = `${this._name}#${uuidv4()}`;
        await this._hold(key);
        return [key];
    }

    /** Answers whether the key is this page's; the browser takes it back when the page ends, however that happens. */
    private _hold(key: string): Promise<boolean> {
        return new Promise(resolve => {
            const signal = AbortSignal.timeout(PATIENCE_MS);
            const untilTheEnd = () => {
                resolve(true);
                return new Promise<never>(() => undefined);
            };
            // Where the browser refuses locks as such, all pages use the one key.
            this._locks!.request(key, { signal }, untilTheEnd).catch(() => resolve(!signal.aborted));
        });
    }
}
