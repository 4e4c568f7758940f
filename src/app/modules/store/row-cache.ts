import { uuidv4 } from '@wire/uuid';
import { CachedRow, MergedRows } from './merged-rows';
import { KeyValues, parse } from './key-values';
import { TimeSlice } from './time-slice';

/** What stands under the cache's own key. It names the pieces that count, so that writing it is what saves. */
interface Manifest {
    /** Whose rows these are, where a cache is not everybody's. */
    readonly owner: string | null;
    readonly timestamp: string;
    readonly pieces: readonly Piece[];
    /** The number of different rows when they were last put together. */
    readonly merged: number;
    /** The server is to send all anew. */
    readonly isOutdated?: boolean;
}

interface Piece {
    readonly id: string;
    readonly rows: number;
    /** How many texts its rows stand in; absent in what an older version has stored as one. */
    readonly texts?: number;
}

export interface CacheRecord<Row = CachedRow> {
    timestamp: string;
    updates: Row[];
}

const PIECE_ROWS = 1000;
/** Browsers clear each text of more than 128 KB away on its own, and the page waits until all are gone. */
const TEXT_ROWS = 200;
const READ_PIECES = 4;
const SMALL_PIECES = 32;
const SPARE_ROWS = 5000;

/**
 * The server rows of one session or venue, kept as pieces: each save adds its own rows alone, and now and then the
 * pieces are put together. New pieces get new keys and count only once the manifest names them, so whoever is cut off
 * in the middle finds the state before.
 */
export class RowCache {
    private _stored: Manifest | null = null;
    private _isOpen = false;
    /** A save may only continue what this run has read, or begin anew after a load that found nothing. */
    private _saves: 'refused' | 'begin' | 'continue' = 'refused';
    private _owner: string | null = null;

    constructor(
        private readonly _values: KeyValues,
        readonly key: string,
        private readonly _dropDeleted: boolean,
    ) {}

    /** Takes no more rows until the next load. Those that are being written still count. */
    Close(): void {
        this._isOpen = false;
    }

    /** The rows, unless they are somebody else's, outdated, or `usable` refuses their time. */
    Load(owner: string | null, usable: (timestamp: string) => boolean): Promise<CacheRecord | null> {
        return this._values.Lock.Hold(this.key, async () => {
            this._owner = owner;
            this._stored = parse<Manifest>((await this._values.Read([this.key]))[0]);
            const stored = this._stored;
            const fits = this._isOwn(stored) && !stored.isOutdated && usable(stored.timestamp);
            const [rows] = await Promise.all([fits ? this._read(stored.pieces) : null, this._sweep()]);
            this._saves = rows ? 'continue' : 'begin';
            this._isOpen = true;
            if (!rows || !stored) return null;
            const updates = await rows.List(new TimeSlice());
            this._stored = { ...stored, merged: updates.length };
            return { timestamp: stored.timestamp, updates };
        });
    }

    /** What the last load refused though it is this owner's. The first save takes its place. */
    LoadOutdated(): Promise<CacheRecord | null> {
        return this._values.Lock.Hold(this.key, async () => {
            const stored = this._stored;
            if (this._saves !== 'begin' || !this._isOwn(stored)) return null;
            const rows = await this._read(stored.pieces);
            return rows && { timestamp: stored.timestamp, updates: await rows.List(new TimeSlice()) };
        });
    }

    /** Answers in the end whether the rows are stored. */
    async Save(owner: string | null, rows: readonly CachedRow[], timestamp: string): Promise<boolean> {
        if (!this._isOpen || owner !== this._owner) {
            console.warn(`[STORAGE] '${this.key}' was not loaded; its rows are not saved`);
            return false;
        }
        try {
            return await this._values.Lock.Hold(this.key, () => this._append(rows, timestamp));
        } catch (error) {
            console.error(`[STORAGE] could not save '${this.key}'`, error);
            return false;
        }
    }

    /** The rows no longer count, but stay until the server has sent what replaces them. */
    Outdate(): Promise<void> {
        this.Close();
        return this._values.Lock.Hold(this.key, async () => {
            this._refuse();
            const stored = parse<Manifest>((await this._values.Read([this.key]))[0]);
            if (!stored) return;
            const outdated: Manifest = { ...stored, isOutdated: true };
            await this._values.Write(this.key, [[this.key, JSON.stringify(outdated)]]);
        });
    }

    /** The rows belong to nothing that the server still has: not even a device without a network may show them. */
    Drop(): Promise<void> {
        this.Close();
        return this._values.Lock.Hold(this.key, async () => {
            this._refuse();
            const isHere = (key: string) => key === this.key || key.startsWith(`${this.key}#`);
            await this._values.Remove((await this._values.Keys()).filter(isHere));
        });
    }

