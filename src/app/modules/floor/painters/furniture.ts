import { Painter, rounded } from './painter';

const ARM_CM = 16;
const BACK_CM = 10;
const CUSHION_CM = 50;
const CUSHION_GAP_CM = 2;
const LEAVES = 9;

/** The back runs along the lower edge, the seat opens to the upper one. */
export const drawSofa: Painter = (pen, w, h) => {
    rounded(pen, 'body', 0, BACK_CM, w, h - BACK_CM, 10);
    const seat = w - 2 * ARM_CM;
    const count = Math.max(0, Math.round(seat / CUSHION_CM));
    for (let at = 0; at < count; at++) {
        const x = ARM_CM + (at * seat) / count + CUSHION_GAP_CM;
        rounded(pen, 'body', x, 0, seat / count - 2 * CUSHION_GAP_CM, h - BACK_CM - CUSHION_GAP_CM, 8);
    }
};

/** Anything else: a block, or something round, drawn as the plant that it mostly is. */
export const drawGeneric: Painter = (pen, w, h, shape) => {
    if (shape === 'GENRCT') {
        rounded(pen, 'body', 0, 0, w, h, 6);
        rounded(pen, 'fine', 6, 6, w - 12, h - 12, 3);
    }
    if (shape !== 'GENRND' || w <= 0 || h <= 0) return;
    const [rx, ry] = [w / 2, h / 2];
    const at = (angle: number, far: number): [number, number] => [
        rx + rx * far * Math.cos(angle),
        ry + ry * far * Math.sin(angle),
    ];
    pen.Draw('shelf', path => {
        for (let leaf = 0; leaf < LEAVES; leaf++) {
            const middle = (leaf * 2 * Math.PI) / LEAVES;
            path.moveTo(rx, ry);
            path.quadraticCurveTo(...at(middle - 0.5, 0.7), ...at(middle, 1));
            path.quadraticCurveTo(...at(middle + 0.5, 0.7), rx, ry);
        }
    });
    pen.Circle('shelf', rx, ry, Math.min(w, h) / 5);
};
