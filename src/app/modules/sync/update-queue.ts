import type { ChangeRecord, UpdateRow } from '@wire/records';
import { Observable, Subject } from 'rxjs';
import { nextTurn } from '../store/time-slice';
import type { ClientSession } from './client-session';
import type { MainClock } from './main-clock';
import { RowLanes } from './row-lanes';
import { Prioritize, Recents } from './update-priority';

/**
 * The page is never held for more than four times as long: the last row, the refresh that may follow, and the browser's own
 * clearing up of memory come on top.
 */
const SLICE_MS = 12;
/** During the first load the screens redraw no more often than the clock ticks. */
const REDRAW_MS = 250;
/** Rows below this priority are active: what a venue needs to work. */
const PAST_PRIORITY = 70;
const COMPLETE = 9;
const LIST_PART = 1000;
const CLOCK_SOURCE = 'queue';

/** Rows on their way into the queue: giving each its priority is itself work for several slices. */
interface Arrival {
    readonly rows: readonly UpdateRow[];
    readonly steps: Generator<void>;
}

/** The fractions of all, of active and of past rows that have been applied. */
export interface LoadProgress {
    readonly tot: number;
    readonly act: number;
    readonly pst: number;
}

export interface QueueSurroundings {
    readonly Session: ClientSession;
    readonly Clock: MainClock;
    /** Applies one row to the object model. */
    DoRefresh(row: UpdateRow): void;
}

/** Hands the server's rows to the object model, the important ones first, in slices between which the page draws. */
export class UpdateQueue {
    private readonly _stages = new Subject<number>();
    private readonly _progress = new Subject<LoadProgress>();
    readonly OnRefreshStage: Observable<number> = this._stages;
    readonly OnRefreshPercent: Observable<LoadProgress> = this._progress;

    private readonly _pending = new RowLanes();
    /** The rows of a forced refresh, which overtake the others. */
    private readonly _urgent = new RowLanes();
    private _arrivals: Arrival[] = [];
    private readonly _recents = new Recents();
    private _urgentDone: (() => void)[] = [];
    private _idle: (() => void)[] = [];
    private _applied = { act: 0, pst: 0 };
    private _stage = 0;
    private _answered = false;
    private _notify = false;
    private _shown: LoadProgress = { tot: 0, act: 0, pst: 0 };
    private _isDue = false;
    private _isDestroyed = false;
    private _heldSince: number | null = null;

    constructor(private readonly _sync: QueueSurroundings) {}

    get Stage(): number {
        return this._stage;
    }

    /** The stage only rises; 0 empties the queue. */
    set Stage(stage: number) {
        if (stage === 0) {
            this.Reset();
            return;
        }
        if (stage <= this._stage) return;
        this._stage = Math.min(stage, COMPLETE);
        this._stages.next(this._stage);
        setTimeout(() => this.NotifyPercent());
    }

    get StageReady(): boolean {
        return this._stage > 6;
    }

    get Length(): number {
        return this._arrivals.reduce((sum, { rows }) => sum + rows.length, this._pending.Length + this._urgent.Length);
    }

    set DoNotify(value: boolean) {
        this._notify = value;
    }

    get LoadPercent(): LoadProgress {
        const { act, pst } = this._applied;
        const active = this._pending.CountBelow(PAST_PRIORITY);
        const past = this._pending.Length - active;
        return {
            tot: this.LoadPcnt(act + pst, act + pst + active + past),
            act: this.LoadPcnt(act, act + active),
            pst: this.LoadPcnt(pst, pst + past),
        };
    }

    LoadPcnt(applied: number, counted: number): number {
        if (this._stage === 0 || !this._notify) return 0;
        if (this._stage >= COMPLETE) return 1;
        return counted === 0 ? 0 : Math.floor((applied / counted) * 100) / 100;
    }

    Reset(): void {
        // An object learns its server id from the one row that carries its `_uuid`: that row never comes again.
        const hasIdentity = (row: UpdateRow) => !!row._uuid;
        const identities = [this._urgent.Extract(hasIdentity), this._pending.Extract(hasIdentity)];
        identities.push(...this._arrivals.map(({ rows }) => rows.filter(hasIdentity)));
        for (const row of identities.flat()) this.Dequeue(row);
        this._arrivals = [];
        this._urgent.Clear();
        this._pending.Clear();
        this._recents.Clear();
        this._applied = { act: 0, pst: 0 };
        this._shown = { tot: 0, act: 0, pst: 0 };
        this._answered = false;
        this._stage = 0;
        this._stages.next(0);
        this._completed();
    }

