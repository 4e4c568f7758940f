/*
 * Checks a store in small steps and repairs what can be worked out from its rows. Both checks are
 * generators: they walk a table in spans of ids, yield between pieces of work so that other work
 * can run, and return their findings at the end. Links that lead nowhere are only counted, while
 * missing list entries and counters that lag behind are put right through the store.
 */
import { TABLES, type TableName } from '@wire/tables';
import { LISTED_BY, LONG_LISTS } from './family';
import type { Store } from './store';

export interface Finding {
    readonly type: 'INFO' | 'WARNING';
    readonly text: string;
}

/** Work that others may interrupt wherever it yields. */
export type Steps = Generator<undefined, Finding[]>;

/** So many rows hold up the orders of others for a moment only. */
const SLICE = 10_000;
const MENDED = 100;

/** The ids of a table's rows in spans, each from the first, excluded, to the second. */
function* spans(store: Store, table: TableName): Generator<{ from: number; to: number }> {
    // With ids 1 to 25,000 the spans end at 10,000, 20,000 and 25,000; then max finds no row,
    // gives null and ends the walk. Gaps in the ids do no harm, as the limit counts rows.
    const sql = `SELECT max(objid) FROM (SELECT objid FROM "${table}" WHERE objid > ? ORDER BY objid LIMIT ${SLICE})`;
    let from = 0;
    for (;;) {
        const to = store.sql(sql).pluck().get(from) as number | null;
        if (to === null) return;
        yield { from, to };
        from = to;
    }
}

/** Looks for links that lead nowhere and lists that lack a child, and mends the lists. */
export function* checkTable(store: Store, table: TableName): Steps {
    const refs = Object.entries(TABLES[table].fields).filter(([, { type }]) => type === 'ref');
    // The stored rows of these parents have no lists, so every child would seem to be lacking.
    const lists = LISTED_BY.get(table)!.filter(({ parent }) => !LONG_LISTS.has(parent));
    const lost = new Map<string, number>();
    const mended = new Map<string, Set<number>>();
    for (const span of spans(store, table)) {
        for (const [name, { to }] of refs) {
            const sql = `SELECT count(*) FROM "${table}" WHERE objid > @from AND objid <= @to AND "${name}" IS NOT NULL
                AND NOT EXISTS (SELECT 1 FROM "${to}" AS other WHERE other.objid = "${table}"."${name}")`;
            const key = `${table}.${name}`;
            lost.set(key, (lost.get(key) ?? 0) + (store.sql(sql).pluck().get(span) as number));
        }
        for (const { parent, list, by } of lists) {
            // CROSS JOIN makes SQLite start from the children of the span and look up the parent
            // of each. The lists hold ids as text, hence the cast.
            const sql = `SELECT other.objid FROM "${table}" AS child CROSS JOIN "${parent}" AS other ON child."${by}" = other.objid
                WHERE child.objid > @from AND child.objid <= @to
                    AND NOT EXISTS (SELECT 1 FROM json_each(other.json, '$.${list}') WHERE value = CAST(child.objid AS TEXT))`;
            const key = `${parent}.${list}`;
            const parents = new Set(store.sql(sql).pluck().all(span) as number[]);
            const waiting = [...parents];
            while (waiting.length > 0) {
                // 250 parents take three writes, with a pause after each.
                const next = waiting.splice(0, MENDED);
                store.write(() => next.forEach(objid => store.relist(parent, String(objid))));
                yield;
            }
            // Children in several spans may share a parent; the set counts it once.
            mended.set(key, new Set([...(mended.get(key) ?? []), ...parents]));
        }
        yield;
    }
    return [
        ...[...lost].flatMap(([key, count]) => warning(count, `${key}: ${count} links lead nowhere`)),
        ...[...mended].flatMap(([key, { size }]) =>
            size ? [{ type: 'INFO' as const, text: `${key}: ${size} lists mended` }] : [],
        ),
    ];
}

/** Raises every counter to the highest number that its tickets and records hold. */
export function* checkCounters(store: Store): Steps {
    let mended = 0;
    for (const table of ['TICKET', 'TICKETCHANGE', 'ACCOUNTINVOICE'] as const) {
        const field = table === 'TICKET' ? 'invceno' : 'invoice';
        // T12 counts as number 12 under the letter T, for its venue and series. A missing counter
        // is added, and an existing one changes only when the span holds a higher number.
        const sql = `INSERT INTO number
            SELECT venue, json ->> '$.series', substr(json ->> '$.${field}', 1, 1),
                max(CAST(substr(json ->> '$.${field}', 2) AS INTEGER))
            FROM "${table}" WHERE objid > @from AND objid <= @to AND json ->> '$.${field}' GLOB '[TRAF][0-9]*'
                AND json ->> '$.series' <> '' AND venue IS NOT NULL
            GROUP BY 1, 2, 3
            ON CONFLICT DO UPDATE SET last = excluded.last WHERE excluded.last > last`;
        for (const span of spans(store, table)) {
            mended += store.write(() => store.sql(sql).run(span).changes);
            yield;
        }
    }
    return warning(mended, `${mended} counters raised`);
}

const warning = (count: number, text: string): Finding[] => (count > 0 ? [{ type: 'WARNING', text }] : []);
