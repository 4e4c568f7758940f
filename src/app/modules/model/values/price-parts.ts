/** An amount as it is shown: "12,50" as "12" and "50". */
export interface PriceParts {
    readonly Str: string;
    readonly Int: string;
    readonly Dec: string;
    readonly Neg: boolean;
}

export function priceParts(amount: number | null | undefined): PriceParts {
    // To cents first: 0.7 + 0.1 is a little less than 0.8. The addition lifts what stands just below half a cent.
    const cents = Math.round(Math.abs(amount ?? 0) * 100 + 1e-7);
    const Int = String(Math.floor(cents / 100));
    const Dec = String(cents % 100).padStart(2, '0');
    return { Str: `${Int},${Dec}`, Int, Dec, Neg: cents > 0 && (amount ?? 0) < 0 };
}

/** An amount rounded to cents, halves away from zero. */
export function toCents(amount: number): number {
    const cents = Math.round(Math.abs(amount) * 100 + 1e-7);
    return cents === 0 ? 0 : (Math.sign(amount) * cents) / 100;
}

/** The parts of a price, whose text has a decimal point and its sign: "-1.50". None for no price. */
export function pricedParts(price: number | null | undefined): PriceParts | null {
    if (price === null || price === undefined) return null;
    return { ...priceParts(price), Str: toCents(price).toFixed(2) };
}

/**
 * Shares an amount out by weight, in whole cents that add up to it again. Without weights all shares are equal.
 */
export function shareOut(amount: number, weights: readonly number[]): number[] {
    const sum = weights.reduce((one, other) => one + other, 0);
    const parts = sum > 0 ? weights.map(weight => weight / sum) : weights.map(() => 1 / weights.length);
    let given = 0;
    let reached = 0;
    return parts.map((part, at) => {
        reached += part;
        const next = toCents(amount * (at === parts.length - 1 ? 1 : reached));
        const share = toCents(next - given);
        given = next;
        return share;
    });
}

/** The sum of amounts, exact to the cent. */
export function sumCents<T>(items: Iterable<T>, amountOf: (item: T) => number | null): number {
    let sum = 0;
    for (const item of items) sum += amountOf(item) ?? 0;
    return toCents(sum);
}

/** What of a total is tax. Base and tax always add up to the total. */
export function splitTax(total: number, rate: number): { readonly base: number; readonly tax: number } {
    const base = toCents(total / (1 + rate / 100));
    return { base, tax: toCents(total - base) };
}
