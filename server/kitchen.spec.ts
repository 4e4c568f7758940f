/*
 * Follows orders to the kitchen printers through two failures: a device that may die between two
 * writes, and a printer that takes nothing for a while. Both tests share one server with the demo
 * venue and one waiter's till, and the second needs the place that this till has open.
 */
import { existsSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { PRINTING } from '../src/app/modules/data/testing/slips';
import * as staff from '../src/app/modules/model/ticket-actions';
import { slipService } from '../src/app/modules/slip-service';
import { serve, type TestServer } from './testing/serve';
import { closeTill, openTill, type Till } from './testing/tills';
import { follow, insert, sitDown } from './testing/venue';

let server: TestServer;
let till: Till;

beforeAll(async () => {
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    server = await serve({ demoVenue: true });
    till = await openTill(server, 'waiter@zentabo.example', PRINTING);
});
afterAll(async () => {
    closeTill(till);
    await server.close();
});

it('a device that dies at any moment leaves an order and its slips, or neither', async () => {
    const { device, network, place } = till;
    device.Run.injector.get(slipService).Follow(place);
    const { disk } = device;
    const states: string[][] = [];
    const set = disk.set.bind(disk);
    // Notes after each write which entries hold the comment of this order, without the part of the
    // key from "#" on. Each state is what a device would find on its disk had it died right then.
    disk.set = async entries => {
        await set(entries);
        const holding = [...disk.values].filter(([, text]) => text.includes('Alergia al marisco'));
        states.push(holding.map(([key]) => key.replace(/#.*/, '')).sort());
    };
    const fish = place.products.find(({ name }) => name === 'Merluza a la plancha')!;
    // The first writes must be through before the network goes, so that the order meets a disk in
    // use.
    await expect.poll(async () => (await disk.keys()).length).toBeGreaterThan(0);
    network.Cut();
    const cart = place.CreateTicket(null);
    cart.isopen = true;
    cart.CartAdd(cart.ToCart(fish, [], null, 'Alergia al marisco'));
    await staff.placeOrder(cart).DoCommit(false);
    await expect.poll(() => states.at(-1)).toHaveLength(2);
    // The order and its slips are two entries. A state with one of them would mean that they were
    // written apart.
    expect(states.filter(({ length }) => length === 1)).toEqual([]);
});

it('each printer gets the order of a guest once, also while another one takes nothing', async () => {
    const place = till.place.objid!;
    const owner = await follow(server, 'owner@zentabo.example', { place });
    const rasppi = owner.all('RASPPI').find(row => row.place === place)!.objid;
    await owner.sync(insert('PRINTER', { rasppi, type: 'KIT', device: 'horno', status: 'AC', width: '58' }));
    const tray = (printer: string) => join(server.dataDir, 'spool', `${place}-${printer}`);
    const slips = (printer: string) => (existsSync(tray(printer)) ? readdirSync(tray(printer)).length : 0);
    // A plain file stands where the folder of this printer belongs, so no slip can be put there
    // until it is removed.
    writeFileSync(tray('horno'), '');
    const before = slips('cocina');
    const guest = await sitDown(
        server,
        owner.all('QRCODE').find(row => row.place === place)!,
    );
    const product = owner.all('PRODUCT').find(({ name, status }) => name === 'Gilda' && status === 'AC')!.objid;
    for (let round = 0; round < 2; round++) {
        const ticket = insert('TICKET', { place, status: 'AC' });
        await guest.sync(ticket, insert('TICKETPRODUCT', { product, status: 'AC' }, { ticket: ticket.relation }));
    }
    // Two rounds make two slips, though the other printer is stuck.
    await expect.poll(() => slips('cocina')).toBe(before + 2);
    rmSync(tray('horno'));
    await expect.poll(() => slips('horno'), { timeout: 20_000 }).toBe(2);
    // What the late printer caught up on must not have been printed here again.
    expect(slips('cocina')).toBe(before + 2);
});
