/*
 * Fills the database with old sales by copying a venue's closed tickets, with all that hangs on
 * them, inside SQLite. `plantYears` chooses the tickets and runs one transaction over the months
 * and tables, and `copyOf` writes the statement for one table and month. A copy gets ids raised by
 * a multiple of `STEP` and times moved back by as many spans of `DAYS`.
 */
import { TABLES, type TableName } from '@wire/tables';
import { TICKET_FAMILY } from '../store/family';
import { columnsOf } from '../store/schema';
import type { Store } from '../store/store';

/**
 * These tables are copied together. A reference to one of them is moved along with the ids, while
 * one to any other table, such as a product, still points at the original.
 */
const SOLD: readonly TableName[] = ['TICKET', ...TICKET_FAMILY, 'PAYMENT'];
const DAYS = 30;
/** Above all ids of the venue that is multiplied. */
const STEP = 10_000_000;

/**
 * Gives a venue a past: its closed tickets once more for each month back, until there are so many. Straight in the database,
 * because a year of sales through the store takes longer than any test.
 */
export function plantYears(store: Store, place: string, tickets: number): void {
    const { db } = store;
    // The limit on `objid` keeps planted tickets out of the choice, so that month 2 copies the
    // originals and not the copies of month 1.
    const past = `SELECT objid FROM TICKET WHERE venue = ${place} AND status IN ('PD', 'CC') AND objid < ${STEP}`;
    const known = db.prepare(`SELECT count(*) FROM (${past})`).pluck().get() as number;
    db.transaction(() => {
        // With 40 closed tickets and 100 wanted, three months are planted, which makes 120 copies
        // besides the originals.
        for (let month = 1; month <= Math.ceil(tickets / known); month++) {
            for (const table of SOLD) db.exec(copyOf(table, past, month));
        }
    })();
}

function copyOf(table: TableName, past: string, month: number): string {
    const fields = TABLES[table].fields;
    const shift = month * STEP;
    const earlier = (value: string) => `strftime('%Y-%m-%d %H:%M:%S', ${value}, '-${month * DAYS} days')`;
    // A row holds its values in columns and again in `json`. Whatever is moved in a column is
    // collected here too, so that both tell the same. In month 2 the id 512 becomes 20000512.
    const changed = new Map([['objid', `CAST(objid + ${shift} AS TEXT)`]]);
    const columns = columnsOf(table).map(name => {
        // A column that the table's fields do not describe is treated as a time.
        const { type, to } = fields[name] ?? { type: 'time' };
        const isMoved = type === 'time' || (type === 'ref' && SOLD.includes(to!));
        if (!isMoved) return [name, `"${name}"`];
        const value = type === 'time' ? earlier(`"${name}"`) : `"${name}" + ${shift}`;
        changed.set(name, type === 'time' ? value : `CAST(${value} AS TEXT)`);
        return [name, value];
    });
    for (const [name, list] of Object.entries(TABLES[table].lists)) {
        // The outer `json()` makes SQLite store the new list as an array and not as a string that
        // looks like one.
        const ids = `SELECT json_group_array(CAST(value + ${shift} AS TEXT)) FROM json_each("${table}".json, '$.${name}')`;
        if (SOLD.includes(list.table)) changed.set(name, `json((${ids}))`);
    }
    const json = `json_set(json, ${[...changed].map(([name, value]) => `'$.${name}', ${value}`).join()})`;
    // A ticket is found by its own id, a payment by its ticket, and the rest by the root they
    // belong to.
    const of = table === 'TICKET' ? 'objid' : table === 'PAYMENT' ? 'ticket' : 'root';
    return `INSERT INTO "${table}" (objid, venue, root, maker, stamp, json, ${columns.map(([name]) => `"${name}"`).join()})
        SELECT objid + ${shift}, venue, root + ${shift}, maker, unixepoch(${earlier('updated')}), ${json},
            ${columns.map(([, value]) => value).join()}
        FROM "${table}" WHERE ${of} IN (${past})`;
}
