/*
 * Compares what each venue touched by a batch of changes said of itself before and after it, and
 * adds the former data to a list in the venue's options when they differ. The store must already
 * hold the changed rows: the new state is read from there, the former one from each change's
 * `before`.
 */
import { FORMER_ISSUERS, type FormerIssuer, type Issuer } from '@wire/issuer';
import { toServerTime } from '@wire/time';
import { optionOf, optionRow } from '../option';
import { hasSold } from '../store/last-change';
import type { Row, Store } from '../store/store';
import type { Changed } from './books';

const PRINTS_LOGO = 'optionPrintLogo';

/** Reads a row as it was at one moment. */
type Read = (row: Row | null) => Row | null;

/** Keeps what the papers of a venue have said of it until these changes: they are printed again as they were. */
export function keepIssuers(changed: readonly Changed[], store: Store): void {
    // When a row changes twice in one batch, its first `before` counts, as that is the state from
    // which the batch started.
    const before = new Map<string, Row | null>();
    const venues = new Set<string>();
    for (const change of changed) {
        const concerned = venuesOf(change, store);
        const key = change.table + change.objid;
        if (concerned.length && !before.has(key)) before.set(key, change.before ?? null);
        for (const venue of concerned) venues.add(venue);
    }
    const earlier: Read = row => (row && before.has(row.table + row.objid) ? before.get(row.table + row.objid)! : row);
    for (const venue of venues) {
        const former = issuerOf(venue, earlier, store);
        // Comparing text works because `issuerOf` builds both objects with the same order of keys.
        // A new venue has no former data and is passed over.
        const isSame = JSON.stringify(former) === JSON.stringify(issuerOf(venue, row => row, store));
        if (former && !isSame) keep(venue, former, store);
    }
}

/** The venues on whose papers a row may stand. */
function venuesOf({ table, objid }: Changed, store: Store): readonly string[] {
    if (table === 'PLACE') return [objid];
    // Other options don't concern the papers, and neither does the list that `keep` writes.
    if (table === 'PLACEOPT') {
        const option = store.get(table, objid);
        return option?.opkey === PRINTS_LOGO ? [option.place as string] : [];
    }
    if (table !== 'ADDRESS') return [];
    const places = ['address', 'fiscal'].flatMap(by => store.find('PLACE', { [by]: objid }));
    return places.map(place => place.objid);
}

function issuerOf(venue: string, read: Read, store: Store): Issuer | null {
    const place = read(store.get('PLACE', venue)) as Record<string, string | null> | null;
    if (!place) return null;
    const option = optionRow(store, venue, PRINTS_LOGO);
    // The id comes from the place as `read` gives it, so a venue that moved to another address row
    // still yields its former address.
    const addressOf = (id: string | null) => (read(store.get('ADDRESS', id))?.formatted as string | undefined) ?? null;
    const { name, business, taxid, phone, logo } = place;
    return {
        name,
        business,
        taxid,
        phone,
        address: addressOf(place.address),
        fiscal: addressOf(place.fiscal),
        logo: read(option)?.value === '1' ? logo : null,
    };
}

function keep(place: string, issuer: Issuer, store: Store): void {
    const list = JSON.parse(optionOf(store, place, FORMER_ISSUERS) ?? '[]') as FormerIssuer[];
    // Whoever sets up a venue changes its data many times before anything is sold.
    if (!hasSold(store, place, list.at(-1)?.until ?? '')) return;
    // New entries go to the end, since the check above takes the last one's `until` as the latest.
    const value = JSON.stringify([...list, { until: toServerTime(Date.now()), ...issuer }]);
    const option = optionRow(store, place, FORMER_ISSUERS);
    if (option) store.update('PLACEOPT', option.objid, { value });
    else store.insert('PLACEOPT', { place, opkey: FORMER_ISSUERS, value });
}
