import { ApplicationRef, ChangeDetectionStrategy, Component, OnDestroy, OnInit, inject, signal } from '@angular/core';
import { ActivatedRoute, RouterOutlet } from '@angular/router';
import { SwUpdate } from '@angular/service-worker';
import { fromEvent, merge, timer } from 'rxjs';
import { AppConstants } from './app-constants';
import { UiLate } from './components/common/ui-late/ui-late';
import { UiUnsavedNotice } from './components/common/ui-unsaved-notice/ui-unsaved-notice';
import { alertService } from './modules/common/alert-service';
import { announceService } from './modules/common/announce-service';
import { backService } from './modules/common/back-service';
import { focusService } from './modules/common/focus-service';
import { httpService } from './modules/common/http-service';
import { OUTDATED } from './modules/common/insist';
import { kioskService } from './modules/common/kiosk-service';
import { languageSupport } from './modules/common/language-support';
import { platformService } from './modules/common/platform-service';
import { tapService } from './modules/common/tap-service';
import { logsService } from './modules/logs-service';
import { viewService } from './modules/view-service';

const CHECK_MS = 4 * 60 * 60 * 1000;
/** The browser has been asked to install the application by then. */
const INSTALLED_MS = 60_000;
export const WORKER = 'ngsw-worker.js';
/** The first screen comes first; the banner's code would share its line. */
const BANNER_MS = 1_000;

/** The root screen: it holds the page of the current address, from start to end. */
@Component({
    selector: 'app-root',
    imports: [RouterOutlet, UiLate, UiUnsavedNotice],
    templateUrl: './app.component.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AppComponent extends languageSupport implements OnInit, OnDestroy {
    protected readonly platform = inject(platformService);
    protected readonly announcer = inject(announceService);
    private readonly _alert = inject(alertService);
    private readonly _http = inject(httpService);
    protected readonly view = inject(viewService);
    private readonly _worker = inject(SwUpdate);
    private readonly _route = inject(ActivatedRoute);
    private readonly _app = inject(ApplicationRef);

    protected readonly BannerDue = signal(false);
    protected readonly keyboard = () =>
        import('./components/common/ui-kiosk/ui-kiosk-board').then(file => file.UiKioskBoard);
    protected readonly cookies = () =>
        import('./components/common/ui-cookie-banner/ui-cookie-banner').then(file => file.UiCookieBanner);
    private _appliedLang: string | null = null;
    private _hasAsked = false;
    private _timer?: ReturnType<typeof setInterval>;

    constructor() {
        super();
        // They are at work before the first screen shows.
        inject(logsService);
        inject(kioskService);
        inject(backService);
        inject(tapService);
        inject(focusService);
        this.Follow(merge(this.view.OnViewChanged, this.view.OnKiosk));
        this.Follow(fromEvent(window, OUTDATED), () => void this._askToReload());
    }

    ngOnInit(): void {
        if (!AppConstants.isNative) {
            void this.platform.ready().then(() => this.CheckForUpdates());
            void this._app.whenStable().then(() => setTimeout(() => this.BannerDue.set(true), BANNER_MS));
        }
        this.Follow(this._route.queryParams, ({ lang }) => this._applyLang(lang));
    }

    ngOnDestroy(): void {
        clearInterval(this._timer);
    }

    /** With the first screen goes what stood in its place. */
    protected EndStart(): void {
        for (const part of document.querySelectorAll('.start, .start-text')) part.remove();
    }

    /** Looks for a newer build of this application: now, when the network is back, and every four hours. */
    CheckForUpdates(): void {
        if (!this._worker.isEnabled) return;
        this.Follow(this._worker.versionUpdates, ({ type }) => {
            if (type === 'VERSION_READY') this.view.SwUpdate = true;
        });
        void this._check();
        this.Follow(this._http.OnOnline, online => {
            if (online) void this._check();
        });
        // The worker's own file may have been lost on the way.
        this.Follow(merge(timer(INSTALLED_MS), this._http.OnOnline), () => void this._install());
        this._timer = setInterval(() => void this._check(), CHECK_MS);
    }

    private async _install(): Promise<void> {
        await navigator.serviceWorker?.register(WORKER).catch(error => console.warn('[ZENTABO] not installed', error));
    }

    /** Also while one waits to be loaded: who taps its notice then gets the newest, or what the server has gone back to. */
    private async _check(): Promise<void> {
        console.log('[ZENTABO] Checking for SW updates..');
        // A failed check changes nothing; the next one comes by itself.
        const found = await this._worker.checkForUpdate().catch(() => false);
        if (found) this.view.SwUpdate = true;
    }

    /** A part of this page can't come any more. What stands on the page may be dear to the person all the same. */
    private async _askToReload(): Promise<void> {
        if (this._hasAsked || !document.querySelector('router-outlet + *')) return;
        this._hasAsked = true;
        const [title, message] = ['@page_outdated_title', '@page_outdated_message'];
        if (await this._alert.Ask(this.tr(title), this.tr(message))) location.reload();
    }

    /** Other parameters of the address change while an old `lang` still stands in it. */
    private _applyLang(lang: unknown): void {
        if (typeof lang !== 'string' || lang === this._appliedLang) return;
        this._appliedLang = lang;
        this._lang.SetLanguage(lang);
    }
}
