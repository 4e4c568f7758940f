import { ErrorCode } from '@wire/errors';
import type { ChangeRecord, SynchronizeAnswer, UpdateRow } from '@wire/records';
import { fromServerTime } from '@wire/time';
import { uuidv4 } from '@wire/uuid';
import { Subject, Subscription, delay, firstValueFrom, merge, mergeMap, throwError, timer } from 'rxjs';
import { AppConstants } from '../../app-constants';
import { compareClocks, hasPassed, sharedTime } from '../model/values/shared-clock';
import type { Changeset } from './changeset';
import type { ClientSession } from './client-session';
import type { ConnectedServer } from './connected-server';
import { CachedRows, LoadTarget, RowStore, TargetCache } from './load-target';
import { refusedAmong } from './refused';
import type { RequestParams } from './requests';
import { httpStatus } from './requests';
import type { UpdateQueue } from './update-queue';

const SYNCHRONIZE = 'model/synchronize.php';
const SLOWEST_RETRY_MS = 10_000;
/** How long a pause waits for the answer that it has asked for. */
const PATIENCE_MS = 1_000;
/** Asking the server to let go fails at once on a dead line, and late on a slow one: each try may take longer. */
const FIRST_LIMIT_MS = 1_000;
const LONGEST_LIMIT_MS = 10_000;
const STORED_MS = 2_000;
const NO_ANSWER = { status: 0 };
/** All that a venue sells in months would come as one answer. */
const LONGEST_SLEEP_MS = 7 * 24 * 60 * 60 * 1000;

export type LoopStatus = 'RUNNING' | 'STOPPED' | 'EXPIRED';

export interface LoopSurroundings {
    readonly Access: string | null;
    readonly Session: ClientSession;
    readonly Pending: UpdateQueue;
    readonly Connected: ConnectedServer;
    readonly Changeset: Changeset;
    readonly Store: RowStore;
    /** Sends the synchronisation request. Once nobody waits for its answer any more, what is still to come stays out. */
    Synchronize(
        path: string,
        params: RequestParams,
        body: readonly ChangeRecord[],
        left: AbortSignal,
    ): Promise<SynchronizeAnswer>;
    /** The answer to the first request for what is followed now, where it came with the session. */
    TakeFirst(): SynchronizeAnswer | null;
    /** The server has lost this device's connection. */
    DropConnection(): void;
    /** The page loads anew, as at a start. */
    Release(): void;
    /** Says an error of the server to the user. */
    ShowError(errorcode: number): void;
    ShowRefused(changes: readonly ChangeRecord[], undecided?: boolean): void;
    /** Shows that the session has expired, until the user has closed the message. */
    ShowExpired(): Promise<void>;
}

/** Keeps one synchronisation request on its way: it uploads the local changes and brings the server's new rows. */
export class RefreshLoop {
    readonly OnRefreshCompleted = new Subject<void>();
    readonly OnReload = new Subject<ChangeRecord>();
    readonly OnIdentity = new Subject<UpdateRow>();
    readonly OnKept = new Subject<UpdateRow>();
    readonly OnExpired = new Subject<void>();

    private _rfrstatus: LoopStatus = 'STOPPED';
    private _refresh_timeout: ReturnType<typeof setTimeout> | null = null;
    /** The refresh under way. Whoever needs its end waits for this promise, never for an event. */
    private _onrefresh: Promise<boolean> | null = null;
    /** The refresh under way has sent its request. */
    private _asking = false;
    private _forced: Promise<boolean> | null = null;
    private _toreset = false;
    private _timestamp: string | 0 = 0;
    /** What `_timestamp` belongs to. */
    private _target = new TargetCache(null, null);
    /** Counts the pauses: a refresh that has not sent its request by the next one gives up. */
    private _selection = 0;
    private readonly _paused = new Subject<void>();
    /** The turn of the request that does nothing but wait for news, or 0. */
    private _waiting = 0;
    private readonly _silent = new Subject<void>();
    private _purges = 0;
    /** The server time of the rows that are shown; empty before there are any. */
    private _shown = '';
    /** The rows of the last answer have been handed to the store. */
    private _handed: Promise<void> = Promise.resolve();
    private _reference = 0;
    private _serverreference: number | null = null;
    private _failures = 0;
    /** By these the server knows a request that comes after a later one: what it brings has been sent again. */
    private readonly _page = uuidv4();
    private _turn = 0;
    private _replay: Subscription | null = null;
    /** The session has expired, and the user is being told. */
    private _expired_notified = false;

