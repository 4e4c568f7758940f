import type { Database, Durability } from './database';
import { KeyLock } from './key-lock';

const READ_TRIES = 3;
const READ_PAUSE_MS = 50;

export function parse<T>(text: string | null): T | null {
    try {
        return text ? (JSON.parse(text) as T) : null;
    } catch {
        return null;
    }
}

/** The values of the database as JSON text, with one operation at a time on each key. */
export class KeyValues {
    readonly Lock = new KeyLock();
    private _database: Promise<Database> | null = null;

    constructor(private readonly _open: () => Promise<Database>) {}

    async Initialize(): Promise<boolean> {
        await this.Database();
        return true;
    }

    Database(): Promise<Database> {
        return (this._database ??= this._open());
    }

    /** Null when there is nothing, or nothing that can be read. */
    _GetStorage<T>(key: string): Promise<T | null> {
        return this.Lock.Hold(key, () => this._read<T>(key));
    }

    /** Never fails; answers whether the value is stored. */
    async _SetStorage(key: string, value: unknown): Promise<boolean> {
        const text = value ? JSON.stringify(value) : 'null';
        return this.Lock.Hold(key, () => this.Write(key, [[key, text]], 'strict'));
    }

    /** The same for several values: all are stored, or none. */
    _SetAll(values: readonly (readonly [key: string, value: unknown])[]): Promise<boolean> {
        const entries = values.map(([key, value]) => [key, JSON.stringify(value)] as const);
        const keys = entries.map(([key]) => key);
        return this.Lock.HoldAll(keys, () => this.Write(keys.join(), entries, 'strict'));
    }

    /** Changes fields of a stored record, with no other write in between; stores `whole` where there is none. */
    _MergeStorage(key: string, whole: object, change: object): Promise<boolean> {
        return this.Lock.Hold(key, async () => {
            const record = await this._read<object>(key);
            return this.Write(key, [[key, JSON.stringify(record ? { ...record, ...change } : whole)]], 'strict');
        });
    }

    _DelStorage(key: string): Promise<void> {
        console.log(`[STORAGE] removing key '${key}'`);
        // All under one hold: a write that waits behind the removal must not be taken for a leftover.
        return this.Lock.Hold(key, async () => {
            await this.Remove([key]);
            if ((await this._read(key)) !== null) await this.Write(key, [[key, 'null']]);
        });
    }

    async Keys(): Promise<string[]> {
        try {
            return await (await this.Database()).keys();
        } catch (error) {
            console.warn('[STORAGE] could not list the keys', error);
            return [];
        }
    }

    /** For a caller that holds the key. */
    async Remove(keys: readonly string[]): Promise<void> {
        try {
            await (await this.Database()).del(keys);
        } catch (error) {
            console.warn(`[STORAGE] could not remove '${keys[0]}'`, error);
        }
    }

    /** For a caller that holds the key. A full disk is met by dropping the images kept for offline use. */
    async Write(
        key: string,
        entries: readonly (readonly [string, string])[],
        durability: Durability = 'relaxed',
    ): Promise<boolean> {
        const database = await this.Database();
        try {
            await database.set(entries, durability);
            return true;
        } catch (error) {
            console.warn(refusal(key, error));
        }
        if (!(await this._ReleaseImagesCache())) return false;
        try {
            await database.set(entries, durability);
            return true;
        } catch (error) {
            console.error(refusal(key, error));
            return false;
        }
    }

    /** Frees the offline worker's stored images; answers whether there were any. */
    async _ReleaseImagesCache(): Promise<boolean> {
        const { caches } = globalThis;
        if (!caches) return false;
        let found = false;
        try {
            for (const name of (await caches.keys()).filter(name => name.includes('data:images'))) {
                const cache = await caches.open(name);
                const entries = await cache.keys();
                found ||= entries.length > 0;
                await Promise.all(entries.map(entry => cache.delete(entry)));
            }
        } catch (error) {
            console.warn('[STORAGE] could not free the stored images', error);
        }
        return found;
    }

    private async _read<T>(key: string): Promise<T | null> {
        return parse<T>((await this.Read([key]))[0]);
    }

    /** A refused read is tried again: taking unsent changes for absent would let the next write wipe them. */
    async Read(keys: readonly string[]): Promise<(string | null)[]> {
        const database = await this.Database();
        for (let tries = 1; ; tries++) {
            try {
                return await database.get(keys);
            } catch (error) {
                console.warn(`[STORAGE] could not read '${keys[0]}'`, error);
                if (tries === READ_TRIES) return keys.map(() => null);
            }
            await new Promise(resolve => setTimeout(resolve, READ_PAUSE_MS));
        }
    }
}

function refusal(key: string, error: unknown): string {
    return `[STORAGE] could not write '${key}': ${error}`;
}
