import { OWN_SIGNING_MS } from '@wire/ticketbai';
import { fromServerTime } from '@wire/time';
import { optionRow } from '../option';
import { GUEST_SERIES } from './numbers';
import type { Row, Store } from './store';

/** Since when a venue has its invoices signed; null when it doesn't. */
export function signedSince(store: Store, place: string): string | null {
    const option = optionRow(store, place, 'optionBaiEnabled');
    return option?.value === '1' ? option.updated : null;
}

/** The records of a ticket whose signed documents are missing. Older ones don't say whether they owe one. */
export function unsignedRecords(store: Store, ticket: Row | null): Row[] {
    if (!ticket?.place) return [];
    const since = signedSince(store, ticket.place as string);
    const isOwed = ({ tbai, created }: Row) => tbai === '1' || (since !== null && created >= since);
    const isMissing = (record: Row) =>
        record.reason !== 'T' && isOwed(record) && !store.find('TICKETBAI', { tckchg: record.objid }).length;
    return store.find('TICKETCHANGE', { ticket: ticket.objid }).filter(isMissing);
}

/**
 * From when on the server signs one of the missing documents, in milliseconds since 1970. Those of a device are its own at
 * first. A cancellation stands in no chain, and waits only for the invoice that it ends.
 */
function timeOf({ series, reason, prev, updated }: Row, missing: readonly Row[]): number {
    const isFree = series === GUEST_SERIES || (reason === 'C' && !missing.some(({ objid }) => objid === prev));
    return isFree ? 0 : fromServerTime(updated)!.getTime() + OWN_SIGNING_MS;
}

/** The records that the server signs now. */
export function signableRecords(store: Store, ticket: Row): ReadonlySet<string> {
    const missing = unsignedRecords(store, ticket);
    return new Set(missing.filter(record => timeOf(record, missing) <= Date.now()).map(({ objid }) => objid));
}

/** When the server has to look after a ticket's missing documents next; null when there are none. */
export function signingTime(store: Store, ticket: Row | null): number | null {
    const missing = unsignedRecords(store, ticket);
    return missing.length ? Math.min(...missing.map(record => timeOf(record, missing))) : null;
}
