import { ownClock, sharedTime } from './shared-clock';

/** Stands in addresses whose zone nobody could find out. */
const UNKNOWN = 'UTC';

const clocks = new Map<string, Intl.DateTimeFormat>();

// Swedish writes dates the way server times do.
const newClock = (timeZone: string) =>
    new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'medium' });

/** By the clock of this device. A formatter would have to be made anew each time, as the device may travel. */
function ownTime(moment: Date | number): string {
    const shifted = ownClock(moment);
    shifted.setTime(shifted.getTime() - shifted.getTimezoneOffset() * 60_000);
    return shifted.toISOString().slice(0, 19).replace('T', ' ');
}

function clockOf(timeZone: string): Intl.DateTimeFormat {
    let clock = clocks.get(timeZone);
    if (!clock) clocks.set(timeZone, (clock = newClock(timeZone)));
    return clock;
}

/** The zone that an address names; none where nobody could find it out, or nobody here knows it. */
export function knownZone(timeZone: string | null | undefined): string | undefined {
    if (!timeZone || timeZone === UNKNOWN) return undefined;
    try {
        clockOf(timeZone);
        return timeZone;
    } catch (error) {
        if (error instanceof RangeError) return undefined;
        throw error;
    }
}

/** The wall clock of a zone at some moment, "2026-12-31 23:59:00"; without a zone that of this device. */
export function localTime(moment: Date | number, timeZone?: string): string {
    return timeZone ? clockOf(timeZone).format(moment) : ownTime(moment);
}

/** What the clock of a zone shows at some moment, as if it stood in UTC; without a zone that of this device. */
export function wallClock(moment: Date, timeZone?: string): Date {
    // Asked for every offer whenever a ticket changes: a zone's own clock is slow.
    if (!timeZone) return new Date(moment.getTime() - moment.getTimezoneOffset() * 60_000);
    return new Date(`${localTime(moment, timeZone).replace(' ', 'T')}Z`);
}

/** When the clock of a zone shows this, given as if it stood in UTC. */
export function fromWallClock(wall: number, timeZone: string): number {
    const offset = (at: number) => wallClock(new Date(at), timeZone).getTime() - at;
    // The offset holds for the wanted moment, which is known only roughly before it is applied.
    return wall - offset(wall - offset(wall));
}

/** A moment as it is printed: "5/3/2026" and "09:05". */
export function dayAndTime(moment: Date | number, timeZone?: string): { date: string; time: string } {
    const [day, time] = localTime(moment, timeZone).split(' ');
    return { date: day.split('-').map(Number).reverse().join('/'), time: time.slice(0, 5) };
}

/** When a document was issued, as it writes it: "31-12-2026" and "23:59:00". */
export function issueTime(moment: Date | null, timeZone?: string): [day: string, time: string] {
    const [day, time] = localTime(moment ?? sharedTime(), timeZone).split(' ');
    return [day.split('-').reverse().join('-'), time];
}
