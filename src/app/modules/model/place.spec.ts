/*
 * Checks a venue together with the records around it, from refreshes, options and tables to
 * product search, printers and the PayPal account. Before each test, new TestSurroundings receive
 * two users and venue 1 as rows, and that venue becomes data.place. The tests feed in further rows
 * with data.Apply and look at the resulting objects through data.Get or the venue itself. Waiting
 * work is moved on by hand: data.Tick releases gathered refreshes, and OnRefreshCompleted lets the
 * check of the print service continue.
 */
import { TicketFlags } from '@wire/flags';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { basqueProvince } from './tax/basque-province';
import { DrawItem } from './draw-item';
import { PaypalInfo } from './paypal-info';
import type { Place } from './place';
import { deviceValue } from './place-option';
import type { PrintDevice } from './print-device';
import type { Product } from './product';
import { QrCode } from './qr-code';
import { TestSurroundings } from './testing/test-surroundings';
import type { User } from './user';

let data: TestSurroundings;
let place: Place;

beforeEach(() => {
    data = new TestSurroundings();
    data.Apply(
        { table: 'USER', objid: '1', firstname: 'Nerea' },
        { table: 'USER', objid: '2', firstname: 'Unai' },
        { table: 'PLACE', objid: '1', name: 'La Esquina', user: '1', status: 'AC' },
    );
    // PlaceOption sets up the device only for the venue in data.place, so this assignment makes
    // venue 1 the one that the device works in.
    place = data.place = data.Get<Place>('PLACE', '1');
    // Lets out refreshes that loading the rows may have asked for, so that a test counts only its
    // own.
    data.Tick();
});

describe('refreshes of a venue', () => {
    const told: string[] = [];

    beforeEach(() => {
        // The array is shared by the tests of this group and has to be emptied, while the venue
        // and its subscriptions are new each time.
        told.length = 0;
        for (const target of ['TICKET', 'PRODUCT', 'TILL'] as const) {
            place.OnTargetRefresh(target).subscribe(() => told.push(target));
        }
    });

    it('are gathered until the clock ticks, and each is told once', () => {
        // Three requests end in two notices, and TICKET comes before PRODUCT although TICKET
        // itself is asked for last.
        place.DoRefresh('TICKETPRODUCT');
        place.DoRefresh('PRODUCT');
        place.DoRefresh('TICKET');
        expect(told).toEqual([]);
        data.Tick();
        expect(told).toEqual(['TICKET', 'PRODUCT']);
        data.Tick();
        expect(told).toHaveLength(2);
    });

    it('come at once when asked to, but never while bulk work holds the clock', () => {
        // The second argument asks for the notice without waiting for a tick; a change of AUDIT
        // reaches the followers of TILL.
        place.DoRefresh('AUDIT', true);
        expect(told).toEqual(['TILL']);
        // With the clock disabled, even an immediate request is held back. It is not lost: the
        // next data.Tick() tells it, which makes the second TILL.
        data.Clock.Enable = false;
        place.DoRefresh('AUDIT', true);
        expect(told).toEqual(['TILL']);
        data.Tick();
        expect(told).toEqual(['TILL', 'TILL']);
    });

    it('that a follower asks for while it is told come with the next tick', () => {
        // This follower makes a new request in the middle of a tick. The first tick must end with
        // TICKET alone, so that followers who ask for more cannot keep one tick running.
        place.OnTargetRefresh('TICKET').subscribe(() => place.DoRefresh('PRODUCT'));
        place.DoRefresh('TICKET');
        data.Tick();
        expect(told).toEqual(['TICKET']);
        data.Tick();
        expect(told).toEqual(['TICKET', 'PRODUCT']);
    });
});

describe('rights in a venue', () => {
    it('belong to its owner, and not to a waiter who was removed', () => {
        // User 2 is tied to the venue only by a STAFF row with status 'DE', while user 1 is named
        // as owner in the PLACE row itself.
        data.Apply({ table: 'STAFF', objid: '5', place: '1', user: '2', status: 'DE' });
        data.Apply({ table: 'PLACE', objid: '1', user: '1', waiters: ['5'] });
        expect(place.IsOwner(data.Get<User>('USER', '1'))).toBe(true);
        expect(place.IsOwner(data.Get<User>('USER', '2'))).toBe(false);
    });
});

