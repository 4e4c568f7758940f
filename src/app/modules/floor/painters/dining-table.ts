import type { DrawItem } from '../../model/draw-item';
import type { QrCode } from '../../model/qr-code';
import { TableState, tableState } from '../table-state';
import type { FloorPen } from './painter';
import { chairsOf, roundSeats, squareSeats } from './seats';

const NUMBER_CM = 32;
const SMALL_ICON_CM = 16;
const LARGE_ICON_CM = 32;
const ICON_PADDING_CM = 10;

/** Shown on the tables themselves. They arrive a little later than the plan. */
export interface FloorPictures {
    readonly guest?: CanvasImageSource;
    readonly call?: CanvasImageSource;
}

/** A table with its chairs and its number, coloured by what it needs. The pen works around the table's centre. */
export function drawDiningTable(
    pen: FloorPen,
    table: QrCode,
    draw: DrawItem,
    pictures: FloorPictures,
    turned: boolean,
): void {
    const { w, h, r } = draw.coordinates;
    if (w <= 0 || h <= 0 || (draw.shape !== 'SQUARE' && draw.shape !== 'CIRCLE')) return;
    const state = tableState(table);
    const isRound = draw.shape === 'CIRCLE';
    pen.At({ x: 0, y: 0 }, r, () => {
        drawSeats(pen, state, (isRound ? roundSeats : squareSeats)(w, h, chairsOf(draw.custom)));
        pen.Draw(`table-${state}`, path => {
            if (isRound) path.ellipse(0, 0, w / 2, h / 2, 0, 0, 2 * Math.PI);
            else path.roundRect(-w / 2, -h / 2, w, h, 12);
        });
    });
    pen.Upright({ x: 0, y: 0 }, () =>
        pen.Text(`number-${state}`, table.number ?? '', Math.min(NUMBER_CM, 0.6 * Math.min(w, h))),
    );
    if (table.IsOnline) {
        const { w: width, h: length } = draw.clickbox;
        // The corner at the top right of the screen.
        const corner = { x: (turned ? -width : width) / 2, y: -length / 2 };
        drawMark(pen, corner, pictures.guest, SMALL_ICON_CM, SMALL_ICON_CM + ICON_PADDING_CM);
    }
    if (state === 'goto')
        drawMark(pen, { x: 0, y: 0 }, pictures.call, LARGE_ICON_CM, LARGE_ICON_CM + 2 * ICON_PADDING_CM);
}

function drawSeats(pen: FloorPen, state: TableState, seats: ReturnType<typeof squareSeats>): void {
    for (const seat of seats)
        pen.At(seat, seat.r, () => pen.Draw(`table-${state}`, path => path.roundRect(-16.5, -17, 33, 12.5, 6)));
}

function drawMark(
    pen: FloorPen,
    point: { x: number; y: number },
    picture: CanvasImageSource | undefined,
    size: number,
    disc: number,
): void {
    pen.Upright(point, () => {
        pen.Circle('mark', 0, 0, disc);
        if (picture) pen.Picture(picture, size);
    });
}
