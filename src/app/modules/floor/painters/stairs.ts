/*
 * Draws a staircase from above, in a form chosen by shape and proportions. Each form first works
 * out how many whole steps fit, and its step lines and arrow then follow from that number. The
 * body goes first, as a fill drawn later would cover the lines. Round parts and arrowheads are
 * drawn around a point of their own, from which the pen returns.
 */
import { FloorPen, Painter, rounded } from './painter';

const STEP_CM = 30;
const HEAD_CM = 8;

/** From the upper edge, where they start, to the lower one. */
export const drawStairs: Painter = (pen, w, h, shape) => {
    if (w <= 0 || h <= 0) return;
    if (shape === 'SIMPLE' || shape === 'DOUBLE') drawFlight(pen, w, h, shape === 'DOUBLE');
    else if (shape === 'SNAIL' && w === h) drawSpiral(pen, w / 2);
    else if (shape === 'SNAIL') drawTurn(pen, w, h);
};

/** Straight steps that end on a landing. */
function drawFlight(pen: FloorPen, w: number, h: number, isDouble: boolean): void {
    rounded(pen, 'body', 0, 0, w, h, 3);
    const treads = Math.floor((h - 3 * STEP_CM) / STEP_CM);
    if (treads < 1) return;
    // Stretches the steps so that the landing keeps exactly 90 cm: with h 200, three treads share
    // 110 cm and are 36.7 cm deep each.
    const depth = (h - 3 * STEP_CM) / treads;
    const end = treads * depth;
    drawTreads(pen, w, depth, treads);
    if (!isDouble) return drawWay(pen, w / 2, depth / 2, end - depth / 2);
    pen.Line('fine', [w / 2, 0], [w / 2, end]);
    drawWay(pen, (3 * w) / 4, depth / 2, end - depth / 2);
    drawWay(pen, w / 4, end - depth / 2, depth / 2);
}

/** Up one side, around, and back down the other. */
function drawTurn(pen: FloorPen, w: number, h: number): void {
    const radius = w / 2;
    const treads = Math.floor((h - radius) / STEP_CM);
    if (treads < 1) return rounded(pen, 'body', 0, 0, w, h, 3);
    const end = treads * STEP_CM;
    pen.Draw('body', path => {
        path.moveTo(0, end);
        path.lineTo(0, 0);
        path.lineTo(w, 0);
        path.lineTo(w, end);
        // Runs clockwise through the lower side and ends at (0, end), where the path began, so the
        // outline is closed.
        path.arc(radius, end, radius, 0, Math.PI);
    });
    drawTreads(pen, w, STEP_CM, treads);
    pen.Line('fine', [radius, 0], [radius, end]);
    const wedges = wedgesIn(radius);
    // One spoke fewer than wedges, because the last tread line already bounds the half circle on
    // both sides. Without a wedge the count is -1 and nothing is drawn.
    pen.At({ x: radius, y: end }, 0, () => drawSpokes(pen, radius, Math.PI / wedges, wedges - 1));
    drawWay(pen, (3 * w) / 4, STEP_CM / 2, end - STEP_CM / 2);
    drawWay(pen, w / 4, end - STEP_CM / 2, STEP_CM / 2);
}

/** Steps around a pole, with a gap of two before the first. */
function drawSpiral(pen: FloorPen, radius: number): void {
    const wedges = wedgesIn(radius);
    if (!wedges) return;
    const step = Math.PI / wedges;
    // Two of the steps in a full turn stay open. A radius of 100 gives 10 wedges for each half
    // turn, so a step is 18 degrees, the body ends at 324, and 17 spokes part its 18 steps.
    const last = 2 * Math.PI - 2 * step;
    pen.At({ x: radius, y: radius }, 0, () => {
        pen.Draw('body', path => {
            path.moveTo(0, 0);
            path.arc(0, 0, radius, 0, last);
            path.closePath();
        });
        drawSpokes(pen, radius, step, 2 * wedges - 3);
        const [way, end] = [(2 * radius) / 3, last - step / 2];
        // With a single wedge the body has no angle left, and an arrow would have nowhere to go.
        if (end <= step) return;
        pen.Draw('way', path => path.arc(0, 0, way, step / 2, end));
        const tip = { x: way * Math.cos(end), y: way * Math.sin(end) };
        // The head points down when unturned, so turning it by the angle of its place lays it
        // along the clockwise arc.
        pen.At(tip, (end * 180) / Math.PI, () => drawHead(pen));
    });
}

function wedgesIn(radius: number): number {
    // Counts for half a turn, rounded down, so that a step is at least 30 cm wide at the outer
    // edge.
    return Math.floor((Math.PI * radius) / STEP_CM);
}

function drawSpokes(pen: FloorPen, radius: number, step: number, count: number): void {
    pen.Draw('fine', path => {
        for (let at = 1; at <= count; at++) {
            path.moveTo(0, 0);
            path.lineTo(radius * Math.cos(at * step), radius * Math.sin(at * step));
        }
    });
}

function drawTreads(pen: FloorPen, w: number, depth: number, treads: number): void {
    pen.Draw('fine', path => {
        for (let at = 1; at <= treads; at++) {
            path.moveTo(0, at * depth);
            path.lineTo(w, at * depth);
        }
    });
}

function drawWay(pen: FloorPen, x: number, from: number, to: number): void {
    pen.Line('way', [x, from], [x, to]);
    pen.At({ x, y: to }, to > from ? 0 : 180, () => drawHead(pen));
}

/** An arrowhead that points down. */
function drawHead(pen: FloorPen): void {
    pen.Line('way', [-HEAD_CM, -HEAD_CM], [0, 0], [HEAD_CM, -HEAD_CM]);
}
