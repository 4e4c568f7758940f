import { Injectable, inject } from '@angular/core';
import { Observable, Subject, Subscriber } from 'rxjs';
import { AppConstants } from '../app-constants';
import { httpService } from './common/http-service';
import { languageService } from './common/language-service';
import { Theme, platformService } from './common/platform-service';
import type { Extra } from './model/extra';
import type { Offer } from './model/offer';
import type { PlaceArea } from './model/place-area';
import type { Product } from './model/product';
import type { ProductOption } from './model/product-option';
import type { QrCode } from './model/qr-code';
import type { Ticket } from './model/ticket';
import type { TicketOffer } from './model/ticket-offer';
import type { TicketProduct } from './model/ticket-product';
import type { Waiter } from './model/waiter';
import { AccessMode, syncService } from './sync-service';

export type { AccessMode };
export type ViewName = 'LOGIN' | 'USER' | 'PLACE';
export type ViewMode = 'VIEW' | 'EDIT' | 'CART';

/** The objects that the panels of the venue shell work on, by their keys. */
export interface PanelArgs {
    readonly ticket?: Ticket | null;
    readonly product?: Product;
    /** How many of the product, and which options are chosen already. */
    readonly amount?: number;
    readonly options?: readonly ProductOption[];
    readonly ticketproduct?: TicketProduct;
    readonly ticketoffer?: TicketOffer;
    readonly qrcode?: QrCode;
    readonly area?: PlaceArea;
    readonly offer?: Offer;
    readonly extra?: Extra;
    readonly waiter?: Waiter;
    /** The till, and the customers' accounts. */
    readonly cash?: true;
    readonly account?: true;
}

/** What a panel asks of the venue shell; only the keys present apply. */
export interface PanelRequest {
    readonly main?: string | null;
    readonly scnd?: string | null;
    readonly args?: PanelArgs | null;
    /** Called once the request has been applied. */
    readonly sync?: () => void;
}

interface Vote {
    readonly asked: ReadonlySet<Subscriber<void>>;
    readonly answers: boolean[];
    readonly result: Promise<boolean>;
    settle(allowed: boolean): void;
}

/** Holds which screen is shown and how, and asks open editors before they are left. */
@Injectable({ providedIn: 'root' })
export class viewService {
    private readonly _lang = inject(languageService);
    private readonly _platform = inject(platformService);
    private readonly _http = inject(httpService);
    private readonly _sync = inject(syncService);

    readonly OnViewChanged = new Subject<void>();
    readonly OnRightChanged = new Subject<void>();
    readonly OnTabChanged = new Subject<string>();
    /** A vote is open: everybody who listens answers once, through `OnCloseResponse`. */
    readonly OnCloseRequest = new Observable<void>(editor => this._listen(editor));
    readonly OnTheme = this._platform.OnThemeChanged;
    readonly OnKiosk = this._platform.OnKioskChanged;
    readonly OnOnline = this._http.OnOnline;

    /** The venue shell's last panel request. */
    Panel: PanelRequest | null = null;

    private _view: ViewName | null = null;
    private _mode: ViewMode | null = null;
    private _rightPanel = false;
    private _swUpdate = false;
    private readonly _editors = new Set<Subscriber<void>>();
    private _vote: Vote | null = null;

    constructor() {
        this._sync.OnExpired.subscribe(() => (this.View = null));
        this._platform.OnLayoutChanged.subscribe(() => this.Refresh());
        // A guest reads these texts behind the menu, which must not wait for them.
        if (!AppConstants.isGuest) void this.LoadTexts();
    }

    /** The texts of the screens that staff and guests share. */
    async LoadTexts(): Promise<void> {
        await this._lang.LoadModule('main');
        this.Refresh();
    }

    get Access(): AccessMode | null {
        return this._view ? this._sync.Access : null;
    }

