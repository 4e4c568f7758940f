import type { Requirement } from '@wire/records';
import { TABLES, isTableName, type FieldInfo, type TableName } from '@wire/tables';
import { fromServerTime, toServerTime } from '@wire/time';
import { readUpload, storedName, type Upload } from '../files';
import type { Fields } from '../rights/writing';
import type { Row, Store } from '../store/store';
import { BadValue, toText } from '../store/values';

/** Devices put their clock right when it is off by more. */
export const CLOCKS_DIFFER_MS = 60_000;

/** A change record whose form has been checked; its values have not. */
export interface Change {
    readonly table: TableName;
    readonly objid: string | null;
    readonly uuid: string | null;
    readonly entry: Readonly<Record<string, unknown>>;
    readonly requires: Readonly<Record<string, Requirement>>;
    /** The fields to store; null for all that are there. */
    readonly changed: readonly unknown[] | null;
    /** The fields that the sender is known to have changed, also when all are to be stored. */
    readonly touched: readonly unknown[];
    /** The payments of a ticket that the sender had heard of; null when it does not say. */
    readonly seen: readonly unknown[] | null;
}

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;
export const idOf = (value: unknown): string | null => {
    const text = typeof value === 'number' ? String(value) : value;
    return typeof text === 'string' && /^[1-9]\d{0,14}$/.test(text) ? text : null;
};
export const uuidOf = (value: unknown): string | null =>
    typeof value === 'string' && /^[\w-]{1,64}$/.test(value) ? value : null;

/** Reads one element of the body, or null when it is no change record. */
export function readChange(value: unknown): Change | null {
    if (!isRecord(value) || !isRecord(value.entrynfo)) return null;
    const entry = value.entrynfo;
    const relation = isRecord(value.relation) ? value.relation : {};
    const table = entry.table ?? relation.table;
    if (!isTableName(table)) return null;
    const objid = idOf(entry.objid ?? relation.objid);
    const uuid = uuidOf(entry._uuid ?? relation._uuid);
    if (!objid && !uuid) return null;
    const requires = isRecord(value.requires) ? (value.requires as Record<string, Requirement>) : {};
    const [changed, again, seen] = [value.changed, value.again, value.seen].map(list =>
        Array.isArray(list) ? (list as unknown[]) : null,
    );
    return { table, objid, uuid, entry, requires, changed, touched: changed ?? again ?? [], seen };
}

/** The record that `readChange` makes this change of. */
export function recordOf({ entry, requires, changed, touched, seen }: Change): unknown {
    return { entrynfo: entry, requires, changed, again: touched, seen };
}

/** The row that a change is about, as it stands. */
export function rowOf({ table, objid, uuid }: Change, store: Store): Row | null {
    return store.get(table, objid) ?? (uuid ? store.byUuid(table, uuid) : null);
}

/**
 * The values of a change in the form that rows have. Fields that only the server writes are left out. New pictures join
 * `uploads`: they are stored once it is known that the sender may write the row.
 */
export function valuesOf(change: Change, before: Row | null, store: Store, uploads: Upload[]): Fields {
    const values: Record<string, string | null> = {};
    for (const [name, field] of Object.entries(TABLES[change.table].fields)) {
        const value = change.entry[name];
        const isNamed = field.type === 'ref' && Object.hasOwn(change.requires, name);
        if (field.origin !== 'both' || (value === undefined && !isNamed)) continue;
        if (before && change.changed && !change.changed.includes(name)) values[name] = before[name] as string | null;
        else if (field.type === 'ref') values[name] = reference(change, name, field, store);
        else if (field.type === 'photo')
            values[name] = photo(value, (before?.[name] as string | null) ?? null, uploads);
        else if (field.type === 'time') values[name] = happened(toText(field, value), before?.[name]);
        else values[name] = toText(field, value);
    }
    return values;
}

/**
 * Nothing that is told has happened later than now, whatever the clock of a device showed without a network: money that was
 * taken next month would stand in no closing until then.
 */
function happened(time: string | null, before: unknown): string | null {
    const now = Date.now();
    const isAhead = time !== null && fromServerTime(time)!.getTime() > now + CLOCKS_DIFFER_MS;
    return isAhead ? ((before as string | null | undefined) ?? toServerTime(now)) : time;
}

/** A link that the client left empty still stands when the change names what it requires there. */
function reference({ entry, requires }: Change, name: string, field: FieldInfo, store: Store): string | null {
    const written = toText(field, entry[name]);
    const relation = Object.hasOwn(requires, name) ? requires[name]?.relation : null;
    if (written || !isRecord(relation)) return written;
    const objid = idOf(relation.objid);
    if (objid) return objid;
    const uuid = uuidOf(relation._uuid);
    const found = uuid && store.idOf(field.to!, uuid);
    if (!found) throw new BadValue(`${name} names an object that does not exist`);
    return found;
}

function photo(value: unknown, before: string | null, uploads: Upload[]): string | null {
    if (!isRecord(value)) return value === null ? null : storedName(value);
    if (typeof value.b64 === 'string' && value.b64) {
        const upload = readUpload(value.b64);
        if (!upload) throw new BadValue('no picture');
        uploads.push(upload);
        return upload.name;
    }
    return value.url ? (storedName(value.url) ?? before) : null;
}

export function unchanged(before: Row, values: Fields): boolean {
    return Object.entries(values).every(([name, value]) => before[name] === value);
}
