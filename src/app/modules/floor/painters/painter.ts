import type { FloorInk } from '../inks';
import type { Pen } from '../pen';

export type FloorPen = Pen<FloorInk>;

/**
 * Draws one thing of the room, as wide and long as it is, from its top left corner. The pen has been moved and turned to
 * it. What is too small for one of its parts is drawn without that part.
 */
export type Painter = (pen: FloorPen, w: number, h: number, shape: string | null) => void;

export function rounded(pen: FloorPen, ink: FloorInk, x: number, y: number, w: number, h: number, radius = 0): void {
    if (w <= 0 || h <= 0) return;
    pen.Draw(ink, path => (radius ? path.roundRect(x, y, w, h, radius) : path.rect(x, y, w, h)));
}