    /** Resolves when no row waits any more, for all who wait in their order. */
    WhenIdle(): Promise<void> {
        return this.Length || this._idle.length ? new Promise(resolve => this._idle.push(resolve)) : Promise.resolve();
    }

    /** Applies what waits at once. */
    ApplyAll(): void {
        while (this._arrivals.length) this._takeIn();
        while (this._urgent.Length) this.Dequeue(this._urgent.Take()!);
        while (this._pending.Length) this._applyNext();
    }

    /** Applies at once what waits of the objects that are being committed: later it would undo their changes. */
    ApplyBefore(changes: readonly ChangeRecord[]): void {
        if (!this.Length) return;
        const isOfThese = among(changes.map(({ entrynfo }) => entrynfo));
        if (this._arrivals.some(({ rows }) => rows.some(isOfThese))) while (this._arrivals.length) this._takeIn();
        for (const lanes of [this._urgent, this._pending]) lanes.Extract(isOfThese).forEach(row => this.Dequeue(row));
    }

    /** All rows of a full load are here: the load ends when the queue runs empty, whatever the rows were. */
    LoadAnswered(): void {
        this._answered = true;
        this.ProcessQueue();
    }

    /**
     * Takes rows in. With `synchronous` they overtake the waiting ones, and the promise resolves when they have been
     * applied; otherwise it resolves at once.
     */
    Concat(updates: readonly UpdateRow[], synchronous = false): Promise<void> {
        return this._concat(updates, synchronous, true);
    }

    /** Takes in the rows of the local cache, where the mark of an insert is long out of date. */
    Restore(updates: readonly UpdateRow[]): void {
        void this._concat(updates, false, false);
    }

    /** Orders the rows in place by priority, none of them counting as recent. */
    SortUpdates(updates: UpdateRow[]): UpdateRow[] {
        const lanes = new RowLanes();
        const options = { session: this._sync.Session, recents: null, inserts: false };
        const steps = Prioritize(updates, options, (row, priority) => lanes.Put(row, priority));
        while (!steps.next().done);
        for (let at = 0; at < updates.length; at++) updates[at] = lanes.Take()!;
        return updates;
    }

    ProcessQueue(): void {
        if (this._isDue) return;
        this._isDue = true;
        void nextTurn().then(() => this._block());
    }

    /** Applies one row. What goes wrong with it must not keep the others back. */
    Dequeue(row: UpdateRow): void {
        try {
            this._sync.DoRefresh(row);
        } catch (error) {
            console.error(`[SYNCHRONIZE] Could not apply '${row.table}@${row.objid}'`, error);
        }
    }

    NotifyPercent(): void {
        if (!this._notify) return;
        const now = this.LoadPercent;
        const { tot, act, pst } = this._shown;
        if (now.tot === tot && now.act === act && now.pst === pst) return;
        this._shown = now;
        this._progress.next(now);
    }

    OnDestroy(): void {
        this._isDestroyed = true;
        this._releaseClock();
        this._completed();
    }

    private _concat(updates: readonly UpdateRow[], synchronous: boolean, inserts: boolean): Promise<void> {
        if (!updates.length) return Promise.resolve();
        this._arrivals.push({ rows: updates, steps: this._enqueue(updates, synchronous, inserts) });
        this.ProcessQueue();
        return synchronous ? new Promise(resolve => this._urgentDone.push(resolve)) : Promise.resolve();
    }

    private *_enqueue(updates: readonly UpdateRow[], synchronous: boolean, inserts: boolean): Generator<void> {
        const lanes = synchronous ? this._urgent : this._pending;
        const options = { session: this._sync.Session, recents: this._recents, inserts };
        const rows = this._mergeQueued(updates);
        yield* Prioritize(rows, options, (row, priority) => {
            if (row.table !== 'PLACE') lanes.Put(row, priority);
            else for (const part of inParts(row)) lanes.Put(part, priority);
        });
    }

    /** Rows of an object that still waits are applied once, as one row. */
    private _mergeQueued(updates: readonly UpdateRow[]): readonly UpdateRow[] {
        if (!this._pending.Length && !this._urgent.Length) return updates;
        const waits = among(updates);
        const queued = new Map<string, UpdateRow>();
        for (const row of [...this._pending.Extract(waits), ...this._urgent.Extract(waits)]) {
            const key = `${row.table}@${row.objid}`;
            const earlier = queued.get(key);
            queued.set(key, earlier ? _MergeChange(earlier, row) : row);
        }
        if (!queued.size) return updates;
        return updates.map(row => {
            const key = `${row.table}@${row.objid}`;
            const earlier = queued.get(key);
            queued.delete(key);
            return earlier ? _MergeChange(earlier, row) : row;
        });
    }

