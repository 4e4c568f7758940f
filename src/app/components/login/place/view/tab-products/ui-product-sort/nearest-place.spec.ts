/*
 * Checks nearestPlace with points on, between, beside and below cards whose second row holds only
 * one.
 */
import { expect, it } from 'vitest';
import { nearestPlace } from './nearest-place';

/** Four cards of 100 in rows of three, 10 apart. */
const cards = [0, 1, 2, 3].map(at => {
    const [left, top] = [(at % 3) * 110, Math.floor(at / 3) * 110];
    return { left, top, right: left + 100, bottom: top + 100 };
});

// In the second case x = 108 is 8 past the first card's right edge at 100 but 2 before the
// second's left edge at 110.
it.each([
    ['on a card', 150, 50, 1],
    ['between two, nearer to the second', 108, 50, 1],
    ['between two rows', 250, 103, 2],
    ['behind the last one, under a card of the row above', 250, 150, 3],
    ['below all of them', 50, 600, 3],
    ['beside the first row', -30, 50, 0],
])('a card that is dropped %s goes to the nearest place', (_where, x, y, place) => {
    expect(nearestPlace(cards, { x, y })).toBe(place);
});
