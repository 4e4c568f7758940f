/*
 * Checks what the draft of a room shows, what it takes over from others and what accepting it
 * writes. Before each test a venue is built with area 20, which has three corners, a bar and
 * tables 1 and 2, and area 21, which has table 3. Rows applied with `row` play the changes of
 * other people, calls on `draft` those of the editor, and `commit` carries out what was accepted.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import type { DataObject } from '../model/base/data-object';
import type { DrawItem } from '../model/draw-item';
import { PlaceArea } from '../model/place-area';
import type { QrCode } from '../model/qr-code';
import { TestSurroundings } from '../model/testing/test-surroundings';
import { AreaDraft } from './area-draft';
import { planOf } from './floor-plan';

let data: TestSurroundings;
let area: PlaceArea;
let draft: AreaDraft;

const item = (objid: string) => data.Get<DrawItem>('DRAWITEM', objid);
const table = (objid: string) => data.Get<QrCode>('QRCODE', objid);
/**
 * Pairs of number and x, so a test sees a wrong order as well as a wrong numbering.
 */
const corners = (plan: { vertices: readonly DrawItem[] }) =>
    plan.vertices.map(({ sort, coordinates }) => [sort, coordinates.x]);
const numbers = (of: PlaceArea) => of.tables.map(({ number }) => number);

/** A later row than the last one. */
let second = 0;
/**
 * `values` is spread last, so a row can override the status given here.
 */
const row = (name: 'DRAWITEM' | 'QRCODE' | 'PLACEAREA', objid: string, values: Record<string, unknown>) =>
    data.Apply({
        table: name,
        objid,
        status: 'AC',
        updated: `2027-01-01 12:01:${String(++second).padStart(2, '0')}`,
        ...values,
    });

/**
 * Commits one after another in the order `Accept` gave. The answer lists what the surroundings
 * received, so a single room handed in can show up together with its changed drawings.
 */
async function commit(objects: readonly DataObject[]) {
    for (const object of objects) await object.DoCommit();
    return data.committed.map(({ entrynfo, changed }) => [entrynfo.table, entrynfo._actn, changed ?? null]);
}

beforeEach(() => {
    data = new TestSurroundings();
    data.Apply({ table: 'PLACE', objid: '10', status: 'AC', tables: ['1', '2', '3'] });
    row('PLACEAREA', '20', { place: '10', name: 'Salón', coord_w: 1000, coord_h: 600, draw: ['31', '32', '33', '41'] });
    row('PLACEAREA', '21', { place: '10', name: 'Terraza', draw: [] });
    // Gives corners 31, 32 and 33 at x 100, 200 and 300, numbered 1 to 3.
    for (const [at, x] of [100, 200, 300].entries())
        row('DRAWITEM', String(31 + at), { area: '20', type: 'VERTEX', sort: at + 1, coord_x: x });
    row('DRAWITEM', '41', { area: '20', type: 'BAR', shape: 'LINEAR', coord_x: 50, coord_w: 300, coord_h: 100 });
    // Drawing 5n belongs to table n, so 53 lies in area 21 together with table 3.
    for (const objid of ['51', '52', '53'])
        row('DRAWITEM', objid, {
            area: objid === '53' ? '21' : '20',
            type: 'TABLE',
            shape: 'CIRCLE',
            custom: '{"chairs":2}',
        });
    for (const objid of ['1', '2', '3'])
        row('QRCODE', objid, { place: '10', number: objid, area: objid === '3' ? '21' : '20', draw: `5${objid}` });
    area = data.Get<PlaceArea>('PLACEAREA', '20');
    // Comes last, because the constructor reads the room as it is at that moment.
    draft = new AreaDraft(area, data);
});

