/*
 * Runs the application's own services on test devices against a real server, and follows one new
 * product from the owner to a waiter and a guest. `start` makes a device and notes it for the
 * clean-up, and `enter` also logs in and waits until the venue is loaded.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { dataService } from '../src/app/modules/data-service';
import type { Place } from '../src/app/modules/model/place';
import { Product } from '../src/app/modules/model/product';
import type { QrCode } from '../src/app/modules/model/qr-code';
import { TestDevice } from '../src/app/modules/sync/testing/test-device';
import { viewService } from '../src/app/modules/view-service';
import { PASSWORD, serve, type TestServer } from './testing/serve';

// The application's own services are the callers that this server is for.

let server: TestServer;
/**
 * All that `start` has made, so that the services and devices end before the server closes.
 */
const devices: { device: TestDevice; data: dataService }[] = [];

beforeAll(async () => void (server = await serve({ demoVenue: true })));
beforeEach(() => {
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
});
afterAll(async () => {
    for (const { device, data } of devices) {
        data.ngOnDestroy();
        device.Crash();
    }
    await server.close();
});

/**
 * Gives up after 10 seconds. The test below waits at most four times in a row, as the two logins
 * run side by side, which adds up to its own limit of 40 seconds.
 */
const until = (check: () => void) => vi.waitFor(check, { timeout: 10_000, interval: 20 });

function start(access: 'LOGIN' | 'GUEST' = 'LOGIN') {
    const device = new TestDevice((input, init) => {
        // Whatever host the application asks, only path and query are kept and sent to the test
        // server. The slice takes the final slash off the server's address, since `pathname`
        // begins with one.
        const { pathname, search } = new URL(String(input));
        return fetch(server.url.slice(0, -1) + pathname + search, init);
    });
    const { injector } = device.Start();
    const data = injector.get(dataService);
    injector.get(viewService).Access = access;
    devices.push({ device, data });
    return { device, data };
}

async function enter(email: string) {
    const { device, data } = start();
    expect(await data.DoLogin(email, PASSWORD)).toBe(true);
    // The owner has the venue among `places`, the waiter through a row in `waiters`; joining both
    // lets one function serve either account.
    const places = [...(data.user?.places ?? []), ...(data.user?.waiters ?? []).map(({ place }) => place)] as Place[];
    const place = places.find(({ name }) => name === 'Bar La Esquina')!;
    await data.SetPlace(place);
    await until(() => expect(device.Run.sync.LoadStage).toBe(9));
    return { device, data, place };
}

it('carries a change from the owner to the waiter and to a guest at a table', async () => {
    const [owner, waiter] = await Promise.all([enter('owner@zentabo.example'), enter('waiter@zentabo.example')]);
    expect(waiter.place.products.length).toBe(owner.place.products.length);
    expect(owner.place.products.length).toBeGreaterThan(50);

    const table = owner.place.tables.find(({ status }) => status === 'AC') as QrCode;
    const guest = start('GUEST');
    expect(await guest.data.DoAccess(table.objid!, table.authorization!)).toBe(true);
    await until(() => expect(guest.data.place?.products.length).toBeGreaterThan(50));

    const made = new Product(null, owner.data);
    made.name = 'Vermut de la casa';
    made.status = 'AC';
    made.place = owner.place;
    owner.place.AddChild('products', made);
    expect(await made.DoCommit(true)).toBe(true);
    expect(made.objid).toMatch(/^\d+$/);
    // Neither device asks for anything here: the product has to arrive by itself.
    for (const { data } of [waiter, guest]) {
        await until(() => expect(data.place?.products.map(({ name }) => name)).toContain('Vermut de la casa'));
    }
}, 40_000);
