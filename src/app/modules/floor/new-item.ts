import { DrawItem } from '../model/draw-item';
import type { QrCode } from '../model/qr-code';
import { shapesOf, sizeOf } from './floor-items';

/** Makes a thing of its kind, in its usual shape and size. */
export function furnish<Item extends DrawItem>(item: Item, type: string, x: number, y: number): Item {
    const [w, h] = sizeOf(type);
    item.status = 'AC';
    item.type = type;
    item.shape = shapesOf(type)[0] ?? null;
    item.coordinates = { x, y, w, h, r: 0 };
    return item;
}

/** The table's own drawing, which it brings along wherever it stands. */
export function drawingOf({ draw }: QrCode): DrawItem | null {
    return draw?.status === 'AC' ? draw : null;
}