    private _block(): void {
        this._isDue = false;
        if (this._isDestroyed) return;
        this._holdClock();
        const end = performance.now() + SLICE_MS;
        const stage = this._stage;
        while (this._arrivals.length && performance.now() < end) this._takeIn();
        if (!this._arrivals.length) {
            // The urgent rows of a change say nothing about how far the load has come.
            while (this._urgent.Length && performance.now() < end) this.Dequeue(this._urgent.Take()!);
            if (!this._urgent.Length) this._completed();
            while (this._pending.Length && this._stage === stage && performance.now() < end) this._applyNext();
        }
        if ((this._stage > 0 || this._answered) && !this.Length) this.Stage = COMPLETE;
        if (this.Length) this.ProcessQueue();
        else {
            this._recents.Clear();
            this._completed();
        }
        const held = this._heldSince !== null && performance.now() - this._heldSince;
        if (!this.Length || this.StageReady || (held && held >= REDRAW_MS)) this._releaseClock();
        this.NotifyPercent();
    }

    private _takeIn(): void {
        if (this._arrivals[0].steps.next().done) this._arrivals.shift();
    }

    private _applyNext(): void {
        const priority = this._pending.Priority;
        const row = this._pending.Take()!;
        if (priority < PAST_PRIORITY) this._applied.act++;
        else this._applied.pst++;
        this.Dequeue(row);
        const stage = Math.trunc(priority / 10);
        if (stage > this._stage) this.Stage = stage;
    }

    private _holdClock(): void {
        if (this.StageReady || this._heldSince !== null) return;
        this._heldSince = performance.now();
        this._sync.Clock.ClockEnable(CLOCK_SOURCE, false);
    }

    private _releaseClock(): void {
        if (this._heldSince === null) return;
        this._heldSince = null;
        this._sync.Clock.ClockEnable(CLOCK_SOURCE, true);
    }

    private _completed(): void {
        const done = this._urgentDone;
        this._urgentDone = [];
        if (!this.Length) done.push(...this._idle.splice(0));
        for (const resolve of done) resolve();
    }
}

/** Tells whether a row is of one of the objects. */
function among(objects: readonly ChangeRecord['entrynfo'][]): (row: UpdateRow) => boolean {
    const known = new Map<string, Set<string>>();
    for (const { table, objid, _uuid } of objects) {
        let ids = known.get(table);
        if (!ids) known.set(table, (ids = new Set()));
        if (objid) ids.add(objid);
        if (_uuid) ids.add(_uuid);
    }
    return ({ table, objid, _uuid }) => {
        const ids = known.get(table);
        return ids !== undefined && (ids.has(objid) || (!!_uuid && ids.has(_uuid)));
    };
}

/**
 * A venue names its tickets and products in one row, and each that is not there yet is made at once. With thousands of
 * them that would hold the page, so that the row comes several times, with a part of each list.
 */
function inParts(row: UpdateRow): UpdateRow[] {
    const isLong = (field: [string, unknown]): field is [string, string[]] =>
        Array.isArray(field[1]) && field[1].length > LIST_PART;
    const lists = Object.entries(row).filter(isLong);
    const count = Math.ceil(Math.max(1, ...lists.map(([, ids]) => ids.length)) / LIST_PART);
    return Array.from({ length: count }, (_, at) => {
        const part = lists.map(([name, ids]) => [name, ids.slice(at * LIST_PART, (at + 1) * LIST_PART)]);
        return { ...row, ...Object.fromEntries(part) };
    });
}

/**
 * One row out of two of the same object: the later one's values win, and the second one's when both are equally old or
 * one has no time. A list of ids may name only the new ones, so both lists count.
 */
export function _MergeChange(queued: UpdateRow, arriving: UpdateRow): UpdateRow {
    const older = !!queued.updated && !!arriving.updated && arriving.updated < queued.updated;
    const merged: UpdateRow = older ? { ...arriving, ...queued } : { ...queued, ...arriving };
    for (const [field, value] of Object.entries(queued)) {
        const other = arriving[field];
        if (Array.isArray(value) && Array.isArray(other)) merged[field] = [...new Set([...value, ...other])];
    }
    return merged;
}
