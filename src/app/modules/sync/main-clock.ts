import { Observable, Subject } from 'rxjs';

const TICK_MS = 250;

/**
 * The application's one periodic timer. Objects announce their changes on the refresh tick, so that many changes that
 * arrive together redraw the screens once; bulk work names itself as a source and holds that tick back.
 */
export class MainClock {
    private readonly _refresh = new Subject<void>();
    private readonly _second = new Subject<void>();
    private readonly _tenSeconds = new Subject<void>();
    private readonly _minute = new Subject<void>();
    private readonly _disabled = new Set<string>();
    private readonly _timer = setInterval(() => this._tick(), TICK_MS);
    /** When each of the slower ticks came last. A device that slept has missed some: the next one comes when it wakes. */
    private readonly _slower = [
        { length: 1_000, tick: this._second, last: Date.now() },
        { length: 10_000, tick: this._tenSeconds, last: Date.now() },
        { length: 60_000, tick: this._minute, last: Date.now() },
    ];

    readonly OnRefreshTick: Observable<void> = this._refresh;
    readonly OnOneSecondTick: Observable<void> = this._second;
    readonly OnTenSecondTick: Observable<void> = this._tenSeconds;
    readonly OnOneMinuteTick: Observable<void> = this._minute;

    get Enable(): boolean {
        return this._disabled.size === 0;
    }

    /** The refreshes held back come at once when the last source lets go. */
    ClockEnable(source: string, value: boolean): void {
        if (!value) this._disabled.add(source);
        else if (this._disabled.delete(source) && this.Enable) this._refresh.next();
    }

    OnDestroy(): void {
        clearInterval(this._timer);
    }

    private _tick(): void {
        const now = Date.now();
        for (const slow of this._slower) {
            // A timer is never quite punctual, and people set the clock.
            if (Math.abs(now - slow.last) < slow.length - TICK_MS / 2) continue;
            slow.last = now;
            slow.tick.next();
        }
        if (this.Enable) this._refresh.next();
    }
}
