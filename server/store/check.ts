import { TABLES, type TableName } from '@wire/tables';
import { LISTED_BY, LONG_LISTS } from './family';
import type { Store } from './store';

export interface Finding {
    readonly type: 'INFO' | 'WARNING';
    readonly text: string;
}

/** Looks for links that lead nowhere and lists that lack a child, and mends the lists. */
export function checkTable(store: Store, table: TableName): Finding[] {
    const findings: Finding[] = [];
    for (const [name, { type, to }] of Object.entries(TABLES[table].fields)) {
        if (type !== 'ref') continue;
        const sql = `SELECT count(*) FROM "${table}" WHERE "${name}" IS NOT NULL
            AND NOT EXISTS (SELECT 1 FROM "${to}" AS other WHERE other.objid = "${table}"."${name}")`;
        const lost = store.sql(sql).pluck().get() as number;
        if (lost > 0) findings.push({ type: 'WARNING', text: `${table}.${name}: ${lost} links lead nowhere` });
    }
    for (const { parent, list, by } of LISTED_BY.get(table)!) {
        if (LONG_LISTS.has(parent)) continue;
        const sql = `SELECT other.objid FROM "${parent}" AS other JOIN "${table}" AS child ON child."${by}" = other.objid
            WHERE NOT EXISTS (SELECT 1 FROM json_each(other.json, '$.${list}') WHERE value = CAST(child.objid AS TEXT))`;
        const parents = new Set(store.sql(sql).pluck().all() as number[]);
        for (const objid of parents) store.relist(parent, String(objid));
        if (parents.size > 0) findings.push({ type: 'INFO', text: `${parent}.${list}: ${parents.size} lists mended` });
    }
    return findings;
}

/** Raises every counter to the highest number that its tickets and records hold. */
export function checkCounters(store: Store): Finding[] {
    const mended = store.write(() =>
        (['TICKET', 'TICKETCHANGE', 'ACCOUNTINVOICE'] as const).reduce((sum, table) => {
            const field = table === 'TICKET' ? 'invceno' : 'invoice';
            const sql = `INSERT INTO number
                SELECT venue, json ->> '$.series', substr(json ->> '$.${field}', 1, 1),
                    max(CAST(substr(json ->> '$.${field}', 2) AS INTEGER))
                FROM "${table}" WHERE json ->> '$.${field}' GLOB '[TRAF][0-9]*' AND json ->> '$.series' IS NOT NULL
                    AND venue IS NOT NULL
                GROUP BY 1, 2, 3
                ON CONFLICT DO UPDATE SET last = excluded.last WHERE excluded.last > last`;
            return sum + store.sql(sql).run().changes;
        }, 0),
    );
    return mended > 0 ? [{ type: 'WARNING', text: `${mended} counters raised` }] : [];
}
