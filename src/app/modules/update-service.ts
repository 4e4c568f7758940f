import { Injectable, OnDestroy, inject } from '@angular/core';
import { Router } from '@angular/router';
import { filter, merge } from 'rxjs';
import { AppConstants } from '../app-constants';
import { languageService } from './common/language-service';
import { overlayService } from './common/overlay-service';
import { platformService } from './common/platform-service';
import { refusalText } from './common/service-error';
import { toastService } from './common/toast-service';
import { storeService } from './store-service';
import { Answer, RequestParams, syncService } from './sync-service';
import { viewService } from './view-service';

/** What the server publishes about itself and the applications that belong to it. */
export interface VersionInformation {
    readonly server_version: string;
    readonly server_restored: string;
    readonly android_version: string;
    readonly android_url: string;
    readonly android_package: string;
    /** The SHA-256 of the package in hexadecimal digits; a server need not send it. */
    readonly android_sha256?: string;
    readonly ios_version: string;
    readonly ios_url: string;
    readonly ios_package: string;
    readonly publish_date: string;
    readonly mode: string;
    readonly server_domain: string;
    readonly server_database: string;
}

const JOB_LIMIT_MS = 15 * 60 * 1000;
const CHECK_MS = AppConstants.isProduction ? 300_000 : 30_000;

/** Whether a published version is above the application's own; parts that the published one lacks decide nothing. */
export function isNewer(published: string | undefined, own: string): boolean {
    const theirs = (published ?? '').split('.').map(part => (part.trim() ? Number(part) : NaN));
    for (const [at, part] of own.split('.').map(Number).entries()) {
        if (theirs[at] > part) return true;
        if (theirs[at] < part) return false;
    }
    return false;
}

/** Keeps the application in step with the versions that the server publishes, and runs the server's maintenance. */
@Injectable({ providedIn: 'root' })
export class updateService implements OnDestroy {
    private readonly _sync = inject(syncService);
    private readonly _store = inject(storeService);
    private readonly _view = inject(viewService);
    private readonly _lang = inject(languageService);
    private readonly _toast = inject(toastService);
    private readonly _platform = inject(platformService);
    private readonly _overlays = inject(overlayService);
    private readonly _router = inject(Router, { optional: true });

    private _current = '0.0.0.0';
    private _version = '0.0.0.0';
    private _dialogOpen = false;
    private _nextCheck?: ReturnType<typeof setTimeout>;
    private readonly _news = merge(this._view.OnOnline.pipe(filter(Boolean)), this._sync.OnForgotten).subscribe(() => {
        void this.CheckForUpdates();
    });

    /** The version that the server's data are at. */
    get ServerCurrent(): string {
        return this._current;
    }

    /** The version to which the server can bring its data. */
    get ServerVersion(): string {
        return this._version;
    }

    async CheckForUpdates(): Promise<true> {
        await this._platform.ready();
        void this.VersionCheck();
        return true;
    }

    async VersionInfo(): Promise<VersionInformation | false> {
        const answer = await this._sync.DoRequest('common/version.php').catch(() => null);
        // Without its version an answer would make every row kept on this device look obsolete.
        if (!answer || answer.errorcode || !answer['server_version']) return false;
        return answer as Answer & VersionInformation;
    }

    async VersionCheck(): Promise<void> {
        if (this._dialogOpen) return;
        const info = await this.VersionInfo();
        if (info) {
            logVersions(info);
            await this._sync.SetServerVersion(info.server_version, info.server_restored);
        }
        if (!this._platform.is('native') || this._dialogOpen) return;
        clearTimeout(this._nextCheck);
        const published = info && (this._platform.is('android') ? info.android_version : info.ios_version);
        if (info && published && isNewer(published, AppConstants.Version)) await this._openDialog(info);
        else this._nextCheck = setTimeout(() => void this.VersionCheck(), CHECK_MS);
    }

    /** Whether the server can be updated, or none when it did not say. */
    async ServerCheck(): Promise<boolean | null> {
        const path = 'update/has_update.php';
        const answer = await this._ask(path, true);
        if (!answer || !this._succeeded(answer, path)) return null;
        this._current = String(answer['current']);
        this._version = String(answer['version']);
        return answer['update'] === true;
    }

    /** True when the server has begun, none when it is not known whether it has. */
    ServerUpdate(): Promise<boolean | null> {
        return this._startJob('update', 'update/run_update.php');
    }

    ServerSanitize(): Promise<boolean | null> {
        return this._startJob('sanitize', 'update/run_sanitize.php');
    }

    async ServerPrevious(): Promise<boolean> {
        const path = 'update/force_previous.php';
        const answer = await this._ask(path, true);
        return !!answer && this._succeeded(answer, path);
    }

    /** Starts the application again at the staff entry. */
    async ServerComplete(): Promise<void> {
        const lang = this._lang.GetLanguage(true);
        // The reload must not overtake the navigation, or it loses the language.
        await this._router?.navigate(['/index'], { queryParams: { lang } });
        globalThis.location.reload();
    }

    /** The maintenance page starts no session of its own: it acts for the user whom this device remembers. */
    async Authority(): Promise<RequestParams> {
        if (this._sync.Session.session) return {};
        const login = await this._store.GetStoredLogin(await this._sync.GetDeviceId());
        return login ? { session: login.session } : {};
    }

    ngOnDestroy(): void {
        this._news.unsubscribe();
        clearTimeout(this._nextCheck);
    }

    private async _openDialog(info: VersionInformation): Promise<void> {
        this._dialogOpen = true;
        const options = {
            componentProps: { info },
            cssClass: 'modal-update',
            backdropDismiss: false,
            canDismiss: false,
        };
        const dialog = await this._overlays.Dialog('modal-update', options);
        await dialog.present();
    }

    private async _startJob(name: string, path: string): Promise<boolean | null> {
        console.log(`[UPDATER] Requesting server ${name}..`);
        const answer = await this._ask(path, false, JOB_LIMIT_MS);
        if (!answer) return null;
        if (!this._succeeded(answer, path)) return false;
        console.log(`[UPDATER] ${name[0].toUpperCase()}${name.slice(1)} launched. Running in server.`);
        return true;
    }

    private async _ask(path: string, showError: boolean, limit?: number): Promise<Answer | null> {
        const params = await this.Authority();
        return this._sync.DoRequest(path, params, null, showError, null, null, null, limit).catch(() => {
            console.error(`[UPDATER] Error in http request '${path}'`);
            return null;
        });
    }

    private _succeeded({ errorcode }: Answer, path: string): boolean {
        if (!errorcode) return true;
        console.error(`[SERVICE] Error [${errorcode}] in '${path}'`);
        this._toast.ShowAlert('danger', refusalText(this._lang, errorcode));
        return false;
    }
}

function logVersions(info: VersionInformation): void {
    console.log('[VERSION] information:');
    const lines = {
        'server version': info.server_version,
        'local version': AppConstants.Version,
        build: AppConstants.Build,
        'ios version': info.ios_version,
        'android version': info.android_version,
        'publish date': info.publish_date,
        mode: info.mode,
        server: info.server_domain,
        database: info.server_database,
        restored: info.server_restored,
    };
    for (const [name, value] of Object.entries(lines)) console.log(`  ${name}: ${value}`);
}
