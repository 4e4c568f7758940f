import type { DrawItem } from '../../model/draw-item';
import type { Point } from '../floor-fit';
import type { DrawnTable } from '../floor-plan';
import { hasUnsent, tableState } from '../table-state';
import { radians } from '../pen';
import type { FloorPen } from './painter';
import { Seat, chairsOf, roundSeats, squareSeats } from './seats';

const NUMBER_CM = 32;
/** A large room on a phone has small tables, whose numbers are to be read all the same. */
const LEAST_NUMBER_PX = 12;
const SMALL_ICON_CM = 16;
const LARGE_ICON_CM = 32;
const ICON_PADDING_CM = 10;

/** From the edge of the table to the middle of a chair's back, which is a bar with round ends. */
const BACK_GAP_CM = 10.75;
const BACK_HALF_CM = 10.25;
const BACK_ROUND_CM = 6.25;

/** Shown on the tables themselves. They arrive a little later than the plan. */
export interface FloorPictures {
    readonly guest?: CanvasImageSource;
    readonly call?: CanvasImageSource;
    readonly cart?: CanvasImageSource;
}

/** A table with its chairs, coloured by what it needs. */
export function drawDiningTable(pen: FloorPen, { table, draw }: DrawnTable): void {
    const { w, h, r } = draw.coordinates;
    if (!isDrawn(draw)) return;
    const isRound = draw.shape === 'CIRCLE';
    const seats = (isRound ? roundSeats : squareSeats)(w, h, chairsOf(draw.custom));
    pen.At(draw.coordinates, r, () =>
        pen.Draw(`table-${tableState(table)}`, path => {
            for (const seat of seats) drawSeat(path, seat);
            if (isRound) {
                path.moveTo(w / 2, 0);
                path.ellipse(0, 0, w / 2, h / 2, 0, 0, 2 * Math.PI);
            } else path.roundRect(-w / 2, -h / 2, w, h, 12);
        }),
    );
}

/** Its number, whether a guest is connected or an order is unsent, and the call of one who waits. `x` and `y` are the table's centre. */
export function drawTableSigns(pen: FloorPen, { x, y }: Point, drawn: DrawnTable, pictures: FloorPictures): void {
    const { table, draw } = drawn;
    if (!isDrawn(draw)) return;
    const { w, h } = draw.coordinates;
    const state = tableState(table);
    const size = Math.min(Math.max(NUMBER_CM, pen.Pixels(LEAST_NUMBER_PX)), 0.6 * Math.min(w, h));
    pen.Text(`number-${state}`, table.number ?? '', size, { x, y });
    const box = draw.clickbox;
    const [side, up] = pen.isTurned ? [box.h / 2, box.w / 2] : [box.w / 2, box.h / 2];
    const mark = (at: number, picture?: CanvasImageSource) =>
        drawMark(pen, { x: at, y: y - up }, picture, SMALL_ICON_CM, ICON_PADDING_CM);
    if (table.IsOnline) mark(x + side, pictures.guest);
    if (table.place && hasUnsent(table.place, table)) mark(x - side, pictures.cart);
    if (state === 'goto') drawMark(pen, { x, y }, pictures.call, LARGE_ICON_CM, 2 * ICON_PADDING_CM);
}

function isDrawn({ shape, coordinates: { w, h } }: DrawItem): boolean {
    return w > 0 && h > 0 && (shape === 'SQUARE' || shape === 'CIRCLE');
}

/** The back of a chair: the rest of it is under the table. */
function drawSeat(path: CanvasPath, { x, y, r }: Seat): void {
    const along = radians(r);
    const [cos, sin] = [Math.cos(along), Math.sin(along)];
    const [backX, backY] = [x + sin * BACK_GAP_CM, y - cos * BACK_GAP_CM];
    const [halfX, halfY] = [cos * BACK_HALF_CM, sin * BACK_HALF_CM];
    const quarter = Math.PI / 2;
    path.moveTo(backX - halfX + sin * BACK_ROUND_CM, backY - halfY - cos * BACK_ROUND_CM);
    path.arc(backX + halfX, backY + halfY, BACK_ROUND_CM, along - quarter, along + quarter);
    path.arc(backX - halfX, backY - halfY, BACK_ROUND_CM, along + quarter, along + 3 * quarter);
}

function drawMark(pen: FloorPen, at: Point, picture: CanvasImageSource | undefined, size: number, edge: number): void {
    pen.Circle('mark', at.x, at.y, size + edge);
    if (picture) pen.Picture(picture, size, at);
}
