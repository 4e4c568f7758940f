import type { Changed } from '../books/books';
import { markSigned, markUnsigned } from '../store/guest-orders';
import type { Store } from '../store/store';
import { signingTime } from '../store/unsigned';

/** What may let a venue's invoices be signed at last: another certificate, and asking for documents at all. */
const isReason = ({ link, opkey }: Readonly<Record<string, unknown>>): boolean =>
    link === 'pemcert' || opkey === 'optionBaiEnabled';

/** Notes whether a ticket waits for documents, and answers from when on the server signs some; null when none is missing. */
export function noteUnsigned(id: string, store: Store): number | null {
    const time = signingTime(store, store.get('TICKET', id));
    if (time === null) markSigned(store, id);
    else markUnsigned(store, id, time);
    return time;
}

/**
 * Notes which tickets wait for documents, and answers the venues where the server has to sign some now: those of
 * cancellations that a device could not sign, or whose invoice has only now been signed.
 */
export function takeUnsigned(changed: readonly Changed[], store: Store): ReadonlySet<string> {
    const settings = changed.filter(({ table }) => table === 'PLACELINK' || table === 'PLACEOPT');
    const reasons = settings.map(({ table, objid }) => store.get(table, objid)!).filter(isReason);
    const venues = new Set(reasons.map(({ place }) => place as string));
    const records = changed.filter(({ table }) => table === 'TICKETCHANGE' || table === 'TICKETBAI');
    for (const id of new Set(records.map(({ table, objid }) => store.ticketOf(table, objid)))) {
        if (id && noteUnsigned(id, store) === 0) venues.add(store.venueOf('TICKET', id)!);
    }
    return venues;
}
