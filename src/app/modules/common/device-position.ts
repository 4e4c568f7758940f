/*
 * Gives one position or a running series of them through callbacks, and asks at each call whether
 * the platform is native. Native calls go to a plugin that is imported on demand, others to the
 * browser's geolocation where that exists. The plugin's errors pass through `asFailure`, so
 * callers read the same numeric codes on both ways.
 */
import { Injectable, inject } from '@angular/core';
import { platformService } from './platform-service';

export interface PositionReport {
    readonly coords: { readonly latitude: number; readonly longitude: number; readonly accuracy: number };
}

export interface PositionFailure {
    /** 1: permission denied, 2: no position, 3: none in time, as browsers count them. */
    readonly code: number;
    readonly message: string;
}

type OnReport = (report: PositionReport) => void;
type OnFailure = (failure: PositionFailure) => void;

const BROWSER_OPTIONS = { enableHighAccuracy: true, timeout: 5000, maximumAge: 0 };

/** The phone's own error codes, which end in these numbers, as browsers count them. */
const NATIVE_CODES: Record<string, number> = { '03': 1, '08': 1, '09': 1, '02': 2, '07': 2, '17': 2, '10': 3 };

/** Where the device is: from the browser, or from the phone's plugin, which loads when it is first asked. */
@Injectable({ providedIn: 'root' })
export class devicePosition {
    private readonly _platform = inject(platformService);

    get Available(): boolean {
        return this._native || !!globalThis.navigator?.geolocation;
    }

    Current(resolve: OnReport, reject: OnFailure): void {
        if (this._native) void nativePosition(resolve, reject);
        else if (this.Available) navigator.geolocation.getCurrentPosition(resolve, reject, BROWSER_OPTIONS);
        else reject({ code: 2, message: 'no geolocation' });
    }

    /** Reports until the function that it gives is called. */
    Watch(report: OnReport, failure: OnFailure): () => void {
        if (this._native) return nativeWatch(report, failure);
        if (!this.Available) {
            // The failure waits for a later turn, so the caller already holds the function that
            // ends the watch and can still call the report off with it.
            const turn = setTimeout(() => failure({ code: 2, message: 'no geolocation' }));
            return () => clearTimeout(turn);
        }
        const watch = navigator.geolocation.watchPosition(report, failure, BROWSER_OPTIONS);
        return () => navigator.geolocation.clearWatch(watch);
    }

    async AskPermissions(): Promise<void> {
        if (!this._native || !this._platform.is('android')) return;
        const { Geolocation } = await import('@capacitor/geolocation');
        await Geolocation.requestPermissions({ permissions: ['location', 'coarseLocation'] });
    }

    private get _native(): boolean {
        return this._platform.is('native');
    }
}

async function nativePosition(resolve: OnReport, reject: OnFailure): Promise<void> {
    const { Geolocation } = await import('@capacitor/geolocation');
    // With both handlers in one `then`, an error thrown inside `resolve` is not reported as a
    // failed position.
    await Geolocation.getCurrentPosition().then(resolve, error => reject(asFailure(error)));
}

function nativeWatch(report: OnReport, failure: OnFailure): () => void {
    let stopped = false;
    // Resolves to the function that clears the watch, since the id is known only after the plugin
    // has loaded and answered.
    const watch = import('@capacitor/geolocation').then(async ({ Geolocation }) => {
        const id = await Geolocation.watchPosition({}, (position, error) => {
            if (stopped) return;
            if (position) report(position);
            else failure(asFailure(error));
        });
        return () => Geolocation.clearWatch({ id });
    });
    watch.catch(error => failure(asFailure(error)));
    return () => {
        // Silences reports at once; the clearing itself waits until the watch has its id, even
        // when it is stopped before that.
        stopped = true;
        watch.then(stop => stop()).catch(error => console.error('[GEOLOCATION] watch did not end', error));
    };
}

function asFailure(error: { code?: unknown; message?: unknown }): PositionFailure {
    // Only the last two characters count: a code ending in "10" gives 3. An unlisted or absent
    // code gives 0, which is none of the browser's numbers.
    const code = NATIVE_CODES[String(error?.code).slice(-2)] ?? 0;
    return { code, message: String(error?.message ?? error) };
}
