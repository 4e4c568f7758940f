import { Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';
import { PositionFailure, PositionReport, devicePosition } from './device-position';
import { languageService } from './language-service';
import { toastService } from './toast-service';

export interface WatchedPosition {
    /** A position has been received in this run. */
    readonly granted: boolean;
    readonly latitude: number;
    readonly longitude: number;
    /** Metres. */
    readonly accuracy: number;
}

interface Watch {
    readonly started: Promise<boolean>;
    readonly settle: (found: boolean) => void;
    stop: () => void;
    hasFix: boolean;
    /** Runs while the position is lost and may still come back. */
    lost?: ReturnType<typeof setTimeout>;
}

const DENIED = 1;
const EXPIRED = 3;
const LOST_MS = 1000;

const FAILURES: Record<number, string> = {
    1: '@geolocation_denied',
    2: '@geolocation_unavailable',
    3: '@geolocation_expired',
};

/** Follows the device's position while somebody needs it. */
@Injectable({ providedIn: 'root' })
export class positionWatch {
    private readonly _device = inject(devicePosition);
    private readonly _lang = inject(languageService);
    private readonly _toast = inject(toastService);

    readonly OnPositionChanged = new Subject<void>();
    /** The watch ended because no position can be had. */
    readonly OnFailed = new Subject<void>();

    private _position: WatchedPosition = { granted: false, latitude: 0, longitude: 0, accuracy: 0 };
    private _watch: Watch | null = null;

    get Position(): WatchedPosition {
        return this._position;
    }

    get Running(): boolean {
        return !!this._watch;
    }

    get HasFix(): boolean {
        return !!this._watch?.hasFix;
    }

    /** True with the first position. All who ask before it share the same start. */
    Start(): Promise<boolean> {
        if (this._watch?.hasFix) this.OnPositionChanged.next();
        if (this._watch) return this._watch.started;
        let settle!: (found: boolean) => void;
        const started = new Promise<boolean>(resolve => (settle = resolve));
        const watch: Watch = { started, settle, stop: () => undefined, hasFix: false };
        this._watch = watch;
        watch.stop = this._device.Watch(
            report => this._watch === watch && this._onReport(watch, report),
            failure => this._watch === watch && this._onFailure(watch, failure),
        );
        return started;
    }

    /** Whoever still waits for the first position is let go with true, as when nothing is checked. */
    Stop(): void {
        if (!this._watch) return;
        this._position = { granted: this._position.granted, latitude: 0, longitude: 0, accuracy: 0 };
        this._end(this._watch, true);
    }

    private _onReport(watch: Watch, { coords }: PositionReport): void {
        const { latitude, longitude, accuracy } = coords;
        const held = this._position;
        const same =
            held.granted && held.latitude === latitude && held.longitude === longitude && held.accuracy === accuracy;
        // A device that stands still repeats what is held: the first report counts all the same.
        watch.hasFix = true;
        clearTimeout(watch.lost);
        watch.lost = undefined;
        this._position = { granted: true, latitude, longitude, accuracy };
        watch.settle(true);
        if (!same) this.OnPositionChanged.next();
    }

    private _onFailure(watch: Watch, failure: PositionFailure): void {
        if (!watch.hasFix || failure.code === DENIED) return this._fail(watch, failure);
        // Standing still in a cellar gives no new position in time, but the last one still holds.
        if (failure.code === EXPIRED) return;
        // Devices report a loss also between one position and the next.
        watch.lost ??= setTimeout(() => this._fail(watch, failure), LOST_MS);
    }

    private _fail(watch: Watch, { code, message }: PositionFailure): void {
        console.log(`[GEOLOCATION] error on watchposition: ${message}`);
        const key = FAILURES[code];
        const text = key ? this._lang.tr(key) : this._lang.tr('@geolocation_error', [message, code]);
        this._toast.ShowAlert('danger', text);
        this._end(watch, false);
        this.OnFailed.next();
    }

    private _end(watch: Watch, found: boolean): void {
        this._watch = null;
        clearTimeout(watch.lost);
        watch.stop();
        watch.settle(found);
    }
}
