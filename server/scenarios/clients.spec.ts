/*
 * Runs the application's own data services on simulated devices against a real test server, and
 * checks that what one device saves reaches the others as intended. A test logs in an owner, often
 * a waiter and once a guest, commits changes on one device and polls the others until they agree.
 * All of them use one server, and several change its demo venue for good, so products and holders
 * are picked by what they are like and not by fixed ids. Devices are collected as they start and
 * are shut down together at the end.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { dataService } from '../../src/app/modules/data-service';
import type { Transaction } from '../../src/app/modules/data/commits';
import { ProductSaver } from '../../src/app/modules/jobs/save-product';
import { DrawItem } from '../../src/app/modules/model/draw-item';
import { PaypalInfo } from '../../src/app/modules/model/paypal-info';
import { Place } from '../../src/app/modules/model/place';
import { PlaceArea } from '../../src/app/modules/model/place-area';
import { PlacePrint } from '../../src/app/modules/model/place-print';
import { PrintDevice } from '../../src/app/modules/model/print-device';
import { Product } from '../../src/app/modules/model/product';
import { draftOf } from '../../src/app/modules/model/catalogue/product-draft';
import { followProduct } from '../../src/app/modules/model/catalogue/product-holders';
import { mapOptions } from '../../src/app/modules/model/catalogue/product-links';
import { QrCode } from '../../src/app/modules/model/qr-code';
import { storeService } from '../../src/app/modules/store-service';
import { TestDevice } from '../../src/app/modules/sync/testing/test-device';
import { viewService } from '../../src/app/modules/view-service';
import { PASSWORD, serve, type TestServer } from '../testing/serve';

// The application's own services are the callers that this server is for.

let server: TestServer;
const devices: { device: TestDevice; data: dataService }[] = [];

// void drops the assigned server, so the hook returns nothing; vitest would take a returned
// function for a cleanup.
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

const until = (check: () => void) => vi.waitFor(check, { interval: 20 });

/**
 * Starts a device whose requests keep their path and query but go to the test server. The server's
 * url ends in a slash and the path begins with one, so the last character is cut off. Each device
 * is noted for afterAll, also when its test fails.
 */
function start(access: 'LOGIN' | 'GUEST' = 'LOGIN') {
    const device = new TestDevice((input, init) => {
        const { pathname, search } = new URL(String(input));
        return fetch(server.url.slice(0, -1) + pathname + search, init);
    });
    const { injector } = device.Start();
    const data = injector.get(dataService);
    injector.get(viewService).Access = access;
    devices.push({ device, data });
    return { device, data };
}

/**
 * Logs in and opens the demo venue. An owner has it among places and a waiter through waiters, so
 * both lists are searched. It returns once loading has reached stage 9, so tests can read products
 * and offers at once.
 */
async function enter(email: string) {
    const { device, data } = start();
    expect(await data.DoLogin(email, PASSWORD)).toBe(true);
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
    // The guest's arrival is seen on the owner's own object of the table, so news also travels
    // from guest to owner.
    await until(() => expect(table.IsOnline).toBe(true));

    const made = new Product(null, owner.data);
    made.name = 'Vermut de la casa';
    made.status = 'AC';
    // The link is set from both sides: the product names its place, and the place lists the
    // product.
    made.place = owner.place;
    owner.place.AddChild('products', made);
    expect(await made.DoCommit(true)).toBe(true);
    expect(made.objid).toMatch(/^\d+$/);
    for (const { data } of [waiter, guest]) {
        await until(() => expect(data.place?.products.map(({ name }) => name)).toContain('Vermut de la casa'));
    }
});

it('leaves alone what others have changed of a product that the owner is sorting', async () => {
    const [owner, waiter] = await Promise.all([enter('owner@zentabo.example'), enter('waiter@zentabo.example')]);
    const sorted = owner.place.products.find(({ IsAvailable, isgroup }) => IsAvailable && !isgroup)!;
    const sold = waiter.data.GetByRef('PRODUCT', sorted.objid) as Product;
    // Both devices change the same product before either one commits. The waiter's commit goes
    // first, so the owner's must send its sort alone; sending the whole record would make the
    // product available again.
    sorted.sort = 77;
    sold.available = false;
    expect(await sold.DoCommit(true)).toBe(true);
    expect(await sorted.DoCommit(true)).toBe(true);
    for (const product of [sorted, sold]) {
        await until(() => expect([product.status, product.sort]).toEqual(['UN', 77]));
    }
});

