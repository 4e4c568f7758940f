/*
 * Lets tests drive the application's own client services against a server from `serve`, without a
 * screen. `start` wires an `UnsteadyNetwork` to the server, starts a device on it and takes the
 * data service from its injector. `openPhone` and `openTill` build on that, one entering as a
 * guest by a table's code, the other logging in with an email. Both return when loading has
 * reached stage 9, so a test may read the place at once, and `closeTill` ends what they opened.
 */
import type { StaticProvider } from '@angular/core';
import { expect, vi } from 'vitest';
import { dataService } from '../../src/app/modules/data-service';
import type { Place } from '../../src/app/modules/model/place';
import type { QrCode } from '../../src/app/modules/model/qr-code';
import { Dice } from '../../src/app/modules/sync/testing/dice';
import { TestDevice } from '../../src/app/modules/sync/testing/test-device';
import { UnsteadyNetwork } from '../../src/app/modules/sync/testing/unsteady-network';
import { viewService } from '../../src/app/modules/view-service';
import { PASSWORD, type TestServer } from './serve';

/** A device of the staff with the application's own services, without a screen. */
export interface Till {
    readonly device: TestDevice;
    readonly network: UnsteadyNetwork;
    readonly data: dataService;
    readonly place: Place;
}

export const until = (check: () => void | Promise<void>) => vi.waitFor(check, { interval: 50 });

function start(server: TestServer, access: 'LOGIN' | 'GUEST', providers: readonly StaticProvider[] = []) {
    const network = new UnsteadyNetwork((input, init) => {
        // The origin the application asks for is dropped, and path and query go to `server.url`,
        // read again at every request. A till therefore finds its server after a restart at
        // another port. The slice removes the closing slash, because `pathname` brings its own.
        const { pathname, search } = new URL(String(input));
        return fetch(server.url.slice(0, -1) + pathname + search, init);
    }, new Dice(1));
    const device = new TestDevice(network.Transport, providers);
    const { injector } = device.Start();
    injector.get(viewService).Access = access;
    return { network, device, data: injector.get(dataService) };
}

/** A guest's phone at a table of the demo venue. */
export async function openPhone(server: TestServer, { objid, authorization }: QrCode): Promise<Till> {
    const { network, device, data } = start(server, 'GUEST');
    expect(await data.DoAccess(objid!, authorization!)).toBe(true);
    await until(() => expect(device.Run.sync.LoadStage).toBe(9));
    return { device, network, data, place: data.place! };
}

/** Logs in and loads the demo venue. */
export async function openTill(
    server: TestServer,
    email: string,
    providers: readonly StaticProvider[] = [],
): Promise<Till> {
    const { network, device, data } = start(server, 'LOGIN', providers);
    expect(await data.DoLogin(email, PASSWORD)).toBe(true);
    // An owner has the venue among `places`, a waiter through an entry in `waiters`. Joining both
    // lists lets one lookup by name serve either account.
    const places = [...(data.user?.places ?? []), ...(data.user?.waiters ?? []).map(({ place }) => place)] as Place[];
    const place = places.find(({ name }) => name === 'Bar La Esquina')!;
    await data.SetPlace(place);
    await until(() => expect(device.Run.sync.LoadStage).toBe(9));
    return { device, network, data, place };
}

export function closeTill({ data, device }: Till): void {
    data.ngOnDestroy();
    device.Crash();
}
