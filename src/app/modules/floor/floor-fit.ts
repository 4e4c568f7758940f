export interface Point {
    readonly x: number;
    readonly y: number;
}

export interface Size {
    readonly w: number;
    readonly h: number;
}

export function isInside(box: Size & Point, { x, y }: Point): boolean {
    return x >= box.x && x <= box.x + box.w && y >= box.y && y <= box.y + box.h;
}

/** Free space beside the room, for its measures. */
const MARGIN = 40;
/** What a room without a size is drawn as. */
const UNSIZED_CM = 1_000;

/** How a room lies on the canvas: as large as it fits, and turned a quarter when it fits better that way. */
export class FloorFit {
    /** Pixels for each centimetre. */
    readonly scale: number;
    readonly turned: boolean;
    readonly room: Size;
    /** The room on the canvas, in pixels. */
    readonly box: Size & Point;

    private constructor(canvas: Size, { w, h }: Size) {
        this.room = { w: w || UNSIZED_CM, h: h || UNSIZED_CM };
        const { w: wide, h: high } = this.room;
        this.turned = (canvas.w > canvas.h && wide < high) || (canvas.w < canvas.h && wide > high);
        const [across, down] = this.turned ? [high, wide] : [wide, high];
        this.scale = Math.min((canvas.w - MARGIN) / across, (canvas.h - MARGIN) / down);
        const [width, height] = [across * this.scale, down * this.scale];
        this.box = { x: (canvas.w - width) / 2, y: (canvas.h - height) / 2, w: width, h: height };
    }

    /** None for a canvas on which nothing can be seen. */
    static Of(canvas: Size, room: Size): FloorFit | null {
        return canvas.w > MARGIN && canvas.h > MARGIN ? new FloorFit(canvas, room) : null;
    }

    /** From the canvas to the room: from pixels to centimetres. */
    ToRoom({ x, y }: Point): Point {
        const [right, down] = [(x - this.box.x) / this.scale, (y - this.box.y) / this.scale];
        return this.turned ? { x: down, y: this.room.h - right } : { x: right, y: down };
    }

    ToCanvas({ x, y }: Point): Point {
        const [right, down] = this.turned ? [this.room.h - y, x] : [x, y];
        return { x: this.box.x + right * this.scale, y: this.box.y + down * this.scale };
    }

    /** Whether a point of the canvas lies in the room. */
    Holds(point: Point): boolean {
        return isInside(this.box, point);
    }
}
