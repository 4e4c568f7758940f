import { inject } from '@angular/core';
import { EMPTY, Subscription, distinctUntilChanged, filter, firstValueFrom, map, merge, switchMap, timer } from 'rxjs';
import { languageService } from '../common/language-service';
import type { dataService } from '../data-service';
import type { Place } from '../model/place';
import type { QrCode } from '../model/qr-code';
import { Session } from '../model/session';
import type { Ticket } from '../model/ticket';
import { User } from '../model/user';
import { AccessMode, syncService } from '../sync-service';
import { viewService } from '../view-service';
import { deviceSerial } from '../sync/client-session';
import { Catalog } from './catalog';

const LOADED = 9;
/** How long the first row may take: offline, and while the server can be reached. */
const OFFLINE_LIMIT_MS = 10_000;
const ONLINE_LIMIT_MS = 45_000;
/** How long a sale waits for its signature after a try that failed. */
const SIGNING_MS = 10_000;

/** Holds the run's session, and the user, venue, table and ticket that it works with. */
export class SessionControl {
    private readonly _sync = inject(syncService);
    private readonly _view = inject(viewService);
    private readonly _lang = inject(languageService);

    session: Session | null = null;
    user: User | null = null;
    qrcode: QrCode | null = null;
    ticket: Ticket | null = null;
    private _place: Place | null = null;
    private _catalog: Catalog | null = null;
    private _user_subscription: Subscription | null = null;
    private _place_subscription: Subscription | null = null;

    constructor(private readonly _data: dataService) {}

    get place(): Place | null {
        return this.qrcode?.place ?? this.ticket?.place ?? this._place;
    }

    /** The reader of the shared catalogue for the current venue. */
    get catalog(): Catalog {
        return (this._catalog ??= new Catalog(this._sync, this._data));
    }

    /** Read anew each time: the synchronisation takes a new venue a little later. */
    get serial(): string {
        return deviceSerial(this._sync.Session.device, this._place);
    }

    /**
     * Opens the session on this device. False when it was stopped, or its row could not be had: the device keeps what it
     * knows of the session, for another try.
     */
    async Start(session: string, access: AccessMode): Promise<boolean> {
        const own = new Session(null, this._data, session);
        if (!this._data.AddObject(own)) {
            console.error('[ERROR] Could not initialize data model');
            return false;
        }
        this.session = own;
        const arrival = this._arrival(own);
        this._sync.Start(session).catch(error => console.error('[INITIALIZE]', error));
        const arrived = await arrival;
        if (this.session !== own) return false;
        if (!arrived) {
            this.session = null;
            this._data.DelObject(own);
            await this._sync.Start(null);
            return false;
        }
        await this._loaded(own);
        if (this.session !== own) return false;
        await this._select(own, session, access);
        return this.session === own;
    }

    /** Ends the session; whoever calls it releases `syncService` afterwards. */
    async Stop(): Promise<void> {
        const own = this.session;
        this.session = null;
        own?.DoUpdate();
        await this._leavePlace();
        await this._sync.Stop();
        await this.SetPlace(null);
        await this.SetUser(null);
        await this.SetTable(null);
        this._data.documents.Forget();
        this._data.Clear();
    }

    async SetUser(user: User | null): Promise<void> {
        if (user === this.user) return;
        this._data.SetObject(user);
        await this._sync.ResetStage();
        this.user = user;
        this._user_subscription?.unsubscribe();
        this._user_subscription = null;
        void this._sync.SetUser(user);
        if (!user) return;
        console.log(user.objid ? `[USER] ${user.fullname} (language: ${user.lang})` : '[USER] (guest user)');
        this._speak(user);
        this._user_subscription = user.OnRefresh.subscribe(() => this._speak(user));
        if (user.objid) void this._announce(user);
    }

    async SetPlace(place: Place | null): Promise<void> {
        if (place === this.place) return;
        this._data.SetObject(place);
        await this._leavePlace();
        await this._sync.ResetStage();
        this._place = place;
        this._catalog = null;
        this._place_subscription = place && this._keepSigned(place);
        void this._sync.SetPlace(place);
        if (place) this._view.View = 'PLACE';
    }

