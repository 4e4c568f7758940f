export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** The last Sunday of a month (0 to 11) at one in the morning, UTC: when the clocks of Europe change. */
function clockChange(year: number, month: number): number {
    const last = new Date(Date.UTC(year, month + 1, 0, 1));
    return last.getTime() - last.getUTCDay() * DAY;
}

/** How far the clocks of mainland Spain are ahead of UTC at that moment. */
function offset(at: number): number {
    const year = new Date(at).getUTCFullYear();
    return at >= clockChange(year, 2) && at < clockChange(year, 9) ? 2 * HOUR : HOUR;
}

/** The moment when a clock in Spain shows this many milliseconds after the midnight that began the day of `at`. */
export function onDayOf(at: number, sinceMidnight: number): number {
    const midnight = Math.floor((at + offset(at)) / DAY) * DAY;
    const local = midnight + sinceMidnight;
    return local - offset(local - HOUR);
}

export interface LocalTime {
    /** "YYYY-MM-DD" */
    readonly date: string;
    /** Monday is 0. */
    readonly weekday: number;
    readonly minutes: number;
}

export function localTime(at: number): LocalTime {
    const local = new Date(at + offset(at));
    return {
        date: local.toISOString().slice(0, 10),
        weekday: (local.getUTCDay() + 6) % 7,
        minutes: local.getUTCHours() * 60 + local.getUTCMinutes(),
    };
}
