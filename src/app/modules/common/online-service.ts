import { Observable, Subject, Subscription } from 'rxjs';

const RETRY_MS = 250;
const REPROBE_MS = 500;
const FAILURES_UNTIL_OFFLINE = 2;

/** The part of the HTTP service that asks the server for a sign of life. */
interface Prober {
    check(): Observable<unknown>;
}

/** Knows whether the server can be reached, which is more than whether the device has a network. */
export class onlineService {
    readonly OnOnlineChanged = new Subject<boolean>();

    private _online = true;
    private _retries = 0;
    private _waiting = false;
    private _ended = false;
    private readonly _network: Subscription;
    private readonly _timers = new Set<ReturnType<typeof setTimeout>>();

    constructor(
        private readonly _http: Prober,
        network: Observable<boolean>,
    ) {
        this._network = network.subscribe(online => this._onNetwork(online));
    }

    get isOnline(): boolean {
        return this._online;
    }

    set isOnline(online: boolean) {
        if (online === this._online) return;
        this._online = online;
        this.OnOnlineChanged.next(online);
    }

    /** One check of the server, which tells `report` whether it answers; a first failure is tried once more. */
    checkOnline(report: (online: boolean) => void): void {
        if (this._ended) return;
        this._http.check().subscribe({
            next: () => this._answered(report),
            error: failure => this._unanswered(failure, report),
        });
    }

    /** Asks until the server answers. */
    waitOnline(): void {
        this._waiting = true;
        this.checkOnline(online => {
            if (online) this._waiting = false;
            else this._later(REPROBE_MS, () => this.waitOnline());
        });
    }

    OnDestroy(): void {
        this._ended = true;
        this._network.unsubscribe();
        this._timers.forEach(timer => clearTimeout(timer));
        this._timers.clear();
    }

    private _answered(report: (online: boolean) => void): void {
        this._retries = 0;
        report(true);
        if (!this._online) console.log('[server connection - online]');
        this.isOnline = true;
    }

    private _unanswered(failure: unknown, report: (online: boolean) => void): void {
        if (this._ended) return;
        this._retries++;
        if (this._retries < FAILURES_UNTIL_OFFLINE) {
            console.warn(`[online] server is not responding (retry count: ${this._retries})`, failure);
            this._later(RETRY_MS, () => this.checkOnline(report));
            return;
        }
        report(false);
        if (!this._online) return;
        console.warn('[online] exeeced retry count -- now yow are offline');
        this.isOnline = false;
        // One loop is enough: the network may come and go while the last one still asks.
        if (this._waiting) return;
        this._waiting = true;
        this._later(REPROBE_MS, () => this.waitOnline());
    }

    private _onNetwork(online: boolean): void {
        if (online === this._online) return;
        if (online) console.log('[local connection - online]');
        else console.warn('[local connection - offline]');
        this.isOnline = online;
    }

    private _later(ms: number, job: () => void): void {
        if (this._ended) return;
        const timer = setTimeout(() => {
            this._timers.delete(timer);
            job();
        }, ms);
        this._timers.add(timer);
    }
}
