import { FLOOR_LIMITS } from '../floor-items';

/** Where a chair stands, in centimetres from the table's centre, and how far it is turned: its back points outwards. */
export interface Seat {
    readonly x: number;
    readonly y: number;
    readonly r: number;
}

const CHAIR_CM = 33;
/** Between two chairs, and at the corners. */
const GAP_CM = 20;
const PITCH_CM = CHAIR_CM + GAP_CM;

/** The number of diners as the table's drawing keeps it: whoever wrote it may have written a text. */
export function chairsOf(custom: Record<string, unknown> | null): number {
    const chairs = Number.parseInt(String(custom?.['chairs'] ?? 0), 10);
    return Math.min(Math.max(chairs || 0, 0), FLOOR_LIMITS.chairs);
}

/** Chairs around a square table: dealt to its sides in turn, while a side has room. */
export function squareSeats(w: number, h: number, count: number): readonly Seat[] {
    const sides = [w, h, w, h].map(length => ({ length, room: Math.ceil((length - GAP_CM) / PITCH_CM), chairs: 0 }));
    let left = count;
    for (let at = 0; left > 0 && sides.some(({ room, chairs }) => chairs < room); at = (at + 1) % 4) {
        if (sides[at].chairs >= sides[at].room) continue;
        sides[at].chairs++;
        left--;
    }
    return sides.flatMap(({ chairs }, side) =>
        Array.from({ length: chairs }, (_, at): Seat => {
            const along = (at - (chairs - 1) / 2) * PITCH_CM;
            if (side === 0) return { x: along, y: -h / 2, r: 0 };
            if (side === 1) return { x: w / 2, y: along, r: 90 };
            if (side === 2) return { x: along, y: h / 2, r: 180 };
            return { x: -w / 2, y: along, r: 270 };
        }),
    );
}

/** Chairs around a round table, from its right side clockwise. */
export function roundSeats(w: number, h: number, count: number): readonly Seat[] {
    return Array.from({ length: count }, (_, at): Seat => {
        const angle = (at * 2 * Math.PI) / count;
        const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
        const tangent = Math.atan2((h / 2) * cos, (-w / 2) * sin);
        return { x: (w / 2) * cos, y: (h / 2) * sin, r: (tangent * 180) / Math.PI };
    });
}
