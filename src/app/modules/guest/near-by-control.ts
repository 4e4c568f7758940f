import { Injectable, inject } from '@angular/core';
import { Subject, Subscription } from 'rxjs';
import { geocodeService } from '../common/geocode-service';
import type { Place } from '../model/place';

/**
 * Whether the guest is at the venue. It alone starts and stops the watch of the position: for one check, and for as long
 * as a waiter is on the way.
 */
@Injectable({ providedIn: 'root' })
export class nearByControl {
    private readonly _geocode = inject(geocodeService);

    /** The guest has left and does not come back. */
    readonly OnLeft = new Subject<void>();

    private _on = false;
    private _checks = 0;
    private _isReturning = false;
    private _ended = 0;
    private _moves = new Subscription();

    get IsOn(): boolean {
        return this._on;
    }

    /** For an order or a payment: may ask for leave to use the position, and waits for a guest who is on the way. */
    async Check(place: Place): Promise<boolean> {
        const run = this._ended;
        this._checks++;
        try {
            return (await this._geocode.NearBy(place.address)) && run === this._ended;
        } finally {
            this._checks--;
            this._release();
        }
    }

    /** Follows the guest from now on; false when the guest is not there. */
    async Enable(place: Place): Promise<boolean> {
        if (this._on) return true;
        this._checks++;
        const isNear = await this.Check(place);
        this._checks--;
        if (isNear && !this._on) {
            this._on = true;
            this._moves = this._geocode.OnPositionChanged.subscribe(() => void this.CheckNearBy(place));
        }
        this._release();
        return isNear;
    }

    Disable(): void {
        this._on = false;
        this._moves.unsubscribe();
        this._release();
    }

    async CheckNearBy({ address }: Place): Promise<void> {
        if (this._isReturning || !address) return;
        this._isReturning = true;
        const isBack = await this._geocode.WaitForNear(address);
        this._isReturning = false;
        if (isBack || !this._on) return;
        this.Disable();
        this.OnLeft.next();
    }

    /** Whoever still waits for an answer is told that the guest is not there. */
    End(): void {
        this._ended++;
        this.Disable();
        void this._geocode.NearBy(null);
    }

    /** Switching the watch off lets all who wait go on, as if the guest were there. */
    private _release(): void {
        if (!this._on && !this._checks) void this._geocode.NearBy(null);
    }
}
