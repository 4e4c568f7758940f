import { fromServerTime, toServerTime } from '@wire/time';
import { fromWallClock, knownZone } from '../src/app/modules/model/values/local-time';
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
    return wall === undefined ? null : toServerTime(fromWallClock(wall, zone));
}
