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
