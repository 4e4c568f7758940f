import type { Point } from './floor-fit';

/** How a shape is filled and outlined. Lines are measured on the screen, and stay thin in a large room. */
export interface Ink {
    readonly fill?: string;
    readonly line?: string;
    readonly width?: number;
    readonly dashes?: readonly number[];
    readonly alpha?: number;
}

export type Shape = (path: CanvasPath) => void;

const ROUND = 2 * Math.PI;

export function radians(degrees: number): number {
    return (degrees * Math.PI) / 180;
}

type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

function moved([a, b, c, d, e, f]: Matrix, { x, y }: Point, degrees: number, left: number, up: number): Matrix {
    const [cos, sin] = [Math.cos(radians(degrees)), Math.sin(radians(degrees))];
    const [a1, b1, c1, d1] = [a * cos + c * sin, b * cos + d * sin, c * cos - a * sin, d * cos - b * sin];
    return [a1, b1, c1, d1, a * x + c * y + e - a1 * left - c1 * up, b * x + d * y + f - b1 * left - d1 * up];
}

/**
 * Draws on a canvas in the room's own centimetres. Whoever moves or turns it does so for a piece of work, after which
 * it is where it was.
 */
export class Pen<Inks extends string = string> {
    /** Where on the canvas the pen works. */
    private _matrix: Matrix;
    /** Of the font that was chosen last. */
    private _size = 0;

    constructor(
        private readonly _canvas: CanvasRenderingContext2D,
        private readonly _inks: Readonly<Record<Inks, Ink>>,
        /** Pixels for each centimetre. */
        readonly scale: number,
        private readonly _font: string,
        /** How far the room itself is turned. */
        private readonly _turned = 0,
    ) {
        const { a, b, c, d, e, f } = _canvas.getTransform();
        this._matrix = [a, b, c, d, e, f];
    }

    get isTurned(): boolean {
        return this._turned !== 0;
    }

    /** Centimetres for so many pixels. */
    Pixels(count: number): number {
        return count / this.scale;
    }

    /** One shape, or several that don't touch, in one ink. A `thick` line is as thick as it is in the room. */
    Draw(name: Inks, shape: Shape, thick?: number): void {
        const { fill, line, width = 1, dashes, alpha = 1 } = this._inks[name];
        const canvas = this._canvas;
        canvas.beginPath();
        shape(canvas);
        canvas.globalAlpha = alpha;
        if (fill) {
            canvas.fillStyle = fill;
            canvas.fill();
        }
        if (line) {
            canvas.strokeStyle = line;
            canvas.lineWidth = thick ?? this.Pixels(width);
            if (dashes) canvas.setLineDash(dashes.map(dash => this.Pixels(dash)));
            canvas.stroke();
            if (dashes) canvas.setLineDash([]);
        }
    }

    Circle(name: Inks, x: number, y: number, diameter: number): void {
        this.Circles(name, diameter, [[x, y]]);
    }

    Circles(name: Inks, diameter: number, places: readonly (readonly [x: number, y: number])[]): void {
        this.Draw(name, path => {
            for (const [x, y] of places) {
                path.moveTo(x + diameter / 2, y);
                path.arc(x, y, diameter / 2, 0, ROUND);
            }
        });
    }

    Line(name: Inks, ...points: readonly (readonly [x: number, y: number])[]): void {
        this.Draw(name, path => points.forEach(([x, y], at) => (at ? path.lineTo(x, y) : path.moveTo(x, y))));
    }

    Lines(name: Inks, ...lines: readonly (readonly [x1: number, y1: number, x2: number, y2: number])[]): void {
        this.Draw(name, path => {
            for (const [x1, y1, x2, y2] of lines) {
                path.moveTo(x1, y1);
                path.lineTo(x2, y2);
            }
        });
    }

    /** Works around a point of the room, turned clockwise; with a size, from the upper left corner of a box around it. */
    At(point: Point, degrees: number, work: () => void, width = 0, length = 0): void {
        const before = this._matrix;
        this._use(moved(before, point, degrees, width / 2, length / 2));
        try {
            work();
        } finally {
            this._use(before);
        }
    }

    /** Sets the whole place at once: a full plan has hundreds of things, and keeping the canvas' state takes longer. */
    private _use(matrix: Matrix): void {
        this._matrix = matrix;
        this._canvas.setTransform(...matrix);
    }

    /** Writes as a person reads, whichever way the room is turned. `place` tells where a point of the room lies then. */
    Upright(write: (place: (point: Point) => Point) => void): void {
        const [cos, sin] = [Math.cos(radians(this._turned)), Math.sin(radians(this._turned))];
        this.At({ x: 0, y: 0 }, -this._turned, () => {
            write(({ x, y }) => ({ x: x * cos - y * sin, y: x * sin + y * cos }));
        });
    }

    Text(name: Inks, text: string, size: number, { x, y }: Point): void {
        const { fill = '', alpha = 1 } = this._inks[name];
        const canvas = this._canvas;
        // Choosing a font takes longer than writing with it.
        if (size !== this._size) canvas.font = `700 ${size}px ${this._font}`;
        this._size = size;
        canvas.textAlign = 'center';
        canvas.textBaseline = 'middle';
        canvas.globalAlpha = alpha;
        canvas.fillStyle = fill;
        canvas.fillText(text, x, y);
    }

    Picture(picture: CanvasImageSource, size: number, { x, y }: Point): void {
        this._canvas.globalAlpha = 1;
        this._canvas.drawImage(picture, x - size / 2, y - size / 2, size, size);
    }
}
