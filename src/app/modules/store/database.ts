import { InjectionToken } from '@angular/core';
import * as idb from 'idb-keyval';

/** Whether a write has ended only when it outlasts a power cut, or already when the system has taken it. */
export type Durability = 'strict' | 'relaxed';

/** A persistent key-value store of texts. */
export interface Database {
    get(keys: readonly string[]): Promise<(string | null)[]>;
    /** Writes all entries or none where the platform can, otherwise one after the other in their order. */
    set(entries: readonly (readonly [key: string, text: string])[], durability: Durability): Promise<void>;
    del(keys: readonly string[]): Promise<void>;
    keys(): Promise<string[]>;
}

/** A small store that answers at once. */
export interface SmallStore {
    getItem(key: string): string | null;
    setItem(key: string, text: string): void;
    removeItem(key: string): void;
}

const NAME = '__zbodb';
const VALUES = 'values';

/** Even asking for the local storage fails where the browser forbids it. */
function localStore(): Storage | null {
    try {
        return globalThis.localStorage ?? null;
    } catch {
        return null;
    }
}

/** The indexed database where the platform has one that opens, otherwise the local storage. */
async function openDatabase(): Promise<Database> {
    if (globalThis.indexedDB) {
        try {
            return await openIndexed();
        } catch (error) {
            console.warn('[STORE] no indexed database', error);
        }
    }
    const local = localStore();
    return local ? new PrefixedStore(local) : new MemoryDatabase();
}

function connect(factory: IDBFactory): Promise<IDBDatabase> {
    return new Promise((resolve, reject) => {
        const request = factory.open(NAME);
        request.onupgradeneeded = () => request.result.createObjectStore(VALUES);
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
    });
}

/** Browsers close the connections of pages that were in the background. A request that fails with them may name no error. */
function isClosed(error: unknown): boolean {
    return !error || ['InvalidStateError', 'UnknownError'].includes((error as Error).name);
}

/** Safari connects a page never again once its databases were gone, but it does connect a new frame. */
function freshFactory(): IDBFactory {
    const frame = document.createElement('iframe');
    frame.hidden = true;
    document.body.append(frame);
    return (frame.contentWindow as Window & typeof globalThis).indexedDB;
}

async function openIndexed(): Promise<Database> {
    let connection = connect(indexedDB);
    const store = (durability: Durability): idb.UseStore => {
        const run: idb.UseStore = async (mode, job) =>
            job((await connection).transaction(VALUES, mode, { durability }).objectStore(VALUES));
        return async (mode, job) => {
            const used = connection;
            try {
                return await run(mode, job);
            } catch (error) {
                if (!isClosed(error)) throw error;
                // Whoever comes first connects for all that have failed with it.
                if (connection === used) connection = connect(freshFactory());
                return run(mode, job);
            }
        };
    };
    const relaxed = store('relaxed');
    const strict = store('strict');
    await relaxed('readonly', () => undefined);
    return {
        get: async keys => (await idb.getMany<string>([...keys], relaxed)).map(text => text ?? null),
        set: (entries, durability) =>
            idb.setMany(
                entries.map(([key, text]) => [key, text]),
                durability === 'strict' ? strict : relaxed,
            ),
        del: keys => idb.delMany([...keys], relaxed),
        keys: () => idb.keys<string>(relaxed),
    };
}

/** The database within a store that others use as well. */
class PrefixedStore implements Database {
    constructor(private readonly _storage: Storage) {}

    async get(keys: readonly string[]): Promise<(string | null)[]> {
        return keys.map(key => this._storage.getItem(`${NAME}/${key}`));
    }

    async set(entries: readonly (readonly [string, string])[]): Promise<void> {
        for (const [key, text] of entries) this._storage.setItem(`${NAME}/${key}`, text);
    }

    async del(keys: readonly string[]): Promise<void> {
        for (const key of keys) this._storage.removeItem(`${NAME}/${key}`);
    }

    async keys(): Promise<string[]> {
        const names = Array.from({ length: this._storage.length }, (_, at) => this._storage.key(at) ?? '');
        return names.filter(name => name.startsWith(`${NAME}/`)).map(name => name.slice(NAME.length + 1));
    }
}

/**
 * Both stores in memory: for surroundings without any, and for tests, which hand one to a new instance to play a
 * restart.
 */
export class MemoryDatabase implements Database, SmallStore {
    readonly values = new Map<string, string>();
    /** How many characters fit in; a write beyond them is refused as a full disk refuses it. */
    quota = Infinity;

    async get(keys: readonly string[]): Promise<(string | null)[]> {
        return keys.map(key => this.getItem(key));
    }

    async set(entries: readonly (readonly [string, string])[]): Promise<void> {
        this._check(entries);
        for (const [key, text] of entries) this.values.set(key, text);
    }

    async del(keys: readonly string[]): Promise<void> {
        for (const key of keys) this.values.delete(key);
    }

    async keys(): Promise<string[]> {
        return [...this.values.keys()];
    }

    getItem(key: string): string | null {
        return this.values.get(key) ?? null;
    }

    setItem(key: string, text: string): void {
        this._check([[key, text]]);
        this.values.set(key, text);
    }

    removeItem(key: string): void {
        this.values.delete(key);
    }

    private _check(entries: readonly (readonly [string, string])[]): void {
        if (this.quota === Infinity) return;
        let size = 0;
        for (const [key, text] of new Map([...this.values, ...entries])) size += key.length + text.length;
        if (size > this.quota) throw new DOMException('The quota has been exceeded.', 'QuotaExceededError');
    }
}

export const database = new InjectionToken<() => Promise<Database>>('database', {
    providedIn: 'root',
    factory: () => openDatabase,
});

export const smallStore = new InjectionToken<SmallStore>('smallStore', {
    providedIn: 'root',
    factory: () => localStore() ?? new MemoryDatabase(),
});
