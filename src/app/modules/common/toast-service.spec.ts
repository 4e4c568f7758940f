/*
 * Tests the life of the wait overlay on fake timers, against an overlay service that only records
 * what is open. Presenting adds the message to `open` and dismissing takes an entry out, so its
 * length tells how many overlays are on screen. The asynchronous timer calls also let the promises
 * between opening, presenting and dismissing settle.
 */
import { Injector, runInInjectionContext } from '@angular/core';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { languageService } from './language-service';
import { overlayService } from './overlay-service';
import { toastService } from './toast-service';

let open: string[];
let toast: toastService;

beforeEach(() => {
    vi.useFakeTimers();
    open = [];
    const Loading = async ({ message }: { message: string }) => {
        const overlay = {
            message,
            present: async () => void open.push(overlay.message),
            dismiss: async () => void open.splice(open.indexOf(overlay.message), 1),
        };
        return overlay;
    };
    // `tr` returns the key itself, so the expectations can name keys in place of texts.
    const injector = Injector.create({
        providers: [
            { provide: overlayService, useValue: { Loading } },
            { provide: languageService, useValue: { tr: (key: string) => key } },
        ],
    });
    toast = runInInjectionContext(injector, () => new toastService());
});
afterEach(() => vi.useRealTimers());

it('shows one wait overlay, and takes it away half a second after the end', async () => {
    toast.ShowWait();
    toast.ShowWait('@sending_wait');
    await vi.advanceTimersByTimeAsync(100);
    // The second call finds an overlay that isn't closing, so its key is ignored.
    expect(open).toEqual(['@loading_wait']);
    toast.HideWait();
    await vi.advanceTimersByTimeAsync(499);
    expect(open).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(1);
    expect(open).toEqual([]);
});

it('covers a second operation that follows at once', async () => {
    toast.ShowWait();
    await vi.advanceTimersByTimeAsync(4000);
    toast.HideWait();
    // This cancels the pending close and starts a new lifetime of 60 seconds. Were the first one
    // still running, the overlay would go a second later.
    toast.ShowWait('@sending_wait', 60_000);
    await vi.advanceTimersByTimeAsync(59_000);
    expect(open).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(1000);
    expect(open).toEqual([]);
});

it('shows a new overlay after one that ended by itself', async () => {
    toast.ShowWait();
    await vi.advanceTimersByTimeAsync(5000);
    expect(open).toEqual([]);
    toast.ShowWait();
    // Zero milliseconds are enough: the overlay opens in promise callbacks, without a timer.
    await vi.advanceTimersByTimeAsync(0);
    expect(open).toHaveLength(1);
});

it('takes away an overlay whose end came before it was shown', async () => {
    toast.ShowWait();
    // The overlay is still a pending promise here; the close is chained to it and therefore finds
    // it presented.
    toast.HideWait();
    await vi.advanceTimersByTimeAsync(500);
    expect(open).toEqual([]);
    await vi.advanceTimersByTimeAsync(5000);
    expect(open).toEqual([]);
});
