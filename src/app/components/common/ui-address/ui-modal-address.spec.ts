/*
 * Runs the address dialog against a faked geocoding service, an offline network and a toast that
 * only collects its alerts, and checks which record the dialog closes with. `open` builds the
 * dialog and returns the helpers for typing, waiting and accepting; the mocks and `messages` are
 * shared by the tests and set anew before each one. Time is faked, so nothing that the dialog
 * delays happens until a test moves the clock. The last group swaps the map service for the real
 * text parser, `readAddress`.
 */
import { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { geocodeService } from '../../../modules/common/geocode-service';
import { httpService } from '../../../modules/common/http-service';
import { GeocodedAddress } from '../../../modules/common/map-requests';
import { toastService } from '../../../modules/common/toast-service';
import { readAddress } from '../../../modules/common/typed-address';
import { AddressValue, newAddress } from './address-value';
import { UiModalAddress } from './ui-modal-address';

/**
 * Its zone is "UTC", which the dialog doesn't take as an answer, so a zone in a record must come
 * from RequestTimezne or from what was stored.
 */
const found: GeocodedAddress = {
    formatted: 'Calle Mayor 5, 28013 Madrid',
    location: { lat: 40.4, lng: -3.7 },
    number: '5',
    street: { route: 'Calle Mayor', locality: 'Madrid' },
    postal_code: '28013',
    area: { level1: 'Comunidad de Madrid', level2: 'Madrid' },
    timezone: 'UTC',
};
/**
 * Without an `address` part the dialog looks the text up again when it opens. The point lies a
 * little off the one in `found` (40.41 against 40.4), which shows whether the stored place was
 * kept.
 */
const stored: AddressValue = {
    formatted: found.formatted,
    door: '2º B',
    latitude: 40.41,
    longitude: -3.71,
    accuracy: 10,
    timezone: 'Europe/Madrid',
};

const geocode = {
    CanGeolocate: true,
    OnPositionChanged: new Subject<void>(),
    HasMaps: true,
    ResolveAddress: vi.fn(),
    RequestAddress: vi.fn(),
    RequestTimezne: vi.fn(),
    GetCurrentPosition: vi.fn(),
};
/**
 * Emptied through its length and never replaced, because the toast of each test pushes into this
 * same array.
 */
const messages: string[] = [];

beforeEach(() => {
    vi.useFakeTimers();
    messages.length = 0;
    geocode.HasMaps = true;
    // mockReset drops what an earlier test configured. GetCurrentPosition isn't reset here, so a
    // test that locates the device sets its own answer first.
    geocode.ResolveAddress.mockReset().mockResolvedValue(found);
    geocode.RequestAddress.mockReset().mockResolvedValue(found);
    geocode.RequestTimezne.mockReset().mockResolvedValue('Atlantic/Canary');
    // The dialog injects its services while it is created, so the overrides must be in place
    // before `open`.
    TestBed.overrideProvider(geocodeService, { useValue: geocode });
    const toast = { ShowWait() {}, HideWait() {}, ShowAlert: (_colour: string, text: string) => messages.push(text) };
    TestBed.overrideProvider(httpService, { useValue: { IsOnline: false } });
    TestBed.overrideProvider(toastService, { useValue: toast });
});
afterEach(() => vi.useRealTimers());

async function open(value: AddressValue | null) {
    const fixture = TestBed.createComponent(UiModalAddress as Type<UiModalAddress>);
    const dialog = fixture.componentInstance;
    const answers: (AddressValue | null)[] = [];
    dialog.value = value;
    // What the dialog closes with lands in `answers`, without a real modal around it.
    Object.assign(dialog, { modal: { dismiss: (answer: AddressValue | null) => answers.push(answer) } });
    const settle = async () => {
        // 200 ms is more than the 100 ms after which a found address counts as valid. The second
        // round lets the fields report what the first one has rendered.
        await vi.advanceTimersByTimeAsync(200);
        fixture.detectChanges();
        await vi.advanceTimersByTimeAsync(200);
    };
    // The first change detection runs ngOnInit, so `value` has to be set before it.
    fixture.detectChanges();
    await settle();
    const type = (text: Partial<typeof dialog.AddressForm.value>) => dialog.AddressForm.patchValue(text);
    const accept = async () => {
        await dialog.AcceptModal();
        return answers.at(-1);
    };
    return { fixture, dialog, settle, type, accept, answers };
}

it('a typed address is only the question: the record holds what was found', async () => {
    const { dialog, settle, type, accept } = await open(null);
    type({ address: 'mayor', locality: 'madrid', door: '3' });
    await dialog.onValidate();
    // The empty middle part is the number, which nobody typed.
    expect(geocode.ResolveAddress).toHaveBeenCalledWith('mayor, , madrid');
    // The fields were only just filled; the address becomes valid 100 ms later, within `settle`.
    expect(dialog.acceptable).toBe(false);
    await settle();
    expect(dialog.acceptable).toBe(true);
    expect(await accept()).toEqual({
        formatted: found.formatted,
        address: 'Calle Mayor',
        number: '5',
        door: '3',
        locality: '28013 Madrid, Madrid, Comunidad de Madrid',
        latitude: 40.4,
        longitude: -3.7,
        accuracy: 25,
        timezone: 'Atlantic/Canary',
    });
});

it('another door keeps an address valid, another number does not', async () => {
    const { dialog, settle, type } = await open(stored);
    // Opening asked once, to find the parts of the stored text. Nothing has been changed since, so
    // there is nothing to accept yet.
    expect([geocode.ResolveAddress.mock.calls.length, dialog.acceptable]).toEqual([1, false]);
    type({ door: '4' });
    await settle();
    expect(dialog.acceptable).toBe(true);
    // The door isn't compared with the found address, but the number is: 7 against the 5 that was
    // found takes the validity away.
    type({ number: '7' });
    await settle();
    expect(dialog.acceptable).toBe(false);
});

it('a corrected point can be accepted, and a failed look-up keeps the time zone', async () => {
    // "UTC" stands for a failed look-up here; the stored zone must survive it.
    geocode.RequestTimezne.mockResolvedValue('UTC');
    const { dialog, accept } = await open(stored);
    dialog.onMapClick({ lat: 40.5, lng: -3.6 });
    expect(dialog.acceptable).toBe(true);
    const corrected = { latitude: 40.5, longitude: -3.6, accuracy: 10, timezone: 'Europe/Madrid', door: '2º B' };
    expect(await accept()).toMatchObject(corrected);
    // The dialog works on a copy, so the value that its caller passed in keeps its point.
    expect(stored.latitude).toBe(40.41);
});

it('the record waits for its time zone, but not for ever', async () => {
    let answer!: (zone: string) => void;
    // The promise is made at once, so `answer` is set before the dialog opens, and the look-up
    // stays open until the test calls it.
    geocode.RequestTimezne.mockReturnValue(new Promise(resolve => (answer = resolve)));
    const first = await open(stored);
    // Not awaited yet: accepting hangs on the zone, which is only answered on the next line.
    const accepted = first.accept();
    answer('Europe/Lisbon');
    expect((await accepted)?.timezone).toBe('Europe/Lisbon');

    geocode.RequestTimezne.mockReturnValue(new Promise(() => undefined));
    const second = await open(stored);
    // Awaiting this would block the test, since the faked clock stands still. The 5000 ms below go
    // past the dialog's limit of 3000 ms, and it closes with the zone it already had.
    void second.accept();
    await vi.advanceTimersByTimeAsync(5000);
    expect(second.answers[0]?.timezone).toBe('Europe/Madrid');
});

it('tells an address that does not exist from a network that does not answer', async () => {
    const { dialog, type } = await open(null);
    type({ address: 'x', locality: 'y' });
    // Null means that no such address exists, false that no answer came. The second alert also
    // needs IsOnline to be false.
    geocode.ResolveAddress.mockResolvedValue(null);
    await dialog.onValidate();
    geocode.ResolveAddress.mockResolvedValue(false);
    await dialog.onValidate();
    expect(messages).toEqual(['No hay coincidencias', 'SIN CONEXIÓN']);
});

it('the device position finds an address, with its own accuracy', async () => {
    const { dialog, settle, accept } = await open(null);
    const coords = { latitude: 1, longitude: 2, accuracy: 18 };
    geocode.GetCurrentPosition.mockImplementation(resolve => resolve({ coords }));
    await dialog.onLocate();
    await settle();
    // The accuracy is the device's, but the point is that of the address found there, not the 1
    // and 2 that were measured.
    expect(await accept()).toMatchObject({ accuracy: 18, latitude: 40.4, longitude: -3.7 });
    geocode.GetCurrentPosition.mockImplementation((_, reject) => reject({ message: 'denied', code: 1 }));
    await dialog.onLocate();
    expect(messages).toEqual(['Error en geolocalización: denied. Codigo 1']);
});

describe('without a map service', () => {
    const fix = (latitude: number, longitude: number, accuracy: number) =>
        geocode.GetCurrentPosition.mockImplementation(resolve =>
            resolve({ coords: { latitude, longitude, accuracy } }),
        );
    const sitges = { address: 'Carrer Major', number: '3', locality: '08870 Sitges' };

    // Runs after the outer beforeEach, which would otherwise put the map service and the fixed
    // answer back.
    beforeEach(() => {
        geocode.HasMaps = false;
        geocode.ResolveAddress.mockImplementation(async text => readAddress(text));
    });

    it('a typed address is nowhere on the map, and has the time zone of its province', async () => {
        const { dialog, settle, type, accept } = await open(null);
        type({ address: 'Calle Real', locality: '35100 Maspalomas' });
        await dialog.onValidate();
        await settle();
        // An answer without a location leaves the point and the accuracy at 0 instead of claiming
        // the 25 metres of a typed address, and its own zone is used without asking
        // RequestTimezne.
        expect(await accept()).toMatchObject({
            formatted: 'Calle Real, 35100 Maspalomas, Las Palmas, España',
            timezone: 'Atlantic/Canary',
            latitude: 0,
            longitude: 0,
            accuracy: 0,
        });
    });

    it('the device tells the place alone, before the text or after it', async () => {
        fix(41.23712, 1.80568, 18.4);
        const { dialog, settle, type, accept } = await open(null);
        type({ address: 'Carrer Major' });
        await dialog.onLocate();
        // Only the point was taken over; the text stays as typed and the town is still missing.
        expect(dialog.AddressForm.value).toMatchObject({ address: 'Carrer Major', locality: null });
        type(sitges);
        await dialog.onValidate();
        await settle();
        // 18.4 metres are rounded to 18. The point was taken in this dialog, so the address typed
        // afterwards doesn't clear it.
        const place = { latitude: 41.23712, longitude: 1.80568, accuracy: 18 };
        const address = { formatted: 'Carrer Major, 3, 08870 Sitges, Barcelona, España', ...place };
        expect(await accept()).toMatchObject(address);

        fix(41.2372, 1.8057, 9);
        const again = await open({ ...newAddress(), ...address });
        // Nothing is typed this time: the stored text stays, and only the point and its accuracy
        // are replaced.
        await again.dialog.onLocate();
        await again.settle();
        expect(await again.accept()).toMatchObject({ formatted: address.formatted, latitude: 41.2372, accuracy: 9 });
    });

    // The town decides. With Sitges unchanged the stored latitude stays; with Marbella the place
    // is cleared to 0 and the zone is determined again.
    it.each([
        ['another number keeps', { ...sitges, number: '5' }, 41.23712],
        ['another town loses', { ...sitges, locality: '29601 Marbella' }, 0],
    ])('%s the place', async (_case, text, latitude) => {
        const formatted = 'Carrer Major, 3, 08870 Sitges, Barcelona, España';
        const { dialog, settle, type, accept } = await open({ ...stored, formatted, latitude: 41.23712 });
        // The parts of the stored text must be found first, or there would be no known town to
        // compare the typed one with.
        await settle();
        type(text);
        await dialog.onValidate();
        await settle();
        expect(await accept()).toMatchObject({ latitude, timezone: 'Europe/Madrid' });
    });

    it('a position that may be too far away from the venue is not taken', async () => {
        fix(41.4, 2.2, 4200);
        const { dialog, settle } = await open(stored);
        await settle();
        await dialog.onLocate();
        // The single message is the refusal of the 4200 metres. The dialog counts as neither
        // located nor edited, so it can't be accepted.
        expect([messages.length, dialog.acceptable]).toEqual([1, false]);
    });
});
