/*
 * Checks how geocodeService decides that a guest is near, measures distances and asks the map
 * service for addresses and time zones. The real alertService and positionWatch run over a fake
 * device, fake dialogs and a mocked http. Tests start a check, move the device or close a dialog
 * by hand, let fake time pass with `turn`, and then compare what is open, watched and answered.
 * Each test gets a new service, while the toast and http mocks are shared and reset before it.
 */
import { Injector, runInInjectionContext } from '@angular/core';
import { of, throwError } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AppConstants } from '../../app-constants';
import { alertService } from './alert-service';
import { PositionFailure, PositionReport, devicePosition } from './device-position';
import { geocodeService } from './geocode-service';
import { httpService } from './http-service';
import { languageService } from './language-service';
import { overlayService } from './overlay-service';
import { positionWatch } from './position-watch';
import { toastService } from './toast-service';

const VENUE = { latitude: 40.4168, longitude: -3.7038 };
/**
 * Degrees of latitude in one metre: with the service's radius of 6371 km, one degree is 6371000 *
 * π / 180 = 111194.93 metres.
 */
const METRE = 1 / 111_194.93;

/** Dialogs that stay open until the test or the service closes them. */
class Dialogs {
    /**
     * Holds only dialogs that were presented and not yet closed, in the order they appeared.
     */
    readonly open: { name: string; close: (data?: unknown) => void }[] = [];

    Dialog(name: string) {
        // The promise runs its callback at once, so `settle` is set before anything can call
        // `close`.
        let settle!: (detail: { data?: unknown }) => void;
        const closed = new Promise<{ data?: unknown }>(resolve => (settle = resolve));
        const dialog = {
            name,
            close: (data?: unknown) => {
                const at = this.open.indexOf(dialog);
                // A second close finds nothing. Without the guard, `splice(-1, 1)` would take
                // another dialog off the list.
                if (at >= 0) this.open.splice(at, 1);
                settle({ data });
            },
        };
        return Promise.resolve({
            present: async () => void this.open.push(dialog),
            dismiss: async (data?: unknown) => dialog.close(data),
            onDidDismiss: () => closed,
        });
    }
}

class Device {
    readonly Available = true;
    started = 0;
    private _report: ((report: PositionReport) => void) | null = null;
    private _fail: ((failure: PositionFailure) => void) | null = null;

    /**
     * Keeps a single watcher: a new watch takes the place of the former, and the returned function
     * ends it, after which `at` and `fail` reach nobody.
     */
    Watch(report: (report: PositionReport) => void, fail: (failure: PositionFailure) => void) {
        this.started++;
        [this._report, this._fail] = [report, fail];
        return () => ([this._report, this._fail] = [null, null]);
    }
    get watched() {
        return !!this._report;
    }
    /**
     * Places the device due north of the venue, so that the distance is just `metres`. With the
     * default accuracy of 20 the guest counts as near up to 250 + 20 = 270 metres.
     */
    at(metres: number, accuracy = 20) {
        const latitude = VENUE.latitude + metres * METRE;
        this._report?.({ coords: { latitude, longitude: VENUE.longitude, accuracy } });
    }
    fail(code: number) {
        this._fail?.({ code, message: 'why' });
    }
    /**
     * Must return a promise, because the service's constructor calls `catch` on the result.
     */
    AskPermissions = () => Promise.resolve();
}

let device: Device;
let dialogs: Dialogs;
let geocode: geocodeService;
const toast = { ShowAlert: vi.fn() };
const http = { get: vi.fn() };

