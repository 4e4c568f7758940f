/*
 * Runs UiMap against a small imitation of the map platform that records the maps and markers made.
 * The script element is really added to the head, and the test settles the load itself, by firing
 * the element's error event or calling the callback. The key is set before the test because
 * loadMaps asks for no script without one.
 */
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AppConstants } from '../../../app-constants';
import { UiMap } from './ui-map';

type Tap = (event: { latLng: { lat(): number; lng(): number } }) => void;

const maps: { options: Record<string, unknown>; center?: unknown; tap?: Tap }[] = [];
const markers: { position: unknown; icon?: string }[] = [];

const platform = {
    Map: class {
        private readonly _shown: (typeof maps)[number];
        constructor(_element: HTMLElement, options: Record<string, unknown>) {
            // The list and the map share this object, so later calls of setCenter and addListener
            // can be read from `maps`.
            maps.push((this._shown = { options }));
        }
        setCenter(center: unknown) {
            this._shown.center = center;
        }
        setZoom() {}
        addListener(_name: string, tap: Tap) {
            this._shown.tap = tap;
        }
    },
    Marker: class {
        constructor(private readonly _options: (typeof markers)[number]) {
            // Keeps the options object itself, so a later setPosition shows in the list.
            markers.push(_options);
        }
        setPosition(position: unknown) {
            this._options.position = position;
        }
    },
};

/**
 * Searched anew at each call, because a failed script leaves the head.
 */
const scripts = () => [...document.head.querySelectorAll<HTMLScriptElement>('script[src*="/maps/api/js"]')];

beforeEach(() => {
    Object.assign(AppConstants, { googleApiKey: 'the key' });
    // The loader reads the platform from this global when the callback runs.
    vi.stubGlobal('google', { maps: platform });
});
afterEach(() => {
    Object.assign(AppConstants, { googleApiKey: '' });
    vi.unstubAllGlobals();
});

async function show() {
    const fixture = TestBed.createComponent(UiMap);
    fixture.componentRef.setInput('center', { lat: 1, lng: 2 });
    fixture.componentRef.setInput('markers', [{ lat: 1, lng: 2 }]);
    await fixture.whenStable();
    return fixture;
}

it('loads the map once for all who show it, again after a failure, and follows it', async () => {
    const first = await show();
    // Fails the first load: the element has to go, and an image is shown in place of the map.
    scripts()[0].dispatchEvent(new Event('error'));
    await first.whenStable();
    expect([scripts().length, !!first.nativeElement.querySelector('img')]).toEqual([0, true]);

    const second = await show();
    // Asks while the load for `second` is still open, so one script has to serve both.
    const third = await show();
    expect(scripts().map(({ src }) => new URL(src).searchParams.get('key'))).toEqual(['the key']);
    const callback = new URL(scripts()[0].src).searchParams.get('callback')!;
    // One call settles the shared promise for both components.
    (globalThis as unknown as Record<string, () => void>)[callback]();
    // Two maps for three components: the first one's load had failed.
    await vi.waitFor(() => expect(maps.length).toBe(2));
    await third.whenStable();
    expect(third.nativeElement.querySelector('img')).toBeNull();

    const taps: unknown[] = [];
    second.componentInstance.tap.subscribe(tap => taps.push(tap));
    // The first map belongs to `second`, which began to wait first. The position comes as
    // functions and has to leave as plain numbers.
    maps[0].tap!({ latLng: { lat: () => 3, lng: () => 4 } });
    expect(taps).toEqual([{ lat: 3, lng: 4 }]);
    second.componentRef.setInput('center', { lat: 5, lng: 6 });
    second.componentRef.setInput('markers', [{ lat: 5, lng: 6 }]);
    await second.whenStable();
    // Reads the first map and the first marker, so these themselves must have moved; new ones
    // beside them would not pass.
    expect([maps[0].center, markers[0].position]).toEqual([
        { lat: 5, lng: 6 },
        { lat: 5, lng: 6 },
    ]);
});