    constructor(private readonly _sync: LoopSurroundings) {}

    get Status(): LoopStatus {
        return this._rfrstatus;
    }

    /** The server's clock in whole seconds; the device's own until the server has told its time. */
    get Reference(): number {
        if (this._serverreference === null) return Math.round(Date.now() / 1000);
        return this._reference + Math.round((performance.now() - this._serverreference) / 1000);
    }

    async _initializeRefresh(): Promise<void> {
        if (this._expired_notified) return;
        if (this._rfrstatus === 'EXPIRED') this._rfrstatus = 'STOPPED';
        this._timestamp = 0;
        console.log('[INITIALIZE] Connected to data service');
        await this._resumeRefresh();
    }

    async _resumeRefresh(): Promise<void> {
        if (this._rfrstatus === 'EXPIRED' || this._expired_notified) return;
        if (this._rfrstatus === 'RUNNING') {
            console.warn('[INITIALIZE] Already running!');
            return;
        }
        this._rfrstatus = 'RUNNING';
        await this._DoRefresh(true);
        if (this._rfrstatus === 'RUNNING') this._repeatRefresh();
    }

    /** The user's venues may change while one is being chosen. A choice that follows at once makes this needless. */
    _resumeSoon(): void {
        if (this._rfrstatus !== 'STOPPED') return;
        const selection = this._selection;
        if (this._refresh_timeout) clearTimeout(this._refresh_timeout);
        this._refresh_timeout = setTimeout(() => {
            if (this._rfrstatus === 'STOPPED' && selection === this._selection) void this._resumeRefresh();
        }, AppConstants.MainRefresh);
    }

    _repeatRefresh(): void {
        if (this._refresh_timeout) clearTimeout(this._refresh_timeout);
        const pause = Math.min(AppConstants.MainRefresh * 2 ** this._failures, SLOWEST_RETRY_MS);
        this._refresh_timeout = setTimeout(async () => {
            if (this._rfrstatus !== 'RUNNING') return;
            await (this._onrefresh ?? this._DoRefresh());
            if (this._rfrstatus === 'RUNNING') this._repeatRefresh();
        }, pause);
    }

    /** Ends when no refresh is under way any more, so that the selection can change. */
    async _pauseRefresh(): Promise<void> {
        if (this._rfrstatus === 'EXPIRED') return;
        this._rfrstatus = 'STOPPED';
        this._selection++;
        this._paused.next();
        await this._CancelOngoing();
    }

    async _finalizeRefresh(): Promise<void> {
        const expired = this._rfrstatus === 'EXPIRED';
        await this._pauseRefresh();
        if (!expired && this._sync.Changeset.Length) await this._DoRefresh();
    }

    /** Asks the server to answer the request under way now, and waits for its end. */
    async _CancelOngoing(): Promise<void> {
        if (this._asking) void this._sync.Connected.CancelRefresh();
        await this._onrefresh;
    }

    /**
     * Sends what is pending now, and applies the answer before it ends; false when the server could not be reached.
     * All who ask before the request leaves share it.
     */
    _ForceRefresh(): Promise<boolean> {
        // Not in this step: it would clear `_forced` before that is set.
        this._forced ??= Promise.resolve().then(() => this._forceRefresh());
        return this._forced;
    }

