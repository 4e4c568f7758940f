import type { Change, Store } from '../store/store';
import type { Target } from '../rights/reading';

const HOLD = 20_000;
/** How long a device may leave its connection unused before it is forgotten. */
const FORGET = 3600_000;
/** More pages than are open on all devices. */
const MOST_PAGES = 100_000;
/** A device that logs out has dropped its session before it says so; it is known by the connection it closed last. */
const LOGOUT = 5 * 60_000;

/** What the server remembers of one device that follows it. All of it may be lost: the device then connects again. */
export class Connection {
    /** What the last answer covered, and up to when. */
    covered: { target: Target; until: number } | null = null;
    used = Date.now();
    private _cancelled = false;
    private _turn = 0;
    private _following: string | null = null;
    private _resume: ((changed: boolean) => void) | null = null;

    constructor(readonly id: number) {}

    /** Begins a request, which takes the place of an earlier one that still waits. */
    begin(): number {
        this.end();
        return this._turn;
    }

    /** Lets the waiting request be answered at once, also when it is just about to wait on. */
    end(): void {
        this._turn += 1;
        this._resume?.(false);
    }

    /**
     * Waits until something may have changed at the venue, or anywhere without one. False when the request has to be
     * answered now: it was cancelled, another one took its place, or it has waited long enough.
     */
    async changed(turn: number, place: string | null, deadline: number): Promise<boolean> {
        if (turn !== this._turn || this._cancelled || Date.now() >= deadline) return false;
        this._following = place;
        return new Promise(resolve => {
            const resume = (changed: boolean): void => {
                clearTimeout(timer);
                if (this._resume === resume) this._resume = null;
                resolve(changed);
            };
            const timer = setTimeout(resume, deadline - Date.now(), false);
            this._resume = resume;
        });
    }

    notify(place: ReadonlySet<string> | null): void {
        if (!place || !this._following || place.has(this._following)) this._resume?.(true);
    }

    /** A cancellation may arrive before the request that it is meant for, so it is kept for that. */
    cancel(): void {
        this._cancelled = true;
        this._resume?.(false);
    }

    answered(target: Target, until: number): void {
        this.covered = { target, until };
        this._cancelled = false;
    }
}

/** The devices that follow the server, by session. */
export class Connections {
    private readonly _open = new Map<string, Connection>();
    /** The last request of each page with the application, the page that was heard last at the end. */
    private readonly _turns = new Map<string, { turn: number; at: number }>();
    private readonly _closed = new Map<string, { session: string; at: number }>();
    private _count = 0;
    private _stopped = false;

    constructor(store: Store) {
        store.onChange(change => this._changed(change));
    }

    find(session: string): Connection | null {
        const connection = this._open.get(session);
        if (connection) connection.used = Date.now();
        return connection ?? null;
    }

    open(session: string): Connection {
        const now = Date.now();
        for (const [key, { used }] of this._open) if (now - used > FORGET) this._open.delete(key);
        const connection = new Connection(++this._count);
        this._open.get(session)?.end();
        this._open.set(session, connection);
        return connection;
    }

    close(session: string): boolean {
        this._open.get(session)?.end();
        return this._open.delete(session);
    }

    /** Whether a later request of the same page has come already: the page has given this one up, and sent it again. */
    isLate(session: string, turn: string | undefined): boolean {
        const [, page, count] = /^([\w-]{1,40})\.(\d{1,9})$/.exec(turn ?? '') ?? [];
        if (!page) return false;
        const now = Date.now();
        for (const [key, { at }] of this._turns) {
            if (now - at <= FORGET && this._turns.size < MOST_PAGES) break;
            this._turns.delete(key);
        }
        const key = `${session} ${page}`;
        const last = this._turns.get(key)?.turn ?? 0;
        this._turns.delete(key);
        this._turns.set(key, { turn: Math.max(last, Number(count)), at: now });
        return Number(count) < last;
    }

    /** Remembers which session a device has left on purpose. */
    leave(device: string, session: string): void {
        const now = Date.now();
        for (const [key, { at }] of this._closed) if (now - at > LOGOUT) this._closed.delete(key);
        this._closed.set(device, { session, at: now });
    }

    takeLeft(device: string): string | null {
        const left = this._closed.get(device);
        this._closed.delete(device);
        return left && Date.now() - left.at < LOGOUT ? left.session : null;
    }

    /** Answers every waiting request and holds no other: the server is about to stop. */
    stop(): void {
        this._stopped = true;
        for (const connection of this._open.values()) connection.end();
    }

    /** Until when a request may wait. */
    get deadline(): number {
        return this._stopped ? 0 : Date.now() + HOLD;
    }

    private _changed({ venues, shared }: Change): void {
        // Whoever made the change is answered first.
        setImmediate(() => {
            for (const connection of this._open.values()) connection.notify(shared ? null : venues);
        });
    }
}
