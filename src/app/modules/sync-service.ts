import { Injectable, OnDestroy, inject } from '@angular/core';
import { ErrorCode } from '@wire/errors';
import type { ChangeRecord, SynchronizeAnswer, UpdateRow } from '@wire/records';
import { Observable, Subject, Subscription, firstValueFrom } from 'rxjs';
import { AppConstants } from '../app-constants';
import { alertService } from './common/alert-service';
import { GenericUtils } from './common/generic-utils';
import { HttpHeaders, HttpResponseType, HttpSerializer, httpService } from './common/http-service';
import { languageService } from './common/language-service';
import { refusalText } from './common/service-error';
import { toastService } from './common/toast-service';
import { nativeShell } from './common/transport';
import { sharedTime } from './model/values/shared-clock';
import { storeService } from './store-service';
import { Changeset } from './sync/changeset';
import { ClientSession, SessionPlace, SessionTable, SessionUser } from './sync/client-session';
import { ColleaguesWork } from './sync/colleagues-work';
import { ConnectedServer } from './sync/connected-server';
import { nativeDevice, settleDevice } from './sync/device-identity';
import { LoadTarget, LoadTargetName } from './sync/load-target';
import { MainClock } from './sync/main-clock';
import { ordersAmong } from './sync/orders-among';
import { ParseAnswer } from './sync/parse-answer';
import { RefreshLoop } from './sync/refresh-loop';
import { Answer, RequestParams, httpStatus } from './sync/requests';
import { StoredChanges } from './sync/stored-changes';
import { noteTimes } from './sync/unsure-times';
import { LoadProgress, UpdateQueue } from './sync/update-queue';

export type { Answer, RequestParams } from './sync/requests';
export type { LoadProgress } from './sync/update-queue';
export { ClientSession } from './sync/client-session';
export { MainClock } from './sync/main-clock';

/** What the server answers to the first requests of a session, each for what it will follow. */
export interface FirstAnswers {
    readonly session: string;
    readonly answers: Partial<Record<LoadTargetName, SynchronizeAnswer>>;
}

/** Staff, a guest at a table, or home delivery. */
export type AccessMode = 'LOGIN' | 'GUEST' | 'DEVRY';

/** The server holds a request for up to 20 seconds. */
const ANSWER_LIMIT_MS = 30_000;
const COUNTERS_LIMIT_MS = 10_000;
const LAST_UPLOAD_MS = 5_000;
const WAKING = ['online', 'visibilitychange'];
/** Long enough to be read twice: it is about money. */
const UNDECIDED_MS = 15_000;

/**
 * The application's way to the server. It sends every request, keeps the server's rows current and brings each local
 * change there exactly once; what it does in detail is the work of the parts in `sync/`.
 */
@Injectable({ providedIn: 'root' })
export class syncService implements OnDestroy {
    private readonly _http = inject(httpService);
    private readonly _lang = inject(languageService);
    private readonly _alert = inject(alertService);
    private readonly _toast = inject(toastService);
    private readonly _store = inject(storeService);
    private readonly _isNative = inject(nativeShell);

    readonly Session = new ClientSession(globalThis.zboEarlyAccess?.device ?? GenericUtils.uuidv4());
    private readonly _change = new Subject<UpdateRow>();
    private readonly _stageReady = new Subject<void>();
    private readonly _released = new Subject<void>();
    private readonly _forgotten = new Subject<void>();
    /** A server row, to be applied to its object. */
    readonly OnChange: Observable<UpdateRow> = this._change;
    /** The first load of this run is far enough for extra work. */
    readonly OnStageReady: Observable<void> = this._stageReady;
    readonly OnReleased: Observable<void> = this._released;
    /** The server has started anew, perhaps from a backup, also where this device slept and missed nothing. */
    readonly OnForgotten: Observable<void> = this._forgotten;

    readonly Changeset = new Changeset(new StoredChanges(this._store));
    readonly Pending: UpdateQueue;
    private readonly _loop: RefreshLoop;
    private _clock: MainClock | null = null;
    private _connected: ConnectedServer | null = null;
    private _access: AccessMode | null = null;
    private _serverversion: string | null = null;
    private _serverrestored: string | null = null;
    private _stageready_notified = false;
    private _first: FirstAnswers | null = null;
    private readonly _device: Promise<string>;
    private readonly _online: Subscription;

