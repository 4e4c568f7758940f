/*
 * Builds all rows first and links them afterwards, so that a child finds its parent even if that
 * comes later in the input. Places are worked out by climbing from parent to parent, each kept for
 * reuse, until a row has no parent in the batch and `placeOutside` decides.
 */
import { TABLES, type TableName } from '@wire/tables';
import { homeOf, LISTED_BY, type Belonging } from './family';
import { newRow, type Row, type Values } from './row';

export interface PlantedRow {
    readonly table: TableName;
    readonly objid: string;
    readonly values: Values;
}

/** Makes many new rows at once, with their lists and places. They may name each other in any order. */
export function grown(rows: readonly PlantedRow[], placeOutside: (row: Row) => Belonging): Map<Row, Belonging> {
    const known = new Map<string, Row>();
    for (const { table, objid, values } of rows) known.set(table + objid, newRow(table, objid, values));
    const places = new Map<Row, Belonging>();
    const placeOf = (row: Row): Belonging => {
        const found = places.get(row);
        if (found) return found;
        const by = homeOf(row.table, row);
        const above = by && known.get(TABLES[row.table].fields[by].to! + (row[by] as string));
        // A copy, as the root set below would otherwise land on the ticket's own place too; rows
        // further down inherit it.
        const place = above ? { ...placeOf(above) } : placeOutside(row);
        if (above && above.table === 'TICKET') place.root = Number(above.objid);
        places.set(row, place);
        return place;
    };
    for (const row of known.values()) {
        placeOf(row);
        for (const { parent, list, by } of LISTED_BY.get(row.table)!) {
            // `newRow` gives tables in `LONG_LISTS` no lists.
            const ids = known.get(parent + (row[by] as string))?.[list];
            if (Array.isArray(ids)) ids.push(row.objid);
        }
    }
    return places;
}
