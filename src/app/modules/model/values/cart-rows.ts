export const timeOf = ({ created }: { readonly created: Date | null }) => created?.getTime() ?? 0;

/** Puts together what is alike, in the order in which each kind is first met. */
export function groupLike<T>(items: readonly T[], likeness: (item: T) => string): T[][] {
    const groups = new Map<string, T[]>();
    for (const item of items) {
        const key = likeness(item);
        const group = groups.get(key);
        if (group) group.push(item);
        else groups.set(key, [item]);
    }
    return [...groups.values()];
}

/** Brings rows up to date in place: a row stays the same object for as long as it stands for the same thing. */
export function mergeRows<Row>(
    kept: Row[],
    rows: readonly Row[],
    isSame: (one: Row, other: Row) => boolean,
    update: (known: Row, row: Row) => void,
): void {
    for (let at = kept.length - 1; at >= 0; at--) {
        if (!rows.some(row => isSame(kept[at], row))) kept.splice(at, 1);
    }
    for (const row of [...rows].reverse()) {
        const known = kept.find(other => isSame(row, other));
        if (known) update(known, row);
        else kept.push(row);
    }
}
