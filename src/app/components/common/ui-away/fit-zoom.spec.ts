/*
 * Checks the zoom for two equal positions, for a hundredth of a degree along either axis, and for
 * a map without width.
 */
import { expect, it } from 'vitest';
import { fitZoom } from './fit-zoom';

const MADRID = { lat: 40.4168, lng: -3.7038 };

it.each([
    ['the same place', 400, 700, MADRID, 19],
    ['a street to the east', 400, 700, { lat: 40.4168, lng: -3.6938 }, 13],
    ['a street to the north', 400, 700, { lat: 40.4268, lng: -3.7038 }, 14],
    ['no map to see it on', 0, 700, MADRID, 17],
])('shows %s', (_where, width, height, other, zoom) => expect(fitZoom({ width, height }, MADRID, other)).toBe(zoom));
