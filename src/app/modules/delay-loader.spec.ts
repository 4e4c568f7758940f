/*
 * Tests the batches of the loader with fake timers and a hand-made `sync` whose subjects play the
 * stages of the load. Each test makes its own loader; the shared cleanup destroys it and then
 * demands that no timer is left, so a forgotten interval fails the test.
 */
import { Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DelayLoader } from './delay-loader';

const redraw = vi.fn();
let sync: { IsStageReady: boolean; OnStageReady: Subject<void>; OnRefreshStage: Subject<number> };
let loader: DelayLoader<number>;

beforeEach(() => {
    vi.useFakeTimers();
    redraw.mockClear();
    sync = { IsStageReady: true, OnStageReady: new Subject(), OnRefreshStage: new Subject() };
});
afterEach(() => {
    loader.OnDestroy();
    expect(vi.getTimerCount()).toBe(0);
    vi.useRealTimers();
});

const items = (count: number) => Array.from({ length: count }, (_, at) => at);
const shown = (count: number) => items(count).filter(item => loader.IsLoaded(item));

it('adds a long list in batches, 5 s after the load is done', () => {
    loader = new DelayLoader('TICKETS', redraw, sync);
    loader.Load(59);
    loader.AddItems(items(60));
    expect(shown(60)).toEqual([59]);
    vi.advanceTimersByTime(4999);
    expect(shown(60)).toEqual([59]);
    // Now at 5249 ms: the start at 5000 lets the tick of that same moment load 0 to 24, and the
    // next tick is due at 5250.
    vi.advanceTimersByTime(250);
    expect(shown(60)).toEqual([...items(25), 59]);
    loader.DelItems([30]);
    vi.advanceTimersByTime(10_000);
    expect(shown(60)).toEqual(items(60).filter(item => item !== 30));
    // After the first 25, 33 entries are left without 30, which makes batches of 25 and 8: three
    // redraws in all.
    expect(redraw).toHaveBeenCalledTimes(3);
    loader.AddItems([30]);
    // The loader is still started, so one tick is enough and the 5 s don't run again.
    vi.advanceTimersByTime(250);
    expect(loader.IsLoaded(30)).toBe(true);
});

it('starts in a later load too, when the one announcement of the run is over', () => {
    sync.IsStageReady = false;
    loader = new DelayLoader('PRODUCTS', redraw, sync);
    loader.AddItems([1]);
    sync.OnRefreshStage.next(3);
    vi.advanceTimersByTime(20_000);
    expect(loader.IsLoaded(1)).toBe(false);
    sync.IsStageReady = true;
    sync.OnRefreshStage.next(7);
    vi.advanceTimersByTime(5250);
    expect(loader.IsLoaded(1)).toBe(true);
    expect(sync.OnRefreshStage.observed).toBe(false);
});

it('forgets everything when stopped, and starts again with the next entries', () => {
    loader = new DelayLoader('SELECT', redraw, sync);
    loader.AddItems([1]);
    // Comes before the start, so it has no effect and entry 1 still arrives.
    loader.Stop();
    vi.advanceTimersByTime(5250);
    expect(loader.IsLoaded(1)).toBe(true);
    loader.Stop();
    expect(loader.IsLoaded(1)).toBe(false);
    loader.AddItems([2]);
    vi.advanceTimersByTime(5250);
    expect(shown(3)).toEqual([2]);
});