    constructor() {
        this.Pending = new UpdateQueue(this);
        this._loop = new RefreshLoop(this._surroundings());
        this._device = this._settleDevice();
        this.Pending.OnRefreshStage.subscribe(() => this._onStage());
        const colleagues = new ColleaguesWork(this.Session, this.Changeset, this._request, this._showRefused);
        this.OnRefreshCompleted.subscribe(() => this._access === 'LOGIN' && void colleagues.Send());
        this._store.OnPurged.subscribe(() => this._loop.ForgetTimestamp());
        this._store.OnRestored.subscribe(() => this.Release());
        this._online = this._http.OnOnline.subscribe(online => {
            if (online && this.Session.session) void this._adopt();
        });
        globalThis.window?.addEventListener('pagehide', this._onUnload);
        for (const event of WAKING) globalThis.window?.addEventListener(event, this._onWake);
    }

    get Clock(): MainClock {
        return (this._clock ??= new MainClock());
    }

    get Connected(): ConnectedServer {
        return (this._connected ??= new ConnectedServer(this.Session, this._request, () => {
            void this._loop._OnSessionExpired();
        }));
    }

    /** A pending change, to be put on top of rows that do not have it yet. */
    get OnReload(): Observable<ChangeRecord> {
        return this._loop.OnReload;
    }

    /**
     * The row of a new object that has changed again since it was sent: the object takes its server id from it and keeps
     * its own values. Comes before the other rows of the answer, which may name that id.
     */
    get OnIdentity(): Observable<UpdateRow> {
        return this._loop.OnIdentity;
    }

    /**
     * The row of an object that has changed again since it was sent, and keeps its own values. What others have put onto it is
     * there all the same: their rows come with this one, and perhaps no other row names them for long.
     */
    get OnKept(): Observable<UpdateRow> {
        return this._loop.OnKept;
    }

    get OnRefreshCompleted(): Observable<void> {
        return this._loop.OnRefreshCompleted;
    }

    get OnExpired(): Observable<void> {
        return this._loop.OnExpired;
    }

    get OnRefreshStage(): Observable<number> {
        return this.Pending.OnRefreshStage;
    }

    get OnRefreshPercent(): Observable<LoadProgress> {
        return this.Pending.OnRefreshPercent;
    }

    get Access(): AccessMode | null {
        return this._access;
    }

    set Access(mode: AccessMode | null) {
        console.log(`[INITIALIZE] Setting access mode to: '${mode}'`);
        this._access = mode;
    }

    get ServerVersion(): string | null {
        return this._serverversion;
    }

    get Changes(): readonly ChangeRecord[] {
        return this.Changeset.Changes;
    }

    /** Says what stays on this device when its session ends before the server has all; empty when it has. */
    get Unsent(): string {
        const { count, sum } = ordersAmong(this.Changes);
        if (count) return this._lang.tr('@logout_unsent_orders', [count, sum]);
        // A phone that was opened without a network only says that somebody is there: nobody will miss that.
        const { length } = this.Changes.filter(({ changed }) => changed?.length !== 0);
        return length ? this._lang.tr('@logout_unsent_changes', [length]) : '';
    }

    get LoadStage(): number {
        return this.Pending.Stage;
    }

    get LoadPercent(): LoadProgress {
        return this.Pending.LoadPercent;
    }

    get LoadTarget(): LoadTargetName | null {
        return LoadTarget(this.Session);
    }

    get IsStageReady(): boolean {
        if (this.LoadTarget !== 'SESSION') return this.Pending.StageReady;
        const { place } = this.Session;
        return place !== null && !place.objid && this.LoadStage === 9;
    }

    SortUpdates(updates: UpdateRow[]): UpdateRow[] {
        return this.Pending.SortUpdates(updates);
    }

