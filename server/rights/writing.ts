import type { TableName } from '@wire/tables';
import { takesDeliveries } from '../option';
import type { Row, Store } from '../store/store';
import type { Caller } from './caller';
import { isTooLong } from './share';
import { visitorMay } from './visitor';

export type Fields = Readonly<Record<string, string | null>>;

/** A row as somebody wants to have it. */
export interface Proposal {
    readonly table: TableName;
    /** The row as it stands; null for a new one. */
    readonly before: Row | null;
    readonly values: Fields;
    /** The venue of the row; null for rows that belong to people. */
    readonly venue: string | null;
}

/** Of one owner. */
const MOST_VENUES = 100;

/** What waiters write freely: tickets with all that belongs to them, the till, calls and the clients of invoices. */
const TILL: ReadonlySet<TableName> = new Set([
    'TICKET',
    'TICKETPRODUCT',
    'TICKETOPTION',
    'TICKETOFFER',
    'TICKETEXTRA',
    'TICKETINVOICE',
    'TICKETCHANGE',
    'TICKETBAI',
    'CASHCHANGE',
    'AUDIT',
    'AUDITINFO',
    'ACCOUNTINVOICE',
    'ASKWAITER',
    'INVOICEBUSINESS',
]);

/** The values that the caller may write, or null when the caller may not write the row at all. */
export function permitted(caller: Caller, proposal: Proposal, store: Store): Fields | null {
    const { table, before, values, venue } = proposal;
    const isPersonal = table === 'USER' || table === 'ADDRESS' || table === 'USERADDRESS';
    if (isPersonal && isTooLong(values)) return null;
    switch (table) {
        case 'USER':
            return userMay(caller, proposal, store);
        case 'USERADDRESS':
            return caller.user && (!before || before.user === caller.user) ? { ...values, user: caller.user } : null;
        case 'ADDRESS':
            return caller.user && (!before || ownsAddress(caller.user, before.objid, store)) ? values : null;
        case 'PLACE':
            if (before)
                return caller.roleAt(before.objid) === 'owner' ? { ...values, user: before.user as string } : null;
            if (!isActive(caller, store) || store.find('PLACE', { user: caller.user }).length >= MOST_VENUES)
                return null;
            return { ...values, user: caller.user };
    }
    if (!venue) return null;
    const role = caller.roleAt(venue);
    if (role === 'owner') return values;
    if (role === 'waiter') return TILL.has(table) ? values : waiterMay(caller, proposal, store);
    // Anybody can register, and have a kitchen cook that has never heard of them.
    if (role === 'customer' && !takesDeliveries(store, venue)) return null;
    return role === 'stranger' ? null : visitorMay(caller, proposal, store);
}

function isActive(caller: Caller, store: Store): boolean {
    return store.get('USER', caller.user)?.status === 'AC';
}

/** People change their own account. An owner may still correct the address of somebody who was invited. */
function userMay(caller: Caller, { before, values }: Proposal, store: Store): Fields | null {
    if (!caller.user) return null;
    if (!before) return store.find('PLACE', { user: caller.user }).length > 0 ? values : null;
    if (before.objid === caller.user) return values;
    return before.status === 'PA' && isMadeBy(caller.user, 'USER', before.objid, store)
        ? { email: values.email }
        : null;
}

export function isMadeBy(user: string, table: TableName, objid: string, store: Store): boolean {
    return store.get('SESSION', store.makerOf(table, objid))?.user === user;
}

export function ownsAddress(user: string, address: string, store: Store): boolean {
    return (
        isMadeBy(user, 'ADDRESS', address, store) ||
        store.find('PLACE', { user, address }).length > 0 ||
        store.find('PLACE', { user, fiscal: address }).length > 0 ||
        store.find('USERADDRESS', { user, address }).length > 0
    );
}

function waiterMay(caller: Caller, { table, before, values }: Proposal, store: Store): Fields | null {
    switch (table) {
        case 'PRODUCT':
            // A product that is typed at the till, for one ticket.
            if (!before || before.status === 'OT')
                return values.status === 'OT' || (before && values.status === 'DE') ? values : null;
            return availability(before, values);
        case 'PRODUCTOPT':
            return before && availability(before, values);
        case 'PLACEOPT':
            if (!['barIsOpen', 'kitIsOpen'].includes((before?.opkey ?? values.opkey) as string)) return null;
            return before ? { value: values.value } : values;
        case 'PAYACCOUNT':
            return before && isSameClient(before.client, values.client, store) ? { client: values.client } : null;
        case 'STAFF':
            // Waiters' devices send their own record only to show that they are there, from a cache that may be old.
            // That of somebody who was removed stays as it is: it tells until when they belonged to the staff.
            return before?.user === caller.user && before.status !== 'DE' ? {} : null;
        default:
            return null;
    }
}

function availability(before: Row, { status }: Fields): Fields | null {
    const states = ['AC', 'UN'];
    return states.includes(before.status as string) && states.includes(status as string) ? { status } : null;
}

/** With another address on an invoice a client is written anew, and the account goes with them. */
function isSameClient(before: unknown, after: string | null, store: Store): boolean {
    const [one, other] = [before as string | null, after].map(id => store.get('INVOICEBUSINESS', id));
    return Boolean(one && other) && one!.name === other!.name && one!.taxid === other!.taxid;
}