    async SetTable(qrcode: QrCode | null): Promise<void> {
        if (qrcode === this.qrcode) return;
        this._data.SetObject(qrcode);
        await this._sync.ResetStage();
        this.qrcode = qrcode;
        void this._sync.SetTable(qrcode);
        // The others who follow the table see by this that somebody sits there.
        await qrcode?.ForceCommit();
    }

    async SetTicket(ticket: Ticket | null): Promise<void> {
        if (ticket === this.ticket) return;
        this._data.SetObject(ticket);
        this.ticket = ticket;
        void this._sync.SetTicket(ticket);
    }

    OnDestroy(): void {
        this._user_subscription?.unsubscribe();
        this._place_subscription?.unsubscribe();
    }

    /** What was sold without a signature gets one as soon as this device can, also when it sells nothing more. */
    private _keepSigned(place: Place): Subscription {
        const canSign = () => place.SendBAIEnabled && this._view.IsOnline && this._sync.LoadPercent.pst === 1;
        return merge(place.OnRefresh, this._view.OnOnline, this._sync.OnRefreshPercent)
            .pipe(
                // Another certificate may sign what the one before could not.
                map(() => canSign() && (place.PemCert?.url ?? true)),
                distinctUntilChanged(),
                switchMap(isAble => (isAble ? timer(0, SIGNING_MS) : EMPTY)),
                // The certificate may not have come at once.
                filter(turn => turn === 0 || !this._data.documents.IsComplete),
            )
            .subscribe(() => void this._data.documents.Repair(place));
    }

    /** Tickets on their way are numbered in the series of the chosen venue, and its documents are signed there. */
    private async _leavePlace(): Promise<void> {
        this._place_subscription?.unsubscribe();
        this._place_subscription = null;
        await Promise.all(this._place?.tickets.map(({ Numbered }) => Numbered) ?? []);
        await this._data.documents.Leave();
    }

    /** True once the session's row has been applied, or `Stop` ends the wait; false when it takes too long. */
    private _arrival(own: Session): Promise<boolean> {
        return new Promise(resolve => {
            const started = Date.now();
            const timer = setInterval(() => {
                if (this._view.IsOnline && Date.now() - started < ONLINE_LIMIT_MS) return;
                finish(false);
            }, OFFLINE_LIMIT_MS);
            const finish = (arrived: boolean) => {
                clearInterval(timer);
                subscription.unsubscribe();
                resolve(arrived);
            };
            const subscription = own.OnUpdated.subscribe(() => finish(true));
        });
    }

    /** The rows that came with the session's: choosing a user or a table forgets those that still wait. */
    private async _loaded(own: Session): Promise<void> {
        const isOver = () => this._sync.LoadStage === LOADED || this.session !== own;
        if (isOver()) return;
        await firstValueFrom(merge(this._sync.OnRefreshStage, own.OnUpdated).pipe(filter(isOver)));
    }

    private async _select(own: Session, session: string, access: AccessMode): Promise<void> {
        if (access === 'GUEST') {
            await this.SetTable(own.qrcode);
            if (!this.qrcode) return;
            void this._sync.SetToken(session, this._data.Token);
            this._view.View = 'PLACE';
            return;
        }
        if (access === 'DEVRY') own.user ??= new User(null, this._data, { volatile: true });
        await this.SetUser(own.user);
        if (!this.user) return;
        const kept = this._sync.SetToken(session, this._data.Token);
        if (access === 'DEVRY') await kept;
        this._view.View = access === 'DEVRY' ? 'LOGIN' : 'USER';
    }

    private _speak({ lang }: User): void {
        if (lang) this._lang.SetLanguage(lang);
    }

    /** Tells those who follow the user's venues that the user is there. */
    private async _announce(user: User): Promise<void> {
        const records = user.waiters.filter(({ IsValid }) => IsValid);
        await this._data.InTransaction(transaction => records.forEach(record => transaction.ForceCommit(record)), true);
    }
}
