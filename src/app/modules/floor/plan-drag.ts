import type { DrawItem } from '../model/draw-item';
import type { Point } from './floor-fit';

/** A thing under a finger: it follows the finger, or turns by a degree for each centimetre down. */
export class PlanDrag {
    private readonly _start: DrawItem['coordinates'];

    constructor(
        readonly item: DrawItem,
        private readonly _from: Point,
    ) {
        this._start = item.coordinates;
    }

    Move(to: Point, isTurning: boolean): void {
        const now = this.item.coordinates;
        const [right, down] = [to.x - this._from.x, to.y - this._from.y];
        this.item.coordinates = isTurning
            ? { ...now, r: this._start.r + (down % 360) }
            : { ...now, x: this._start.x + right, y: this._start.y + down };
    }
}
