import { expect, it, vi } from 'vitest';
import { ParseAnswer } from './parse-answer';

it.each([0, 1, 20_000])('gives what a parser gives at one go, also with %i rows of awkward texts', async count => {
    const name = '},{"table":"X","updates":[ ñ € \\';
    const updates = Array.from({ length: count }, (_, at) => ({
        table: 'PRODUCT',
        objid: `${at}`,
        name,
        ids: ['1'],
        rest: name.repeat(3),
    }));
    const answer = {
        errorcode: 0,
        updates,
        timestamp: '2027-01-01 00:00:00',
        expired: false,
        refused: [{ table: 'X' }],
    };
    expect(await ParseAnswer(new Blob([JSON.stringify(answer)]))).toEqual(answer);
    expect(await ParseAnswer(new Blob(['{"errorcode":2}']))).toEqual({ errorcode: 2 });
});

it('parses a large answer in small steps, also behind a row longer than a step', async () => {
    const tickets = Array.from({ length: 30_000 }, (_, at) => `${at}`);
    const updates = [
        { table: 'PLACE', objid: '1', tickets },
        ...tickets.map(objid => ({ table: 'TICKET', objid, comments: 'x'.repeat(50) })),
    ];
    const text = JSON.stringify({ errorcode: 0, updates });
    const parse = vi.spyOn(JSON, 'parse');
    const answer = await ParseAnswer<{ updates: unknown[] }>(new Blob([text]));
    const longest = Math.max(...parse.mock.calls.map(([piece]) => piece.length));
    parse.mockRestore();
    expect(answer.updates).toEqual(updates);
    expect(longest).toBeLessThan(text.length / 5);
});
