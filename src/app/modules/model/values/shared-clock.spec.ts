/*
 * Plays a device clock against the server's with fake timers that start at noon, local time. The
 * clock module keeps its correction between calls, so each test ends by clearing it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { dayAndTime } from './local-time';
import { compareClocks, sharedTime } from './shared-clock';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const NOON = new Date(2027, 5, 15, 12).getTime();

beforeEach(() => void vi.useFakeTimers({ now: NOON }));
afterEach(() => {
    // Comparing the clock with itself brings a correction of more than a minute back to 0.
    compareClocks(Date.now(), Date.now());
    vi.useRealTimers();
});

it.each([
    ['right, though the answer took long', -2 * MINUTE, 3 * MINUTE, 0],
    ['nearly right', 20_000, 0, 0],
    ['an hour behind', HOUR, 0, HOUR],
    ['a day ahead', -24 * HOUR, 0, -24 * HOUR],
])('a device whose clock is %s counts by that of the server', (_, difference, taken, correction) => {
    // In the first row the server showed 11:58 for a question asked at 11:57 and answered at
    // 12:00. That is within the span, so nothing is corrected.
    compareClocks(NOON + difference, NOON - taken);
    expect(sharedTime() - NOON).toBe(correction);
});

it('a device whose clock was set right goes by it again, and prints what it shows', () => {
    compareClocks(NOON + HOUR, NOON);
    expect(dayAndTime(sharedTime())).toEqual({ date: '15/6/2027', time: '12:00' });
    vi.setSystemTime(NOON + HOUR);
    // At once, for the next sale may come before the server's next answer.
    expect(sharedTime()).toBe(NOON + HOUR);
    compareClocks(NOON + HOUR - 900, NOON + HOUR - 200);
    expect(sharedTime()).toBe(NOON + HOUR);
});

it('a clock that somebody sets back while there is no network dates no sale to last week', () => {
    compareClocks(NOON, NOON);
    vi.advanceTimersByTime(HOUR);
    vi.setSystemTime(NOON - 7 * 24 * HOUR);
    vi.advanceTimersByTime(MINUTE);
    // Setting the system time doesn't move performance.now(), which has counted 61 minutes since
    // the comparison.
    expect(sharedTime()).toBe(NOON + HOUR + MINUTE);
});
