/*
 * Checks that 200 random identifiers keep the version 4 form without repeats, and that `Normalize`
 * gives the same answer on a second call, which for a name comes from the kept map.
 */
import { expect, it } from 'vitest';
import { GenericUtils } from './generic-utils';

it('makes random identifiers of version 4', () => {
    const made = Array.from({ length: 200 }, () => GenericUtils.uuidv4());
    for (const id of made) expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
    expect(new Set(made).size).toBe(200);
});

it.each([
    ['Café  Olé', 'cafe__ole'],
    ['Ñandú', 'nandu'],
    ['constructor', 'constructor'],
    ['', null],
    [undefined, null],
])('normalises %j to %j', (text, key) => {
    expect(GenericUtils.Normalize(text)).toBe(key);
    expect(GenericUtils.Normalize(text)).toBe(key);
});
