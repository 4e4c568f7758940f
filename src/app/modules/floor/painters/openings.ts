import { WALL_CM } from './outline';
import { FloorPen, Painter, rounded } from './painter';

const LEAF_CM = 4;
const FRAME_CM = 8;

/** A little more than the wall: nothing of it may shine through. */
export function openingDepth(pen: FloorPen): number {
    return WALL_CM + pen.Pixels(2);
}

/** The gap in the wall with the open door, which turns to the lower side. */
export const drawDoor: Painter = (pen, w, h, shape) => {
    if (w <= 0 || (shape !== 'TOLEFT' && shape !== 'TORIGHT')) return;
    const isLeft = shape === 'TOLEFT';
    rounded(pen, 'gap', 0, 0, w, h);
    pen.Draw('swing', path => {
        if (isLeft) path.arc(0, h, w, 0, Math.PI / 2);
        else path.arc(w, h, w, Math.PI / 2, Math.PI);
    });
    pen.Line('frame', [0, 0], [0, h]);
    pen.Line('frame', [w, 0], [w, h]);
    rounded(pen, 'frame', isLeft ? 0 : w - LEAF_CM, h, LEAF_CM, w, 2);
};

export const drawWindow: Painter = (pen, w, h) => {
    if (w <= 2 * FRAME_CM) return;
    rounded(pen, 'gap', 0, 0, w, h);
    rounded(pen, 'frame', 0, 0, FRAME_CM, h);
    rounded(pen, 'frame', w - FRAME_CM, 0, FRAME_CM, h);
    pen.Line('frame', [FRAME_CM, h / 2], [w - FRAME_CM, h / 2]);
};
