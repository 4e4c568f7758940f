/*
 * Moves entries from a queue into the set of shown ones, a batch at each tick of an interval. The
 * interval begins with the first queued entry, but its ticks do nothing until `_started` is set, 5
 * s after `loadDone` has reported. `Load` lets a single entry skip that wait. `Stop` takes a
 * started loader back to its beginning, ready for new entries, while `OnDestroy` ends it.
 */
import { Subscription } from 'rxjs';
import { LoadStages, loadDone } from './load-done';

type Timer = ReturnType<typeof setTimeout>;

const START_MS = 5000;
const BATCH_MS = 250;
const BATCH_SIZE = 25;

/**
 * Lets a screen draw at once only the entries of a long list that matter now, and adds the rest in small batches once
 * the initial load is done. The screen draws an entry when `IsLoaded` says so, and calls `OnDestroy` when it ends.
 */
export class DelayLoader<T> {
    private readonly _loaded = new Set<T>();
    private readonly _queued = new Set<T>();
    private _started = false;
    private _destroyed = false;
    private _starting: Timer | null = null;
    private _batches: Timer | null = null;
    /**
     * `EMPTY` is a closed subscription, so `_arm` reads it as "not waiting yet" and may subscribe.
     */
    private _waiting = Subscription.EMPTY;

    constructor(
        private readonly _target: string,
        private readonly _redraw: () => void,
        private readonly _sync: LoadStages,
    ) {
        this._arm();
    }

    Start(): void {
        if (this._started || this._starting) return;
        this._waiting.unsubscribe();
        this._starting = setTimeout(() => {
            this._starting = null;
            this._started = true;
            console.log(`[INITIALIZING] (${this._target}) Loading items into view..`);
        }, START_MS);
    }

    AddItems(items: Iterable<T>): void {
        const before = this._queued.size;
        for (const item of items) if (!this._loaded.has(item)) this._queued.add(item);
        // Counted by size, because the set ignores entries that were queued already.
        const added = this._queued.size - before;
        if (added) console.log(`[VIEW REFRESH] (${this._target}) including ${added} items`);
        if (!this._queued.size) return;
        this._arm();
        this._batches ??= setInterval(() => this._loadBatch(), BATCH_MS);
    }

    DelItems(items: readonly T[]): void {
        if (!items.length) return;
        console.log(`[VIEW REFRESH] (${this._target}) removing ${items.length} items`);
        // Takes entries out of the queue; those already loaded stay loaded.
        for (const item of items) this._queued.delete(item);
        if (!this._queued.size) this._endBatches();
    }

    Load(item: T): void {
        this._loaded.add(item);
        this._queued.delete(item);
    }

    IsLoaded(item: T): boolean {
        return this._loaded.has(item);
    }

    Stop(): void {
        // Before the start this does nothing: the queue and a running 5 s wait are kept.
        if (this._started) this._forget();
    }

    OnDestroy(): void {
        this._destroyed = true;
        this._waiting.unsubscribe();
        if (this._starting) clearTimeout(this._starting);
        this._starting = null;
        this._forget();
    }

    private _arm(): void {
        // Keeps it to one subscription or one start timer at a time, however often entries are
        // added.
        if (this._destroyed || this._started || this._starting || !this._waiting.closed) return;
        this._waiting = loadDone(this._sync).subscribe(() => this.Start());
    }

    private _loadBatch(): void {
        if (!this._started) return;
        // A set keeps the order of insertion, so what was queued first is shown first.
        const batch = [...this._queued].slice(0, BATCH_SIZE);
        for (const item of batch) this.Load(item);
        // One redraw for the whole batch, and none when `Load` has emptied the queue meanwhile.
        if (batch.length) this._redraw();
        if (this._queued.size) return;
        this._endBatches();
        console.log(`[VIEW REFRESH] (${this._target}) updated`);
    }

    private _endBatches(): void {
        if (this._batches) clearInterval(this._batches);
        this._batches = null;
    }

    private _forget(): void {
        // With this reset, the next `AddItems` arms the loader again and waits the 5 s anew.
        this._started = false;
        this._endBatches();
        this._loaded.clear();
        this._queued.clear();
    }
}
