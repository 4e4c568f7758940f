import type { TableName } from './tables';

/** The server takes no longer text from a guest: every device of the venue gets it. */
export const LONGEST_TEXT = 2_000;

/** Names one object: by the server's id once it has one, by the one that its device gave it until then. */
export interface Relation {
    table: TableName;
    objid?: string;
    _uuid?: string;
}

export type ChangeAction = 'do_insert' | 'do_update';

/** What a reference field of a change record stands on. */
export interface Requirement {
    intofrom: { to: string | null; by: string };
    relation: Relation;
    requires: Record<string, Requirement>;
}

/** One changed object, device to server. `entrynfo` holds every sent field of the table, on updates too. */
export interface ChangeRecord {
    relation: Relation;
    entrynfo: Record<string, unknown> & { table: TableName; _actn: ChangeAction; objid?: string; _uuid?: string };
    requires: Record<string, Requirement>;
    /** Only these fields were changed: of the others the server may know better. Without the list all of them count. */
    changed?: string[];
    /** Where all fields count: those that were changed again since an earlier record may have reached the server. */
    again?: string[];
    /** The payments of a ticket that its sender had heard of when the changes were made. */
    seen?: string[];
    /** Seconds since 1970 by the server's clock, when the change was handed over. */
    reference?: number;
    /** The same for when it was made: what a guest could not send during the visit is not sent later. */
    made?: number;
    /** The fields that hold times by the device's own clock, since the server had not told its time yet. */
    unsure?: string[];
    /** By how many milliseconds these are already later than that clock, which was behind what the device had heard of. */
    moved?: number;
    /** The venue in which it was made. */
    place?: string;
}

/** One server row. Values are texts or null; a child list is a list of ids. */
export interface UpdateRow {
    table: TableName;
    objid: string;
    _uuid?: string;
    _actn: ChangeAction;
    created: string;
    updated: string;
    [field: string]: string | null | string[] | undefined;
}

export interface SynchronizeAnswer {
    errorcode: number;
    updates: UpdateRow[];
    /** The next `timestamp` to ask with; "0" means: do not cache, load all again. */
    timestamp: string;
    /** The server's clock in whole seconds. */
    reference: number;
    /** The server holds no connection for this device and session. */
    expired: boolean;
    /** The sent records that the server did not take; they are not sent again. */
    refused?: Relation[];
    /** The owner will decide about the orders among them: their sender is no longer allowed to add any. */
    undecided?: boolean;
}
