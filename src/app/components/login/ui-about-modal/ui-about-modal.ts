/*
 * Shows the versions and, in a browser on Android, a way to download the application's package.
 * The constructor asks updateService for the version information and hands it to `_show`, which
 * decides whether looking for the package makes sense. `_check` then sends a HEAD request, and its
 * answer sets `CanAndroid`. Only after that does `OnAndroid` have an address to work with: it
 * downloads the content, compares its hash and offers it as a file.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { filter, firstValueFrom, take } from 'rxjs';
import { AppConstants } from '../../../app-constants';
import { DialogScreen } from '../../../modules/common/dialog-screen';
import { downloadService } from '../../../modules/common/download-service';
import { httpService } from '../../../modules/common/http-service';
import { OneAtATime } from '../../../modules/common/one-at-a-time';
import { platformService } from '../../../modules/common/platform-service';
import { sha256 } from '../../../modules/common/sha256';
import { toastService } from '../../../modules/common/toast-service';
import { offerFile } from '../../../modules/data/files';
import { VersionInformation, updateService } from '../../../modules/update-service';

const PACKAGE = 'application/vnd.android.package-archive';
const HEADERS = { Accept: PACKAGE, 'Content-Type': PACKAGE };
/**
 * One minute, given to the wait notice only; the download itself gets no limit from it.
 */
const DOWNLOAD_MS = 60_000;

/** A package replaces the application: only the server's own is taken, and never over an open line. */
function isOwnPackage(address: string): boolean {
    // `host` brings the port along if the base URL names one. The scheme is fixed to https,
    // whatever the base URL uses, and the closing slash makes the whole host count: without it, a
    // longer host name that merely begins with this one would match too.
    const { host } = new URL(AppConstants.baseURL);
    return address.startsWith(`https://${host}/`);
}

/** Tells the versions of the application and the server, and offers the package for Android. */
@Component({
    selector: 'modal-about',
    templateUrl: './ui-about-modal.html',
    styleUrl: './ui-about-modal.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAboutModal extends DialogScreen {
    private readonly _http = inject(httpService);
    private readonly _download = inject(downloadService);
    private readonly _platform = inject(platformService);
    private readonly _toast = inject(toastService);

    protected readonly version = AppConstants.Version;
    protected readonly build = AppConstants.Build;
    protected readonly info = signal<VersionInformation | null>(null);
    protected readonly CanAndroid = signal(false);
    private readonly _downloads = new OneAtATime();

    constructor() {
        super();
        void inject(updateService)
            .VersionInfo()
            .then(info => this._show(info || null));
    }

    OnAndroid(): Promise<void> {
        return this._downloads.Do(() => this._fetchPackage());
    }

    private async _fetchPackage(): Promise<void> {
        // The `!` relies on `_show`: `CanAndroid` turns true only after an info with an
        // `android_url` was stored.
        const { android_url, android_sha256 } = this.info()!;
        this._toast.ShowWait('@loading_wait', DOWNLOAD_MS);
        try {
            const content = await this._download.file(android_url);
            // Only the published hash is lowered, so `sha256` has to give lower-case hex. A
            // mismatch goes to the catch below, and `offerFile` is not reached.
            if (android_sha256 && (await sha256(content)) !== android_sha256.toLowerCase())
                throw new Error('the package is not the published one');
            offerFile(new Blob([content], { type: PACKAGE }), 'zentabo.apk', false, null);
        } catch (error) {
            console.error('download error:', error);
            this._toast.ShowAlert('danger', this.tr('@file_not_found'));
        } finally {
            this._toast.HideWait();
        }
    }

    private _show(info: VersionInformation | null): void {
        this.info.set(info);
        // The info is set before this, so the versions are shown even where no package is offered.
        if (!info?.android_url || !this._platform.is('android') || AppConstants.isNative) return;
        if (isOwnPackage(info.android_url)) void this._check(info.android_url, true);
    }

    /** Without an answer it asks once more, when the network is back. */
    private async _check(address: string, again: boolean): Promise<void> {
        try {
            const isThere = await firstValueFrom(this._http.head(address, HEADERS));
            console.log(`[ANDROID APK] Looking for file '${address}' (${isThere ? 'FOUND' : 'NOT FOUND'})`);
            this.CanAndroid.set(isThere);
        } catch (failure) {
            // Status 0 means that no response came. A real answer such as 404 ends here and leaves
            // `CanAndroid` false, and so does the second attempt, which has `again` false: there
            // are two requests at most.
            if (!again || (failure as { status?: number }).status !== 0) return;
            // `filter` waits for the network to be there, and `take(1)` ends the wait, so a
            // connection that comes and goes doesn't ask again each time.
            const online = this._http.OnOnline.pipe(filter(Boolean), take(1));
            this.Follow(online, () => void this._check(address, false));
        }
    }
}
