/*
 * Checks the geometry, hit-testing and painting of a room without a browser. The fit of a room on
 * a canvas and the placing of chairs are compared with numbers worked out by hand. For taps and
 * tables, `rows` fills a `TestSurroundings` with records, `planOf` turns the resulting area into a
 * plan, and the hit functions or painters run on that plan. A plan is computed when `planOf` is
 * called, so a test that changes records has to ask for a new one. `strictCanvas` keeps a tally by
 * colour, which the drawing tests read.
 */
import { toServerTime } from '@wire/time';
import { describe, expect, it } from 'vitest';
import type { DrawItem } from '../model/draw-item';
import type { PlaceArea } from '../model/place-area';
import { TestSurroundings } from '../model/testing/test-surroundings';
import { FloorFit } from './floor-fit';
import { ITEM_TYPES, shapesOf } from './floor-items';
import { planOf } from './floor-plan';
import { itemAt, tableAt, tableNear } from './hit';
import { floorInks } from './inks';
import { drawItem } from './painters';
import { drawDiningTable, drawTableSigns } from './painters/dining-table';
import { chairsOf, roundSeats, squareSeats } from './painters/seats';
import { Pen } from './pen';
import { strictCanvas } from './testing/strict-canvas';

describe('a room on a canvas', () => {
    const room = { w: 1200, h: 600 };

    // Each case gives the canvas, the room, the expected box and where the room's own corner 0,0
    // ends up. On the tall canvas the scale is min(600 / 600, 1000 / 1200), so the box is 500 by
    // 1000. Turning sends the room's left upper corner to the right upper one of the box, hence x
    // is 70 + 500 = 570. A square canvas never turns a room, because neither strict comparison
    // holds.
    it.each([
        ['lies as it is on a wide one', { w: 1040, h: 640 }, room, { x: 20, y: 70, w: 1000, h: 500 }, { x: 20, y: 70 }],
        ['is turned on a tall one', { w: 640, h: 1040 }, room, { x: 70, y: 20, w: 500, h: 1000 }, { x: 570, y: 20 }],
        ['stays on a square one', { w: 640, h: 640 }, room, { x: 20, y: 170, w: 600, h: 300 }, { x: 20, y: 170 }],
        [
            'has ten metres while it is new',
            { w: 540, h: 540 },
            { w: 0, h: 0 },
            { x: 20, y: 20, w: 500, h: 500 },
            { x: 20, y: 20 },
        ],
    ])('%s', (_case, canvas, size, box, origin) => {
        const fit = FloorFit.Of(canvas, size)!;
        for (const side of ['x', 'y', 'w', 'h'] as const) expect(fit.box[side]).toBeCloseTo(box[side]);
        const { x, y } = fit.ToCanvas({ x: 0, y: 0 });
        expect([Math.round(x), Math.round(y)]).toEqual([origin.x, origin.y]);
        // The two coordinates differ, so that a turn which swaps or mirrors the axes in one
        // direction only is noticed.
        const back = fit.ToRoom(fit.ToCanvas({ x: 130, y: 470 }));
        expect([back.x, back.y]).toEqual([expect.closeTo(130), expect.closeTo(470)]);
    });

    it('is not drawn where nobody could see it', () => {
        // The height equals the margin exactly, and the limit is strict: 40 already leaves no
        // pixel for the room.
        expect(FloorFit.Of({ w: 300, h: 40 }, room)).toBeNull();
    });
});

