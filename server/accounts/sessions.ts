import { ErrorCode } from '@wire/errors';
import { toServerTime } from '@wire/time';
import { Refusal } from '../http/answer';
import { Caller } from '../rights/caller';
import { Logins, seconds } from '../store/logins';
import type { Store } from '../store/store';
import { Limit } from './limits';

const IDLE = { account: 7 * 86400, guest: 12 * 3600 };
const STORED_LOGIN = 90 * 86400;
/** The time of last use is written this seldom, because each writing waits for the disk. */
const WRITE_USE = 300;
/** Of a device. */
const LONGEST_NAME = 200;

interface Live {
    readonly caller: Caller;
    /** The last use, by the clock on the wall and by the one that nobody sets. */
    used: number;
    at: number;
    written: number;
}

/** The open sessions, found by the secret that each request carries. */
export class Sessions {
    private readonly _live = new Map<string, Live>();
    private readonly _opened = new Limit(500, 3600);
    private readonly _ended = new Set<(session: string) => void>();

    constructor(
        private readonly _store: Store,
        readonly logins: Logins,
    ) {}

    open(device: string, owner: { user?: string; qrcode?: string }): string {
        if (device.length > LONGEST_NAME) throw new Refusal(ErrorCode.InvalidParameters);
        // Each leaves a row behind, and a device that has kept its login gets one as often as it asks.
        if (owner.user && !this._opened.allows(owner.user)) throw new Refusal(ErrorCode.Unapplicable);
        return this.logins.open(device, owner).key;
    }

    /**
     * The session that a guest's phone still has at this table. Only keys that were used since the server started are known:
     * of the others there are hashes.
     */
    seatedAt(qrcode: string, device: string): string | null {
        for (const [key, { caller }] of this._live) {
            if (device && caller.device === device && caller.qrcode === qrcode && this.identify(key)) return key;
        }
        return null;
    }

    /** Whose session this is, or null when it has ended or never was. Asking keeps the session open. */
    identify(key: string | undefined): Caller | null {
        if (!key) return null;
        const live = this._live.get(key) ?? this._recall(key);
        if (!live) return null;
        const { caller } = live;
        const [now, at] = [seconds(), performance.now() / 1000];
        // A clock that is wrong for a moment must log nobody out.
        const idle = Math.min(now - live.used, at - live.at);
        if (idle > (caller.user ? IDLE.account : IDLE.guest)) {
            this.end(caller.session, 'idle');
            return null;
        }
        Object.assign(live, { used: now, at });
        if (now - live.written > WRITE_USE) {
            live.written = now;
            this.logins.use(caller.session, now, caller.access);
        }
        return caller;
    }

    /** Whether a stored login may still open a new session. */
    remembers(key: string): Caller | null {
        const found = this.logins.find(key);
        if (!found || found.ended === 'logout') return null;
        const used = this._live.get(key)?.used ?? found.used;
        return seconds() - used < STORED_LOGIN ? this._caller(key, found) : null;
    }

    /** Whose work it is that a device has kept under this key, also when the session has ended since. */
    author(key: string, device: string): Caller | null {
        const found = this.logins.find(key);
        return found?.user && found.device === device ? this._caller(key, found) : null;
    }

    authorOf(session: number): Caller | null {
        const found = this.logins.ofSession(session);
        return found && this._caller('', found);
    }

    /** The time of the session's last request, which tells who is online. */
    lastUse(session: string): string | null {
        for (const { caller, used } of this._live.values()) {
            if (caller.session === session) return toServerTime(used * 1000);
        }
        return null;
    }

    end(session: string, how: 'idle' | 'logout' = 'logout'): void {
        for (const [key, { caller }] of this._live) if (caller.session === session) this._live.delete(key);
        this.logins.end(session, how);
        for (const listener of this._ended) listener(session);
    }

    /** Ends a session, with all earlier ones of its account on the device: each of them would still open it. */
    logout(session: string): void {
        for (const earlier of this.logins.besides(session)) this.end(earlier);
        this.end(session);
    }

    /** Ends everything that opens this account, but for one session. */
    endAll(user: string, except?: string): void {
        for (const session of this.logins.ofUser(user)) if (session !== except) this.end(session);
    }

    /** Ends the sessions that nobody has used for long, so that their people no longer count as present. */
    endIdle(): void {
        for (const { caller, used } of this._live.values()) this.logins.use(caller.session, used, caller.access);
        const now = seconds();
        for (const session of this.logins.idle(now - IDLE.account, now - IDLE.guest)) this.end(session, 'idle');
    }

    onEnd(listener: (session: string) => void): void {
        this._ended.add(listener);
    }

    /** Writes the times of last use that are still only in memory. */
    close(): void {
        this._store.write(() => {
            for (const { caller, used } of this._live.values()) this.logins.use(caller.session, used, caller.access);
        });
    }

    private _recall(key: string): Live | null {
        const found = this.logins.find(key);
        if (!found || found.ended) return null;
        const live = { caller: this._caller(key, found), used: found.used, at: -Infinity, written: found.used };
        this._live.set(key, live);
        return live;
    }

    private _caller(key: string, found: NonNullable<ReturnType<Logins['find']>>): Caller {
        const [user, qrcode] = [found.user, found.qrcode].map(id => (id ? String(id) : null));
        const caller = new Caller(String(found.session), key, found.device, user, qrcode, this._store);
        caller.access = found.access;
        return caller;
    }
}
