/*
 * Gives each name that a painter may draw with its fill, line, width, dashes and opacity. Painters
 * pass only names, so colours are decided here alone, and `token` supplies those that depend on
 * the theme. They are read once per call: after a change of theme the inks have to be made again.
 */
import type { TableState } from './table-state';
import type { Ink } from './pen';

/**
 * Combines both prefixes with each table state, so that painters can build the name from the
 * state, as in `table-goto`. Because `floorInks` returns a full record, a new state doesn't
 * compile until it has both inks.
 */
export type TableInk = `${'table' | 'number'}-${TableState}`;
export type FloorInk =
    | TableInk
    | 'room'
    | 'wall'
    | 'gap'
    | 'frame'
    | 'swing'
    | 'body'
    | 'ground'
    | 'shelf'
    | 'fitting'
    | 'fine'
    | 'way'
    | 'dot'
    | 'away'
    | 'measure'
    | 'measure-line'
    | 'measure-head'
    | 'mark'
    | 'hit'
    | 'hit-edge'
    | 'corner'
    | 'corner-name';

/** The inks of the room in the current theme. Only tables have a colour: everything else is grey. */
export function floorInks(token: (name: string) => string): Readonly<Record<FloorInk, Ink>> {
    // Colours that several inks share are read once; the others are read where they are used.
    const [line, edge, surface] = [token('line'), token('edge'), token('surface')];
    const [background, raised, text] = [token('bg'), token('raised'), token('text')];
    const [red, redInk] = [token('red'), token('red-ink')];
    // A waiting table and its number are both drawn at half opacity, so they fade together. Marks
    // have fixed black and white, whatever the theme.
    return {
        'table-free': { fill: surface, line, width: 1.5 },
        'table-busy': { fill: token('green-soft'), line: token('green-line'), width: 2 },
        'table-goto': { fill: token('amber') },
        'table-wait': { fill: raised, line, width: 1.5, alpha: 0.5 },
        'number-free': { fill: text },
        'number-busy': { fill: text },
        'number-goto': { fill: token('on-amber') },
        'number-wait': { fill: text, alpha: 0.5 },
        room: { fill: surface, alpha: 0.4 },
        wall: { line },
        gap: { fill: background },
        frame: { line: edge, width: 1.5 },
        swing: { line: edge, dashes: [3, 4] },
        body: { fill: surface, line, width: 1.5 },
        ground: { fill: background, line },
        shelf: { fill: raised, line },
        fitting: { fill: surface, line },
        fine: { line },
        way: { line: edge },
        dot: { fill: edge },
        away: { fill: surface, line: edge },
        measure: { fill: token('text-2') },
        'measure-line': { line },
        'measure-head': { fill: line },
        mark: { fill: '#fff', line: '#000', width: 2 },
        hit: { fill: red, alpha: 0.08 },
        'hit-edge': { line: red, width: 2, alpha: 0.5 },
        corner: { fill: background, line: red, width: 2 },
        'corner-name': { fill: redInk },
    };
}
