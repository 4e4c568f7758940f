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
}

export interface CacheRecord<Row = CachedRow> {
    timestamp: string;
    updates: Row[];
}

const PIECE_ROWS = 1000;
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
        // The place in the queue is taken before the copying, so that saves end in the order of their calls.
        const turn = this._values.Lock._AddCompleted(this.key);
        const pieces = cut(rows);
        await turn;
        try {
            return await this._append(await pieces, timestamp);
        } catch (error) {
            console.error(`[STORAGE] could not save '${this.key}'`, error);
            return false;
        } finally {
            this._values.Lock._DelCompleted(this.key);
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

    private _isOwn(stored: Manifest | null): stored is Manifest {
        return Array.isArray(stored?.pieces) && stored.owner === this._owner;
    }

    private _refuse(): void {
        this.Close();
        this._saves = 'refused';
    }

    private async _append(texts: readonly PieceText[], timestamp: string): Promise<boolean> {
        // A purge or a failed save came in between.
        if (this._saves === 'refused') return false;
        const before = this._saves === 'continue' ? this._stored : null;
        const rows = texts.reduce((sum, piece) => sum + piece.rows, 0);
        const saved = await this._replace(before?.pieces ?? [], texts, timestamp, before?.merged ?? rows);
        if (!saved) {
            // What is stored stays whole; going on would leave a gap in it.
            this._refuse();
            return false;
        }
        this._saves = 'continue';
        await this._tidy();
        return true;
    }

    /** Makes `kept` and the new pieces the cache, and removes what no longer counts. */
    private async _replace(
        kept: readonly Piece[],
        texts: readonly PieceText[],
        timestamp: string,
        merged: number,
    ): Promise<boolean> {
        const added = texts.map(({ rows }) => ({ id: uuidv4(), rows }));
        const manifest: Manifest = { owner: this._owner, timestamp, pieces: [...kept, ...added], merged };
        for (let at = 0; at < texts.length; at++) {
            const entries: [string, string][] = [[this._pieceKey(added[at]), texts[at].text]];
            if (at === texts.length - 1) entries.push([this.key, JSON.stringify(manifest)]);
            if (await this._values.Write(this.key, entries)) continue;
            await this._values.Remove(added.map(piece => this._pieceKey(piece)));
            return false;
        }
        const old = this._stored?.pieces?.filter(piece => !kept.includes(piece)) ?? [];
        this._stored = manifest;
        if (old.length) await this._values.Remove(old.map(piece => this._pieceKey(piece)));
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
        const texts = await cut(from === 0 ? list : [...rows.Deleted, ...list]);
        await this._replace(pieces.slice(0, from), texts, timestamp, from === 0 ? list.length : merged);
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
        return this._values.Read(pieces.slice(from, from + READ_PIECES).map(piece => this._pieceKey(piece)));
    }

    /** Removes pieces that a cut-off save left behind. */
    private async _sweep(): Promise<void> {
        const counted = new Set(this._stored?.pieces?.map(piece => this._pieceKey(piece)));
        const isLeft = (key: string) => key.startsWith(`${this.key}#`) && !counted.has(key);
        const left = (await this._values.Keys()).filter(isLeft);
        if (left.length) await this._values.Remove(left);
    }

    private _pieceKey(piece: Piece): string {
        return `${this.key}#${piece.id}`;
    }
}

interface PieceText {
    readonly text: string;
    readonly rows: number;
}

async function cut(rows: readonly CachedRow[]): Promise<PieceText[]> {
    const texts: PieceText[] = [];
    const slice = new TimeSlice();
    // Without rows there is one empty piece: it is the last piece that brings the manifest along.
    for (let at = 0; at === 0 || at < rows.length; at += PIECE_ROWS) {
        const part = rows.slice(at, at + PIECE_ROWS);
        texts.push({ text: JSON.stringify(part), rows: part.length });
        await slice.Rest();
    }
    return texts;
}
