/*
 * Bounds the size of a thing, moves and turns the pen into its box, and runs the painter listed
 * for its type, which then works from the box's upper left corner.
 */
import type { DrawItem } from '../../model/draw-item';
import { FLOOR_LIMITS } from '../floor-items';
import { drawBar } from './bar';
import { drawGeneric, drawSofa } from './furniture';
import { drawBilliards, drawFootball } from './games';
import { drawDoor, drawWindow, openingDepth } from './openings';
import type { FloorPen, Painter } from './painter';
import { drawStairs } from './stairs';

const PAINTERS: Readonly<Record<string, Painter>> = {
    BAR: drawBar,
    BILLIARD: drawBilliards,
    FOOTBALL: drawFootball,
    DOOR: drawDoor,
    WINDOW: drawWindow,
    STAIRS: drawStairs,
    SOFA: drawSofa,
    GENERIC: drawGeneric,
};

const clamp = (cm: number) => Math.min(Math.max(cm, 0), FLOOR_LIMITS.cm);

/** Everything but tables and walls. Doors and windows are as deep as the wall, and begin where other things have their centre. */
export function drawItem(pen: FloorPen, item: DrawItem): void {
    const { x, y, w, h, r } = item.coordinates;
    const isOpening = item.type === 'DOOR' || item.type === 'WINDOW';
    const [width, depth] = [clamp(w), isOpening ? openingDepth(pen) : clamp(h)];
    // The box is laid around this centre, so half of the extra depth goes onto y, and an unturned
    // door keeps its upper edge: with y 100, h 10 and depth 12 the centre is 101 and the edge 95.
    const centre = { x, y: isOpening ? y + (depth - h) / 2 : y };
    pen.At(centre, r, () => PAINTERS[item.type ?? '']?.(pen, width, depth, item.shape), width, depth);
}
