/*
 * Checks that ParseAnswer turns a byte stream into the same value as parsing the whole text, and
 * that no single `JSON.parse` call gets a large share of a long answer.
 */
import { expect, it, vi } from 'vitest';
import { ParseAnswer } from './parse-answer';

/** The text in the small parts in which a network brings it. */
function arriving(text: string): ReadableStream<Uint8Array> {
    const bytes = new TextEncoder().encode(text);
    let from = 0;
    return new ReadableStream({
        pull(stream) {
            // The start is read before `from` moves on. Cuts go by bytes, so one may fall inside a
            // character such as €, which takes three.
            if (from < bytes.length) stream.enqueue(bytes.slice(from, (from += 16_001)));
            else stream.close();
        },
    });
}

it.each([0, 1, 20_000])('gives what a parser gives at one go, also with %i rows of awkward texts', async count => {
    // Looks like the border between two rows, though it stands inside a string, and ends in a
    // backslash that JSON must escape.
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
    expect(await ParseAnswer(arriving(JSON.stringify(answer)))).toEqual(answer);
    expect(await ParseAnswer(arriving('{"errorcode":2}'))).toEqual({ errorcode: 2 });
});

it('parses a large answer in small steps, also behind a row longer than a step', async () => {
    const tickets = Array.from({ length: 60_000 }, (_, at) => `${at}`);
    const updates = [
        { table: 'PLACE', objid: '1', tickets },
        ...tickets.map(objid => ({ table: 'TICKET', objid, comments: 'x'.repeat(50) })),
    ];
    const text = JSON.stringify({ errorcode: 0, updates });
    const parse = vi.spyOn(JSON, 'parse');
    const answer = await ParseAnswer<{ updates: unknown[] }>(arriving(text));
    const longest = Math.max(...parse.mock.calls.map(([piece]) => piece.length));
    parse.mockRestore();
    expect(answer.updates).toEqual(updates);
    // The first row alone has about 469,000 characters, while a fifth of the text is over a
    // million.
    expect(longest).toBeLessThan(text.length / 5);
});
