import type { Change, Store } from '../store/store';
import type { Target } from '../rights/reading';

const HOLD = 20_000;
/** How long a device may leave its connection unused before it is forgotten. */
const FORGET = 3600_000;
/** More pages than are open on all devices. */
const MOST_PAGES = 100_000;
/** A device that logs out has dropped its session before it says so; it is known by the connection it closed last. */
const LOGOUT = 5 * 60_000;

/** The page that asks, and how often it has asked. Older applications don't say it. */
function partsOf(turn: string | undefined): readonly [page: string, count: number] {
    const [, page = '', count] = /^([\w-]{1,40})\.(\d{1,9})$/.exec(turn ?? '') ?? [];
    return [page, Number(count)];
}

/** The last request of a page. It may wait. */
class PageRequest {
    isOver = false;
    following: string | null = null;
    resume: ((changed: boolean) => void) | null = null;

    end(): void {
        this.isOver = true;
        this.resume?.(false);
    }
}

/** What the server remembers of one device that follows it. All of it may be lost: the device then connects again. */
export class Connection {
    /** What the last answer covered, and up to when. */
    covered: { target: Target; until: number } | null = null;
    used = Date.now();
    private _cancelled = false;
    /** By page: a guest who scans the code again has a second one, which must not end the requests of the first. */
    private readonly _requests = new Map<string, PageRequest>();

    constructor(readonly id: number) {}

    /** Begins a request, which takes the place of an earlier one of its page that still waits. */
    begin(turn: string | undefined): PageRequest {
        const [page] = partsOf(turn);
        const request = new PageRequest();
        this._requests.get(page)?.end();
        this._requests.set(page, request);
        return request;
    }

    /** Lets the waiting requests be answered at once, also when they are just about to wait on. */
    end(): void {
        for (const request of this._requests.values()) request.end();
        this._requests.clear();
    }

    /**
     * Waits until something may have changed at the venue, or anywhere without one. False when the request has to be
     * answered now: it was cancelled, another one took its place, or it has waited long enough.
     */
    async changed(request: PageRequest, place: string | null, deadline: number): Promise<boolean> {
        if (request.isOver || this._cancelled || Date.now() >= deadline) return false;
        request.following = place;
        return new Promise(resolve => {
            const resume = (changed: boolean): void => {
                clearTimeout(timer);
                request.resume = null;
                resolve(changed);
            };
            const timer = setTimeout(resume, deadline - Date.now(), false);
            request.resume = resume;
        });
    }

    notify(place: ReadonlySet<string> | null): void {
        for (const { following, resume } of this._requests.values()) {
            if (!place || !following || place.has(following)) resume?.(true);
        }
    }

    /** A cancellation may arrive before the request that it is meant for, so it is kept for that. */
    cancel(): void {
        this._cancelled = true;
        for (const { resume } of this._requests.values()) resume?.(false);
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
        const [page, count] = partsOf(turn);
        if (!page) return false;
        const now = Date.now();
        for (const [key, { at }] of this._turns) {
            if (now - at <= FORGET && this._turns.size < MOST_PAGES) break;
            this._turns.delete(key);
        }
        const key = `${session} ${page}`;
        const last = this._turns.get(key)?.turn ?? 0;
        this._turns.delete(key);
        this._turns.set(key, { turn: Math.max(last, count), at: now });
        return count < last;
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
