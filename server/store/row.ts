import type { AnyStatus } from '@wire/statuses';
import { TABLES, type TableName } from '@wire/tables';
import { fromServerTime, toServerTime } from '@wire/time';
import { LONG_LISTS } from './family';
import { toText } from './values';

/** A row as devices get it: texts, null for none, and lists of ids. */
export interface Row {
    readonly table: TableName;
    readonly objid: string;
    readonly created: string;
    readonly updated: string;
    /** Missing where the table has none. */
    readonly status: AnyStatus | null;
    readonly [field: string]: string | null | string[];
}

/** New values of a row in any form that a device may write; `toText` brings them into the one form of rows. */
export type Values = Readonly<Record<string, unknown>>;

const TIME = { type: 'time', origin: 'both' } as const;

export function newRow(table: TableName, objid: string, values: Values): Row {
    const { fields, lists } = TABLES[table];
    const [created, updated] = [toServerTime(Date.now()), toServerTime(Date.now())];
    const row: Record<string, string | null | string[]> = { table, objid, _actn: 'do_update', created, updated };
    for (const [name, field] of Object.entries(fields)) {
        if (name !== 'created' && field.origin !== 'sent') row[name] = toText(field, null);
    }
    if (!LONG_LISTS.has(table)) for (const list of Object.keys(lists)) row[list] = [];
    return withValues(row as Row, values);
}

export function withValues(row: Row, values: Values): Row {
    const { fields } = TABLES[row.table];
    const next: Record<string, string | null | string[]> = { ...row };
    for (const [name, value] of Object.entries(values)) {
        if (name === 'created' || name === 'updated') next[name] = toText(TIME, value) ?? row[name];
        else if (Object.hasOwn(fields, name)) next[name] = toText(fields[name], value);
        else throw new Error(`${row.table} has no field ${name}`);
    }
    return next as Row;
}

/** The row with a new time of change. Of two rows with the same time a device may keep the older one. */
export function renewed(row: Row): Row {
    const last = fromServerTime(row.updated)?.getTime() ?? 0;
    return { ...row, updated: toServerTime(Math.max(Date.now(), last + 1000)) };
}
