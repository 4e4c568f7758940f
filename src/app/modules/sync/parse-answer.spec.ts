import { expect, it } from 'vitest';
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