describe('chairs', () => {
    // Counts the seats by the way their backs point: 0 is the upper side, then clockwise right,
    // lower and left.
    const sides = (w: number, h: number, count: number) =>
        [0, 90, 180, 270].map(side => squareSeats(w, h, count).filter(({ r }) => r === side).length);

    // Chairs beyond what the sides can hold are dropped: a table of 90 by 90 takes 8 of 12, one of
    // 200 by 60 takes 10 of 40, and one of 20 by 20 none.
    it.each([
        [90, 90, 3, [1, 1, 1, 0]],
        [90, 90, 6, [2, 2, 1, 1]],
        [90, 90, 12, [2, 2, 2, 2]],
        [200, 60, 40, [4, 1, 4, 1]],
        [20, 20, 4, [0, 0, 0, 0]],
        [0, 0, 4, [0, 0, 0, 0]],
    ])('of a table of %i × %i cm for %i stand around its sides', (w, h, count, expected) => {
        expect(sides(w, h, count)).toEqual(expected);
    });

    it('stand evenly on their side, and around a round table with their backs outwards', () => {
        expect(squareSeats(200, 80, 6).filter(({ r }) => r === 0)).toEqual([
            { x: -26.5, y: -40, r: 0 },
            { x: 26.5, y: -40, r: 0 },
        ]);
        // Rounding removes the tiny remainders of sine and cosine but keeps their sign. `toEqual`
        // tells -0 from 0, which is why the last seat is expected with -0.
        const round = roundSeats(100, 60, 4).map(({ x, y, r }) => [x, y, r].map(value => Math.round(value)));
        expect(round).toEqual([
            [50, 0, 90],
            [0, 30, 180],
            [-50, 0, -90],
            [-0, -30, -0],
        ]);
    });

    // Stored values may be text or missing. Fractions are cut off, what is no number or is
    // negative counts as none, and 1e9 stops at `FLOOR_LIMITS.chairs`.
    it.each([
        ['4', 4],
        ['3.7', 3],
        ['abc', 0],
        ['', 0],
        [-3, 0],
        [undefined, 0],
        [1e9, 60],
    ])('stored as %j count as %i', (chairs, expected) => {
        expect(chairsOf({ chairs })).toBe(expected);
    });
});

/**
 * Builds place 10 with area 20 and one drawing per argument, numbered from 100 in the order given.
 * A table also gets a QRCODE record with the same id as its drawing, and its number is its
 * position from 1, counting the other items too.
 */
function rows(...items: Record<string, unknown>[]) {
    const data = new TestSurroundings();
    const tables = items.map((_, at) => String(100 + at)).filter((_, at) => items[at]['type'] === 'TABLE');
    data.Apply(
        { table: 'PLACE', objid: '10', status: 'AC', tables },
        { table: 'PLACEAREA', objid: '20', status: 'AC', place: '10', coord_w: '1000', coord_h: '600', draw: [] },
    );
    items.forEach((item, at) => {
        const objid = String(100 + at);
        data.Apply({ table: 'DRAWITEM', objid, status: 'AC', area: '20', ...item });
        // Other things are added to the area directly, whereas a table reaches the plan through
        // its QRCODE record, whose `draw` names the drawing.
        if (item['type'] !== 'TABLE') data.Get<PlaceArea>('PLACEAREA', '20').AddDrawable(data.Get('DRAWITEM', objid));
        else
            data.Apply({
                table: 'QRCODE',
                objid,
                status: 'AC',
                place: '10',
                area: '20',
                draw: objid,
                number: String(at + 1),
            });
    });
    return { data, area: data.Get<PlaceArea>('PLACEAREA', '20') };
}

