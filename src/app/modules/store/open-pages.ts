import { InjectionToken } from '@angular/core';
import type { SmallStore } from './database';

/** Where a page tells the next one of its tab which names it had. */
const LEFT = 'zbo-page-names';
/** What a page writes reaches the others of its browser well within this. */
const SEEN_MS = 10_000;

/** What the pages of one browser know of each other. */
export interface Pages {
    /** Takes a name for this page until it ends, however that happens; false when another page has it. */
    Take(name: string): Promise<boolean>;
    /** Takes a name that is used once; false when another page has just taken it. */
    Draw(name: string): Promise<boolean>;
}

export class OpenPages implements Pages {
    /** On a reload the page before may not have ended yet: its names are this page's all the same. */
    private readonly _inherited: readonly string[];
    private readonly _taken: string[] = [];

    constructor(
        private readonly _locks: Pick<LockManager, 'request'>,
        tab: SmallStore,
        page: Pick<EventTarget, 'addEventListener'>,
    ) {
        this._inherited = tab.getItem(LEFT)?.split(' ') ?? [];
        // Only while it goes: the copy of a tab that stays open must not inherit from it.
        tab.removeItem(LEFT);
        page.addEventListener('pagehide', () => tab.setItem(LEFT, this._taken.join(' ')));
        page.addEventListener('pageshow', () => tab.removeItem(LEFT));
    }

    async Take(name: string): Promise<boolean> {
        const isInherited = this._inherited.includes(name);
        const isFree = this._hold(name, !isInherited, new Promise<never>(() => undefined));
        const isTaken = isInherited || (await isFree);
        if (isTaken) this._taken.push(name);
        return isTaken;
    }

    Draw(name: string): Promise<boolean> {
        return this._hold(name, true, new Promise(resolve => setTimeout(resolve, SEEN_MS)));
    }

    private _hold(name: string, ifAvailable: boolean, end: Promise<unknown>): Promise<boolean> {
        return new Promise(resolve => {
            const untilTheEnd = (lock: Lock | null) => {
                resolve(lock !== null);
                return lock && end;
            };
            // Where the browser refuses locks as such, nobody can be told from anybody.
            this._locks.request(name, { ifAvailable }, untilTheEnd).catch(() => resolve(true));
        });
    }
}

/** None where the browser has no locks, as on pages that were not opened over HTTPS. */
export const openPages = new InjectionToken<Pages | null>('openPages', {
    providedIn: 'root',
    factory: () => {
        const { navigator, window } = globalThis;
        if (!window || !navigator?.locks) return null;
        try {
            return new OpenPages(navigator.locks, window.sessionStorage, window);
        } catch {
            return null;
        }
    },
});
