/*
 * Paints a floor plan on a canvas, from scratch at each `Draw`. The canvas is first matched to its
 * element and the room fitted into it; the measures are then drawn in page pixels, and after the
 * transform the room in its own units. Later layers cover earlier ones, so the table signs come
 * near the end and are kept upright even if the room is turned. `fit` keeps the last layout and is
 * null when nothing could be fitted.
 */
import type { DrawItem } from '../model/draw-item';
import { FloorFit, Size } from './floor-fit';
import type { FloorPlan } from './floor-plan';
import { FloorInk, floorInks } from './inks';
import { drawItem } from './painters';
import { FloorPictures, drawDiningTable, drawTableSigns } from './painters/dining-table';
import { drawCorner, drawCornerName, drawShape } from './painters/outline';
import type { FloorPen } from './painters/painter';
import { Ink, Pen } from './pen';

const LABEL_PX = 13;
/** From the edge of the room to the middle of its measure. */
const LABEL_GAP_PX = 11;
const QUARTER = 90;

/** Draws the plan of a room on a canvas, as large as the canvas is. */
export class AreaRenderer {
    /** How the room lay on the canvas when it was last drawn. */
    fit: FloorFit | null = null;
    pictures: FloorPictures = {};
    private _inks!: Readonly<Record<FloorInk, Ink>>;
    private _font = '';

    constructor(private readonly _canvas: HTMLCanvasElement) {}

    private _takeTheme(): void {
        // Read at each `Draw`, so changed theme colours or fonts show with the next one.
        const style = getComputedStyle(this._canvas);
        this._inks = floorInks(name => style.getPropertyValue(`--zb-${name}`).trim());
        this._font = style.fontFamily;
    }

    Draw(plan: FloorPlan): void {
        this._takeTheme();
        const canvas = this._canvas.getContext('2d')!;
        const size = { w: this._canvas.clientWidth, h: this._canvas.clientHeight };
        // Has to come before any drawing, since a new width or height empties the canvas and
        // resets its state.
        const sharpness = this._resize(size);
        // An unchanged canvas still has the transform of the last `Draw`; without this reset the
        // clearing would miss parts of it.
        canvas.setTransform(1, 0, 0, 1, 0, 0);
        canvas.clearRect(0, 0, this._canvas.width, this._canvas.height);
        this.fit = FloorFit.Of(size, { w: plan.width, h: plan.height });
        if (!this.fit) return;
        const { box, scale, turned } = this.fit;
        canvas.lineJoin = canvas.lineCap = 'round';
        canvas.scale(sharpness, sharpness);
        // Drawn before the room's transform, so the arrows and labels are neither turned nor
        // scaled with it.
        this._drawMeasures(new Pen(canvas, this._inks, 1, this._font), this.fit);
        // A quarter turn clockwise lets the room's x run down and its y run left, so its origin
        // belongs in the top right corner of the box instead of the top left.
        canvas.translate(turned ? box.x + box.w : box.x, box.y);
        if (turned) canvas.rotate(Math.PI / 2);
        canvas.scale(scale, scale);
        this._drawRoom(new Pen(canvas, this._inks, scale, this._font, turned ? QUARTER : 0), plan);
    }

    /** As many points as the screen has, also where the whole page is zoomed. */
    private _resize({ w, h }: Size): number {
        // The rectangle includes zoom by transforms, which `clientWidth` doesn't. 400 wide but
        // shown at 500, with 2 points per pixel, gives 1.25 * 2 = 2.5 and a canvas of 1000 points.
        // A width of 0 counts as unzoomed to avoid dividing by it.
        const zoom = w ? this._canvas.getBoundingClientRect().width / w : 1;
        const sharpness = zoom * devicePixelRatio;
        const [width, height] = [Math.round(w * sharpness), Math.round(h * sharpness)];
        // Even assigning the same number would empty the canvas, so it is set just when it
        // differs.
        if (this._canvas.width !== width) this._canvas.width = width;
        if (this._canvas.height !== height) this._canvas.height = height;
        return sharpness;
    }

    private _drawRoom(pen: FloorPen, plan: FloorPlan): void {
        const { vertices, tables, items, isEdited } = plan;
        attempt(() => drawShape(pen, vertices));
        for (const drawn of tables) attempt(() => drawDiningTable(pen, drawn));
        for (const item of items) attempt(() => drawItem(pen, item));
        if (isEdited) {
            // The catch areas lie over the drawings, and the corners over both, so they stay
            // visible while editing.
            for (const draw of [...tables.map(({ draw }) => draw), ...items]) drawHit(pen, draw);
            for (const vertex of vertices) drawCorner(pen, vertex);
        }
        pen.Upright(place => {
            for (const drawn of tables)
                attempt(() => drawTableSigns(pen, place(drawn.draw.coordinates), drawn, this.pictures));
            if (isEdited) for (const vertex of vertices) drawCornerName(pen, place(vertex.coordinates), vertex);
        });
    }

    /** The length of the room along its right and its lower edge. */
    private _drawMeasures(pen: FloorPen, { box, room, turned }: FloorFit): void {
        const [right, bottom] = [box.x + box.w, box.y + box.h];
        // In a turned room the sides change places: 1000 by 600 shows 600 across and 1000 down.
        const [across, down] = turned ? [room.h, room.w] : [room.w, room.h];
        drawArrow(pen, { x: right, y: box.y + box.h / 2 }, -QUARTER, box.h, down);
        drawArrow(pen, { x: box.x + box.w / 2, y: bottom }, 0, box.w, across);
    }
}

/** One thing that can't be drawn must not take the others with it. */
function attempt(draw: () => void): void {
    try {
        draw();
    } catch (error) {
        console.error('[SKETCH] Could not draw a part of the plan', error);
    }
}

function drawArrow(pen: FloorPen, middle: { x: number; y: number }, degrees: number, length: number, cm: number): void {
    // The arrow is drawn around its middle, reaching half its length to either side.
    const end = length / 2;
    pen.At(middle, degrees, () => {
        pen.Line('measure-line', [-end, 0], [end, 0]);
        pen.Draw('measure-head', path => {
            // The same head mirrored for both ends: the tip at the end, the base 10 further in and
            // 10 wide.
            for (const side of [-1, 1]) {
                path.moveTo(side * end, 0);
                path.lineTo(side * (end - 10), -5);
                path.lineTo(side * (end - 10), 5);
            }
        });
        // Centimetres become metres with two decimals, so 1250 reads "12.50 m".
        pen.Text('measure', `${(cm / 100).toFixed(2)} m`, LABEL_PX, { x: 0, y: LABEL_GAP_PX });
    });
}

/** Where a finger catches a thing. */
function drawHit(pen: FloorPen, { clickbox: { x, y, w, h } }: DrawItem): void {
    // The same rounded box twice, first the area and then its edge on top.
    for (const ink of ['hit', 'hit-edge'] as const) pen.Draw(ink, path => path.roundRect(x, y, w, h, 3));
}