    /**
     * Sends a request; with a body it is a POST. Rejects when no usable answer came, after a message to the user unless
     * the device is offline. The caller reads the answer's `errorcode`.
     */
    async DoRequest<T = Answer>(
        url: string,
        params?: RequestParams | null,
        post?: unknown,
        showtoast = true,
        headers?: HttpHeaders | null,
        responseType?: HttpResponseType | null,
        serializer?: HttpSerializer | null,
        timeout?: number | null,
    ): Promise<T> {
        const { device, session } = this.Session;
        const query = [
            ...Object.entries({ device, session, lang: this._lang.GetLanguage(true) }),
            ...Object.entries(params ?? {}),
        ].map(([name, value]) => `${name}=${encodeURIComponent(String(value ?? null))}`);
        const address = `${AppConstants.baseURL}${url}?${query.join('&')}`;
        const answer =
            post === undefined || post === null
                ? this._http.get<T>(address, true, headers, responseType, timeout)
                : this._http.post<T>(address, post, headers, responseType, serializer, timeout);
        const body = await firstValueFrom(answer).catch(error => {
            if (showtoast) this._showFailure(httpStatus(error));
            throw error;
        });
        if (!body) throw 'no response';
        return body;
    }

    /** The identifier of this installation. Logins wait for it: a session belongs to one device. */
    GetDeviceId(): Promise<string> {
        return this._device;
    }

    /** These answers have come with the session, so that nobody need ask for them when it starts. */
    Expect(first: FirstAnswers): void {
        this._first = first;
    }

    async Start(session: string | null): Promise<void> {
        await this._device;
        console.log('[STORAGE] Searching for pending changes..');
        this.Session.session = session;
        await this._claimChanges();
        if (!session) {
            void this._loop._finalizeRefresh();
            return;
        }
        void this._loop._initializeRefresh();
    }

    async Stop(): Promise<void> {
        await this.UploadChanges();
        console.log('[FINALIZE] Closing data service connection');
        await this.Connected.DeleteConnection();
        this.Session.session = null;
        await this._loop._finalizeRefresh();
        await this._store.ReleaseToken();
        console.log('[FINALIZE] Syncronization is stopped');
    }

    /**
     * Sends what is still pending while the session lives; whoever ends the session on the server calls it before. True
     * when nothing is left; what is left stays on the device until its user is back.
     */
    async UploadChanges(limit = LAST_UPLOAD_MS): Promise<boolean> {
        if (this.Changeset.Length && this.Session.session && this._loop.Status !== 'EXPIRED') {
            let timer;
            const late = new Promise(resolve => (timer = setTimeout(resolve, limit)));
            await Promise.race([this.ForceRefresh(), late]);
            clearTimeout(timer);
        }
        return !this.Changeset.Length;
    }

    Release(): void {
        console.log('[FINALIZE] Syncronization is released');
        this.Session.Clear();
        this._released.next();
    }

    /** Pauses the loop until a user, a venue or a table is set, and forgets the rows that wait. */
    async ResetStage(): Promise<void> {
        await this._loop._pauseRefresh();
        // What came with the session is little, and no later answer of this run would bring it again.
        if (this.LoadTarget === 'SESSION') this.Pending.ApplyAll();
        this.Pending.Stage = 0;
    }

    async SetUser(user: SessionUser | null): Promise<void> {
        this.Session.user = user;
        if (user) this._loop._resumeSoon();
        await this._claimChanges();
    }

    async SetPlace(place: SessionPlace | null): Promise<void> {
        await this._loop._pauseRefresh();
        this.Pending.DoNotify = place !== null;
        if (place !== this.Session.place) this.KeepPlace(place);
        this.Session.place = place;
        this.Session.qrcode = null;
        if (place && !place.objid) this.Pending.Stage = 9;
        void this._loop._resumeRefresh();
        if (place) await this.GetLastServed(place);
    }

    /** The device opens this venue again the next time. */
    KeepPlace(place: SessionPlace | null): void {
        this._store.UpdateToken({ placeid: place?.objref ?? null });
    }

    async SetTable(qrcode: SessionTable | null): Promise<void> {
        await this.ResetStage();
        this.Pending.DoNotify = qrcode !== null;
        this.Session.place = null;
        this.Session.qrcode = qrcode;
        await this._claimChanges();
        void this._loop._resumeRefresh();
    }

    async SetTicket(ticket: { readonly objref: string } | null): Promise<void> {
        this._store.UpdateToken({ orderid: ticket?.objref ?? null });
    }

    async SetToken(session: string, token: string): Promise<void> {
        this.Session.token = token;
        void this._store.SetToken(token);
        this._store.UpdateToken({ session });
    }

