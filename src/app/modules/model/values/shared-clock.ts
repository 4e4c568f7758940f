/** A clock that is off by more than this is wrong; less may be a slow network. */
const TOLERANCE_MS = 60_000;

/** How far this device's own clock is behind the server's. */
let behind = 0;
/** What the server's clock has shown, and when that was by a clock that nobody can set; null before it has told it. */
let heard: Moment | null = null;
/** What the server's clock had shown before this page began, and when that was learnt. */
let passed: Moment = { time: 0, at: 0 };

interface Moment {
    readonly time: number;
    readonly at: number;
}

/** At least so late it is now: later, when the device has slept. */
const leastAfter = ({ time, at }: Moment): number => time + performance.now() - at;

/**
 * The time by which all devices of a venue record what they do: the server's. By a clock of its own that is an hour wrong, a
 * device would close the till without the takings of the last hour.
 */
export function sharedTime(): number {
    if (!heard) return Date.now() + leastError();
    const least = leastAfter(heard);
    const error = Date.now() + behind - least;
    // Somebody has set its clock back.
    if (error < -TOLERANCE_MS) behind = least - Date.now();
    // It was wrong and has been put right, as on a computer that starts without a battery for its clock.
    else if (error > TOLERANCE_MS && Math.abs(Date.now() - least) < TOLERANCE_MS) behind = 0;
    return Date.now() + behind;
}

/** How much later things have happened than this device's own clock said; null before the server has told its time. */
export const clockError = (): number | null => heard && behind;

/**
 * How far behind this device's own clock is for certain, before the server has told its time: one that was without a battery
 * may show yesterday, and be put right before the network is back.
 */
export function leastError(): number {
    const error = leastAfter(passed) - Date.now();
    return error > TOLERANCE_MS ? error : 0;
}

/** The server's clock has shown this time, as what is stored on the device tells. */
export function hasPassed(time: number): void {
    if (time > leastAfter(passed)) passed = { time, at: performance.now() };
}

/** What this device's own clock showed at a shared time. */
export const ownClock = (time: Date | number): Date => new Date(Number(time) - behind);

/** The server's clock showed `time` between `asked`, by this device's own clock, and now. */
export function compareClocks(time: number, asked: number): void {
    const answered = Date.now();
    const isWrong = (error: number) => time < asked + error - TOLERANCE_MS || time > answered + error + TOLERANCE_MS;
    if (isWrong(behind)) behind = isWrong(0) ? time - answered : 0;
    heard = { time, at: performance.now() };
}