    /**
     * Ends the request that waits for news, because changes wait for its end, or because the line may have died under
     * it. One that stays silent although the server has let go of it is given up: it carries nothing.
     */
    async EndWaiting(): Promise<void> {
        const waiting = this._waiting;
        let limit = FIRST_LIMIT_MS;
        let isTold = await this._sync.Connected.CancelRefresh(limit);
        while (waiting && waiting === this._waiting) {
            await new Promise(resolve => setTimeout(resolve, PATIENCE_MS));
            if (waiting !== this._waiting) return;
            if (isTold) return this._silent.next();
            limit = Math.min(2 * limit, LONGEST_LIMIT_MS);
            isTold = await this._sync.Connected.CancelRefresh(limit);
        }
    }

    /** New changes are worth a try at once, whatever came of the last ones. */
    Hurry(): void {
        if (!this._failures) return;
        this._failures = 0;
        if (this._rfrstatus === 'RUNNING' && !this._onrefresh) this._repeatRefresh();
    }

    /** The rows kept on the device are outdated: the next request asks for all. */
    ForgetTimestamp(): void {
        this._purges++;
        this._timestamp = 0;
    }

    /** One refresh. Always resolves: true when the server has answered and taken the changes. */
    _DoRefresh(reset = false, synchronous = false): Promise<boolean> {
        if (reset) this._toreset = true;
        if (this._onrefresh || !this._sync.Session.session) return Promise.resolve(false);
        this._onrefresh = this._refresh(synchronous)
            .catch(error => {
                console.error('[SYNCHRONIZE]', error);
                this._sync.Changeset._append_waitchanges();
                return false;
            })
            .finally(() => {
                this._onrefresh = null;
            });
        return this._onrefresh;
    }

    async _OnSessionExpired(): Promise<void> {
        if (this._expired_notified || this._rfrstatus === 'EXPIRED') return;
        this._expired_notified = true;
        await this._pauseRefresh();
        this._rfrstatus = 'EXPIRED';
        await this._sync.ShowExpired();
        this._expired_notified = false;
        this.OnExpired.next();
    }

    OnDestroy(): void {
        if (this._refresh_timeout) clearTimeout(this._refresh_timeout);
        this._replay?.unsubscribe();
    }

    private async _forceRefresh(): Promise<boolean> {
        await this._sync.Changeset.Released();
        if (this._onrefresh) void this.EndWaiting();
        while (this._onrefresh) await this._onrefresh;
        this._forced = null;
        // The refresh just ended may have taken everything along, and a request without changes would be held.
        if (!this._sync.Changeset.Length) {
            await this._sync.Pending.WhenIdle();
            return true;
        }
        const selection = this._selection;
        let done = await this._DoRefresh(false, true);
        while (done && this._sync.Changeset.HasMore) done = await (this._onrefresh ?? this._DoRefresh(false, true));
        // A change of the selection ended it before its request had left.
        return done || selection === this._selection ? done : this._ForceRefresh();
    }

    private async _refresh(synchronous: boolean): Promise<boolean> {
        const { Session, Connected, Pending } = this._sync;
        const selection = this._selection;
        const isFullLoad = this._timestamp === 0;
        // What the device has stored must not wait for a slow network.
        const connecting = Connected.UpdateConnection(this._timestamp);

        const target = TargetCache.Of(Session);
        if (this._toreset) {
            this._toreset = false;
            this._timestamp = 0;
            this._shown = '';
            Pending.Reset();
            // A venue that the server does not know yet has nothing to load.
            if (Session.place && !Session.place.objid) Pending.Stage = 9;
        } else if (!target.Equals(this._target)) {
            this._timestamp = 0;
            this._shown = '';
        }
        this._target = target;
        if (this._timestamp === 0) await this._CacheLoad(target);
        if (selection !== this._selection) return false;
        const first = this._timestamp === 0 ? this._sync.TakeFirst() : null;
        const isConnected = first !== null || (await this._unlessPaused(connecting, 0).catch(() => false));
        if (!isConnected) await this._showOutdated(target);
        await this._stored();
        if (selection !== this._selection || !(isConnected || isFullLoad) || !Session.session) return false;
        const slept = this._serverreference === null ? 0 : sharedTime() - this._reference * 1000;
        // What waits here is sent first.
        if (slept > LONGEST_SLEEP_MS && !this._sync.Changeset.Length) {
            // Without the server there might be no page at all.
            if (await Connected.CancelRefresh()) this._sync.Release();
            return false;
        }
        const isDone = await this._synchronize(target, synchronous, first);
        if (!isDone) await this._showOutdated(target);
        return isDone;
    }