it('saves a changed product as a new record, which its offers and printers follow on every device', async () => {
    const [owner, waiter] = await Promise.all([enter('owner@zentabo.example'), enter('waiter@zentabo.example')]);
    const { place, data } = owner;
    // Names the valid offers and printers that list a product, found by its name. Names can be
    // compared across devices and also after the product has been replaced by a new record.
    const listing = ({ offers, printsvc }: Place, name: string) =>
        [...offers, ...printsvc!.printers]
            .filter(holder => holder.IsValid && holder.products.some(({ product }) => product?.name === name))
            .map(holder => holder.name);
    // An offer's entry with options is chosen on purpose, so that following the product has to
    // carry over its options as well.
    const included = place.offers.flatMap(({ products }) => products).find(({ options }) => options.length)!;
    const old = included.product!;
    const holders = listing(place, old.name!);
    expect(holders.length).toBeGreaterThan(2);

    const next = old.Copy();
    next.name = 'Plato de la abuela';
    // Pairs the options of the old product with those of the new one; followProduct gets the
    // pairs, so that an offer limited to certain options names the new ones. The check with
    // IncludesOption below depends on it.
    const options = mapOptions(old, next);
    next.CopyOf = null;
    // The holders, the removal of the old product and the new one go in one transaction, so no
    // device is left with an offer that lists a product already gone.
    const save = (transaction: Transaction) => {
        for (const holder of followProduct(place, old, next, options)) transaction.SendCommit(holder);
        old.status = 'DE';
        transaction.SendCommit(old);
        transaction.SendCommit(next);
    };
    expect(await data.InTransaction(save, true)).toBe(true);
    place.AddProduct(next);
    await until(() => expect(listing(waiter.place, next.name!)).toEqual(holders));
    const there = waiter.place.products.find(({ name }) => name === next.name)!;
    const [option] = there.categories
        .flatMap(category => category.options)
        .filter(({ name }) => name === included.options[0].prodopt!.name);
    expect(waiter.place.offers.some(offer => offer.IsValid && offer.IncludesOption(option))).toBe(true);

    // Removal takes the same way as a change: the holders follow to a copy with status DE and so
    // no longer list the product. The copy itself is not sent, just the holders and the product.
    const gone = next.Copy();
    gone.status = 'DE';
    gone.CopyOf = null;
    const remove = (transaction: Transaction) => {
        for (const holder of followProduct(place, next, gone)) transaction.SendCommit(holder);
        next.status = 'DE';
        transaction.SendCommit(next);
    };
    expect(await data.InTransaction(remove, true)).toBe(true);
    await until(() => expect(listing(waiter.place, next.name!)).toEqual([]));
    // A printer still marked as changed would mean that followProduct touched a holder which was
    // never sent.
    expect(place.printsvc!.printers.some(({ IsChanged }) => IsChanged)).toBe(false);
    expect([...owner.device.messages, ...waiter.device.messages]).toEqual([]);
});

it('saves a dish of a menu after another one of it was removed', async () => {
    const { data, place, device } = await enter('owner@zentabo.example');
    const saver = new ProductSaver(data);
    const menu = place.offers.find(({ IsValid, products }) => IsValid && products.length > 3)!;
    // Entries without a product and groups are dropped by the empty array, so these are the first
    // two plain dishes of the menu.
    const [gone, dish] = menu.products.flatMap(({ product }) => (product && !product.isgroup ? product : []));
    expect(await saver.Remove(place, gone)).toBe('saved');
    // The second save has to start from a settled device, with the removal sent and nothing left
    // waiting.
    await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    const draft = Object.assign(draftOf(dish), { price: 7 });
    expect([await saver.SaveProduct(place, dish, draft), device.messages]).toEqual(['saved', []]);
});

it('makes a venue with all that its settings hold in one commit', async () => {
    const { data, device } = await enter('owner@zentabo.example');
    // Nothing here has an id yet: place, area, table, drawing, payment data and printers refer to
    // each other as objects. The single commit of the place has to find them all and give each an
    // id.
    const place = new Place(null, data);
    Object.assign(place, { user: data.user, name: 'Bar Nuevo', status: 'AC' });
    place.SetConfigOption('optionQrOrders', true);
    const area = Object.assign(new PlaceArea(null, data), { place, name: 'Sala', status: 'AC' });
    const draw = Object.assign(new DrawItem(null, data), { type: 'TABLE', status: 'AC' });
    const table = Object.assign(new QrCode(null, data), { place, number: '1', status: 'PA', draw, area });
    area.AddDrawable(draw);
    place.AddTable(table);
    place.paypal = Object.assign(new PaypalInfo(null, data), { place, status: 'AC', email: 'bar@zentabo.example' });
    const service = Object.assign(new PlacePrint(null, data), { place, id: 'bar-nuevo', status: 'ONLINE' });
    service.AddPrinter(
        Object.assign(new PrintDevice(null, data), { rasppi: service, type: 'BAR', device: 'x', status: 'AC' }),
    );
    place.printsvc = service;
    expect(await place.DoCommit(true)).toBe(true);
    await data.SetPlace(place);
    await until(() => expect(device.Run.sync.LoadStage).toBe(9));
    // The table was made with status PA and becomes AC without another commit from this test.
    await until(() => expect(table.status).toBe('AC'));
    const made = [place, area, draw, table, place.paypal, service, service.printers[0], place.options[0]];
    expect(made.filter(object => !object?.objid)).toEqual([]);
    // The area was never added to the place by a call here, just named by it and by the table, and
    // it has to be listed exactly once.
    expect(place.areas).toEqual([area]);
    expect(device.messages).toEqual([]);
});

