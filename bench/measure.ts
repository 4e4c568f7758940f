/** What one bench gives. The floor is the bare work, measured in the same run; the ratio says how far above it we are. */
export interface Figure {
    readonly name: string;
    readonly value: number;
    readonly unit: string;
    readonly floor: number;
    readonly ratio: number;
}

export type Bench = () => Promise<Figure>;

export function figure(name: string, unit: string, value: number, floor: number): Figure {
    return { name, value, unit, floor, ratio: Math.round((value / floor) * 100) / 100 };
}

/** The value below which this part of all values lies, to a tenth. */
export function percentile(values: readonly number[], part: number): number {
    const sorted = [...values].sort((a, b) => a - b);
    return Math.round(sorted[Math.ceil(sorted.length * part) - 1] * 10) / 10;
}

export const median = (values: readonly number[]): number => percentile(values, 0.5);
