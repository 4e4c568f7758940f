interface Chair {
    readonly x: number;
    readonly y: number;
    readonly turn: number;
}

interface Table {
    readonly x: number;
    readonly y: number;
    /** Half the width and half the height; a round table has its radius in both. */
    readonly w: number;
    readonly h: number;
    readonly round: boolean;
    readonly state: '' | 'lit' | 'busy';
    readonly chairs: readonly Chair[];
}

/** Between a table's edge and the middle of its chairs. */
const REACH = 14;
const FIRST_CHAIR = 28.6;

function round(x: number, y: number, r: number, seats: number, state: Table['state'] = ''): Table {
    const chairs = Array.from({ length: seats }, (_, at) => {
        const angle = FIRST_CHAIR + (360 / seats) * at;
        const away = r + REACH + 1;
        const radians = (angle * Math.PI) / 180;
        return { x: x + away * Math.cos(radians), y: y + away * Math.sin(radians), turn: angle + 90 };
    });
    return { x, y, w: r, h: r, round: true, state, chairs };
}

function square(x: number, y: number, w: number, h: number, state: Table['state'] = ''): Table {
    const columns = w > h ? [-40, 0, 40] : [0];
    const chairs = columns.flatMap(dx => [-1, 1].map(side => ({ x: x + dx, y: y + side * (h + REACH), turn: 0 })));
    return { x, y, w, h, round: false, state, chairs };
}

/** The floor plan on a ground of 1440 by 900: one table calls, one is in use, the others rest. */
export const ROOM: readonly Table[] = [
    round(150, 170, 32, 4),
    round(330, 120, 28, 3),
    square(190, 360, 60, 33),
    round(380, 300, 32, 4),
    square(130, 560, 60, 33, 'lit'),
    square(330, 520, 35, 35),
    square(180, 760, 60, 33),
    round(390, 720, 32, 4),
    square(1060, 150, 60, 33),
    round(1250, 170, 32, 4),
    round(1090, 340, 34, 4),
    square(1290, 350, 35, 35),
    round(1120, 560, 28, 3),
    round(1290, 560, 38, 5, 'busy'),
    round(1080, 760, 32, 4),
    round(1290, 770, 38, 5),
];
