import type { DrawItem } from '../model/draw-item';
import { isInside } from './floor-fit';
import type { FloorPlan } from './floor-plan';
import { furnish } from './new-item';

type Room = Pick<FloorPlan, 'width' | 'height'>;

/** Where the middle of the first table stands that was never drawn before, and how far it is to the next. */
const FIRST_CM = 60;
const STEP_CM = 110;

/** Puts a table into a room where it is seen: as it stood in its former one, unless that is outside or on another table. */
export function standIn(room: Room, tables: readonly DrawItem[], item: DrawItem): DrawItem {
    if (!item.type) return furnish(item, 'TABLE', ...freeSpot(room, tables));
    const { coordinates } = item;
    const isInRoom = isInside({ x: 0, y: 0, w: room.width, h: room.height }, coordinates);
    if (isInRoom && !tables.some(table => table.Covers(coordinates))) return item;
    const [x, y] = freeSpot(room, tables);
    item.coordinates = { ...coordinates, x, y };
    return item;
}

/** New tables stand in rows, so that each can be taken to its place; in a full room they lie in the corner. */
function freeSpot({ width, height }: Room, tables: readonly DrawItem[]): [x: number, y: number] {
    const taken = tables.map(({ coordinates }) => coordinates);
    for (let y = FIRST_CM; y + FIRST_CM <= height; y += STEP_CM) {
        for (let x = FIRST_CM; x + FIRST_CM <= width; x += STEP_CM) {
            const isNear = taken.some(other => Math.abs(other.x - x) < STEP_CM && Math.abs(other.y - y) < STEP_CM);
            if (!isNear) return [x, y];
        }
    }
    return [FIRST_CM, FIRST_CM];
}