    private _isOwn(stored: Manifest | null): stored is Manifest {
        return Array.isArray(stored?.pieces) && stored.owner === this._owner;
    }

    private _refuse(): void {
        this.Close();
        this._saves = 'refused';
    }

    private async _append(rows: readonly CachedRow[], timestamp: string): Promise<boolean> {
        // A purge or a failed save came in between.
        if (this._saves === 'refused') return false;
        const before = this._saves === 'continue' ? this._stored : null;
        const saved = await this._replace(before?.pieces ?? [], rows, timestamp, before?.merged ?? rows.length);
        if (!saved) {
            // What is stored stays whole; going on would leave a gap in it.
            this._refuse();
            return false;
        }
        this._saves = 'continue';
        await this._tidy();
        return true;
    }

    /** Makes `kept` and pieces with the rows the cache, and removes what no longer counts. */
    private async _replace(
        kept: readonly Piece[],
        rows: readonly CachedRow[],
        timestamp: string,
        merged: number,
    ): Promise<boolean> {
        // Without rows there is one empty piece: it is the last piece that brings the manifest along.
        const parts = rows.length ? cut(rows, PIECE_ROWS) : [rows];
        const added = parts.map(part => ({
            id: uuidv4(),
            rows: part.length,
            texts: Math.ceil(part.length / TEXT_ROWS),
        }));
        const manifest: Manifest = { owner: this._owner, timestamp, pieces: [...kept, ...added], merged };
        const slice = new TimeSlice();
        for (let at = 0; at < parts.length; at++) {
            const keys = this._keysOf([added[at]]);
            const entries = cut(parts[at], TEXT_ROWS).map((part, text) => [keys[text], JSON.stringify(part)] as const);
            if (at === parts.length - 1) entries.push([this.key, JSON.stringify(manifest)]);
            await slice.Rest();
            if (await this._values.Write(this.key, entries)) continue;
            await this._values.Remove(this._keysOf(added));
            return false;
        }
        const old = this._stored?.pieces?.filter(piece => !kept.includes(piece)) ?? [];
        this._stored = manifest;
        if (old.length) await this._values.Remove(this._keysOf(old));
        return true;
    }

    /** Puts pieces together: the small ones at the end, or all when many rows are there more than once. */
    private async _tidy(): Promise<void> {
        const { pieces, merged, timestamp } = this._stored as Manifest;
        const total = pieces.reduce((sum, piece) => sum + piece.rows, 0);
        const all = total > 2 * merged + SPARE_ROWS;
        const from = all ? 0 : pieces.findLastIndex(piece => piece.rows >= PIECE_ROWS / 2) + 1;
        if (!all && pieces.length - from < SMALL_PIECES) return;
        const rows = await this._read(pieces.slice(from));
        if (!rows) return this._refuse();
        const list = await rows.List(new TimeSlice());
        const left = from === 0 ? list : [...rows.Deleted, ...list];
        await this._replace(pieces.slice(0, from), left, timestamp, from === 0 ? list.length : merged);
    }

    private async _read(pieces: readonly Piece[]): Promise<MergedRows | null> {
        const merged = new MergedRows(this._dropDeleted);
        const slice = new TimeSlice();
        // The next group is fetched while this one is being read.
        let next = this._fetch(pieces, 0);
        for (let at = 0; at < pieces.length; at += READ_PIECES) {
            const texts = await next;
            next = this._fetch(pieces, at + READ_PIECES);
            for (const text of texts) {
                const rows = parse<CachedRow[]>(text);
                if (!rows) return null;
                for (const row of rows) merged.Add(row);
                await slice.Rest();
            }
        }
        return merged;
    }

    private _fetch(pieces: readonly Piece[], from: number): Promise<(string | null)[]> {
        return this._values.Read(this._keysOf(pieces.slice(from, from + READ_PIECES)));
    }

    /** Removes pieces that a cut-off save left behind. */
    private async _sweep(): Promise<void> {
        const counted = new Set(this._keysOf(this._stored?.pieces ?? []));
        const isLeft = (key: string) => key.startsWith(`${this.key}#`) && !counted.has(key);
        const left = (await this._values.Keys()).filter(isLeft);
        if (left.length) await this._values.Remove(left);
    }

    private _keysOf(pieces: readonly Piece[]): string[] {
        return pieces.flatMap(({ id, texts }) => {
            const key = `${this.key}#${id}`;
            return texts === undefined ? [key] : Array.from({ length: texts }, (_, at) => `${key}.${at}`);
        });
    }
}

function cut(rows: readonly CachedRow[], size: number): (readonly CachedRow[])[] {
    return Array.from({ length: Math.ceil(rows.length / size) }, (_, at) => rows.slice(at * size, (at + 1) * size));
}
