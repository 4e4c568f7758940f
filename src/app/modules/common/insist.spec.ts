/*
 * Runs `insist` on a faked clock with loads that fail in different ways, moving 60 seconds on so
 * that its waits pass at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { OUTDATED, insist } from './insist';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
});

it('asks for a part until the network brings it', async () => {
    const load = vi.fn(async () => 'texts');
    // Each loss is a new error object, as the same one twice would end the attempts. The nine
    // waits add up to 26.2 seconds, within the 60.
    for (let lost = 0; lost < 9; lost++)
        load.mockImplementationOnce(() => Promise.reject(new TypeError('Failed to fetch')));
    const loaded = insist(load);
    await vi.advanceTimersByTimeAsync(60_000);
    expect([await loaded, load.mock.calls.length]).toEqual(['texts', 10]);
});

it('gives up a part that fails by itself', async () => {
    const broken = new Error('no such thing');
    const load = vi.fn(() => Promise.reject(broken));
    // The expectation is attached before the clock moves, or the rejection would count as
    // unhandled.
    const loaded = expect(insist(load)).rejects.toBe(broken);
    await vi.advanceTimersByTimeAsync(60_000);
    await loaded;
    expect(load).toHaveBeenCalledTimes(2);
});

it.each([
    ['Failed to fetch dynamically imported module: http://bar.example/chunk-A.js', 1],
    ['Failed to fetch', 0],
])('says once that the page is outdated where a browser remembers a failure: "%s"', async (message, times) => {
    const dispatchEvent = vi.fn();
    vi.stubGlobal('dispatchEvent', dispatchEvent);
    // New errors each time keep this promise pending for good, so it is not awaited.
    void insist(() => Promise.reject(new TypeError(message)));
    await vi.advanceTimersByTimeAsync(60_000);
    expect(dispatchEvent.mock.calls.map(([{ type }]) => type)).toEqual(Array(times).fill(OUTDATED));
});
