import { fromServerTime, toServerTime } from '@wire/time';
import { knownZone, localTime } from '../src/app/modules/model/values/local-time';
import type { Store } from './store/store';

const DEFAULT = 'Europe/Madrid';

/** The time zone of a venue, from its address. */
export function zoneOf(store: Store, place: string | null): string {
    const address = store.get('ADDRESS', store.get('PLACE', place)?.address as string);
    return knownZone(address?.timezone as string | null) ?? DEFAULT;
}

/** The server time at which a zone's clock shows this; null when it is no time. */
export function fromLocalTime(text: string, zone: string): string | null {
    const wall = fromServerTime(text)?.getTime();
    if (wall === undefined) return null;
    const offset = (at: number) => fromServerTime(localTime(at, zone))!.getTime() - at;
    // The offset holds for the wanted moment, which is known only roughly before it is applied.
    return toServerTime(wall - offset(wall - offset(wall)));
}