describe('options', () => {
    it('have their defaults, are written once, and go with the venue', async () => {
        // No option exists yet: the rate is the default of 10, QR orders are off, and IsDirect is
        // true because it negates the missing optionTrackTicket.
        expect([place.TaxRate, place.AcceptQR, place.IsDirect]).toEqual([10, false, true]);
        place.SetConfigOption('optionQrOrders', true);
        // The second write finds the record that the first one created, so one entry with the last
        // value is sent, not two.
        place.SetConfigOption('optionQrOrders', false);
        // An empty text counts as no rate and leads back to the default, unlike the 0 written
        // next.
        place.SetConfigOption('optionTaxRate', '');
        expect(place.TaxRate).toBe(10);
        place.SetConfigOption('optionTaxRate', 0);
        expect(place.TaxRate).toBe(0);
        await place.DoCommit();
        const sent = data.committed.map(({ entrynfo }) => [entrynfo.opkey, entrynfo.value, entrynfo.place]);
        // The boolean was stored as the text '0', while the rate keeps its type and goes out as
        // the number 0.
        expect(sent).toEqual([
            ['optionQrOrders', '0', '1'],
            ['optionTaxRate', 0, '1'],
        ]);
    });

    // Names are compared whole, so test-device-2 does not stand for test-device although it begins
    // with it. An entry alone gives true, and one with a value after the semicolon gives that
    // value.
    it.each([
        ['test-device', true],
        ['other|test-device;light', 'light'],
        ['test-device-2|other;dark', false],
        [null, false],
    ])('of one device are read from %s', (list, expected) => {
        expect(deviceValue(list, 'test-device')).toBe(expected);
    });

    it('of a file keep their content until the server has it, and are emptied with null', () => {
        // The venue has no such link yet, so this call creates one; the later call with null must
        // find the same one.
        place.SetLink('pdfmenu', null, 'QUJD');
        expect(place.PdfMenu?.Change).toMatchObject({ link: 'pdfmenu', url: null, b64: 'QUJD' });
        place.SetLink('pdfmenu', null, null);
        expect(place.links).toHaveLength(1);
        // The link is still in the list, but without url and content it no longer counts as a
        // menu.
        expect(place.PdfMenu).toBeNull();
        // The property has to be absent, not merely null.
        expect(place.links[0].Change).not.toHaveProperty('b64');
    });
});

// The province is taken from its own part of the address: neither the street Calle Bizkaia nor the
// letters "araba" inside Carabanchel may decide. Spanish names come back in their Basque form, as
// ÁLAVA gives Araba and Guipúzcoa gives Gipuzkoa.
it.each([
    ['Gran Vía 1, 48001 Bilbao, Bizkaia, España', 'Bizkaia'],
    ['Calle Bizkaia 12, 01001 Vitoria-Gasteiz, ÁLAVA', 'Araba'],
    ['Calle General Ricardos 5, Carabanchel, Madrid', null],
    ['Calle Araba 5, 28001 Madrid', null],
    ['Donostia, Guipúzcoa', 'Gipuzkoa'],
    [null, null],
])('%s lies in %s', (address, province) => {
    expect(basqueProvince(address)).toBe(province);
});

describe('the floor plan', () => {
    it('hits thin and turned items where they are drawn', () => {
        const item = new DrawItem(null, data);
        item.type = 'DOOR';
        // The quarter turn makes the door 10 wide and 80 high, and the thin side is widened to 15.
        // The box is centred on x and y, so it starts at -7.5 and -40.
        item.coordinates = { x: 0, y: 0, w: 80, h: 10, r: 90 };
        const { x, y, w, h } = item.clickbox;
        // Rounding keeps small floating-point errors of the turn out of the comparison.
        expect([x, y, w, h].map(side => Number(side.toFixed(3)))).toEqual([-7.5, -40, 15, 80]);
        item.type = 'VERTEX';
        // A corner has no size of its own and gets a box of 15 by 15 around its point: 100 - 7.5 =
        // 92.5 and 200 - 7.5 = 192.5.
        item.coordinates = { x: 100, y: 200, w: 0, h: 0, r: 0 };
        expect(item.clickbox).toEqual({ x: 92.5, y: 192.5, w: 15, h: 15 });
    });

    // The first text breaks off before its value and is not valid JSON; reading it must give null
    // and not throw.
    it('reads a damaged custom text as none', () => {
        data.Apply(
            { table: 'DRAWITEM', objid: '4', custom: '{"chairs":' },
            { table: 'DRAWITEM', objid: '5', custom: '{"chairs":4}' },
        );
        expect(data.Get<DrawItem>('DRAWITEM', '4').custom).toBeNull();
        expect(data.Get<DrawItem>('DRAWITEM', '5').custom).toEqual({ chairs: 4 });
    });
});

