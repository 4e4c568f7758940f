/*
 * Runs the till application against a server with a demo venue and counts the slips that turn up
 * in the spool directories of its printers. The tests cut and mend a device's network to part what
 * it has done from what the server knows, then wait until the slips have arrived. They share one
 * server and one till, so counts are taken relative to a number read beforehand. Settings that a
 * test turns on are turned off again at its end, and a test may leave a new till object behind for
 * the next.
 */
import { existsSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { PRINTING } from '../../src/app/modules/data/testing/slips';
import { dataService } from '../../src/app/modules/data-service';
import type { Place } from '../../src/app/modules/model/place';
import * as staff from '../../src/app/modules/model/orders/ticket-actions';
import type { Ticket } from '../../src/app/modules/model/ticket';
import { slipService } from '../../src/app/modules/slip-service';
import { storeService } from '../../src/app/modules/store-service';
import { viewService } from '../../src/app/modules/view-service';
import { PASSWORD, serve, type TestServer } from '../testing/serve';
import { closeTill, openTill, type Till, until } from '../testing/tills';
import { follow, insert, sitDown, update } from '../testing/venue';

const OWNER = 'owner@zentabo.example';

let server: TestServer;
let till: Till;

beforeAll(async () => {
    // The console is silenced for the run unless the environment variable LOUD is set to
    // something.
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    server = await serve({ demoVenue: true });
    const owner = await follow(server, OWNER);
    await owner.sync(insert('PLACE', { name: 'Bar Nuevo', status: 'AC' }));
    till = await openTill(server, OWNER, PRINTING);
});
afterAll(async () => {
    closeTill(till);
    await server.close();
});

/**
 * The till is looked up at each call, as a test further down replaces it.
 */
const tray = (printer: string) => join(server.dataDir, 'spool', `${till.place.objid}-${printer}`);
/**
 * A printer without a directory yet counts as having no slips. Sorting by name gives at(-1) a
 * fixed meaning for the test that reads the last slip.
 */
const slips = (printer: string) => (existsSync(tray(printer)) ? readdirSync(tray(printer)).sort() : []);
const printTo = (place: Place) => till.device.Run.injector.get(slipService).Follow(place);

/**
 * Takes an order the way staff do: a cart is opened, the dish goes in with the comment, and
 * placing the cart gives the ticket that is committed. The comment doubles as a marker by which
 * tests find this order on the disk or on a slip.
 */
async function orderFish(comments: string): Promise<Ticket> {
    const place = till.data.place!;
    const cart = place.CreateTicket(null);
    cart.isopen = true;
    const fish = place.products.find(({ name }) => name === 'Merluza a la plancha')!;
    cart.CartAdd(cart.ToCart(fish, [], null, comments));
    const ticket = staff.placeOrder(cart);
    await ticket.DoCommit(false);
    return ticket;
}

it('a device that dies at any moment leaves an order and its slips, or neither', async () => {
    const { device, network, place } = till;
    printTo(place);
    const { disk } = device;
    const states: string[][] = [];
    const set = disk.set.bind(disk);
    // Each write is followed by a snapshot of the keys whose text holds the comment, so the list
    // shows what a device would find if it died after any of these writes.
    disk.set = async entries => {
        await set(entries);
        states.push([...disk.values].flatMap(([key, text]) => (text.includes('Alergia al marisco') ? [key] : [])));
    };
    network.Cut();
    await orderFish('Alergia al marisco');
    await expect.poll(() => states.at(-1)).toHaveLength(2);
    // The order and its slip make two entries. A snapshot with just one of them would be a moment
    // at which one is stored without the other.
    expect(states.filter(({ length }) => length === 1)).toEqual([]);
    // The plain method is put back before the network returns, so what is stored from then on is
    // no longer recorded.
    disk.set = set;
    network.Mend();
    await expect.poll(() => slips('cocina').length, { timeout: 20_000 }).toBeGreaterThan(0);
});

it.each([
    ['once', null, 1],
    ['as each of them says, when one has written an allergy down', 'Alergia al huevo', 2],
])('where payment comes first, what two devices take the money for is told %s', async (_, note, expected) => {
    const other = await openTill(server, OWNER, PRINTING);
    other.device.Run.injector.get(slipService).Follow(other.place);
    till.place.SetConfigOption('optionPrePayment', true);
    await till.place.DoCommit(true);
    const ticket = await orderFish('Poco hecha');
    const known = () => other.data.storage.GetByRef('TICKET', ticket.objid) as Ticket;
    // The second device has to know both the setting and the unit before its network is cut;
    // otherwise it would take the money under other rules, or for an order it does not have.
    await until(() => expect([other.place.IsPrepay, known().Length]).toEqual([true, 1]));
    const before = slips('cocina').length;
    other.network.Cut();
    staff.pay(known(), 'PAYCARD');
    if (note) known().comments = note;
    void known().DoCommit(false);
    staff.pay(ticket, 'PAYCASH');
    await ticket.DoCommit();
    await expect.poll(() => slips('cocina').length).toBe(before + 1);
    other.network.Mend();
    // An empty list means that the second device has no slip left to hand over. Waiting for that
    // makes the count below final, where a count taken at once could miss a slip still to come.
    const isTold = async () => (await other.device.Run.injector.get(storeService).GetSlips()).length === 0;
    await expect.poll(isTold, { timeout: 20_000 }).toBe(true);
    // Without a note both devices say the same and the kitchen is told once, before + 1. With the
    // allergy noted on the second device the two differ, and both slips have to come, before + 2.
    expect(slips('cocina')).toHaveLength(before + expected);
    closeTill(other);
    till.place.SetConfigOption('optionPrePayment', false);
    await till.place.DoCommit(true);
});

it('where payment comes first, what a guest pays online while a waiter without a network takes the money is told once', async () => {
    const { data, device, network, place } = till;
    printTo(place);
    place.SetConfigOption('optionPrePayment', true);
    await place.DoCommit(true);
    const owner = await follow(server, OWNER, { place: place.objid });
    const guest = await sitDown(
        server,
        owner.all('QRCODE').find(row => row.place === place.objid)!,
    );
    const product = place.products.find(({ name }) => name === 'Merluza a la plancha')!.objid;
    const order = insert('TICKET', { place: place.objid, status: 'AC' });
    await guest.sync(order, insert('TICKETPRODUCT', { product, status: 'AC' }, { ticket: order.relation }));
    const tickets = guest.idOf(order);
    await guest.sync(update('TICKET', tickets, { status: 'PP' }));
    const known = () => data.storage.GetByRef('TICKET', tickets) as Ticket | null;
    await until(() => expect(known()?.Length).toBe(1));
    const before = slips('cocina').length;
    // From here the waiter's payment stays on the device, so the server hears of the guest's
    // payment first and prints for that one.
    network.Cut();
    staff.pay(known()!, 'PAYCASH');
    await known()!.DoCommit(false);
    const { redirect } = await guest.device.ask('paypal/checkout.php', { action: 'TICKET', tickets });
    const body = new URLSearchParams({ ...redirect.data, end: 'pay' });
    // The provider's return is played by posting the redirect's own fields with the end set to
    // pay. The redirect in the answer is not followed, since its target plays no part here.
    await fetch(`${server.url}zbo-server/paypal/return`, { method: 'POST', redirect: 'manual', body });
    await expect.poll(() => slips('cocina').length).toBe(before + 1);
    network.Mend();
    const isTold = async () => (await device.Run.injector.get(storeService).GetSlips()).length === 0;
    await expect.poll(isTold, { timeout: 20_000 }).toBe(true);
    expect(slips('cocina')).toHaveLength(before + 1);
    place.SetConfigOption('optionPrePayment', false);
    await place.DoCommit(true);
});

/**
 * Switches the till to a venue that the user either owns or works at as a waiter. Slips are
 * followed for each place, so that is set up again after the switch. Without a network, loading is
 * not waited for.
 */
async function enter(venue: string, isOnline = true): Promise<void> {
    const { places, waiters } = till.data.user!;
    const place = [...places, ...waiters.map(({ place }) => place)].find(place => place?.name === venue) as Place;
    await till.data.SetPlace(place);
    if (isOnline) await until(() => expect(till.device.Run.sync.LoadStage).toBe(9));
    printTo(place);
}

it.each([
    [OWNER, 'Bar Nuevo', 'the same page'],
    [OWNER, 'Bar Nuevo', 'a new page'],
    ['waiter@zentabo.example', 'Bar La Esquina', 'a new page'],
])('an order without a network is printed under its number when %s goes on in %s on %s', async (email, venue, page) => {
    const { device, network } = till;
    await enter('Bar La Esquina');
    const before = slips('cocina').length;
    const note = `Sin sal, ${venue}, ${page}`;
    network.Cut();
    await orderFish(note);
    const isStored = async () => [...device.disk.values.values()].some(text => text.includes(note));
    // The page may be closed only once the order is on the disk, because the new page has nothing
    // else to take it from.
    await expect.poll(isStored).toBe(true);
    if (page === 'a new page') {
        closeTill(till);
        // The device starts once more on the disk it had, with a new injector; the test then logs
        // in again, perhaps as another user.
        const { injector } = device.Start();
        till = { ...till, data: injector.get(dataService) };
        injector.get(viewService).Access = 'LOGIN';
        network.Mend();
        expect(await till.data.DoLogin(email, PASSWORD)).toBe(true);
    }
    // On the same page the venue is changed while the network is still cut, and it is mended only
    // afterwards; a new page had it mended before the login.
    await enter(venue, page === 'a new page');
    network.Mend();
    await expect.poll(() => slips('cocina').length, { timeout: 20_000 }).toBe(before + 1);
    const slip = readFileSync(join(tray('cocina'), slips('cocina').at(-1)!), 'utf8');
    expect(slip).toContain(note);
    // The title must hold a number of eight digits, a dash and more digits, so the slip was not
    // printed before the order had its number.
    expect(slip).toMatch(/title&gt;\d{8}-\d+&lt;/);
});

it('each printer gets the order of a guest once, also while another one takes nothing', async () => {
    const place = till.place.objid!;
    const owner = await follow(server, OWNER, { place });
    const rasppi = owner.all('RASPPI').find(row => row.place === place)!.objid;
    await owner.sync(insert('PRINTER', { rasppi, type: 'KIT', device: 'horno', status: 'AC', width: '58' }));
    // A plain file takes the place of this printer's directory, so no slip can be put there until
    // it is removed.
    writeFileSync(tray('horno'), '');
    const before = slips('cocina').length;
    const guest = await sitDown(
        server,
        owner.all('QRCODE').find(row => row.place === place)!,
    );
    const product = owner.all('PRODUCT').find(({ name, status }) => name === 'Gilda' && status === 'AC')!.objid;
    for (let round = 0; round < 2; round++) {
        const ticket = insert('TICKET', { place, status: 'AC' });
        await guest.sync(ticket, insert('TICKETPRODUCT', { product, status: 'AC' }, { ticket: ticket.relation }));
    }
    await expect.poll(() => slips('cocina').length).toBe(before + 2);
    // Reading the tray as a directory would throw while the file is there, so its slips are
    // counted only from here on.
    rmSync(tray('horno'));
    await expect.poll(() => slips('horno').length, { timeout: 20_000 }).toBe(2);
    // Counted again after the second printer has caught up: what was tried anew for that one must
    // not print twice in the kitchen.
    expect(slips('cocina')).toHaveLength(before + 2);
});
