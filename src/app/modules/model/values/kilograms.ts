/** "1.25", as screens and slips write a weight, or "0.015"; its unit follows. */
export const kilograms = (grams: number | null): string => ((grams ?? 0) / 1000).toFixed(3).replace(/0$/, '');
