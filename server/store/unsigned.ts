import type { Row, Store } from './store';

/** Since when a venue has its invoices signed; null when it doesn't. */
export function signedSince(store: Store, place: string): string | null {
    const [option] = store.find('PLACEOPT', { place, opkey: 'optionBaiEnabled' });
    return option?.value === '1' ? option.updated : null;
}

/** The records of a ticket whose signed documents are missing. */
export function unsignedRecords(store: Store, ticket: Row | null): Row[] {
    const since = ticket?.place ? signedSince(store, ticket.place as string) : null;
    if (since === null) return [];
    const isMissing = ({ objid, reason, created }: Row) =>
        reason !== 'T' && created >= since && !store.find('TICKETBAI', { tckchg: objid }).length;
    return store.find('TICKETCHANGE', { ticket: ticket!.objid }).filter(isMissing);
}