    /**
     * A device that dies before it has stored an order has it in the cart again, from where the server would get it once more.
     * A disk that does not answer holds nobody up.
     */
    private async _stored(): Promise<void> {
        if (this._sync.Changeset.Length) await this._written();
    }

    private _written(): Promise<unknown> {
        return firstValueFrom(merge(this._sync.Changeset.Written, timer(STORED_MS)));
    }

    /** On a network that hangs, another selection must not wait until the request for the last one runs out. */
    private _unlessPaused<T>(answer: Promise<T>, patience: number): Promise<T> {
        const late = merge(this._paused.pipe(delay(patience)), this._silent).pipe(
            mergeMap(() => throwError(() => NO_ANSWER)),
        );
        return firstValueFrom(merge(answer, late));
    }

    private async _synchronize(
        target: TargetCache,
        synchronous: boolean,
        first: SynchronizeAnswer | null,
    ): Promise<boolean> {
        const { Session, Changeset, Access } = this._sync;
        const timestamp = this._timestamp;
        const purges = this._purges;
        const params = {
            access: Access,
            timestamp,
            turn: `${this._page}.${++this._turn}`,
            ...(Session.place?.objid && { place: Session.place.objid }),
            ...(Session.qrcode?.objid && { table: Session.qrcode.objid }),
        };
        const body = first ? [] : Changeset._resolve_syncchanges(this.Reference);
        this._asking = !first;
        // The answer to a first request is long, and on its way.
        if (!first && !body.length && timestamp) this._waiting = this._turn;
        const asked = Date.now();
        const left = new AbortController();
        try {
            const sent = first
                ? Promise.resolve(first)
                : this._sync.Synchronize(SYNCHRONIZE, params, body, left.signal);
            // Changes go out again only when their request has ended: the server might take the older one last.
            const answer = await (body.length ? sent : this._unlessPaused(sent, PATIENCE_MS));
            if (answer.errorcode !== ErrorCode.Success) {
                Changeset._append_waitchanges();
                this._refused(answer.errorcode, body.length > 0);
                return false;
            }
            if (!first) compareClocks(answer.reference * 1000, asked);
            const applied = this._accept(answer, body, synchronous);
            // After a purge the rows of this answer are no longer the whole: the next request brings all again.
            if (purges === this._purges) this._follow(answer, target);
            await applied;
            return true;
        } catch (error) {
            Changeset._append_waitchanges();
            const status = httpStatus(error);
            if (status === 0) this._failures = 0;
            else {
                this._failures++;
                console.error(`[REQUEST] Error [${status}] in http request '${SYNCHRONIZE}'`);
            }
            return false;
        } finally {
            left.abort();
            this._asking = false;
            this._waiting = 0;
            this.OnRefreshCompleted.next();
        }
    }

    private async _accept(
        answer: SynchronizeAnswer,
        sent: readonly ChangeRecord[],
        synchronous: boolean,
    ): Promise<void> {
        const { Access, Changeset, Pending } = this._sync;
        const { updates, timestamp, reference, expired, refused, undecided } = answer;
        if (sent.length) console.log(`[SYNCHRONIZE] Writing [${sent.length}] entries to server`);
        else if (updates.length) console.log(`[SYNCHRONIZE] Updating [${updates.length}] entries from server`);

        this._failures = 0;
        this._shown = timestamp;
        this._reference = reference;
        this._serverreference = performance.now();
        const rows = Changeset._resolve_waitchanges(updates);
        const lost = refusedAmong(sent, refused);
        const taken = sent.filter(change => !lost.includes(change));
        // Guests and customers have no stored venue to start again from.
        if (Access === 'LOGIN') Changeset.Keep(taken, timestamp);
        if (sent.length) void Changeset._WriteSyncChanges();
        if (lost.length) this._sync.ShowRefused(lost, undecided);
        // Rows come one after the other: until its own has come, a ticket would be without what names it by its id.
        for (const row of updates) if (row._uuid) this.OnIdentity.next(row);
        const news = new Set(rows);
        for (const row of updates) if (!news.has(row)) this.OnKept.next(row);

        const applied = Pending.Concat(rows, synchronous);
        if (expired) {
            console.warn('[SERVICE] Client connection information was lost or expired: Reconnecting');
            this._sync.DropConnection();
        }
        await applied;
    }