it('a venue that was just made opens again after a crash, with the order that was being taken', async () => {
    const { data, device } = start();
    expect(await data.DoLogin('owner@zentabo.example', PASSWORD, true)).toBe(true);
    const place = new Place(null, data);
    await data.SetPlace(place);
    Object.assign(place, { user: data.user, name: 'Horno Nuevo', status: 'AC' });
    expect(await place.DoCommit(true)).toBe(true);
    const loaf = Object.assign(new Product(null, data), { place, name: 'Hogaza', status: 'AC', price: 2.8 });
    place.AddChild('products', loaf);
    expect(await loaf.DoCommit(true)).toBe(true);
    const cart = place.CreateTicket(null);
    cart.CartAdd(cart.ToCart(loaf, []));
    const stored = device.Run.injector.get(storeService);
    // The cart is not committed, so this device's store is the one place that has it. Crashing
    // before it is written would lose it.
    await vi.waitFor(async () => expect(await stored.GetCarts()).toHaveLength(1));

    data.ngOnDestroy();
    device.Crash();
    // The same device starts again with what its store kept, and DoStored opens the venue without
    // a password. The new data service is noted as well, so that afterAll ends it.
    const again = device.Start().injector.get(dataService);
    devices.push({ device, data: again });
    expect(await again.DoStored()).toBe(true);
    await until(() => expect(again.place?.cart[0]?.products[0]?.product?.name).toBe('Hogaza'));
    expect(again.place!.objid).toBe(place.objid);
});

it('saves a changed group in place, with the products in it and what lists it', async () => {
    const [owner, waiter] = await Promise.all([enter('owner@zentabo.example'), enter('waiter@zentabo.example')]);
    const { place, data } = owner;
    // Counterpart of the listing above for extras: the names of those that list a product of this
    // name.
    const listing = ({ extras }: Place, name: string) =>
        extras.filter(extra => extra.products.some(({ product }) => product?.name === name)).map(({ name }) => name);
    const inside = ({ products }: Place, name: string) => products.filter(({ parent }) => parent?.name === name).length;
    const old = place.extras.flatMap(({ products }) => products).find(({ product }) => product?.isgroup)!.product!;
    const before = [old.objid, listing(place, old.name!), inside(place, old.name!)];
    // Makes sure that there is something to compare: an id, exactly one extra that lists the
    // group, and a count. Otherwise the check at the end could match undefined with undefined.
    expect(before).toEqual([expect.any(String), [expect.any(String)], expect.any(Number)]);

    const next = old.Copy();
    next.name = 'De la barra';
    next.CopyOf = null;
    const save = (transaction: Transaction) => {
        for (const holder of followProduct(place, old, next)) transaction.SendCommit(holder);
        old.status = 'DE';
        transaction.SendCommit(old);
        // Here the new record takes over the old one's identity, unlike the product above, so the
        // objid stays the same and products inside keep their parent. It comes after the old one
        // was sent and before the new one is.
        next.Replace(old);
        transaction.SendCommit(next);
    };
    expect(await data.InTransaction(save, true)).toBe(true);
    for (const venue of [place, waiter.place]) {
        const now = () => [
            venue.products.find(({ name }) => name === 'De la barra')?.objid,
            listing(venue, 'De la barra'),
            inside(venue, 'De la barra'),
        ];
        await until(() => expect(now()).toEqual(before));
    }
    // No entry of an extra may stay marked as changed, as that would be a change made on the
    // device but not sent.
    expect([...data.storage.Objects('EXTRAPRODUCT')].some(({ IsChanged }) => IsChanged)).toBe(false);
    expect(owner.device.messages).toEqual([]);
});
