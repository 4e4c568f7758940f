/*
 * Downloads a newer application package, checks it and hands it to the installer. The start picks
 * the Android or iOS fields into `version`; `OnUpdate` then downloads and opens the package in one
 * go. Five seconds after a successful opening, or at once after a failed one, its path lands in
 * `install`, from which `OnInstall` can open it again without another download. Errors end in the
 * log, and the signals go back to a state from which the person can retry.
 */
import { ChangeDetectionStrategy, Component, Input, OnInit, inject, signal } from '@angular/core';
import { Subscription } from 'rxjs';
import { AppConstants } from '../../../app-constants';
import { languageSupport } from '../../../modules/common/language-support';
import { platformService } from '../../../modules/common/platform-service';
import { packageInstaller } from '../../../modules/package-installer';
import type { VersionInformation } from '../../../modules/update-service';

/** The installer takes the screen; its button comes back for the case that the person left it. */
const OFFER_AGAIN_MS = 5_000;

/** The name under which a package is stored: a sent path must not lead out of the download folder. */
export function packageName(sent: string | undefined): string | null {
    // Both kinds of slash separate folders, and only the last part counts: `a\b.apk` gives
    // `b.apk`, while `folder/` ends in an empty part and gives null.
    const name = (sent ?? '').split(/[\\/]/).at(-1)?.trim();
    return name && name !== '.' && name !== '..' ? name : null;
}

/** The native application is too old: the person downloads the new one here. Nothing else can be done meanwhile. */
@Component({
    selector: 'modal-update',
    templateUrl: './modal-update.html',
    styleUrl: './modal-update.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class modalUpdate extends languageSupport implements OnInit {
    @Input({ required: true }) info!: VersionInformation;

    private readonly _platform = inject(platformService);
    private readonly _installer = inject(packageInstaller);
    /**
     * The empty subscription lets `_offerLater` unsubscribe the first time without a null check.
     */
    private _again = Subscription.EMPTY;

    protected version = { this: AppConstants.Version, next: '', date: '', link: '', file: '' as string | null };
    protected readonly progress = signal(0);
    protected readonly downloading = signal(false);
    protected readonly ready = signal(false);
    /** The downloaded package, while its installation is offered. */
    protected readonly install = signal<string | null>(null);

    ngOnInit(): void {
        const { info } = this;
        const [next, link, file] = this._isAndroid
            ? [info.android_version, info.android_url, info.android_package]
            : [info.ios_version, info.ios_url, info.ios_package];
        // An unusable name becomes null here without an error; `_download` is where it stops the
        // update.
        this.version = { this: AppConstants.Version, next, date: info.publish_date, link, file: packageName(file) };
    }

    get ProgressType(): 'determinate' | 'indeterminate' {
        return this.downloading() ? 'determinate' : 'indeterminate';
    }

    getDownloadPath(): Promise<string | null> {
        return this._installer.Folder(this._isAndroid);
    }

    async OnUpdate(): Promise<void> {
        if (this.downloading()) return;
        this.downloading.set(true);
        this.ready.set(false);
        try {
            const path = await this._download();
            // Without a folder there is no path, and the update ends quietly with nothing opened.
            if (path) await this._openFirst(path);
        } catch (error) {
            console.error('[VERSION] Download error', error);
            this.progress.set(0);
        } finally {
            // After a download `_openFirst` has already cleared this; here it is cleared for a
            // failure or a missing folder.
            this.downloading.set(false);
        }
    }

    async OnInstall(): Promise<void> {
        const path = this.install();
        if (!path) return;
        // Taken away before the first await, so a second press finds no path and returns. A
        // refused permission or an error puts it back.
        this.install.set(null);
        try {
            if (!(await this._installer.MayInstall())) {
                this.install.set(path);
                return;
            }
            console.log(`[UPDATER] Installing APK file from (${path})`);
            await this._installer.Open(path);
            console.log('[UPDATER] Update complete');
            this._offerLater(path);
        } catch (error) {
            console.error('[UPDATER] Error during installation process', error);
            this.install.set(path);
        }
    }

    private get _isAndroid(): boolean {
        return this._platform.is('android');
    }

    private async _download(): Promise<string | null> {
        const { link, file } = this.version;
        if (!file || !/^https:\/\//i.test(link)) throw new Error(`unsafe package '${file}' at '${link}'`);
        const folder = await this.getDownloadPath();
        if (!folder) return null;
        // Joined without a separator, so the folder has to end in one: `/Download/` + `app.apk`.
        const path = folder + file;
        console.log(`[VERSION] Downloading APK: ${link} -> ${path}`);
        await this._installer.Download(link, path, (loaded, total) => {
            // An unknown total would divide by zero, so it leaves the progress as it was.
            // Otherwise the share is kept in hundredths: 1 of 3 gives 0.33.
            if (total > 0) this.progress.set(Math.round((loaded / total) * 100) / 100);
        });
        const expected = this._isAndroid ? this.info.android_sha256 : undefined;
        // Only the published hash is lowercased, so `Hash` has to answer in lower case.
        if (expected && (await this._installer.Hash(path)) !== expected.toLowerCase())
            throw new Error('the package is not the published one');
        console.log('[VERSION] Download complete');
        return path;
    }

    private async _openFirst(path: string): Promise<void> {
        this.ready.set(true);
        this.downloading.set(false);
        try {
            await this._installer.Open(path);
            console.log('[VERSION] Update complete');
            this._offerLater(path);
        } catch (error) {
            // Caught here and not in `OnUpdate`, which would set the progress back to 0: the
            // package is complete, so only its opening is offered again.
            console.error('[VERSION] The installer could not be opened', error);
            this.install.set(path);
        }
    }

    private _offerLater(path: string): void {
        // Drops an offer still waiting, so one timer at most runs and the five seconds count from
        // the latest opening.
        this._again.unsubscribe();
        this._again = this.Later(OFFER_AGAIN_MS, () => this.install.set(path));
    }
}
