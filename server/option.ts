import type { Store } from './store/store';

/** The value of a venue's option, or null when it has none. */
export function optionOf(store: Store, place: string, opkey: string): string | null {
    return (store.find('PLACEOPT', { place, opkey })[0]?.value as string | undefined) ?? null;
}