beforeEach(() => {
    vi.useFakeTimers();
    toast.ShowAlert.mockClear();
    http.get.mockReset();
    device = new Device();
    dialogs = new Dialogs();
    const language = { tr: (key: string, values: unknown[] = []) => [key, ...values].join(' ') };
    const injector = Injector.create({
        providers: [
            { provide: alertService, useClass: alertService, deps: [] },
            { provide: devicePosition, useValue: device },
            { provide: positionWatch, useClass: positionWatch, deps: [] },
            { provide: httpService, useValue: http },
            { provide: languageService, useValue: language },
            { provide: overlayService, useValue: dialogs },
            { provide: toastService, useValue: toast },
        ],
    });
    // The service's fields call `inject`, which works only inside an injection context.
    geocode = runInInjectionContext(injector, () => new geocodeService());
});
afterEach(() => vi.useRealTimers());

/**
 * Outlasts the 100 ms that the service waits after the permission dialog has closed, and lets
 * settled promises run on.
 */
const turn = () => vi.advanceTimersByTimeAsync(200);
const shown = () => dialogs.open.map(({ name }) => name);

/** What a check has answered so far. */
function follow(check: Promise<boolean>): { answer?: boolean } {
    const state: { answer?: boolean } = {};
    void check.then(answer => (state.answer = answer));
    return state;
}

/** The guest has allowed the position once, and nothing is being watched. */
async function granted(): Promise<void> {
    const start = geocode.StartWatch();
    // Has to follow `StartWatch`, since the device drops a position that nobody watches. `granted`
    // outlives `ClearWatch`, so later checks skip the explanation.
    device.at(0);
    await start;
    geocode.ClearWatch();
}

describe('the check that a guest is at the venue', () => {
    it('explains itself once, waits for the first position and lets the near ones pass', async () => {
        // Both calls find no permission and share one `_permission`, hence one dialog. The watch
        // must not start before that is closed.
        const checks = [follow(geocode.NearBy(VENUE)), follow(geocode.NearBy(VENUE))];
        await turn();
        expect([shown(), device.started]).toEqual([['modal-alert'], 0]);
        dialogs.open[0].close();
        await turn();
        // Comes while the watch is running without a position, so it neither opens the explanation
        // again nor starts a second watch.
        checks.push(follow(geocode.NearBy(VENUE)));
        await turn();
        expect([shown(), device.started]).toEqual([[], 1]);
        expect(checks).toEqual([{}, {}, {}]);
        // Just on the limit: 270 <= 250 + 20. One metre more would open the far-away dialog.
        device.at(270);
        await turn();
        expect(checks).toEqual([{ answer: true }, { answer: true }, { answer: true }]);
    });

    it('keeps one dialog open for all who are too far away', async () => {
        await granted();
        const checks = [follow(geocode.NearBy(VENUE)), follow(geocode.NearBy(VENUE))];
        // `NearBy` has started the watch before its first await, so this position arrives. It is
        // too far even with its poorer accuracy: 300 > 250 + 40.
        device.at(300, 40);
        await turn();
        // Joins late, while the dialog is already open, and must get the same `_away` promise
        // instead of a second dialog.
        checks.push(follow(geocode.WaitForNear(VENUE)));
        await turn();
        expect(shown()).toEqual(['modal-away']);
        dialogs.open[0].close(true);
        await turn();
        expect(checks).toEqual([{ answer: true }, { answer: true }, { answer: true }]);

        // The former dialog's end has cleared `_away`, so a new one opens. Closing it without data
        // counts as a refusal, because only `true` passes.
        const refused = follow(geocode.NearBy(VENUE));
        await turn();
        dialogs.open[0].close();
        await turn();
        expect(refused).toEqual({ answer: false });
    });

    // Each case stops `NearBy` at a different await: the explanation, the first position, or the
    // far-away dialog, which 900 metres bring up.
    it.each([
        ['the permission', async () => undefined],
        ['the first position', granted],
        [
            'the guest to come near',
            async () => {
                await granted();
                void geocode.StartWatch();
                device.at(900);
            },
        ],
    ])('lets everybody go when it is switched off while waiting for %s', async (_what, prepare) => {
        await prepare();
        const check = follow(geocode.NearBy(VENUE));
        await turn();
        expect(check).toEqual({});
        // A missing centre switches the check off: it raises `_round`, stops the watch and closes
        // both kinds of dialog. The pending check then answers true rather than false.
        expect(await geocode.NearBy(null)).toBe(true);
        await turn();
        expect([check, shown(), device.watched]).toEqual([{ answer: true }, [], false]);
    });

    it('answers after a restart although the device stands still', async () => {
        await granted();
        const first = geocode.StartWatch();
        device.at(0);
        // The failure follows the first position, so the start that was waiting has already
        // succeeded and stays true.
        device.fail(1);
        expect(await first).toBe(true);
        const check = follow(geocode.NearBy(VENUE));
        // Reports the same place as before the restart. If only a changed position counted, the
        // check would wait for good.
        device.at(0);
        await turn();
        expect(check).toEqual({ answer: true });
    });

    it('takes a late position as no news, and its loss as the end', async () => {
        await granted();
        const check = follow(geocode.NearBy(VENUE));
        device.at(900);
        await turn();
        device.fail(3);
        device.fail(2);
        // A position soon after the loss cancels it. At 800 metres the guest is still away, so the
        // same dialog stays open and the check stays pending.
        device.at(800);
        await vi.advanceTimersByTimeAsync(2000);
        expect([check, shown(), device.watched]).toEqual([{}, ['modal-away'], true]);
        // This time no position follows. The watch gives up, and its failure closes the dialog
        // with false; the earlier failures must not have shown a message of their own.
        device.fail(2);
        await vi.advanceTimersByTimeAsync(2000);
        expect([check, shown(), device.watched]).toEqual([{ answer: false }, [], false]);
        expect(toast.ShowAlert).toHaveBeenCalledExactlyOnceWith('danger', '@geolocation_unavailable');
    });

    // Zero for both coordinates counts as no place, and `IsValid: false` overrules coordinates
    // that are otherwise good. The answer is true without any watch.
    it.each([null, { latitude: 0, longitude: 0 }, { ...VENUE, IsValid: false }])(
        'is off at a venue without a place: %j',
        async center => expect(await geocode.NearBy(center)).toBe(true),
    );
});

