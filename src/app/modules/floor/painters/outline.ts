import type { DrawItem } from '../../model/draw-item';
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

/** The corners themselves, while they can be moved. */
export function drawCorner(pen: FloorPen, vertex: DrawItem): void {
    const { coordinates, sort } = vertex;
    pen.At(coordinates, 0, () => pen.Circle('corner', 0, 0, CORNER_CM));
    pen.Upright(coordinates, () =>
        pen.At({ x: 1.2 * LABEL_CM, y: 0 }, 0, () => pen.Text('corner-name', `#${sort}`, LABEL_CM)),
    );
}
