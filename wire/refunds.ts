/** Money that somebody has given back for a ticket. */
export interface Refund {
    readonly id: string;
    /** The payment that it was taken with. */
    readonly payment: string;
    /** What went back for each unit, by its id; supplements have none. */
    readonly amounts: Readonly<Record<string, number>>;
}

const isRefund = (value: unknown): value is Refund => {
    const { id, payment, amounts } = (value ?? {}) as Partial<Refund>;
    const isNamed = typeof id === 'string' && typeof payment === 'string';
    return isNamed && Object.values(amounts ?? { '': null }).every(amount => typeof amount === 'number');
};

/** The refunds that a ticket's row names. */
export function readRefunds(text: unknown): readonly Refund[] {
    if (typeof text !== 'string' || !text) return [];
    try {
        const list: unknown = JSON.parse(text);
        return Array.isArray(list) ? list.filter(isRefund) : [];
    } catch {
        return [];
    }
}

export const writeRefunds = (list: readonly Refund[]): string | null => (list.length ? JSON.stringify(list) : null);

/**
 * The refunds of two devices: what was paid for a unit goes back once. Of one that comes later only the units stay that
 * nobody had given back before, and the supplements with the last of them.
 */
export function joinRefunds(known: unknown, sent: unknown): string | null {
    const list = [...readRefunds(known)];
    for (const refund of readRefunds(sent)) {
        if (list.some(({ id }) => id === refund.id)) continue;
        const earlier = list.filter(({ payment }) => payment === refund.payment);
        const isNew = ([unit]: [string, number]) => unit && !earlier.some(({ amounts }) => unit in amounts);
        const units = Object.entries(refund.amounts).filter(isNew);
        const isWhole = earlier.length === 0 || units.length > 0;
        const rest = isWhole && '' in refund.amounts ? [['', refund.amounts['']] as const] : [];
        list.push({ ...refund, amounts: Object.fromEntries([...units, ...rest]) });
    }
    return writeRefunds(list);
}
