/*
 * Runs a MainClock on fake timers and counts its four ticks while sources hold and release the
 * refresh tick and after the system time jumps. The fake timers must come before the clock, which
 * starts its interval on construction.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MainClock } from './main-clock';

let clock: MainClock;
let ticks: Record<'refresh' | 'second' | 'ten' | 'minute', number>;

beforeEach(() => {
    vi.useFakeTimers();
    clock = new MainClock();
    ticks = { refresh: 0, second: 0, ten: 0, minute: 0 };
    clock.OnRefreshTick.subscribe(() => ticks.refresh++);
    clock.OnOneSecondTick.subscribe(() => ticks.second++);
    clock.OnTenSecondTick.subscribe(() => ticks.ten++);
    clock.OnOneMinuteTick.subscribe(() => ticks.minute++);
});

afterEach(() => {
    clock.OnDestroy();
    vi.useRealTimers();
});

it('keeps the time, whatever bulk work does to the refresh tick', () => {
    for (let second = 0; second < 60; second++) {
        clock.ClockEnable('queue', false);
        clock.ClockEnable('queue', true);
        vi.advanceTimersByTime(1000);
    }
    // Each of the 60 passes gives one refresh on release and four from the 250 ms timer.
    expect(ticks).toEqual({ refresh: 60 + 240, second: 60, ten: 6, minute: 1 });
});

it('a device that wakes hears of the new minute at once', () => {
    vi.setSystemTime(Date.now() + 3 * 3_600_000);
    vi.advanceTimersByTime(250);
    expect(ticks).toEqual({ refresh: 1, second: 1, ten: 1, minute: 1 });
    vi.advanceTimersByTime(59_000);
    // The minute counts from the waking tick, and 59,000 ms is still short of the 59,875 ms at
    // which the next is due.
    expect(ticks.minute).toBe(1);
});

it('refreshes once when the last source lets go, and not for one that held nothing', () => {
    clock.ClockEnable('queue', false);
    clock.ClockEnable('queue', false);
    clock.ClockEnable('catalog', false);
    vi.advanceTimersByTime(1000);
    clock.ClockEnable('queue', true);
    expect([clock.Enable, ticks.refresh]).toEqual([false, 0]);
    clock.ClockEnable('catalog', true);
    clock.ClockEnable('catalog', true);
    // The second release finds no such source to remove, so it adds no refresh.
    expect([clock.Enable, ticks.refresh]).toEqual([true, 1]);
});