it('measures along the surface of the earth, and announces only new positions', async () => {
    const changed = vi.fn();
    geocode.OnPositionChanged.subscribe(changed);
    // Before the first report the position is 0, 0, so this is one degree along the equator:
    // 111194.93 metres, rounded.
    expect(geocode.DistanceTo({ latitude: 0, longitude: 1 })).toBe(111_195);
    void geocode.StartWatch();
    device.at(0);
    device.at(0);
    // The points differ by 0.0032 degrees of latitude: 0.0032 * 111194.93 = 355.8, rounded to 356.
    expect(geocode.DistanceTo({ latitude: 40.42, longitude: -3.7038 })).toBe(356);
    expect(changed).toHaveBeenCalledOnce();
    geocode.ClearWatch();
    // Stopping forgets the place and its accuracy but not the permission.
    expect(geocode.CurrentPosition).toEqual({ granted: true, latitude: 0, longitude: 0, accuracy: 0 });
});

it('takes an address as it was typed where there is no map service', async () => {
    const found = geocode.ResolveAddress('Carrer Major, 3, 08870 Sitges');
    // Fake time stands still unless it is moved, so a delay inside the request would otherwise
    // never end.
    await turn();
    expect(await found).toMatchObject({
        formatted: 'Carrer Major, 3, 08870 Sitges, Barcelona, España',
        location: null,
    });
    expect(http.get).not.toHaveBeenCalled();
});

