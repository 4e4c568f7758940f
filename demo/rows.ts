import { TABLE_NAMES, TABLES, type FieldInfo, type TableName } from '@wire/tables';
import type { UpdateRow } from '@wire/records';
import { toServerTime } from '@wire/time';

/**
 * A stored row. `objid` counts from 1 within the table, and references name these numbers; all other values are the texts
 * that travel, or null.
 */
export interface DemoRow {
    readonly objid: number;
    readonly created: string;
    updated: string;
    [field: string]: string | number | null;
}

export type DemoTables = Readonly<Record<TableName, DemoRow[]>>;

/** What a field may be given as: flags as booleans, times as milliseconds, amounts as text (see `euros`). */
export type Value = string | number | boolean | null | undefined;

/** Whole cents as the text of an amount. */
export function euros(cents: number): string {
    return (cents / 100).toFixed(2);
}

function toStored(value: Value, { type }: FieldInfo): string | number | null {
    if (value == null || type === 'ref') return (value as number | null | undefined) ?? null;
    if (type === 'time' && typeof value === 'number') return toServerTime(value);
    if (typeof value === 'boolean') return value ? '1' : '0';
    return String(value);
}

/** Gathers the rows of all tables and hands out their ids. */
export class DemoRows {
    readonly tables = Object.fromEntries(TABLE_NAMES.map(name => [name, []])) as unknown as DemoTables;

    private _last = { at: 0, text: toServerTime(0) };

    /** Adds a row made at the given time, and answers its id. */
    add(table: TableName, at: number, values: Record<string, Value>, updated = at): number {
        const { fields } = TABLES[table];
        for (const name of Object.keys(values)) {
            if (!Object.hasOwn(fields, name)) throw new Error(`${table} has no field ${name}`);
        }
        const id = this.tables[table].length + 1;
        const row: DemoRow = { objid: id, created: this._written(at), updated: this._written(updated) };
        for (const name in fields) {
            if (fields[name].origin !== 'sent' && name !== 'created') row[name] = toStored(values[name], fields[name]);
        }
        this.tables[table].push(row);
        return id;
    }

    /** Rows come in families of the same time. */
    private _written(at: number): string {
        if (at !== this._last.at) this._last = { at, text: toServerTime(at) };
        return this._last.text;
    }

    row(table: TableName, id: number): DemoRow {
        return this.tables[table][id - 1];
    }
}

/** The rows as the server's answers carry them, with the id lists of their children. */
export function updateRows(tables: DemoTables): UpdateRow[] {
    const children = new Map<string, string[]>();
    for (const table of TABLE_NAMES) {
        for (const [list, { table: child, by }] of Object.entries(TABLES[table].lists)) {
            for (const row of tables[child]) {
                if (row[by] === null) continue;
                const key = `${table} ${row[by]} ${list}`;
                const ids = children.get(key);
                if (ids) ids.push(String(row.objid));
                else children.set(key, [String(row.objid)]);
            }
        }
    }
    return TABLE_NAMES.flatMap(table =>
        tables[table].map(({ objid, ...values }) => {
            const row: Record<string, string | string[] | null> = { table, _actn: 'do_update', objid: String(objid) };
            for (const [name, value] of Object.entries(values)) row[name] = value === null ? null : String(value);
            for (const [list, { single }] of Object.entries(TABLES[table].lists)) {
                const ids = children.get(`${table} ${objid} ${list}`);
                // An empty list would clear the single object of a device.
                if (ids || !single) row[list] = ids ?? [];
            }
            return row as unknown as UpdateRow;
        }),
    );
}
