import type { Store } from './store/store';

/** The value of a venue's option, or null when it has none. */
export function optionOf(store: Store, place: string, opkey: string): string | null {
    return (store.find('PLACEOPT', { place, opkey })[0]?.value as string | undefined) ?? null;
}

/** Whether a venue takes orders of people who are not there. No screen switches it on yet. */
export const takesDeliveries = (store: Store, place: string): boolean =>
    optionOf(store, place, 'optionDelivery') === '1';
