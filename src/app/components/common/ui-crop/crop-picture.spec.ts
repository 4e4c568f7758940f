/*
 * Pins down the arithmetic of both size functions, rounding included.
 */
import { expect, it } from 'vitest';
import { uprightSize } from '../ui-image/upright-picture';
import { cropSize } from './crop-picture';

// A target of 0 means the default height: 333 x 200 becomes 150 high and 249.75 wide, cut to 249.
// In the last row the height 0.4 is raised to 1, which makes the width 750.
it.each([
    [600, 600, 200, 200, 200],
    [150, 150, 200, 150, 150],
    [900, 300, 0, 450, 150],
    [333, 200, 0, 249, 150],
    [100, 40, 0, 100, 40],
    [900, 340, 170, 450, 170],
    [300, 0.4, 0, 750, 1],
])('keeps %d x %d with the target %d as %d x %d', (width, height, target, outWidth, outHeight) => {
    expect(cropSize({ left: 0, top: 0, width, height }, target)).toEqual({ width: outWidth, height: outHeight });
});

it.each([
    [4000, 3000, 1024, 768],
    [1500, 1500, 1024, 1024],
    [800, 600, 800, 600],
    [1025, 513, 1024, 512],
])('brings a photo of %d x %d down to %d x %d', (width, height, outWidth, outHeight) => {
    expect(uprightSize(width, height)).toMatchObject({ width: outWidth, height: outHeight });
});
