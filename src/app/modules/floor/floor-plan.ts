import type { DrawItem } from '../model/draw-item';
import { inOrder } from '../model/catalogue/in-order';
import type { PlaceArea } from '../model/place-area';
import type { QrCode } from '../model/qr-code';

/** What is drawn of a room: as it is, or as somebody is about to change it. */
export interface FloorPlan {
    /** It shows where things can be caught. */
    readonly isEdited: boolean;
    readonly width: number;
    readonly height: number;
    /** The corners of the walls, in their order. */
    readonly vertices: readonly DrawItem[];
    readonly tables: readonly DrawnTable[];
    readonly items: readonly DrawItem[];
}

export interface DrawnTable {
    readonly table: QrCode;
    readonly draw: DrawItem;
}

/** The later ones are drawn over the earlier ones. */
const ORDER = ['GENERIC', 'DOOR', 'WINDOW', 'STAIRS', 'SOFA', 'FOOTBALL', 'BILLIARD', 'BAR'];

export function byLayer(items: readonly DrawItem[]): readonly DrawItem[] {
    const layer = ({ type }: DrawItem) => ORDER.indexOf(type ?? '');
    return items.filter(item => layer(item) >= 0).sort((one, other) => layer(one) - layer(other));
}

export function planOf(area: PlaceArea): FloorPlan {
    const isValid = (item: DrawItem) => item.IsValid;
    return {
        isEdited: false,
        width: area.width,
        height: area.height,
        vertices: inOrder(area.vertices.filter(isValid)),
        tables: area.tables.flatMap(table => (table.draw ? { table, draw: table.draw } : [])),
        items: byLayer(area.items.filter(isValid)),
    };
}
