import type { UpdateRow } from '@wire/records';
import type { ClientSession } from './client-session';

export type LoadTargetName = 'PLACE' | 'QRCODE' | 'SESSION';

/** What the current load and the cached rows belong to. */
export function LoadTarget({ place, qrcode, device, session }: ClientSession): LoadTargetName | null {
    if (place?.objid) return 'PLACE';
    if (qrcode?.objid) return 'QRCODE';
    return device && session ? 'SESSION' : null;
}

export interface CachedRows {
    readonly timestamp: string;
    readonly updates: readonly UpdateRow[];
}

export interface RowStore {
    LoadSessionData(device: string, session: string): Promise<CachedRows | null>;
    SaveSessionData(device: string, session: string, rows: readonly UpdateRow[], timestamp: string): Promise<boolean>;
    LoadPlaceData(place: string): Promise<CachedRows | null>;
    SavePlaceData(place: string, rows: readonly UpdateRow[], timestamp: string): Promise<boolean>;
    LoadOutdatedData(): Promise<CachedRows | null>;
}

/** A load target as it was when a refresh began: its rows must reach no other target's cache. */
export class TargetCache {
    constructor(
        readonly name: LoadTargetName | null,
        private readonly _id: string | null,
        private readonly _device = '',
    ) {}

    static Of(client: ClientSession): TargetCache {
        const name = LoadTarget(client);
        if (name === 'PLACE') return new TargetCache(name, client.place!.objid);
        if (name === 'QRCODE') return new TargetCache(name, client.qrcode!.objid);
        return new TargetCache(name, client.session, client.device);
    }

    Equals(other: TargetCache): boolean {
        return this.name === other.name && this._id === other._id;
    }

    /** A guest's table has no cache. */
    async Load(store: RowStore): Promise<CachedRows | null> {
        if (this.name === 'PLACE') return store.LoadPlaceData(this._id!);
        if (this.name === 'SESSION') return store.LoadSessionData(this._device, this._id!);
        return null;
    }

    /** The rows that `Load` refused because the server is to send them anew. */
    async LoadOutdated(store: RowStore): Promise<CachedRows | null> {
        return this.name === 'QRCODE' ? null : store.LoadOutdatedData();
    }

    /** Answers whether the rows are stored. */
    async Save(store: RowStore, rows: readonly UpdateRow[], timestamp: string): Promise<boolean> {
        if (this.name === 'PLACE') return store.SavePlaceData(this._id!, rows, timestamp);
        if (this.name === 'SESSION') return store.SaveSessionData(this._device, this._id!, rows, timestamp);
        return false;
    }
}
