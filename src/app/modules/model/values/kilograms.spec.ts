/*
 * Checks that grams become kilograms with three decimals, or two when the third is zero.
 */
import { expect, it } from 'vitest';
import { kilograms } from './kilograms';

it.each([
    [1000, '1.00'],
    [350, '0.35'],
    [87, '0.087'],
    [4, '0.004'],
    [null, '0.00'],
])('whoever cuts %s g reads so many, not the next ten', (grams, text) => {
    expect(kilograms(grams)).toBe(text);
});
