import { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { geocodeService } from '../../../modules/common/geocode-service';
import { httpService } from '../../../modules/common/http-service';
import { GeocodedAddress } from '../../../modules/common/map-requests';
import { toastService } from '../../../modules/common/toast-service';
import { AddressValue } from './address-value';
import { UiModalAddress } from './ui-modal-address';

const found: GeocodedAddress = {
    formatted: 'Calle Mayor 5, 28013 Madrid',
    location: { lat: 40.4, lng: -3.7 },
    number: '5',
    street: { route: 'Calle Mayor', locality: 'Madrid' },
    postal_code: '28013',
    area: { level1: 'Comunidad de Madrid', level2: 'Madrid' },
    timezone: 'UTC',
};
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
    ResolveAddress: vi.fn(),
    RequestAddress: vi.fn(),
    RequestTimezne: vi.fn(),
    GetCurrentPosition: vi.fn(),
};
const messages: string[] = [];

beforeEach(() => {
    vi.useFakeTimers();
    messages.length = 0;
    geocode.ResolveAddress.mockReset().mockResolvedValue(found);
    geocode.RequestAddress.mockReset().mockResolvedValue(found);
    geocode.RequestTimezne.mockReset().mockResolvedValue('Atlantic/Canary');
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
    Object.assign(dialog, { modal: { dismiss: (answer: AddressValue | null) => answers.push(answer) } });
    const settle = async () => {
        await vi.advanceTimersByTimeAsync(200);
        fixture.detectChanges();
        await vi.advanceTimersByTimeAsync(200);
    };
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
    expect(geocode.ResolveAddress).toHaveBeenCalledWith('mayor, , madrid');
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
    expect([geocode.ResolveAddress.mock.calls.length, dialog.acceptable]).toEqual([1, false]);
    type({ door: '4' });
    await settle();
    expect(dialog.acceptable).toBe(true);
    type({ number: '7' });
    await settle();
    expect(dialog.acceptable).toBe(false);
});

it('a corrected point can be accepted, and a failed look-up keeps the time zone', async () => {
    geocode.RequestTimezne.mockResolvedValue('UTC');
    const { dialog, accept } = await open(stored);
    dialog.onMapClick({ lat: 40.5, lng: -3.6 });
    expect(dialog.acceptable).toBe(true);
    const corrected = { latitude: 40.5, longitude: -3.6, accuracy: 10, timezone: 'Europe/Madrid', door: '2º B' };
    expect(await accept()).toMatchObject(corrected);
    expect(stored.latitude).toBe(40.41);
});

it('the record waits for its time zone, but not for ever', async () => {
    let answer!: (zone: string) => void;
    geocode.RequestTimezne.mockReturnValue(new Promise(resolve => (answer = resolve)));
    const first = await open(stored);
    const accepted = first.accept();
    answer('Europe/Lisbon');
    expect((await accepted)?.timezone).toBe('Europe/Lisbon');

    geocode.RequestTimezne.mockReturnValue(new Promise(() => undefined));
    const second = await open(stored);
    void second.accept();
    await vi.advanceTimersByTimeAsync(5000);
    expect(second.answers[0]?.timezone).toBe('Europe/Madrid');
});

it('tells an address that does not exist from a network that does not answer', async () => {
    const { dialog, type } = await open(null);
    type({ address: 'x', locality: 'y' });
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
    expect(await accept()).toMatchObject({ accuracy: 18, latitude: 40.4, longitude: -3.7 });
    geocode.GetCurrentPosition.mockImplementation((_, reject) => reject({ message: 'denied', code: 1 }));
    await dialog.onLocate();
    expect(messages).toEqual(['Error en geolocalización: denied. Codigo 1']);
});
