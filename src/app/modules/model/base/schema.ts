import { fromServerTime, toServerTime } from '@wire/time';
import { FieldInfo, TABLES, TableName } from '@wire/tables';
import type { ModelSurroundings } from './surroundings';

/** A picture: its address, or the content of a new one that the server does not have yet. */
export interface Photo {
    url: string | null;
    b64: string | null;
}

/** A plain field: how its value reads from a row and how it is written into a change record. */
export interface PlainField {
    readonly name: string;
    readonly wire: string;
    readonly type: FieldInfo['type'];
    readonly sent: boolean;
    Read(value: unknown, data: ModelSurroundings): unknown;
    Write(value: unknown, data: ModelSurroundings): unknown;
}

/** A reference to one object of another table. */
export interface ReferenceField {
    readonly name: string;
    readonly wire: string;
    readonly table: TableName;
    readonly sent: boolean;
    /** The list of the referenced object that holds this one, or null when it has none. */
    readonly listed: string | null;
    /** Whether a change record names what it needs of the referenced object. */
    readonly required: boolean;
}

export interface ListField {
    readonly name: string;
    readonly wire: string;
    readonly table: TableName;
    readonly single: boolean;
}

export interface Schema {
    readonly table: TableName;
    readonly plain: readonly PlainField[];
    readonly references: readonly ReferenceField[];
    readonly lists: readonly ListField[];
    /** References and lists whose objects are committed together with this one, in this order. */
    readonly owns: readonly string[];
    /** The values of a new object, where they are not empty. */
    readonly initial: Readonly<Record<string, unknown>>;
    readonly whole: boolean;
}

export interface SchemaOptions {
    /** Names of properties that differ from the names in the rows: { waiter: 'waiters' }. */
    readonly names?: Readonly<Record<string, string>>;
    readonly owns?: readonly string[];
    readonly initial?: Readonly<Record<string, unknown>>;
    /** What a field reads as when the row has no value, where that is not null: { latitude: 0, timezone: 'UTC' }. */
    readonly missing?: Readonly<Record<string, string | number | boolean>>;
    /** Flags that read as set unless the row says "0". */
    readonly set?: readonly string[];
    /** References that a change record sends without requiring their object. */
    readonly loose?: readonly string[];
    /** References whose change does not mark the object to be updated. */
    readonly quiet?: readonly string[];
    /**
     * The reference to the object that lists this one. A status change then follows the common rule: a deleted object
     * that was never sent leaves its parent's list, any other change refreshes the parent.
     */
    readonly parent?: string;
    /** Deleting this object also marks its parent to be updated. */
    readonly touchesParent?: boolean;
    /** A change record stores all fields: by them the server sees what this device had not heard of. */
    readonly whole?: boolean;
}

const asIs = (value: unknown) => value ?? null;

const isMissing = (value: unknown) => value === null || value === undefined || value === '';

function number(value: unknown): number | null {
    const read = Number(value);
    return isMissing(value) || Number.isNaN(read) ? null : read;
}

function readPhoto(value: unknown, data: ModelSurroundings): Photo {
    return { url: value ? `${data.baseURL}upload/${String(value)}` : null, b64: null };
}

/** The stored file name at the end of an upload address. */
export function uploadToMysql(url: string | null | undefined): string | null {
    return url ? url.slice(url.lastIndexOf('/') + 1) : null;
}

/** A picture that is neither stored nor readable is sent as none: the server must not hear of a file it lacks. */
function writePhoto(value: unknown, data: ModelSurroundings): Photo {
    const photo = value as Photo | null;
    const stored = photo?.url?.startsWith(`${data.baseURL}upload/`) ? uploadToMysql(photo.url) : null;
    return { url: stored, b64: photo?.b64 ?? null };
}

function converters(name: string, { type }: FieldInfo, options: SchemaOptions): Pick<PlainField, 'Read' | 'Write'> {
    const missing = options.missing?.[name] ?? null;
    if (type === 'int' || type === 'dec') return { Read: value => number(value) ?? missing, Write: asIs };
    if (type === 'flag') {
        const unlessOff = options.set?.includes(name);
        return {
            Read: value => {
                if (isMissing(value) && missing !== null) return missing;
                return unlessOff ? String(value) !== '0' : String(value) === '1';
            },
            Write: value => (value ? '1' : '0'),
        };
    }
    if (type === 'time') {
        return {
            Read: value => fromServerTime(value as string | null),
            Write: value => (value ? toServerTime(value as Date) : null),
        };
    }
    if (type === 'photo') return { Read: readPhoto, Write: writePhoto };
    return { Read: missing === null ? asIs : value => (isMissing(value) ? missing : value), Write: asIs };
}

/** The property names under which a table's objects keep their lists, for the change records of their members. */
const listNames = new Map<string, string>();

export function buildSchema(table: TableName, options: SchemaOptions): Schema {
    const { fields, lists } = TABLES[table];
    const named = (wire: string) => options.names?.[wire] ?? wire;
    const plain: PlainField[] = [];
    const references: ReferenceField[] = [];
    for (const [wire, info] of Object.entries(fields)) {
        // Every object has its time of creation from the base class.
        if (wire === 'created') continue;
        const sent = info.origin !== 'row';
        if (info.type !== 'ref') {
            plain.push({ name: named(wire), wire, type: info.type, sent, ...converters(named(wire), info, options) });
            continue;
        }
        const listed = Object.entries(TABLES[info.to!].lists).find(
            ([, list]) => list.table === table && list.by === wire,
        );
        references.push({
            name: named(wire),
            wire,
            table: info.to!,
            sent,
            listed: listed ? `${info.to}.${listed[0]}` : null,
            required: sent && !options.loose?.includes(named(wire)),
        });
    }
    const listFields = Object.entries(lists).map(([wire, list]) => {
        listNames.set(`${table}.${wire}`, named(wire));
        return { name: named(wire), wire, table: list.table, single: list.single ?? false };
    });
    const { owns = [], initial = {}, whole = false } = options;
    return { table, plain, references, lists: listFields, owns, initial, whole };
}

/** The name of the list in which the referenced object of `reference` holds the object that refers to it. */
export function listHolding(reference: ReferenceField): string | null {
    return reference.listed && (listNames.get(reference.listed) ?? reference.listed.split('.')[1]);
}
