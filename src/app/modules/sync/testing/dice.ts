/** Random choices that come again with the same seed. */
export class Dice {
    private _state: number;

    constructor(readonly seed: number) {
        this._state = seed >>> 0;
    }

    /** At least 0 and below 1. */
    Roll(): number {
        // The state moves by a fixed odd step and wraps at 32 bits, so a repeated run needs the
        // same seed and the same order of calls, whichever method makes them.
        this._state = (this._state + 0x6d2b79f5) >>> 0;
        let mixed = this._state;
        mixed = Math.imul(mixed ^ (mixed >>> 15), mixed | 1);
        mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
        return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
    }

    Chance(probability: number): boolean {
        return this.Roll() < probability;
    }

    /**
     * Whole numbers from 0 to `limit - 1`; `Pick` needs at least one choice.
     */
    Below(limit: number): number {
        return Math.floor(this.Roll() * limit);
    }

    Pick<T>(choices: readonly T[]): T {
        return choices[this.Below(choices.length)];
    }
}