it('changes nothing that others see before it is accepted, and then only what was changed', async () => {
    const [bar] = draft.items;
    bar.coordinates = { ...bar.coordinates, x: 80 };
    draft.width = 1200;
    // The live bar and room keep their old values while the draft already has 80 and 1200.
    expect([item('41').coordinates.x, area.width, item('41').IsChanged]).toEqual([50, 1000, false]);
    const changes = await commit(draft.Accept('Salón'));
    expect(changes).toEqual([
        ['PLACEAREA', 'do_update', ['coord_w']],
        ['DRAWITEM', 'do_update', ['coord_x']],
    ]);
});

it('takes what others change meanwhile, but not where it says something else', () => {
    const [bar] = draft.items;
    bar.coordinates = { ...bar.coordinates, x: 80 };
    // The room's next row still lists this corner, and the draft must not bring it back.
    draft.Remove(draft.vertices[0]);
    row('DRAWITEM', '41', { area: '20', type: 'BAR', shape: 'USHAPE', coord_x: 60, coord_w: 300, coord_h: 100 });
    row('DRAWITEM', '42', { area: '20', type: 'SOFA' });
    row('PLACEAREA', '20', { place: '10', name: 'Salón', draw: ['31', '32', '33', '41', '42'] });
    row('QRCODE', '2', { place: '10', number: '2', area: '21', draw: '52' });
    draft.Merge();
    // The shape comes from the other person, x stays the editor's 80 instead of their 60. The new
    // sofa makes two objects, and the removed corner leaves two of three.
    expect([bar.shape, bar.coordinates.x, draft.items.length, draft.vertices.length]).toEqual(['USHAPE', 80, 2, 2]);
    draft.Accept('Salón');
    // Table 2 was moved to area 21 by someone else, so accepting must not fetch it back.
    expect([item('41').shape, item('41').coordinates.x, numbers(area)]).toEqual(['USHAPE', 80, ['1']]);
});

describe('the corners', () => {
    // Each case has a change and the x of the corners expected after it. The changes are functions
    // because `draft` doesn't exist yet when this list is built. An x of 12.9 loses its fraction
    // and becomes 12, and position 4 of three corners appends.
    it.each<[string, () => void, number[]]>([
        ['one is added between them', () => draft.AddVertex(2, 12.9, -3.5), [100, 12, 200, 300]],
        ['one is added at the end', () => draft.AddVertex(4, 12, 0), [100, 200, 300, 12]],
        ['one moves back', () => draft.MoveVertex(draft.vertices[0], 3), [200, 300, 100]],
        ['one moves to the front', () => draft.MoveVertex(draft.vertices[2], 1), [300, 100, 200]],
        ['one is removed', () => draft.Remove(draft.vertices[1]), [100, 300]],
    ])('are numbered from 1 when %s', (_case, change, expected) => {
        change();
        const numbered = expected.map((x, at) => [at + 1, x]);
        expect(corners(draft)).toEqual(numbered);
        // The same numbers have to arrive in the room itself, not just in the draft.
        draft.Accept('Salón');
        expect(corners(planOf(area))).toEqual(numbered);
    });
});

