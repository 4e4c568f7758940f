import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { insist } from './insist';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
});

it('asks for a part until the network brings it', async () => {
    const load = vi.fn(async () => 'screen');
    for (let lost = 0; lost < 9; lost++)
        load.mockImplementationOnce(() => Promise.reject(new TypeError('Failed to fetch')));
    const loaded = insist(load);
    await vi.advanceTimersByTimeAsync(60_000);
    expect([await loaded, load.mock.calls.length]).toEqual(['screen', 10]);
});

it('gives up a part that fails by itself', async () => {
    const broken = new Error('no such thing');
    const load = vi.fn(() => Promise.reject(broken));
    const loaded = expect(insist(load)).rejects.toBe(broken);
    await vi.advanceTimersByTimeAsync(60_000);
    await loaded;
    expect(load).toHaveBeenCalledTimes(2);
});

it.each([
    [404, 1],
    [200, 0],
])('starts the page anew when the server answers %i for its version', async (status, times) => {
    const reload = vi.fn();
    vi.stubGlobal('location', { reload });
    vi.stubGlobal('document', { querySelector: () => ({ src: 'http://bar.example/main-OLD.js' }) });
    vi.stubGlobal('fetch', async () => ({ status }));
    void insist(() => Promise.reject(new TypeError('Failed to fetch')));
    await vi.advanceTimersByTimeAsync(20_000);
    expect(reload).toHaveBeenCalledTimes(times);
});
