/*
 * Holds the items of a floor plan and works out where they lie. The stored record is the one
 * source of position, size and custom data: the accessors read it anew each time and write back
 * field by field. Both hit tests start from the same rounded coordinates and the same widened
 * size, so a rough box and an exact check agree on how large an item is.
 */
import type { RowStatus } from '@wire/statuses';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { PlaceArea } from './place-area';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface DrawData {
    status: RowStatus | null;
    type: string | null;
    area: PlaceArea | null;
    shape: string | null;
    sort: number;
}

export class DrawData extends DataObject {
    static {
        const missing = { sort: 0, coord_x: 0, coord_y: 0, coord_w: 0, coord_h: 0, coord_r: 0 };
        describe(this, 'DRAWITEM', { missing, parent: 'area' });
    }
}

/** Centre and size in centimetres, rotation in degrees. */
export interface Coordinates {
    x: number;
    y: number;
    w: number;
    h: number;
    r: number;
}

export interface Box {
    x: number;
    y: number;
    w: number;
    h: number;
}

const AXES = ['x', 'y', 'w', 'h', 'r'] as const;
/** Corners, doors and windows are thin: a finger gets this many centimetres. */
const LEAST_DEPTH = 15;

/**
 * Gives null for anything but JSON text of an object: empty text, broken JSON and bare values such
 * as 5 all end there, so callers need no error handling.
 */
function readCustom(text: unknown): Record<string, unknown> | null {
    if (typeof text !== 'string' || !text) return null;
    try {
        const custom: unknown = JSON.parse(text);
        return custom && typeof custom === 'object' ? (custom as Record<string, unknown>) : null;
    } catch {
        return null;
    }
}

/** Something drawn on the floor plan: a corner, a table, the bar, a door. */
export class DrawItem extends DrawData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('DRAWITEM', objid, data, options);
    }

    get custom(): Record<string, unknown> | null {
        return readCustom(this.Record.custom);
    }

    /**
     * Each read parses the text anew, so changing a returned object alters nothing in the record:
     * assign a whole object. Null is stored as null, not as the text "null".
     */
    set custom(custom: Record<string, unknown> | null) {
        if (this.patchValue(this.Record, 'custom', custom && JSON.stringify(custom))) this.FieldChanged('custom');
    }

    get coordinates(): Coordinates {
        const [x, y, w, h, r] = AXES.map(axis => Math.round(this.Record[`coord_${axis}`] as number));
        return { x, y, w, h, r };
    }

    set coordinates(coordinates: Coordinates) {
        for (const axis of AXES) {
            const name = `coord_${axis}`;
            // Axes are patched one by one, so FieldChanged is called just for those where
            // patchValue returns true.
            if (this.patchValue(this.Record, name, Math.round(coordinates[axis]))) this.FieldChanged(name);
        }
    }

    /**
     * An item without an area is not valid, whatever its own status.
     */
    get IsValid(): boolean {
        return this.status === 'AC' && (this.area?.IsValid ?? false);
    }

    /** Where a finger hits the item: the upright box around it. */
    get clickbox(): Box {
        const { x, y, r } = this.coordinates;
        const { w, h } = this._reach;
        const angle = (r * Math.PI) / 180;
        const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
        // Absolute sine and cosine make this hold for any rotation. A table of 200 by 100 turned
        // by 90 degrees has cos 0 and sin 1: halfWidth is 50 and halfDepth 100, so the box is 100
        // wide and 200 deep. Its x and y are a corner, not the centre.
        const halfWidth = (w * cos + h * sin) / 2;
        const halfDepth = (w * sin + h * cos) / 2;
        return { x: x - halfWidth, y: y - halfDepth, w: 2 * halfWidth, h: 2 * halfDepth };
    }

    /** Whether the item itself lies at a point: the upright boxes of two that stand across overlap long before they do. */
    Covers(point: { readonly x: number; readonly y: number }): boolean {
        const { x, y, r } = this.coordinates;
        const { w, h } = this._reach;
        const angle = (r * Math.PI) / 180;
        const [right, down] = [point.x - x, point.y - y];
        const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
        // Turns the point back into the item's own axes. For 200 by 100 at 90 degrees, a point 80
        // below the centre gives 80 and 0, a hit; one 80 to the right gives 0 and 80, beyond the
        // 50 allowed. Edges count as hits.
        return Math.abs(right * cos + down * sin) <= w / 2 && Math.abs(down * cos - right * sin) <= h / 2;
    }

    private get _reach(): { readonly w: number; readonly h: number } {
        const { w, h } = this.coordinates;
        if (this.type === 'VERTEX') return { w: LEAST_DEPTH, h: LEAST_DEPTH };
        return { w, h: this.type === 'DOOR' || this.type === 'WINDOW' ? LEAST_DEPTH : h };
    }
}