    /** True when the version or the restore stamp is new, and the rows kept on the device have been checked. */
    async SetServerVersion(version: string, restored: string): Promise<boolean> {
        if (version === this._serverversion && restored === this._serverrestored) return false;
        await this._store.CheckObsoleteData(version, restored);
        this._serverversion = version;
        this._serverrestored = restored;
        return true;
    }

    /** Brings this device's invoice counters up to what the server has seen of them. */
    async GetLastServed(place: SessionPlace | null, showtoast = true): Promise<void> {
        const { serial } = this.Session;
        if (!place?.objid) return;
        const params = { place: place.objid, serial };
        const path = 'device/getticket.php';
        const answer = await this.DoRequest(path, params, null, showtoast, null, null, null, COUNTERS_LIMIT_MS).catch(
            () => null,
        );
        await this._store.CountersRestored;
        if (!answer) {
            // An application that was installed anew would give its first numbers again.
            void firstValueFrom(this.OnRefreshCompleted).then(() => {
                if (place === this.Session.place) void this.GetLastServed(place, false);
            });
        } else if (answer.errorcode !== ErrorCode.Success)
            console.error(`[DEVICE TICKET] returned errorcode [${answer.errorcode}]`);
        else if (answer['last']) this._store.SetLastTicket(place, serial, answer['last']);
    }

    /**
     * Takes over the records of a commit. Resolves once they are safe on the device; false when they were refused and
     * nothing was taken. What `onStore` stages is stored with them.
     */
    async CommitChanges(changes: readonly ChangeRecord[], onStore?: () => void): Promise<boolean> {
        console.log(`[COMMIT] commiting ${changes.length} entries`);
        if (!changes.length) return true;
        const [made, place] = [Math.round(sharedTime() / 1000), this.Session.place?.objid ?? undefined];
        for (const change of changes) noteTimes(Object.assign(change, { made, place }));
        this.Pending.ApplyBefore(changes);
        const refusal = this.Changeset.Commit(changes);
        if (refusal) {
            const { missing, require, message } = refusal;
            console.error('[COMMIT ERROR]: ', message, missing.relation, require);
            this._toast.ShowAlert('danger', this._lang.tr(message));
            return false;
        }
        onStore?.();
        const stored = this.Changeset._WriteSyncChanges();
        this._sendSoon();
        await stored;
        return true;
    }

    /** The server makes room for an object under an id of its own: what is changed of it goes out after that answer. */
    async Reserve(uuid: string, answer: Promise<string | null>): Promise<void> {
        this.Changeset.Reserve(uuid, answer);
        await this.Changeset.Released();
        if (this.Changeset.Length) this._sendSoon();
    }

    /** Sends the pending changes now and applies the answer; false when the server could not be reached. */
    ForceRefresh(): Promise<boolean> {
        return this._loop._ForceRefresh();
    }

    /** The server's id of an object that has got one since this page was opened. */
    IdOf(uuid: string): string | null {
        return this.Changeset._resolvedobjid(uuid) ?? null;
    }

    /** Applies one row: its listeners have done their work when this returns. */
    DoRefresh(row: UpdateRow): void {
        this._change.next(row);
        if (row._uuid && this.Changeset._resolvedobjid(row._uuid)) delete row._uuid;
    }

    ngOnDestroy(): void {
        globalThis.window?.removeEventListener('pagehide', this._onUnload);
        for (const event of WAKING) globalThis.window?.removeEventListener(event, this._onWake);
        this._online.unsubscribe();
        void this._loop._finalizeRefresh();
        this._loop.OnDestroy();
        this.Pending.OnDestroy();
        this._connected?.OnDestroy();
        this._clock?.OnDestroy();
    }

    /** A second page may have been closed while there was no network: its orders wait for whoever is still open. */
    private async _adopt(): Promise<void> {
        await this.Changeset.Adopt();
        await this._claimChanges();
        if (this.Changeset.Length) this._sendSoon();
    }

    private _sendSoon(): void {
        this._loop.Hurry();
        void this._loop.EndWaiting();
    }

