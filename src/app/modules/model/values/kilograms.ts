import { toCents } from './price-parts';

/** "1.25", as screens and slips write a weight; its unit follows. */
export const kilograms = (grams: number | null): string => toCents((grams ?? 0) / 1000).toFixed(2);