describe('the map service', () => {
    beforeEach(() => void Object.assign(AppConstants, { googleApiKey: 'the key' }));
    // AppConstants is shared by the whole file, so the key must not stay set for tests outside
    // this group.
    afterEach(() => void Object.assign(AppConstants, { googleApiKey: '' }));

    const component = (long_name: string, ...types: string[]) => ({ long_name, types });
    // The latitude is text on purpose and must come out as a number. 'Centro' carries the type
    // locality too, yet 'Madrid' is expected there, and it fills `level2` as well. No component
    // gives `level1`, which stays empty.
    const found = {
        status: 'OK',
        results: [
            {
                formatted_address: 'Calle Mayor 1, Madrid',
                geometry: { location: { lat: '40.4', lng: -3.7 } },
                address_components: [
                    component('1', 'street_number'),
                    component('Calle Mayor', 'route'),
                    component('Centro', 'sublocality', 'locality'),
                    component('Madrid', 'locality', 'administrative_area_level_2'),
                    component('28013', 'postal_code'),
                ],
            },
        ],
    };

    it('reads an address, asks once for it, and gives everybody a copy', async () => {
        http.get.mockReturnValue(of(found));
        const address = await geocode.ResolveAddress('Calle Mayor & 1');
        // The "&" has to travel as %26, or it would end the address parameter. The false keeps
        // credentials from being sent along.
        expect(http.get).toHaveBeenCalledWith(expect.stringContaining('address=Calle%20Mayor%20%26%201'), false);
        expect(address).toEqual({
            formatted: 'Calle Mayor 1, Madrid',
            location: { lat: 40.4, lng: -3.7 },
            number: '1',
            street: { route: 'Calle Mayor', locality: 'Madrid' },
            postal_code: '28013',
            area: { level1: '', level2: 'Madrid' },
            timezone: 'UTC',
        });
        // Changes the caller's copy. The second answer must still say UTC, which proves that the
        // kept address was not handed out itself.
        if (address) address.timezone = 'Europe/Madrid';
        const again = geocode.ResolveAddress('Calle Mayor & 1');
        await turn();
        expect(await again).toMatchObject({ timezone: 'UTC' });
        expect(http.get).toHaveBeenCalledOnce();
    });

    // After the answer come the results of `RequestAddress` and `ResolveAddress`, then the
    // messages. For a text, null means that the service answered without an address, false that
    // the request failed. A status of 0 shows no message.
    it.each([
        ['nothing found', () => of({ status: 'ZERO_RESULTS', results: [] }), null, null, []],
        [
            'a refusal',
            () => of({ status: 'REQUEST_DENIED', error_message: 'no key' }),
            null,
            null,
            ['@gmaps_request_error REQUEST_DENIED no key'],
        ],
        ['a failure', () => throwError(() => ({ status: 500 })), null, false, ['@http_request_error 500']],
        ['no network', () => throwError(() => ({ status: 0 })), null, false, []],
    ])('tells %s', async (_case, answer, atPosition, ofText, messages) => {
        http.get.mockImplementation(answer);
        expect(await geocode.RequestAddress(40.4, -3.7)).toBe(atPosition);
        expect(await geocode.ResolveAddress('nowhere')).toBe(ofText);
        expect(await geocode.RequestTimezne(40.4, -3.7)).toBe('UTC');
        // Compared as sets, because several requests fail in the same way and may repeat a
        // message.
        expect(new Set(toast.ShowAlert.mock.calls.map(([, text]) => text))).toEqual(new Set(messages));
    });

    it('asks once for the time zone of a neighbourhood', async () => {
        http.get.mockReturnValue(of({ timeZoneId: 'Europe/Madrid' }));
        expect(await geocode.RequestTimezne(40.41678, -3.70379)).toBe('Europe/Madrid');
        expect(http.get.mock.calls[0][0]).toContain('location=40.4168,-3.7038&timestamp=');
        // Both latitudes round to 40.4168 at four decimals, so the second call finds the first
        // one's answer.
        const again = geocode.RequestTimezne(40.41681, -3.70379);
        await turn();
        expect(await again).toBe('Europe/Madrid');
        expect(http.get).toHaveBeenCalledOnce();
    });
});
