/** A list that a screen shows and that stays the same object while its members change. */
export class DataList<T> {
    constructor(private readonly _src: T[]) {}

    /** Makes the list hold the members of `dst`: those it has keep their order, new ones follow in theirs. */
    merge(dst: readonly T[], sortfnc: ((one: T, other: T) => number) | null = null): T[] {
        const wanted = new Set(dst);
        const kept = this._src.filter(member => wanted.delete(member));
        // One by one: a long list would exceed the number of arguments that a call can have.
        this._src.length = 0;
        for (const member of kept) this._src.push(member);
        for (const member of wanted) this._src.push(member);
        if (sortfnc) this._src.sort(sortfnc);
        return this._src;
    }
}
