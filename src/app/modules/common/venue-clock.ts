import { fromWallClock, wallClock } from '../model/values/local-time';

let zoneOf: () => string | undefined = () => undefined;

/** From now on screens go by the clock of this zone; while there is none, by that of this device. */
export function goByClockOf(zone: () => string | undefined): void {
    zoneOf = zone;
}

/** The zone of the venue on the screen, where it is known: its owner may be in another one. */
export const venueZone = (): string | undefined => zoneOf();

/** What the clock on the venue's wall shows at some moment, as if it stood in UTC. */
export const venueClock = (moment: Date): Date => wallClock(moment, zoneOf());

/** The day on which something happens at the venue, as a day of this device's calendar: at 00:00. */
export function venueDay(moment: Date): Date {
    const wall = venueClock(moment);
    return new Date(wall.getUTCFullYear(), wall.getUTCMonth(), wall.getUTCDate());
}

/** When that clock shows a time on a day of this device's calendar. */
export function venueMoment(day: Date, hours = 0, minutes = 0): Date {
    const date = [day.getFullYear(), day.getMonth(), day.getDate(), hours, minutes] as const;
    const zone = zoneOf();
    return zone ? new Date(fromWallClock(Date.UTC(...date), zone)) : new Date(...date);
}
