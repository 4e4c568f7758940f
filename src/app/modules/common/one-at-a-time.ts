import { signal } from '@angular/core';

/** Does one piece of work at a time: whoever taps again meanwhile wants the same. */
export class OneAtATime {
    private readonly _isBusy = signal(false);
    readonly isBusy = this._isBusy.asReadonly();

    /** Gives what the work gives, or nothing when something is under way already. */
    async Do<T>(work: () => Promise<T>): Promise<T | undefined> {
        if (this._isBusy()) return undefined;
        this._isBusy.set(true);
        try {
            return await work();
        } finally {
            this._isBusy.set(false);
        }
    }
}
