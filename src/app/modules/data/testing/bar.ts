/*
 * Sets up the venue in which a test evening takes place, by writing its rows to the server as the
 * owner would. The venue goes first, because its id is part of most later rows; its addresses,
 * options, printers and certificate follow, then the menu, tables, supplements, accounts and
 * staff. Rows of one batch point to one another by `relation`, while `idOf` is asked only for rows
 * that an earlier sync has sent. The caller gets the venue's id, the certificate and the rows of
 * the tables.
 */
import { testCertificate } from '../../model/testing/test-certificate';
import { KINDS, type VenueKind } from './kinds';
import { ProductFlags } from '@wire/flags';
import { follow, insert, update } from '../../../../../server/testing/venue';

/**
 * Name, type and price. The order counts: `openBar` takes the first entry as the beer and the
 * fourth as the cake.
 */
const MENU = [
    ['Caña', 'BAR', 2.5],
    ['Vino', 'BAR', 3.2],
    ['Merluza', 'KIT', 14],
    ['Tarta', 'KIT', 4.8],
] as const;

/** Their price, or their weight, is typed with the order. */
const TYPED = [
    ['Lubina', 'MarketPrice', null],
    ['Jamón', 'Weighted', 90],
] as const;

const OPTIONS = {
    optionQrOrders: '1',
    barIsOpen: '1',
    kitIsOpen: '1',
    optionTrackTicket: '1',
    optionCreditCard: '1',
    optionPayAccount: '1',
    optionPaypal: '1',
    optionTaxRate: '10',
    optionBaiEnabled: '1',
};

/** A bar with a menu, tables, offers, supplements, accounts, printers, and a certificate for its invoices. */
export async function openBar(server: Parameters<typeof follow>[0], kind: VenueKind) {
    const owner = await follow(server, 'owner@zentabo.example');
    const venue = insert('PLACE', { name: 'Bar', status: 'AC', taxid: 'B12345678' });
    await owner.sync(venue);
    const place = owner.idOf(venue);
    owner.target = { place };
    await owner.sync();

    const { certificate, key } = await testCertificate();
    const b64 = Buffer.from(key + certificate).toString('base64');
    // That of the devices. "UTC" alone would say that nobody knows it.
    const timezone = Intl.DateTimeFormat().resolvedOptions().timeZone.replace(/^UTC$/, 'Etc/UTC');
    const address = insert('ADDRESS', { timezone });
    const fiscal = insert('ADDRESS', { formatted: 'Gran Vía 1, 48001 Bilbao, Bizkaia' });
    // The options of the kind are spread last, so they replace a default of the same key.
    const options = Object.entries({ ...OPTIONS, ...KINDS[kind] }).map(([opkey, value]) =>
        insert('PLACEOPT', { place, opkey, value }),
    );
    const service = insert('RASPPI', { place, id: 'barra', status: 'ONLINE' });
    // Both printers hang on the one service. `checkSlips` expects the units of every type at the
    // bar, but only those of type KIT in the kitchen: a Merluza on both, a Caña at the bar alone.
    const printers = [
        ['barra', 'BAR'],
        ['cocina', 'KIT'],
    ].map(([device, type]) => {
        return insert(
            'PRINTER',
            { status: 'AC', name: device, device, type, updates: '1' },
            { rasppi: service.relation },
        );
    });
    await owner.sync(
        address,
        fiscal,
        ...options,
        service,
        ...printers,
        insert('PLACELINK', { place, link: 'pemcert', url: null, b64 }),
        insert('PAYPAL', { place, status: 'AC', email: 'bar@zentabo.example' }),
    );
    // The venue was there before its addresses, so it is linked to them afterwards, once they have
    // ids.
    await owner.sync(update('PLACE', place, { address: owner.idOf(address), fiscal: owner.idOf(fiscal) }));

    const menu = MENU.map(([name, type, price]) => insert('PRODUCT', { place, name, type, price, status: 'AC' }));
    const [beer, , , cake] = menu;
    const typed = TYPED.map(([name, flag, price]) => {
        return insert('PRODUCT', { place, name, type: 'KIT', price, status: 'AC', flags: ProductFlags.of(flag) });
    });
    const size = insert('CATEGORY', { name: 'Extras', type: 'MULTIPLE' }, { product: beer.relation });
    const lemon = insert(
        'PRODUCTOPT',
        { status: 'AC', name: 'Limón', price: 0.4 },
        { product: beer.relation, category: size.relation },
    );
    const offer = insert('OFFER', { place, status: 'AC', name: 'Merienda', price: 5, allday: '1' });
    // The index becomes `grouped`: 0 for the beer, 1 for the cake. Bought singly they cost 2.50 +
    // 4.80 = 7.30, in the offer 5.
    const parts = [beer, cake].map(({ relation: product }, grouped) => {
        return insert('OFFERPRODUCT', { grouped, status: 'AC' }, { offer: offer.relation, product });
    });
    const area = insert('PLACEAREA', { place, name: 'Terraza', status: 'AC' });
    const tables = ['1', '2', '3'].map(number => {
        return insert('QRCODE', { place, status: 'PA', number, authorization: null }, { area: area.relation });
    });
    const extras = [
        ['TICKET', 1],
        ['ITEMPCNT', 10],
    ].map(([type, price]) =>
        insert('EXTRA', { place, status: 'AC', name: type, type, price, allday: '1', allprd: '1' }),
    );
    // Paired by position: the first table gets the TICKET supplement, the second ITEMPCNT, and the
    // third stays without one.
    const links = extras.map(({ relation: extra }, at) => {
        return insert('EXTRATABLE', { status: 'AC' }, { extra, qrcode: tables[at].relation });
    });
    const accounts = ['Peña', 'Taller'].map(name => insert('PAYACCOUNT', { place, name, status: 'AC' }));
    const invited = insert('USER', { email: 'waiter@zentabo.example' });
    const member = insert(
        'STAFF',
        { place, status: 'AC', email: 'waiter@zentabo.example' },
        { user: invited.relation },
    );
    await owner.sync(
        ...menu,
        ...typed,
        size,
        lemon,
        offer,
        ...parts,
        area,
        ...tables,
        ...extras,
        ...links,
        ...accounts,
        invited,
        member,
    );
    // Read back only after the sync, which gives the tables the ids under which `rows` is
    // searched.
    return { place, certificate, tables: tables.map(table => owner.rows.get(`QRCODE${owner.idOf(table)}`)!) };
}
