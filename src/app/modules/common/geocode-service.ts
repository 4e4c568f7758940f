import { Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';
import { AlertModalController, alertService } from './alert-service';
import { PositionFailure, PositionReport, devicePosition } from './device-position';
import { MapRequests } from './map-requests';
import { Overlay, overlayService } from './overlay-service';
import { WatchedPosition, positionWatch } from './position-watch';

export interface MapPoint {
    readonly latitude: number | null;
    readonly longitude: number | null;
    /** Set by addresses: false while they are incomplete. */
    readonly IsValid?: boolean;
}

const EARTH_KM = 6371;
/** How far from the venue a guest may be. */
export const NEAR_METRES = 250;

/** Everything about places on the map, and the check that a guest is at the venue. */
@Injectable({ providedIn: 'root' })
export class geocodeService extends MapRequests {
    private readonly _alert = inject(alertService);
    private readonly _overlays = inject(overlayService);
    private readonly _device = inject(devicePosition);
    private readonly _watch = inject(positionWatch);

    readonly OnPositionChanged = this._watch.OnPositionChanged;

    /** Raised whenever the check is switched off: whoever waited before is let go. */
    private _round = 0;
    private _permission: { alert: AlertModalController; closed: Promise<void> } | null = null;
    private _away: Promise<boolean> | null = null;
    private readonly _endAway = new Subject<boolean>();

    constructor() {
        super();
        this._watch.OnFailed.subscribe(() => this._endAway.next(false));
        this._device.AskPermissions().catch(error => console.error('[GEOLOCATION] permissions', error));
    }

    get CanGeolocate(): boolean {
        return this._device.Available;
    }

    get CurrentPosition(): WatchedPosition {
        return this._watch.Position;
    }

    GetCurrentPosition(resolve: (report: PositionReport) => void, reject: (failure: PositionFailure) => void): void {
        this._device.Current(resolve, reject);
    }

    /** Whole metres from the watched position. */
    DistanceTo(point: MapPoint): number {
        const { latitude, longitude } = this.CurrentPosition;
        return metresBetween(point.latitude ?? 0, point.longitude ?? 0, latitude, longitude);
    }

    IsNear(center: MapPoint, radius: number): boolean {
        return this.DistanceTo(center) <= radius + this.CurrentPosition.accuracy;
    }

    StartWatch(): Promise<boolean> {
        return this._watch.Start();
    }

    ClearWatch(): void {
        this._round++;
        this._watch.Stop();
    }

    /** Says why the position is needed before the device asks for leave. */
    async AskPermission(): Promise<boolean> {
        await this._explain();
        return this.StartWatch();
    }

    async ShowAway(center: MapPoint): Promise<unknown> {
        const state: { dialog?: Overlay; ended?: boolean } = {};
        const ending = this._endAway.subscribe(result => {
            state.ended ??= result;
            void state.dialog?.dismiss(result);
        });
        try {
            const componentProps = { center };
            const options = { componentProps, cssClass: 'modal-away', backdropDismiss: false };
            state.dialog = await this._overlays.Dialog('modal-away', options);
            if (state.ended !== undefined) return state.ended;
            const closed = state.dialog.onDidDismiss();
            await state.dialog.present();
            return (await closed).data;
        } catch (error) {
            // Whoever waits for the answer would wait for good.
            console.error('[DIALOG] could not be shown', error);
            return false;
        } finally {
            ending.unsubscribe();
        }
    }

    /** True at once when near; otherwise the far-away dialog's answer, which all who wait share. */
    WaitForNear(center: MapPoint, radius = NEAR_METRES): Promise<boolean> {
        if (this.IsNear(center, radius)) return Promise.resolve(true);
        this._away ??= this.ShowAway(center)
            .then(answer => answer === true)
            .finally(() => (this._away = null));
        return this._away;
    }

    /** Whether the device is at the venue. Without a centre the check is switched off, and true for all who wait. */
    async NearBy(center: MapPoint | null | undefined, radius = NEAR_METRES): Promise<boolean> {
        if (!center || !isPlaced(center)) return this._switchOff();
        const round = this._round;
        if (!this._watch.HasFix) {
            console.log(`[GEOLOCATE] near-by restrinction enabled to ${radius} metres`);
            if (!this.CurrentPosition.granted && !this._watch.Running) await this._explain();
            if (round !== this._round) return true;
            if (!(await this.StartWatch())) return false;
        }
        return round !== this._round || this.WaitForNear(center, radius);
    }

    private _switchOff(): boolean {
        console.log('[GEOLOCATE] disabling near-by restrinction');
        this.ClearWatch();
        this._endAway.next(true);
        void this._permission?.alert.dismiss();
        return true;
    }

    private _explain(): Promise<void> {
        this._permission ??= this._showPermission();
        return this._permission.closed;
    }

    private _showPermission(): { alert: AlertModalController; closed: Promise<void> } {
        const alert = this._alert.alert({
            header: this._lang.tr('@require_geolocate_title'),
            message: this._lang.tr('@require_geolocate_message'),
            buttons: [{ text: this._lang.tr('@ok'), handler: () => setTimeout(() => void alert.dismiss(), 100) }],
        });
        const closed = alert.onDidDismiss().then(async () => {
            await new Promise(resolve => setTimeout(resolve, 100));
            this._permission = null;
        });
        void alert.present();
        return { alert, closed };
    }
}

/** An address without coordinates can't be near to anything. */
function isPlaced({ latitude, longitude, IsValid = true }: MapPoint): boolean {
    return IsValid && (!!latitude || !!longitude);
}

/** The way along the surface of the earth, in whole metres. */
function metresBetween(lat1: number, lng1: number, lat2: number, lng2: number): number {
    const radians = (degrees: number) => (degrees * Math.PI) / 180;
    const height = Math.sin(radians(lat2 - lat1) / 2) ** 2;
    const width = Math.sin(radians(lng2 - lng1) / 2) ** 2;
    const a = height + width * Math.cos(radians(lat1)) * Math.cos(radians(lat2));
    return Math.abs(Math.round(EARTH_KM * 2 * Math.atan2(Math.sqrt(a), Math.sqrt(1 - a)) * 1000));
}
