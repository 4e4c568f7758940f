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

/**
 * Draws on a canvas in the room's own centimetres. Whoever moves or turns it does so for a piece of work, after which
 * it is where it was.
 */
export class Pen<Inks extends string = string> {
    constructor(
        private readonly _canvas: CanvasRenderingContext2D,
        private readonly _inks: Readonly<Record<Inks, Ink>>,
        /** Pixels for each centimetre. */
        readonly scale: number,
        private readonly _font: string,
        /** How far the room itself is turned. */
        private readonly _turned = 0,
    ) {}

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
        this.Draw(name, path => path.arc(x, y, diameter / 2, 0, ROUND));
    }

    Line(name: Inks, ...points: readonly (readonly [x: number, y: number])[]): void {
        this.Draw(name, path => points.forEach(([x, y], at) => (at ? path.lineTo(x, y) : path.moveTo(x, y))));
    }

    /** Works around a point of the room, turned clockwise. */
    At({ x, y }: Point, degrees: number, work: () => void): void {
        this._canvas.save();
        this._canvas.translate(x, y);
        if (degrees) this._canvas.rotate(radians(degrees));
        try {
            work();
        } finally {
            this._canvas.restore();
        }
    }

    /** Works around a point of the room as a person reads, whichever way the room is turned. */
    Upright(point: Point, work: () => void): void {
        this.At(point, -this._turned, work);
    }

    Text(name: Inks, text: string, size: number): void {
        const { fill = '', alpha = 1 } = this._inks[name];
        const canvas = this._canvas;
        canvas.globalAlpha = alpha;
        canvas.font = `700 ${size}px ${this._font}`;
        canvas.textAlign = 'center';
        canvas.textBaseline = 'middle';
        canvas.fillStyle = fill;
        canvas.fillText(text, 0, 0);
    }

    /** A picture around the point at which the pen works. */
    Picture(picture: CanvasImageSource, size: number): void {
        this._canvas.globalAlpha = 1;
        this._canvas.drawImage(picture, -size / 2, -size / 2, size, size);
    }
}