describe('a table', () => {
    it('that was never sent leaves its venue when it is deleted; a known one stays as deleted', () => {
        // The null objid marks a table that the server has not numbered, so after its deletion
        // there is nothing to keep in the list.
        const table = new QrCode(null, data);
        table.place = place;
        place.AddTable(table);
        table.status = 'DE';
        expect(place.tables).toEqual([]);

        data.Apply(
            { table: 'QRCODE', objid: '8', place: '1', status: 'AC' },
            { table: 'PLACE', objid: '1', user: '1', tables: ['8'] },
        );
        const known = data.Get<QrCode>('QRCODE', '8');
        known.status = 'DE';
        // Setting 'AC' after 'DE' does not bring a known table back: it stays in the list and
        // stays invalid.
        known.status = 'AC';
        expect(place.tables).toEqual([known]);
        expect(known.IsValid).toBe(false);
    });

    it('is busy while it has an order to pay, and calls while a request is open', () => {
        // Cuts the milliseconds and the Z from the ISO text and replaces the T with a space, which
        // leaves UTC time down to the second in the form used by these rows.
        const now = new Date().toISOString().slice(0, 19).replace('T', ' ');
        data.Apply(
            { table: 'QRCODE', objid: '8', place: '1', status: 'AC', tickets: ['3'], requests: ['4'] },
            {
                table: 'TICKET',
                objid: '3',
                place: '1',
                qrcode: '8',
                status: 'AC',
                created: now,
                flags: TicketFlags.of('TicketReady'),
            },
            { table: 'ASKWAITER', objid: '4', qrcode: '8', status: 'AC', created: now },
        );
        const table = data.Get<QrCode>('QRCODE', '8');
        expect([table.IsBusy, table.Attention]).toEqual([true, true]);
        data.Apply({ table: 'ASKWAITER', objid: '4', qrcode: '8', status: 'DE', created: now });
        // The ticket has moved to another table, whose row may come later.
        data.Apply({ table: 'TICKET', objid: '3', place: '1', qrcode: '9', status: 'AC', created: now });
        // The row of table 8 was not sent again and last listed ticket 3, so the ticket's own
        // qrcode, now 9, has to decide. The request no longer calls because its status is 'DE'.
        expect([table.IsBusy, table.Attention]).toEqual([false, false]);
    });
});

describe('product search', () => {
    const names = (search: string) => place.ProductSearch(search).map(({ name }) => name);

    beforeEach(() => {
        // Bebidas and Bar name each other as parent. The way up from Café con leche runs 10, 11,
        // 10 and would never end if the search did not stop at a group that it has already met.
        data.Apply(
            { table: 'PRODUCT', objid: '10', name: 'Bebidas', isgroup: '1', parent: '11' },
            { table: 'PRODUCT', objid: '11', name: 'Bar', isgroup: '1', parent: '10' },
            { table: 'PRODUCT', objid: '12', name: 'Café con leche', isgroup: '0', parent: '10' },
            { table: 'PRODUCT', objid: '13', name: 'Cocacola 33cl', isgroup: '0', parent: '10' },
            { table: 'PRODUCT', objid: '14', name: 'Cerveza', isgroup: '0' },
            { table: 'PLACE', objid: '1', user: '1', products: ['10', '11', '12', '13', '14'] },
        );
    });

    // Case does not matter, and a match may lie inside a word, as cola in Cocacola. The search
    // text must be contained in full, so cervezas does not find Cerveza, and one without letters
    // or digits finds nothing instead of everything.
    it.each([
        ['CAFÉ', ['Bebidas', 'Bar', 'Café con leche']],
        ['cola', ['Bebidas', 'Bar', 'Cocacola 33cl']],
        ['33', ['Bebidas', 'Bar', 'Cocacola 33cl']],
        ['cervezas', []],
        [' - ', []],
    ])('finds for %s the products and the groups that lead there, also with groups in a circle', (search, expected) => {
        expect(names(search)).toEqual(expected);
    });
});