describe('the tables', () => {
    it('bring their drawings along, and leave without being deleted', () => {
        table('2').status = 'PA';
        draft.SetTables([table('1'), table('3')]);
        // The room still has tables 1 and 2 here; the choice of 1 and 3 shows in the draft alone
        // until it is accepted.
        expect([numbers(area), draft.tables.map(({ draw }) => draw.shape)]).toEqual([
            ['1', '2'],
            ['CIRCLE', 'CIRCLE'],
        ]);
        draft.Accept('Salón');
        // Table 2 loses its area but stays a valid table, which can be put into another room.
        expect([numbers(area), table('2').IsValid, table('2').area]).toEqual([['1', '3'], true, null]);
        expect([table('3').draw, item('53').area]).toEqual([item('53'), area]);
    });

    it('get a drawing when they have none', async () => {
        table('1').draw = null;
        // A new draft is needed, since the one from the setup read table 1 while it still had its
        // drawing.
        draft = new AreaDraft(area, data);
        expect(draft.tables[0].draw).toMatchObject({
            shape: 'SQUARE',
            coordinates: { x: 60, y: 60, w: 90, h: 90, r: 0 },
        });
        const changes = await commit(draft.Accept('Salón'));
        // The drawing is inserted before the table is updated to refer to it.
        expect(changes.map(([name, action]) => `${name} ${action}`)).toEqual([
            'DRAWITEM do_insert',
            'QRCODE do_update',
        ]);
        expect(planOf(area).tables.length).toBe(2);
    });

    it('stand beside each other when they are new, while the room has a place', () => {
        const room = new PlaceArea(null, data);
        Object.assign(room, { place: area.place, status: 'AC' });
        for (const id of ['1', '2', '3']) Object.assign(table(id), { draw: null, area: null });
        draft = new AreaDraft(room, data);
        // Small enough that two tables fit beside each other: they stand at x 60 and 170, a third
        // would come to 280, beyond the width of 250, and so starts at 60, 60 again.
        [draft.width, draft.height] = [250, 200];
        draft.SetTables(['1', '2', '3'].map(table));
        const spots = draft.tables.map(({ draw: { coordinates } }) => [coordinates.x, coordinates.y]);
        expect(spots).toEqual([
            [60, 60],
            [170, 60],
            [60, 60],
        ]);
    });

    it('come to a place where they are seen, when they stood where this room has none', () => {
        const stood = { w: 90, h: 90, r: 0 };
        item('51').coordinates = { ...stood, x: 700, y: 300 };
        // The room measures 1000 by 600 and table 1 stands at 700, 300. A drawing at 2305, 912
        // lies outside and one at 720, 310 would cover table 1, so both move to 60, 60; at 400,
        // 300 there is space and the table stays.
        for (const [x, y, seen] of [
            [2305, 912, [60, 60]],
            [720, 310, [60, 60]],
            [400, 300, [400, 300]],
        ] as const) {
            item('53').coordinates = { ...stood, x, y };
            // Table 3 keeps its spot in a draft that has it already, so each round starts with a
            // new one.
            draft = new AreaDraft(area, data);
            draft.SetTables([table('1'), table('3')]);
            const { coordinates } = draft.tables[1].draw;
            expect([coordinates.x, coordinates.y]).toEqual(seen);
        }
    });

    it('bring a new room into the venue', async () => {
        const room = new PlaceArea(null, data);
        Object.assign(room, { place: area.place, status: 'AC' });
        draft = new AreaDraft(room, data);
        draft.width = draft.height = 500;
        draft.SetTables([table('3')]);
        draft.AddItem('DOOR');
        // Drafting alone doesn't add the room to the venue; it is there after the accepted changes
        // are committed.
        expect(area.place!.areas).not.toContain(room);
        const changes = await commit(draft.Accept('Patio'));
        expect(area.place!.areas).toContain(room);
        // The new room goes first, as the drawings and the table refer to it.
        expect(changes.map(([name, action]) => `${name} ${action}`)).toEqual([
            'PLACEAREA do_insert',
            'DRAWITEM do_update',
            'DRAWITEM do_insert',
            'QRCODE do_update',
        ]);
        expect(room.items.map(({ type, shape }) => [type, shape])).toEqual([['DOOR', 'TOLEFT']]);
    });
});

it('can be accepted again after a refusal', async () => {
    draft.AddItem('SOFA');
    data.refuses = true;
    await commit(draft.Accept('Salón'));
    draft.Merge();
    // The bar and one sofa: the merge after a refusal must neither lose the new object nor take it
    // in twice.
    expect(draft.items.length).toBe(2);
    data.refuses = false;
    const changes = await commit(draft.Accept('Salón'));
    // The second attempt inserts the sofa once, and nothing else is left to commit.
    expect(changes.map(([name, action]) => `${name} ${action}`)).toEqual(['DRAWITEM do_insert']);
});