    /** The next request goes on from this answer, and the device stores its rows. */
    private _follow({ updates, timestamp }: SynchronizeAnswer, target: TargetCache): void {
        const { Changeset, Pending, Store } = this._sync;
        const isCached = timestamp !== '0' && !!timestamp;
        this._timestamp = isCached ? timestamp : 0;
        const purges = this._purges;
        const save = async () => {
            if (purges !== this._purges) return;
            const isStored = await target.Save(Store, updates, timestamp);
            if (isStored && target.name === 'PLACE') Changeset.Forget(timestamp);
        };
        // What people wait for comes first. A save that comes too late for its cache is left out by the store. It takes
        // in the rows that a waiting change holds back: that may be answered when something else is followed. Until the
        // stored changes know the ids of these rows, a device that dies would show both, as two orders.
        const hand = async () => {
            await Pending.WhenIdle();
            await this._written();
            void save();
        };
        if (isCached) this._handed = hand();
        Pending.LoadAnswered();
    }

    private _refused(errorcode: number, hadChanges: boolean): void {
        if (errorcode === ErrorCode.NotAuthorized || errorcode === ErrorCode.NotFound) {
            // From a removed waiter the server still takes what they sold before: that goes first.
            if (hadChanges || !this._sync.Changeset.Length) void this._OnSessionExpired();
            return;
        }
        console.error(`[SERVICE] Error [${errorcode}] in '${SYNCHRONIZE}'`);
        // Once for each row of failures: the loop tries again, and every try would say the same.
        if (!this._failures++) this._sync.ShowError(errorcode);
    }

    private async _CacheLoad(target: TargetCache): Promise<void> {
        const { Store } = this._sync;
        this._armReplay();
        const selection = this._selection;
        const purges = this._purges;
        // Whoever enters a venue twice would see it as it was before the first time.
        await this._handed;
        const cache = await target.Load(Store);
        if (!cache || selection !== this._selection || purges !== this._purges) return;
        this._timestamp = cache.timestamp;
        console.log(`[SYNCHRONIZE] updates (${target.name}) will be resumed since: ${cache.timestamp}`);
        this._show(cache, target);
    }

    /** While the server can't be reached, outdated rows are better than none. */
    private async _showOutdated(target: TargetCache): Promise<void> {
        if (this._shown) return;
        const selection = this._selection;
        const cache = await target.LoadOutdated(this._sync.Store);
        if (cache && selection === this._selection) this._show(cache, target);
    }

    private _show({ updates, timestamp }: CachedRows, target: TargetCache): void {
        console.log(`[SYNCHRONIZE] Loaded from (${target.name}) cache [${updates.length}] entries`);
        this._shown = timestamp;
        hasPassed(fromServerTime(timestamp)?.getTime() ?? 0);
        this._sync.Pending.Restore(updates);
        this._sync.Pending.LoadAnswered();
        this.OnRefreshCompleted.next();
    }

    /** After a full load the changes that its rows do not have yet are put on top of them. */
    private _armReplay(): void {
        this._replay ??= this._sync.Pending.OnRefreshStage.subscribe(stage => {
            if (stage <= 6 || LoadTarget(this._sync.Session) === 'SESSION') return;
            const { Changeset } = this._sync;
            const missing = [...Changeset.TakenSince(this._shown), ...Changeset.Changes];
            for (const change of missing) this.OnReload.next(change);
            // The rows of old tickets are still to come, and would show the state before the change again.
            if (stage < 9) return;
            this._replay?.unsubscribe();
            this._replay = null;
        });
    }
}