describe('a printer', () => {
    it('follows a product that was saved anew, and one removed product does not stop it', () => {
        data.Apply(
            { table: 'PRODUCT', objid: '20', name: 'Pan', status: 'AC', isgroup: '0' },
            { table: 'PRODUCT', objid: '21', name: 'Pan', status: 'AC', isgroup: '0' },
            { table: 'PRODUCT', objid: '22', name: 'Sal', status: 'DE', isgroup: '0' },
            { table: 'PRINTERPRODUCT', objid: '30', printer: '40', product: '20', status: 'AC' },
            { table: 'PRINTERPRODUCT', objid: '31', printer: '40', product: '22', status: 'AC' },
            {
                table: 'PRINTER',
                objid: '40',
                status: 'AC',
                type: 'KIT',
                updates: '0',
                products: ['30', '31'],
                width: '',
            },
        );
        const printer = data.Get<PrintDevice>('PRINTER', '40');
        // The raw values are translated on reading: updates '0' becomes true, the empty width
        // becomes 58, and the absent copies becomes 1.
        expect(printer).toMatchObject({ IsValid: true, updates: true, width: 58, copies: 1 });
        const [old, anew] = ['20', '21'].map(id => data.Get<Product>('PRODUCT', id));
        const next = printer.SetProduct(old, anew)!;
        // Product 21 takes the place of 20, and the link to the removed product 22 is carried
        // along unchanged.
        expect(next.products.map(link => link.product?.objid)).toEqual(['21', '22']);
        // The replacement shows in the returned printer; the one it was called on still points to
        // the old product.
        expect(printer.products[0].product).toBe(old);
    });
});

it('shows its PayPal account again after a restart with changes that the server does not have', () => {
    const account = new PaypalInfo(null, data);
    data.storage.AddObject(account);
    const relation = { table: 'PLACE', objid: '1' } as const;
    // Plays back an insert that was still waiting to be sent. The requires entry says that the
    // account belongs in the venue's paypal field, which ties the two together again.
    account.Restore({
        relation: account.Relation,
        entrynfo: {
            table: 'PAYPAL',
            _actn: 'do_insert',
            _uuid: account._uuid,
            place: '1',
            email: 'bar@zentabo.example',
        },
        requires: { place: { intofrom: { to: 'paypal', by: 'place' }, relation, requires: {} } },
    });
    // The server does not know the account yet, so its empty list must not remove the one that is
    // waiting.
    data.Apply({ table: 'PLACE', objid: '1', user: '1', paypal: [] });
    expect(place.paypal).toBe(account);
    // The shared _uuid lets this row reach the waiting account, which then takes 3 as its objid.
    data.Apply({ table: 'PAYPAL', objid: '3', _uuid: account._uuid, place: '1' });
    expect(place.paypal?.objid).toBe('3');
    // Now that the account has an objid, the same empty list means that it is gone.
    data.Apply({ table: 'PLACE', objid: '1', user: '1', paypal: [] });
    expect(place.paypal).toBeNull();
});

it('sends what belongs to the till to the first bar printer that is left, or to the fixed one of an old service', () => {
    const printer = { table: 'PRINTER', rasppi: '6', type: 'BAR' } as const;
    data.Apply(
        { ...printer, objid: '12', status: 'DE' },
        { ...printer, objid: '17', status: 'AC' },
        { table: 'RASPPI', objid: '6', place: '1', status: 'ONLINE', id: 'svc', printers: ['17', '12'] },
        { table: 'PLACE', objid: '1', user: '1', printer: ['6'] },
    );
    // Printer 12 is a bar printer too, but its status 'DE' keeps it out of ActivePrinters, so 17
    // is the one found.
    expect(place.printsvc?.MainPrinter).toBe(data.Get('PRINTER', '17'));
    // With this id the service's own printers are no longer looked at, and the two fixed ones take
    // their place.
    place.printsvc!.id = '__old__';
    expect(place.printsvc?.ActivePrinters.map(({ device }) => device)).toEqual(['__old_BAR', '__old_KIT']);
});

it('asks for the state of the print service at most every 30 seconds, after a round of the loop', async () => {
    const ask = vi.spyOn(data, 'DoRequest');
    data.Apply({ table: 'RASPPI', objid: '6', place: '1', status: 'ONLINE', id: 'svc' });
    data.Apply({ table: 'PLACE', objid: '1', user: '1', printer: ['6'] });
    // This reading already starts the check, and the answer is still unknown, so the service does
    // not count as active. The reading of CheckOnline that follows falls within the 30 seconds and
    // starts no second one.
    expect(place.printsvc?.IsActive).toBe(false);
    expect(place.printsvc?.CheckOnline).toBe(true);
    expect(ask).not.toHaveBeenCalled();
    data.OnRefreshCompleted.next();
    // The check resumes in a microtask after OnRefreshCompleted has fired; these two waits give it
    // time to reach DoRequest.
    await Promise.resolve();
    await Promise.resolve();
    expect(ask).toHaveBeenCalledTimes(1);
});
