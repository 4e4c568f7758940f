import { TABLES, type TableName } from '@wire/tables';
import type { Store } from '../store/store';
import { isStaff, type Caller } from './caller';
import { isMadeBy, ownsAddress, type Proposal } from './writing';

/**
 * Whether a row may name what it names. Naming a row makes it visible to whoever reads the new one, so references stay
 * within the venue, or lead to people and addresses that the writer already has to do with.
 */
export function isSound({ table, before, values, venue }: Proposal, caller: Caller, store: Store): boolean {
    return Object.entries(TABLES[table].fields).every(([name, { type, to }]) => {
        const id = values[name];
        if (type !== 'ref' || !id || id === before?.[name]) return true;
        if (!store.has(to!, id)) return false;
        switch (to) {
            case 'USER':
                return id === caller.user || isInvited(table, id, values.email, caller, store);
            case 'ADDRESS':
                return caller.user !== null && ownsAddress(caller.user, id, store);
            case 'INVOICEBUSINESS':
                // Guests get the clients that their invoices name, so they may name only those that they have written.
                if (store.venueOf(to, id) !== venue) return false;
                return isStaff(caller.roleAt(venue!)) || store.makerOf(to, id) === caller.session;
            case 'SESSION':
                return id === caller.session || isKnownHere(id, venue, store);
            case 'PLACE':
                return id === venue || table === 'PLACE';
            default:
                return store.venueOf(to!, id) === venue;
        }
    });
}

/**
 * Whoever names a session gets its row: that of a guest, which tells its table, or of anybody else. So it has to belong to
 * this venue, to its people, or to one of its orders.
 */
function isKnownHere(session: string, place: string | null, store: Store): boolean {
    const home = store.venueOf('SESSION', session);
    if (home || !place) return home === place;
    const user = store.get('SESSION', session)?.user as string | null;
    return (
        store.get('PLACE', place)?.user === user ||
        store.find('STAFF', { place, user }).length > 0 ||
        store.find('TICKET', { place, session }).length > 0
    );
}

/** A member of staff is somebody whose address the owner knows. */
function isInvited(table: TableName, user: string, email: string | null, caller: Caller, store: Store): boolean {
    if (table !== 'STAFF' || !caller.user) return false;
    const address = store.get('USER', user)?.email as string | null;
    return address?.toLowerCase() === email?.toLowerCase() || isMadeBy(caller.user, 'USER', user, store);
}
