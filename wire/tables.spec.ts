/*
 * Walks the lists of every table and checks that the child field each one names is a reference
 * back to the owning table, so both halves of a relation agree.
 */
import { describe, expect, it } from 'vitest';
import { TABLES, TABLE_NAMES } from './tables';

describe('the table descriptions', () => {
    it('join every child list to a reference of the child that points back', () => {
        for (const name of TABLE_NAMES) {
            for (const [listName, list] of Object.entries(TABLES[name].lists)) {
                const back = TABLES[list.table].fields[list.by];
                // A subset match: `origin` is not compared, so SESSION.user, wrapped in `row`,
                // passes, while a missing field is undefined and fails.
                expect(back, `${name}.${listName} <- ${list.table}.${list.by}`).toMatchObject({
                    type: 'ref',
                    to: name,
                });
            }
        }
    });
});
