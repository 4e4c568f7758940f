import { ErrorCode } from '@wire/errors';
import { Refusal } from '../http/answer';

/** Counts attempts, and refuses more than `most` within `seconds`. */
export class Limit {
    private readonly _counts = new Map<string, { count: number; until: number }>();
    private _tidiedAt = 5000;

    constructor(
        private readonly _most: number,
        private readonly _seconds: number,
    ) {}

    isReached(name: string): boolean {
        const entry = this._counts.get(name);
        return entry !== undefined && entry.until > Date.now() && entry.count >= this._most;
    }

    /** Refuses when this name has used up its attempts. */
    check(name: string): void {
        if (this.isReached(name)) throw new Refusal(ErrorCode.NotAuthorized);
    }

    count(name: string, amount = 1): void {
        const now = Date.now();
        if (this._counts.size > 2 * this._tidiedAt) this._tidy(now);
        const entry = this._counts.get(name);
        if (entry && entry.until > now) entry.count += amount;
        else this._counts.set(name, { count: amount, until: now + this._seconds * 1000 });
    }

    /** Counts an attempt and refuses it when it is one too many. */
    take(name: string): void {
        this.check(name);
        this.count(name);
    }

    /** Counts an attempt, or something larger, when there is room for it. */
    allows(name: string, amount = 1): boolean {
        const entry = this._counts.get(name);
        const used = entry && entry.until > Date.now() ? entry.count : 0;
        if (used + amount > this._most) return false;
        this.count(name, amount);
        return true;
    }

    forget(name: string): void {
        this._counts.delete(name);
    }

    /** Takes back one attempt that turned out to be none. */
    pardon(name: string): void {
        const entry = this._counts.get(name);
        if (entry) entry.count = Math.max(0, entry.count - 1);
    }

    /** Seldom enough that the time for it hardly counts, however many names there are. */
    private _tidy(now: number): void {
        for (const [key, { until }] of this._counts) if (until < now) this._counts.delete(key);
        this._tidiedAt = Math.max(5000, this._counts.size);
    }
}
