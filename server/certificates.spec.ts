/*
 * Gives a till a certificate with its key while the network is cut, lets the change reach the
 * server later, and then searches all that was written to the device's two stores for pieces of
 * the key.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { Address } from '../src/app/modules/model/address';
import { testCertificate } from '../src/app/modules/model/testing/test-certificate';
import { serve, type TestServer } from './testing/serve';
import { closeTill, openTill, until, type Till } from './testing/tills';

let server: TestServer;
let owner: Till;

beforeAll(async () => {
    server = await serve({ demoVenue: true });
    owner = await openTill(server, 'owner@zentabo.example');
});
beforeEach(() => {
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
});
afterAll(async () => {
    closeTill(owner);
    await server.close();
});

it('no disk of a device ever holds the key, also while its certificate waits for the network', async () => {
    const { key, certificate } = await testCertificate();
    const { place, device, network } = owner;
    // The spies only record and still let the writes through. They must stand before the first
    // change, or early writes would go unseen.
    const writes = [vi.spyOn(device.disk, 'set'), vi.spyOn(device.small, 'setItem')];
    const fiscal = new Address(null, place.data);
    fiscal.formatted = 'Gran Vía 1, 48001 Bilbao, Bizkaia';
    place.fiscal = fiscal;
    network.Cut();
    place.SetLink('pemcert', null, Buffer.from(key + certificate).toString('base64'));
    place.SetConfigOption('optionBaiEnabled', true);
    expect(await place.DoCommit()).toBe(true);
    network.Mend();
    await until(() => expect(place.PemCert?.url).toBeTruthy());
    await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    await owner.data.documents.Repair(place);

    const text = JSON.stringify(writes.map(({ mock }) => mock.calls));
    // Shows that the spies saw this commit; with an empty record the checks below would pass for
    // nothing.
    expect(text).toContain('optionBaiEnabled');
    // Skips the PEM heading and takes three lines of the key itself. The 200 characters of base64
    // below cover its first 150 bytes, which encode alike in the link, where the key stands first.
    const lines = key.split('\n').slice(1, 4);
    for (const line of [...lines, Buffer.from(key).toString('base64').slice(0, 200)]) expect(text).not.toContain(line);
});