describe('a tap on the plan', () => {
    const table = (x: number, y: number, r = 0) => ({
        type: 'TABLE',
        shape: 'SQUARE',
        coord_x: x,
        coord_y: y,
        coord_w: 100,
        coord_h: 100,
        coord_r: r,
    });

    // Turned by 45 degrees, each square covers the points whose distances in x and y add up to at
    // most about 70.7. At 328,328 that sum is 56 for the first table and 84 for the second, though
    // the upright boxes of both contain the point. At 365,305 it is 70 for both, so the later one
    // wins.
    it('means the table that is there, not another one whose upright box is', () => {
        const plan = planOf(rows(table(300, 300, 45), table(370, 370, 45)).area);
        expect(tableAt(plan, { x: 328, y: 328 })!.table.number).toBe('1');
        expect(tableAt(plan, { x: 342, y: 342 })!.table.number).toBe('2');
        expect(tableAt(plan, { x: 365, y: 305 })!.table.number).toBe('2');
        expect(tableAt(plan, { x: 500, y: 300 })).toBeNull();
    });

    it('means the nearest table when it falls beside all of them, as far as a finger reaches', () => {
        const plan = planOf(rows(table(300, 300), table(420, 300)).area);
        // At 355 the middles are 55 and 65 away, at 365 the other way round, so a reach of 60
        // leaves one table each time.
        expect([355, 365].map(x => tableNear(plan, { x, y: 300 }, 60)!.table.number)).toEqual(['1', '2']);
        expect(tableNear(plan, { x: 300, y: 370 }, 60)).toBeNull();
    });

    it('means what is drawn on top, and first of all the corners', () => {
        const bar = { type: 'BAR', coord_x: 100, coord_y: 100, coord_w: 200, coord_h: 200 };
        const plan = planOf(rows({ type: 'VERTEX', coord_x: 0, coord_y: 0 }, bar, table(150, 150)).area);
        expect(itemAt(plan, { x: 150, y: 150 })!.type).toBe('BAR');
        expect(itemAt(plan, { x: 4, y: 4 })!.type).toBe('VERTEX');
    });

    it('finds nothing that has been deleted or stands in another room', () => {
        const { data, area } = rows({ type: 'BAR', coord_w: 100, coord_h: 100 }, table(0, 0));
        data.Apply({ table: 'PLACEAREA', objid: '21', status: 'AC', place: '10' });
        const there = data.Get<PlaceArea>('PLACEAREA', '21');
        // Both are moved before the plan is made, which then has to leave them out of the first
        // room.
        area.tables[0].area = there;
        area.items[0].area = there;
        expect(itemAt(planOf(area), { x: 0, y: 0 })).toBeNull();
    });
});

describe('everything in a room', () => {
    // A type without shapes still has to be drawn once, with null as its shape; an empty list
    // would drop it from the test.
    const kinds = ITEM_TYPES.flatMap(type =>
        (shapesOf(type).length ? shapesOf(type) : [null]).map(shape => ({ type, shape })),
    );
    // Zero and one make insets larger than the thing itself, and 1e9 lies far above
    // `FLOOR_LIMITS.cm`.
    const sizes = [0, 1, 15, 40, 90, 119, 213, 400, 1e9];

    it('can be drawn at every size', () => {
        for (const { type, shape } of kinds) {
            const { context, drawn } = strictCanvas();
            const pen = new Pen(context, floorInks(String), 0.8, 'sans-serif');
            for (const coord_w of sizes)
                for (const coord_h of sizes) {
                    const { data } = rows({ type, shape, coord_w, coord_h, coord_r: 30 });
                    drawItem(pen, data.Get<DrawItem>('DRAWITEM', '100'));
                }
            // The tally covers the 81 pairs of sizes together, so a single size may draw little or
            // nothing.
            expect(Object.keys(drawn).length, `${type} ${shape}`).toBeGreaterThan(1);
        }
    });

    it('shows tables in the colour of what they need', () => {
        const { context, drawn } = strictCanvas();
        const { data, area } = rows({
            type: 'TABLE',
            shape: 'CIRCLE',
            coord_w: 90,
            coord_h: 90,
            custom: '{"chairs":4}',
        });
        // Inside, `drawn` is the table of a fresh plan and hides the tally of the same name. The
        // context is shared, so the tally grows with each call.
        const draw = () => {
            const [drawn] = planOf(area).tables;
            const pen = new Pen(context, floorInks(String), 1, 'sans-serif');
            drawDiningTable(pen, drawn);
            drawTableSigns(pen, { x: 0, y: 0 }, drawn, {});
        };
        draw();
        expect(drawn).toMatchObject({ surface: 1, line: 1 });
        data.Apply({ table: 'ASKWAITER', objid: '1', status: 'AC', qrcode: '100', created: toServerTime(new Date()) });
        area.tables[0].AddRequest(data.Get('ASKWAITER', '1'));
        draw();
        expect(drawn).toMatchObject({ amber: 1, '#fff': 1 });
        area.place!.CreateTicket(area.tables[0]).comments = 'Sin sal';
        draw();
        // The second call adds one amber table and two white marks, the call and the unsent order,
        // to the one of each from before. Marks are drawn even without pictures.
        expect(drawn).toMatchObject({ amber: 2, '#fff': 3 });
    });
});