    private readonly _request = <T = Answer>(
        url: string,
        params?: RequestParams | null,
        post?: unknown,
        showtoast?: boolean,
        timeout?: number,
    ): Promise<T> => this.DoRequest<T>(url, params, post, showtoast, null, null, null, timeout);

    private readonly _showRefused = (changes: readonly ChangeRecord[], undecided = false): void => {
        const { count, sum } = ordersAmong(changes);
        if (undecided) this._toast.ShowAlert('danger', this._lang.tr('@orders_undecided', [count, sum]), UNDECIDED_MS);
        else this._toast.ShowAlert('danger', this._lang.tr('@commit_error_refused', [changes.length]));
    };

    /** A phone that has slept, or changed its cell, holds a line that is dead without a word. */
    private readonly _onWake = (): void => {
        if (this.Session.session && !globalThis.document?.hidden) void this._loop.EndWaiting();
    };

    private readonly _onUnload = (): void => {
        console.log('** UNLOADING PAGE **');
        const { session } = this.Session;
        if (session) navigator.sendBeacon(`${AppConstants.baseURL}model/conn/unload.php`, session);
    };

    private async _settleDevice(): Promise<string> {
        const native = await nativeDevice(this._isNative());
        if (native) this.Session.device = native;
        console.log('[DEVICE ID]', this.Session.device);
        const device = await settleDevice(this._store, this._request, native, this.Session.device);
        this.Session.device = device;
        console.log('[STORAGE ID]', device);
        return device;
    }

    private _claimChanges(): Promise<void> {
        const { session, user, qrcode } = this.Session;
        const who = user?.objid ? `USER@${user.objid}` : qrcode?.objid ? `QRCODE@${qrcode.objid}` : null;
        return this.Changeset.SetOwner({ access: this._access, session, who });
    }

    /** Each serves once: what has changed since then comes with the next request. */
    private _takeFirst(): SynchronizeAnswer | null {
        const target = this.LoadTarget;
        if (!target || this._first?.session !== this.Session.session) return null;
        const answer = this._first.answers[target] ?? null;
        delete this._first.answers[target];
        return answer;
    }

    private _onStage(): void {
        console.log(`[INITIALIZE] Loading stage [${this.LoadTarget} - ${this.LoadStage}] items..`);
        if (this._stageready_notified || !this.IsStageReady) return;
        this._stageready_notified = true;
        console.log('[INITIALIZE] Main load stage completed.');
        this._stageReady.next();
    }

    private _showFailure(status: number | string): void {
        if (status === 0) {
            console.error('[HTTP] status = 0 (you are offline)');
            return;
        }
        const text = this._lang.tr('@http_request_error', [status]);
        console.error(text);
        this._toast.ShowAlert('danger', text);
    }

    private _surroundings() {
        // eslint-disable-next-line @typescript-eslint/no-this-alias
        const sync = this;
        return {
            get Access() {
                return sync._access;
            },
            get Connected() {
                return sync.Connected;
            },
            Session: this.Session,
            Pending: this.Pending,
            Changeset: this.Changeset,
            Store: this._store,
            Synchronize: (path: string, params: RequestParams, body: readonly ChangeRecord[], signal: AbortSignal) => {
                const read = (answer: ReadableStream<Uint8Array>) =>
                    ParseAnswer<SynchronizeAnswer>(answer.pipeThrough(new TransformStream(), { signal }));
                return this.DoRequest<SynchronizeAnswer>(path, params, body, false, null, read, null, ANSWER_LIMIT_MS);
            },
            TakeFirst: () => this._takeFirst(),
            Release: () => this.Release(),
            DropConnection: () => {
                this._connected?.OnDestroy();
                this._connected = null;
                this._forgotten.next();
            },
            ShowError: (errorcode: number) => this._toast.ShowAlert('danger', refusalText(this._lang, errorcode)),
            ShowRefused: this._showRefused,
            ShowExpired: () => this._showExpired(),
        };
    }

    private async _showExpired(): Promise<void> {
        const [title, message] = ['@user_session_expired_title', '@user_session_expired_message'];
        // Who puts the device away now would have ordered what no kitchen hears of.
        const text = [this._lang.tr(message), this._access === 'LOGIN' ? this.Unsent : ''].filter(Boolean).join('<br>');
        await this._alert.Tell(this._lang.tr(title), text, true);
    }
}
