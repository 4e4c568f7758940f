import type { DemoRows } from './rows';
import type { Table } from './venue';
import { unguessable } from './random';

/** x and y of the centre, width, length and rotation: centimetres and degrees. */
type Box = readonly [x: number, y: number, w: number, h: number, r?: number];

export interface Area {
    readonly name: string;
    readonly size: readonly [width: number, length: number];
    /** The corners of the walls, in order. */
    readonly walls: readonly (readonly [x: number, y: number])[];
    readonly items: readonly (readonly [type: string, shape: string | null, ...box: Box])[];
    readonly tables: readonly (readonly [number: number, shape: 'SQUARE' | 'CIRCLE', chairs: number, ...box: Box])[];
}

/** The corner house: the bar room with its door across the corner, the dining room and the terrace. */
export const ESQUINA_AREAS: readonly Area[] = [
    {
        name: 'Salón',
        size: [1000, 720],
        walls: [
            [10, 10],
            [990, 10],
            [990, 570],
            [850, 710],
            [10, 710],
        ],
        items: [
            ['BAR', 'TORIGHT', 300, 95, 540, 150],
            ['DOOR', 'TOLEFT', 920, 640, 110, 0, 135],
            ['WINDOW', null, 990, 200, 180, 0, 90],
            ['WINDOW', null, 990, 440, 140, 0, 90],
            ['WINDOW', null, 250, 710, 200, 0],
            ['WINDOW', null, 600, 710, 200, 0],
            ['FOOTBALL', null, 700, 590, 137, 82],
            ['GENERIC', 'GENRND', 50, 660, 50, 50],
            ['GENERIC', 'GENRCT', 35, 440, 40, 70],
        ],
        tables: [
            [1, 'CIRCLE', 2, 700, 90, 70, 70],
            [2, 'CIRCLE', 2, 880, 90, 70, 70],
            [3, 'SQUARE', 8, 210, 350, 200, 70],
            [4, 'SQUARE', 4, 460, 350, 80, 80],
            [5, 'SQUARE', 4, 660, 350, 80, 80],
            [6, 'SQUARE', 4, 860, 300, 80, 80],
            [7, 'SQUARE', 4, 220, 580, 110, 80],
            [8, 'SQUARE', 4, 450, 580, 80, 80],
        ],
    },
    {
        name: 'Comedor',
        size: [800, 620],
        walls: [
            [10, 10],
            [790, 10],
            [790, 610],
            [10, 610],
        ],
        items: [
            ['DOOR', 'TORIGHT', 10, 300, 90, 0, 270],
            ['WINDOW', null, 200, 10, 180, 0],
            ['WINDOW', null, 590, 10, 180, 0],
            ['STAIRS', 'SIMPLE', 730, 490, 100, 220],
            ['SOFA', null, 300, 575, 340, 55, 180],
            ['GENERIC', 'GENRND', 750, 50, 50, 50],
        ],
        tables: [
            [9, 'SQUARE', 4, 160, 130, 90, 90],
            [10, 'SQUARE', 4, 360, 130, 90, 90],
            [11, 'SQUARE', 10, 610, 190, 90, 240],
            [12, 'SQUARE', 4, 230, 300, 90, 90],
            [13, 'SQUARE', 4, 430, 300, 90, 90],
            [14, 'CIRCLE', 7, 300, 470, 130, 110],
        ],
    },
    {
        name: 'Terraza',
        size: [1000, 420],
        walls: [
            [10, 10],
            [990, 10],
            [990, 410],
            [10, 410],
        ],
        items: [
            ['DOOR', 'TOLEFT', 500, 10, 120, 0],
            ['GENERIC', 'GENRCT', 150, 385, 240, 35],
            ['GENERIC', 'GENRCT', 850, 385, 240, 35],
            ['GENERIC', 'GENRND', 45, 50, 50, 50],
            ['GENERIC', 'GENRND', 955, 50, 50, 50],
        ],
        tables: [
            [15, 'CIRCLE', 4, 150, 140, 80, 80],
            [16, 'CIRCLE', 4, 330, 260, 80, 80],
            [17, 'CIRCLE', 4, 500, 270, 80, 80],
            [18, 'CIRCLE', 4, 670, 260, 80, 80],
            [19, 'CIRCLE', 4, 850, 140, 80, 80],
        ],
    },
];

export const IZARRA_AREAS: readonly Area[] = [
    {
        name: 'Taberna',
        size: [700, 500],
        walls: [
            [10, 10],
            [690, 10],
            [690, 490],
            [10, 490],
        ],
        items: [
            ['BAR', 'LINEAR', 300, 95, 540, 150],
            ['DOOR', 'TOLEFT', 690, 400, 100, 0, 90],
            ['WINDOW', null, 300, 490, 260, 0],
        ],
        tables: [
            [1, 'SQUARE', 4, 130, 370, 80, 80],
            [2, 'SQUARE', 4, 320, 370, 80, 80],
            [3, 'CIRCLE', 3, 500, 370, 80, 80],
        ],
    },
];

const WALL_CM = 10;
const LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz23456789';

/** Doors and windows are stored by the upper edge of their wall, not by its middle. */
function onWall(type: string, [x, y, ...size]: Box): Box {
    return [x, type === 'DOOR' || type === 'WINDOW' ? y - WALL_CM / 2 : y, ...size];
}

/** Writes the floor plan and the tables that stand on it. */
export function writeFloor(rows: DemoRows, place: number, areas: readonly Area[], at: number): Table[] {
    return areas.flatMap(({ name, size, walls, items, tables }) => {
        const area = rows.add('PLACEAREA', at, { status: 'AC', place, name, coord_w: size[0], coord_h: size[1] });
        const draw = (
            type: string,
            shape: string | null,
            [x, y, w, h, r = 0]: Box,
            sort = 0,
            chairs?: number,
        ): number =>
            rows.add('DRAWITEM', at, {
                status: 'AC',
                type,
                area,
                shape,
                sort,
                custom: chairs && JSON.stringify({ chairs }),
                coord_x: x,
                coord_y: y,
                coord_w: w,
                coord_h: h,
                coord_r: r,
            });
        walls.forEach(([x, y], index) => draw('VERTEX', null, [x, y, 0, 0], index + 1));
        for (const [type, shape, ...box] of items) draw(type, shape, onWall(type, box));
        return tables.map(([number, shape, chairs, ...box]) => {
            const authorization = unguessable(LETTERS, 16);
            const values = {
                status: 'AC',
                place,
                number,
                area,
                draw: draw('TABLE', shape, box, 0, chairs),
                authorization,
            };
            return { id: rows.add('QRCODE', at, values), number, area: name };
        });
    });
}
