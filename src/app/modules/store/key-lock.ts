/** Lets the operations on one key run one at a time, in the order in which they were asked for. */
export class KeyLock {
    /** For each key that is held, those who wait for it. */
    private readonly _waiting = new Map<string, (() => void)[]>();

    Hold<T>(key: string, job: () => Promise<T>): Promise<T> {
        return this.HoldAll([key], job);
    }

    /** Takes its place in all lines at once, so that jobs with several keys never wait for each other. */
    async HoldAll<T>(keys: readonly string[], job: () => Promise<T>): Promise<T> {
        await Promise.all(keys.map(key => this._AddCompleted(key)));
        try {
            return await job();
        } finally {
            for (const key of keys) this._DelCompleted(key);
        }
    }

    /** Waits until all that was asked for before has ended. */
    async _GetCompleted(key: string): Promise<void> {
        await this.Hold(key, async () => undefined);
    }

    /** Takes the place in the queue at once and resolves when the key is the caller's. */
    async _AddCompleted(key: string): Promise<void> {
        const queue = this._waiting.get(key);
        if (!queue) {
            this._waiting.set(key, []);
            return;
        }
        console.log(`[STORE] waiting for write [${key}] to be completed..`);
        const start = performance.now();
        await new Promise<void>(resolve => queue.push(resolve));
        console.log(`[STORE] write [${key}] completed in ${(performance.now() - start).toFixed(2)} ms`);
    }

    _DelCompleted(key: string): void {
        const next = this._waiting.get(key)?.shift();
        if (next) next();
        else this._waiting.delete(key);
    }
}
