import { Injectable } from '@angular/core';
import { sha256 } from './common/sha256';

/** The part of the phone's own shell that hands a package to the system's installer. */
interface InstallerPlugin {
    /** Asks the user when they have not allowed it yet. */
    requestInstall(): Promise<{ granted: boolean }>;
    open(options: { path: string; contentType: string }): Promise<void>;
}

const PACKAGE = 'application/vnd.android.package-archive';

/** What the native application needs to replace itself by a newer package. */
@Injectable({ providedIn: 'root' })
export class packageInstaller {
    private _plugin?: InstallerPlugin;

    /** The folder for downloads, or none when the user refuses it. */
    async Folder(android: boolean): Promise<string | null> {
        const { Directory, Filesystem } = await import('@capacitor/filesystem');
        if (!android) return `${(await Filesystem.getUri({ directory: Directory.Documents, path: '' })).uri}/`;
        console.log('[UPDATER] Check permission of external storage');
        let { publicStorage } = await Filesystem.checkPermissions();
        if (publicStorage !== 'granted') ({ publicStorage } = await Filesystem.requestPermissions());
        if (publicStorage !== 'granted') return null;
        return `${(await Filesystem.getUri({ directory: Directory.ExternalStorage, path: '' })).uri}/Download/`;
    }

    async Download(url: string, path: string, onProgress: (loaded: number, total: number) => void): Promise<void> {
        const { FileTransfer } = await import('@capacitor/file-transfer');
        const listener = await FileTransfer.addListener('progress', ({ bytes, contentLength }) =>
            onProgress(bytes, contentLength),
        );
        try {
            await FileTransfer.downloadFile({ url, path, progress: true });
        } finally {
            await listener.remove();
        }
    }

    /** The SHA-256 of a file, in hexadecimal digits. */
    async Hash(path: string): Promise<string> {
        const { Capacitor } = await import('@capacitor/core');
        return sha256(await (await fetch(Capacitor.convertFileSrc(path))).arrayBuffer());
    }

    /** Whether the user lets this application install packages. */
    async MayInstall(): Promise<boolean> {
        return (await (await this._installer()).requestInstall()).granted;
    }

    async Open(path: string): Promise<void> {
        await (await this._installer()).open({ path, contentType: PACKAGE });
    }

    private async _installer(): Promise<InstallerPlugin> {
        const { registerPlugin } = await import('@capacitor/core');
        // A plug-in answers every property, so a promise that resolved to it would take it for another promise.
        const plugin = (this._plugin ??= registerPlugin<InstallerPlugin>('PackageInstaller'));
        return { requestInstall: () => plugin.requestInstall(), open: options => plugin.open(options) };
    }
}
