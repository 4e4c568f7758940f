/** Numbers that look random and come again with the same seed. */
export class Random {
    constructor(private _state: number) {}

    /** From 0 up to, not including, 1. */
    next(): number {
        this._state = (this._state + 0x6d2b79f5) | 0;
        let value = Math.imul(this._state ^ (this._state >>> 15), 1 | this._state);
        value = (value + Math.imul(value ^ (value >>> 7), 61 | value)) ^ value;
        return ((value ^ (value >>> 14)) >>> 0) / 4294967296;
    }

    /** A whole number, both ends included. */
    int(least: number, most: number): number {
        return least + Math.floor(this.next() * (most - least + 1));
    }

    chance(share: number): boolean {
        return this.next() < share;
    }

    pick<T>(list: readonly T[]): T {
        return list[Math.floor(this.next() * list.length)];
    }

    /** One of the list, each as often as its weight says. */
    weighted<T>(list: readonly T[], weight: (entry: T) => number): T {
        let left = this.next() * list.reduce((sum, entry) => sum + weight(entry), 0);
        return list.find(entry => (left -= weight(entry)) < 0) ?? list[list.length - 1];
    }

    digits(count: number): string {
        return Array.from({ length: count }, () => this.int(0, 9)).join('');
    }
}

/** Text that nobody can guess, for what lets a person in: never from the seed, which is public. */
export function unguessable(alphabet: string, length: number): string {
    const bytes = crypto.getRandomValues(new Uint32Array(length));
    return Array.from(bytes, value => alphabet[value % alphabet.length]).join('');
}
