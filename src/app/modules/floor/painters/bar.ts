/*
 * Draws a bar from its left upper corner in centimetres: first the stools, then the counter as one
 * solid body, and over it the floor behind the counter with its strip and shelf. Whatever that
 * floor leaves uncovered is the counter. Parts that don't fit are left out.
 */
import { FloorPen, Painter, rounded } from './painter';

const COUNTER_CM = 50;
const STRIP_CM = 25;
const SHELF_CM = 20;
const SHELF_PART_CM = 40;
const STOOL_CM = 36;
const STOOL_EVERY_CM = 75;
const STOOL_GAP_CM = 30;
const CORNER_CM = 14;

/** What stands on the strip behind the counter, from its start, again and again. */
const FITTINGS = [
    ['appliance', 60],
    ['sink', 40],
    [null, 40],
    ['appliance', 60],
] as const;

/** A counter towards the guests, who sit on stools outside its lower edge; the staff work behind it. */
export const drawBar: Painter = (pen, w, h, shape) => {
    // An arm is as wide as the counter. A U of 200 cm has two arms of 50, which leaves 100 between
    // them.
    const left = shape === 'TOLEFT' || shape === 'USHAPE' ? COUNTER_CM : 0;
    const right = shape === 'TORIGHT' || shape === 'USHAPE' ? COUNTER_CM : 0;
    drawStools(pen, w, h);
    // The order is left upper, right upper, right lower, left lower. Without an arm the upper
    // corner gets 0 and stays square.
    const corners = [left && CORNER_CM, right && CORNER_CM, CORNER_CM, CORNER_CM];
    pen.Draw('body', path => path.roundRect(0, 0, w, h, corners));
    const [width, depth] = [w - left - right, h - COUNTER_CM];
    // A bar no deeper than its counter, or no wider than its arms, remains a plain body with
    // stools.
    if (width <= 0 || depth <= 0) return;
    pen.At({ x: left, y: 0 }, 0, () => {
        rounded(pen, 'ground', 0, 0, width, depth);
        if (depth >= STRIP_CM) pen.At({ x: 0, y: depth - STRIP_CM }, 0, () => drawStrip(pen, width));
        // Comes after the strip, so it covers part of it while the depth is below 45.
        if (depth >= SHELF_CM) drawShelf(pen, width);
    });
};

function drawStools(pen: FloorPen, w: number, h: number): void {
    const count = Math.floor(w / STOOL_EVERY_CM) + 1;
    // Spreads the stools from edge to edge: 200 cm gives 3 with a step of 82, at 18, 100 and 182.
    // A single stool would divide by zero and takes step 0.
    const step = count > 1 ? (w - STOOL_CM) / (count - 1) : 0;
    const places = Array.from({ length: count }, (_, at) => [at * step + STOOL_CM / 2, h + STOOL_GAP_CM] as const);
    pen.Circles('body', STOOL_CM, places);
}

function drawStrip(pen: FloorPen, width: number): void {
    rounded(pen, 'shelf', 0, 0, width, STRIP_CM);
    // Ends at the first slot that doesn't leave some space after it: at 200 cm the fourth, ending
    // at exactly 200, is dropped. `x` must advance before `at`, since it needs the width of the
    // current slot.
    for (let at = 0, x = 0; x + FITTINGS[at][1] < width; x += FITTINGS[at][1], at = (at + 1) % FITTINGS.length) {
        const [kind, slot] = FITTINGS[at];
        if (kind === 'appliance') rounded(pen, 'fitting', x + 3, -5, slot - 4, 28, 3);
        if (kind !== 'sink') continue;
        rounded(pen, 'fitting', x + 4, 6, slot - 8, 15, 5);
        pen.Circle('dot', x + slot / 2, 13.5, 5);
    }
}

function drawShelf(pen: FloorPen, width: number): void {
    rounded(pen, 'shelf', 0, 0, width, SHELF_CM);
    // Parts are stretched to fill the width: 100 cm gives 3 of 33.3 rather than 2.5 of 40.
    const parts = Math.round(width / SHELF_PART_CM);
    pen.Draw('fine', path => {
        for (let at = 1; at < parts; at++) {
            path.moveTo((at * width) / parts, 0);
            path.lineTo((at * width) / parts, SHELF_CM);
        }
    });
}
