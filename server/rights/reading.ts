import type { TableName } from '@wire/tables';
import { ACCOUNT_SCOPE, ARRIVAL_SCOPE, MARKS_SCOPE, STAFF_SCOPE, VISITOR_SCOPE } from '../store/scopes';
import type { Row, Store } from '../store/store';
import type { Reader } from '../store/views';
import { isStaff, type Caller } from './caller';
import { entriesOf, isPerDevice } from './device-options';

/** What a device follows: a venue, a guest's table, or neither yet. */
export interface Target {
    readonly place: string | null;
    readonly table: string | null;
}

/** With whose eyes the caller sees this target, or null when it is closed to the caller. */
export function readerOf(caller: Caller, { place, table }: Target, store: Store): Reader | null {
    const { session, user, qrcode, device } = caller;
    if (table) {
        const venue = table === qrcode ? store.get('QRCODE', table)?.place : null;
        if (typeof venue !== 'string' || caller.roleAt(venue) !== 'guest') return null;
        return { scope: VISITOR_SCOPE, place: venue, qrcode, user: null, session, device };
    }
    if (place) {
        const role = caller.roleAt(place);
        if (role === 'stranger') return null;
        return { scope: isStaff(role) ? STAFF_SCOPE : VISITOR_SCOPE, place, qrcode, user, session, device };
    }
    if (user) return { scope: ACCOUNT_SCOPE, place: null, qrcode: null, user, session, device };
    const venue = store.get('QRCODE', qrcode)?.place as string | undefined;
    return venue ? { scope: ARRIVAL_SCOPE, place: venue, qrcode, user: null, session, device } : null;
}

/** Whoever may see who is online at a venue. */
export function marksReader(caller: Caller, place: string): Reader | null {
    if (!isStaff(caller.roleAt(place))) return null;
    return {
        scope: MARKS_SCOPE,
        place,
        qrcode: null,
        user: caller.user,
        session: caller.session,
        device: caller.device,
    };
}

/** A row that the caller has made. Its device waits for it, also when it belongs to nothing that is followed yet. */
export function ownRow(caller: Caller, table: TableName, objid: string, store: Store): Row | null {
    const venue = store.venueOf(table, objid);
    if (venue && caller.roleAt(venue) === 'stranger') return null;
    const maker = store.makerOf(table, objid);
    const isOwn =
        maker === caller.session || (caller.user !== null && store.get('SESSION', maker)?.user === caller.user);
    return isOwn ? store.get(table, objid) : null;
}

/** Whoever knows the id of a table finds the picture of its code. */
const seated = (row: Row, { qrcode }: Reader): string | null => (row.qrcode === qrcode ? qrcode : null);

/** What guests and customers get of a row, where that is not all of it. */
const MASKS: Partial<Record<TableName, (row: Row, reader: Reader) => Row>> = {
    QRCODE: row => ({ ...row, authorization: null }),
    SESSION: (row, reader) => ({ ...row, qrcode: seated(row, reader) }),
    // The client's name is for reports; another guest may have given it.
    TICKET: (row, reader) => ({ ...row, qrcode: seated(row, reader), client: null }),
    EXTRA: ({ tables: _tables, ...rest }) => rest as Row,
    PLACEOPT(row, { device }) {
        if (!isPerDevice(row.opkey)) return row;
        return { ...row, value: entriesOf(row.value as string | null, device).join('|') };
    },
};

/** Whether the reader gets some rows of the table only in part. */
export function isMasked({ scope }: Reader, table: TableName): boolean {
    return (scope === VISITOR_SCOPE || scope === ARRIVAL_SCOPE) && table in MASKS;
}

/** Takes out of a row what its reader may not have. */
export function masked(reader: Reader, row: Row): Row {
    return isMasked(reader, row.table) ? MASKS[row.table]!(row, reader) : row;
}
