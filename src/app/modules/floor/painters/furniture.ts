/*
 * Draws sofas and generic blocks or rounds by laying a body down first and the details over it, in
 * centimetres from the left upper corner.
 */
import type { FloorInk } from '../inks';
import { FloorPen, Painter, rounded } from './painter';

const ARM_CM = 16;
const BACK_CM = 10;
const CUSHION_CM = 50;
const CUSHION_GAP_CM = 2;
const EDGE_CM = 6;

/** The back runs along the lower edge, the seat opens to the upper one. */
export const drawSofa: Painter = (pen, w, h) => {
    rounded(pen, 'body', 0, BACK_CM, w, h - BACK_CM, 10);
    const seat = w - 2 * ARM_CM;
    // Cushions share the seat evenly: 182 cm leaves 150 between the arms, so 3 of 50, each drawn
    // 46 wide. Narrower than the arms gives none, and the loop never divides by zero.
    const count = Math.max(0, Math.round(seat / CUSHION_CM));
    for (let at = 0; at < count; at++) {
        const x = ARM_CM + (at * seat) / count + CUSHION_GAP_CM;
        rounded(pen, 'body', x, 0, seat / count - 2 * CUSHION_GAP_CM, h - BACK_CM - CUSHION_GAP_CM, 8);
    }
};

/** Anything else: a block, or something round. */
export const drawGeneric: Painter = (pen, w, h, shape) => {
    if (shape === 'GENRCT') {
        rounded(pen, 'body', 0, 0, w, h, 6);
        rounded(pen, 'fine', EDGE_CM, EDGE_CM, w - 2 * EDGE_CM, h - 2 * EDGE_CM, 3);
    }
    // Any other shape, null included, draws nothing.
    if (shape !== 'GENRND') return;
    drawEllipse(pen, 'body', w, h, 0);
    drawEllipse(pen, 'fine', w, h, EDGE_CM);
};

function drawEllipse(pen: FloorPen, ink: FloorInk, w: number, h: number, inset: number): void {
    const [rx, ry] = [w / 2 - inset, h / 2 - inset];
    // A canvas throws on a negative radius. At a width of 10 the inner ellipse would have 5 - 6 =
    // -1, so only the outer one is drawn.
    if (rx > 0 && ry > 0) pen.Draw(ink, path => path.ellipse(w / 2, h / 2, rx, ry, 0, 0, 2 * Math.PI));
}
