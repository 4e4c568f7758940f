import type { VenueOption } from '@wire/options';
import type { Row, Store } from './store/store';

export const optionRow = (store: Store, place: string, opkey: VenueOption): Row | null =>
    store.find('PLACEOPT', { place, opkey })[0] ?? null;

/** The value of a venue's option, or null when it has none. */
export function optionOf(store: Store, place: string, opkey: VenueOption): string | null {
    return (optionRow(store, place, opkey)?.value as string | undefined) ?? null;
}

/** Whether a venue takes orders of people who are not there. */
export const takesDeliveries = (store: Store, place: string): boolean =>
    optionOf(store, place, 'optionDelivery') === '1';
