import type { DrawItem } from '../../model/draw-item';
import type { Point } from '../floor-fit';
import type { FloorPen } from './painter';

export const WALL_CM = 10;
const CORNER_CM = 25;
const LABEL_CM = 24;

/** The walls through the corners, in the order in which they are given. */
export function drawShape(pen: FloorPen, vertices: readonly DrawItem[]): void {
    const points = vertices.map(({ coordinates: { x, y } }) => [x, y] as const);
    if (points.length < 2) return;
    const outline = (path: CanvasPath) => {
        points.forEach(([x, y], at) => (at ? path.lineTo(x, y) : path.moveTo(x, y)));
        path.closePath();
    };
    pen.Draw('room', outline);
    pen.Draw('wall', outline, WALL_CM);
}

/** The corner itself, while it can be moved. */
export function drawCorner(pen: FloorPen, { coordinates: { x, y } }: DrawItem): void {
    pen.Circle('corner', x, y, CORNER_CM);
}

export function drawCornerName(pen: FloorPen, { x, y }: Point, { sort }: DrawItem): void {
    pen.Text('corner-name', `#${sort}`, LABEL_CM, { x: x + 1.2 * LABEL_CM, y });
}