    set Access(access: AccessMode | null) {
        this._sync.Access = access;
        if (access === 'GUEST') this.View = 'PLACE';
        if (access === 'LOGIN' || access === 'DEVRY') this.View = 'LOGIN';
    }

    get View(): ViewName | null {
        return this._view;
    }

    set View(view: ViewName | null) {
        if (view === this._view) return;
        console.log(`[VIEW] New view '${view}' requested`);
        this._view = view;
        this.Refresh();
    }

    get Mode(): ViewMode | null {
        return this._mode;
    }

    set Mode(mode: ViewMode | null) {
        if (mode === this._mode) return;
        this._mode = mode;
        this.Refresh();
    }

    get RightPanel(): boolean {
        return this._rightPanel;
    }

    set RightPanel(open: boolean) {
        if (open === this._rightPanel) return;
        this._rightPanel = open;
        this.OnRightChanged.next();
    }

    set Tab(tab: string) {
        this.OnTabChanged.next(tab);
    }

    get SwUpdate(): boolean {
        return this._swUpdate;
    }

    set SwUpdate(waiting: boolean) {
        if (waiting === this._swUpdate) return;
        if (waiting) console.log('[ZENTABO] Detected new service worker version!');
        this._swUpdate = waiting;
        this.Refresh();
    }

    Refresh(): void {
        this.OnViewChanged.next();
    }

    get Theme(): Theme {
        return this._platform._theme;
    }

    /** The guest screens are dark only. */
    set Theme(theme: string) {
        if (this.Access !== 'GUEST') this._platform._theme = theme;
    }

    get LightTheme(): boolean {
        return this.Theme === 'light';
    }

    get DarkTheme(): boolean {
        return this.Theme === 'dark';
    }

    get Scrollbar(): boolean {
        return this._platform._scrollbar;
    }

    set Scrollbar(shown: boolean) {
        this._platform._scrollbar = shown;
    }

    get Mobile(): boolean {
        return this._platform._isMobile;
    }

    get Desktop(): boolean {
        return this._platform._isDesktop;
    }

    /** The layout is the device's own. */
    get Legacy(): boolean {
        const { LegacyMobile, LegacyDesktop } = this._platform;
        return (this.Mobile && LegacyMobile) || (this.Desktop && LegacyDesktop);
    }

    get Kiosk(): boolean {
        return this._platform._isKiosk;
    }

    set Kiosk(kiosk: boolean) {
        this._platform._isKiosk = kiosk;
    }

    get CanZoom(): boolean {
        const { LegacyMobile, Browser } = this._platform;
        return !LegacyMobile || Browser !== 'Safari';
    }

    get IsOnline(): boolean {
        return this._http.IsOnline;
    }

    /** Whether the view may change: false when an editor holds changes that the person wants to keep. */
    GrantViewChange(): Promise<boolean> {
        if (this._vote) return this._vote.result;
        if (!this._editors.size) return Promise.resolve(true);
        let settle!: (allowed: boolean) => void;
        const result = new Promise<boolean>(resolve => (settle = resolve));
        const asked = new Set(this._editors);
        this._vote = { asked, answers: [], result, settle };
        for (const editor of asked) editor.next();
        return result;
    }

    /** One editor's answer to the open vote. No answer, from a dialog that was closed, is a refusal. */
    OnCloseResponse(allow?: boolean | null): void {
        this._vote?.answers.push(!!allow);
        this._count();
    }

    private _listen(editor: Subscriber<void>): () => void {
        this._editors.add(editor);
        return () => {
            this._editors.delete(editor);
            this._count();
        };
    }

    /** The vote ends with its last answer, or when everybody who was asked has gone. */
    private _count(): void {
        const vote = this._vote;
        if (!vote) return;
        const waiting = [...vote.asked].some(editor => this._editors.has(editor));
        if (waiting && vote.answers.length < vote.asked.size) return;
        this._vote = null;
        vote.settle(vote.answers.every(allowed => allowed));
    }
}
