import type { DrawItem } from '../model/draw-item';
import type { DrawnTable, FloorPlan } from './floor-plan';
import { type Point, isInside } from './floor-fit';

/**
 * What a finger means at a point of the room: the topmost thing that is there itself, else the topmost one whose upright
 * box is. Boxes of things that stand across overlap although the things don't touch.
 */
function pick<T>(layers: readonly T[], drawOf: (thing: T) => DrawItem, point: Point): T | null {
    const hit = layers.filter(thing => isInside(drawOf(thing).clickbox, point));
    return hit.findLast(thing => drawOf(thing).Covers(point)) ?? hit.at(-1) ?? null;
}

export function tableAt({ tables }: FloorPlan, point: Point): DrawnTable | null {
    return pick(tables, ({ draw }) => draw, point);
}

/** The table that a finger means beside all tables: the one whose middle is nearest, within so many centimetres. */
export function tableNear({ tables }: FloorPlan, { x, y }: Point, reach: number): DrawnTable | null {
    const far = ({ draw: { coordinates } }: DrawnTable) => Math.hypot(coordinates.x - x, coordinates.y - y);
    const near = tables.filter(table => far(table) <= reach);
    return near.sort((one, other) => far(one) - far(other))[0] ?? null;
}

/** Corners lie on top, where they are drawn while the room is edited. */
export function itemAt({ vertices, tables, items }: FloorPlan, point: Point): DrawItem | null {
    return pick([...tables.map(({ draw }) => draw), ...items, ...vertices], draw => draw, point);
}

/** The bar takes orders of its own. */
export function isBarAt({ items }: FloorPlan, point: Point): boolean {
    return items.some(item => item.type === 'BAR' && item.Covers(point));
}
