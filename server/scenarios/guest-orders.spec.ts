/*
 * Runs a test server with a venue and lets guests order there, to check that the server and not
 * the guest's device decides on prices, and that orders end in signed documents chained to one
 * another. Guests send records through their followers; the tests then read the answer from the
 * guest's rows, or from the owner's after a catch-up. Server, venue, guests and options are set up
 * once and shared. The signature chain runs on from test to test, and the last test replaces the
 * venue, so the order of the tests matters.
 */
import type { ChangeRecord } from '@wire/records';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { testCertificate } from '../../src/app/modules/model/testing/test-certificate';
import { verifyWithXmlsec } from '../../src/app/modules/model/testing/xmlsec';
import { DataFolder } from '../folder';
import { serve, type TestServer } from '../testing/serve';
import { insert, openVenue, sitDown, update, type Follower } from '../testing/venue';

let server: TestServer;
let bar: Awaited<ReturnType<typeof openVenue>>;
let guests: Follower[];
let pem: { certificate: string; key: string };
let options: string[];

beforeAll(async () => {
    server = await serve();
    bar = await openVenue(server);
    const { owner, place, product } = bar;
    pem = await testCertificate();
    const category = insert('CATEGORY', { product, type: 'MULTIPLE' });
    const small = insert('PRODUCTOPT', { product, status: 'AC', price: '-0.50' }, { category: category.relation });
    const other = insert('PRODUCT', { place, name: 'Agua', price: '1.00', status: 'AC' });
    // This option belongs to another product than the one the guests order, and its -9.00 would
    // push a price of 2.50 below zero if it were let through.
    const gift = insert('PRODUCTOPT', { status: 'AC', price: '-9.00' }, { product: other.relation });
    const offer = insert('OFFER', { place, status: 'AC', price: '4.00', allday: '1' });
    // Two entries for the same product, so the offer needs two units: 4.00 for the pair in place
    // of 2 × 2.50.
    const pair = [0, 1].map(grouped =>
        insert('OFFERPRODUCT', { product, grouped, status: 'AC' }, { offer: offer.relation }),
    );
    await owner.sync(category, small, other, gift, offer, ...pair);
    await haveSigned(bar);
    // Ids can be looked up only now that the records have been synced.
    options = [small, gift].map(option => owner.idOf(option));
    guests = [await sitDown(server, bar.tables[0]), await sitDown(server, bar.tables[1])];
});
afterAll(() => server.close());

/** The invoices of a venue are signed in the name of the one company. */
async function haveSigned({ owner, place }: typeof bar): Promise<void> {
    const fiscal = insert('ADDRESS', { formatted: 'Gran Vía 1, Bilbao, Bizkaia' });
    const b64 = Buffer.from(pem.key + pem.certificate).toString('base64');
    await owner.sync(
        fiscal,
        insert('PLACEOPT', { place, opkey: 'optionBaiEnabled', value: '1' }),
        insert('PLACELINK', { place, link: 'pemcert', url: null, b64 }),
    );
    // Comes in a second sync because it refers to the fiscal address by its id, which the first
    // one brings.
    await owner.sync(update('PLACE', place, { taxid: 'B12345678', fiscal: owner.idOf(fiscal) }));
}

/** An order of a guest whose device says that everything is nearly free. */
async function order(guest: Follower, units: number, ...chosen: string[]) {
    const { place, product } = bar;
    const { ticket } = await guest.device.ask('device/newticket.php', { place, serial: '00000000', invoice: 0 });
    const cheap = { price: '0.01', charge: '0.01', fixed: '1' };
    const parts: ChangeRecord[] = [];
    const lines = Array.from({ length: units }, () =>
        insert(
            'TICKETPRODUCT',
            { ...cheap, product, status: 'AC' },
            { ticket: { table: 'TICKET', objid: ticket.objid } },
        ),
    );
    for (const line of lines) {
        parts.push(line, ...chosen.map(prodopt => insert('TICKETOPTION', { prodopt }, { product: line.relation })));
    }
    const { series, invceno } = ticket;
    const sent = update('TICKET', ticket.objid, { place, status: 'AC', price: '0.01', series, invceno });
    await guest.sync(sent, ...parts);
    // Kept before the second sync, after which `last` holds another answer.
    const { refused } = guest.last;
    // Its guest has to hear first what it costs.
    expect(guest.rows.get(`TICKET${ticket.objid}`)!.status).toBe('PR');
    await guest.sync(sent);
    return { id: ticket.objid, refused, lines: lines.map(line => guest.idOf(line)) };
}

it('the server works out what a guest owes, and its answer says so', async () => {
    const [guest] = guests;
    // Three units make one pair at 4.00 and one single at 2.50, thus 6.50. The pair's price is
    // spread over its lines as a charge of 2.00 apiece, while their price stays 2.50.
    const { id, lines } = await order(guest, 3);
    // Two make up an offer.
    expect(guest.rows.get(`TICKET${id}`)).toMatchObject({ price: '6.50', status: 'AC', taxrate: '10.00' });
    const charges = lines.map(line => guest.rows.get(`TICKETPRODUCT${line}`)!);
    expect(charges.map(({ charge, price, fixed }) => [charge, price, fixed])).toEqual([
        ['2.00', '2.50', '0'],
        ['2.00', '2.50', '0'],
        ['2.50', '2.50', '0'],
    ]);

    // Once the order is placed, the guest can neither strike a line, nor lower the price, nor
    // declare it paid: the owner still finds 6.50 and AC.
    await guest.sync(
        update('TICKETPRODUCT', lines[2], { status: 'DE', charge: '0' }),
        update('TICKET', id, { status: 'PD', payment: 'PAYCASH', price: '0' }),
    );
    await bar.owner.catchUp();
    expect(bar.owner.rows.get(`TICKET${id}`)).toMatchObject({ price: '6.50', status: 'AC' });
});

it('an offer costs what the venue asks for it, whatever the device says', async () => {
    const [guest] = guests;
    const { place, product, owner } = bar;
    const ticket = insert('TICKET', { place, status: 'AC' });
    const needs = { ticket: ticket.relation };
    // The offer is real but comes with a price of zero marked as fixed. Both beers hang on it, so
    // the result must be the venue's 4.00.
    const free = { offer: owner.all('OFFER')[0].objid, status: 'AC', fixed: '1', price: '0.00', charge: '0.00' };
    const applied = insert('TICKETOFFER', free, needs);
    const beer = () => insert('TICKETPRODUCT', { product, status: 'AC' }, { ...needs, offer: applied.relation });
    await guest.sync(ticket, applied, beer(), beer());
    expect(guest.rows.get(`TICKET${guest.idOf(ticket)}`)!.price).toBe('4.00');
});

it('an option lowers the price once, and only that of its own product', async () => {
    const [small, gift] = options;
    // Of the three options the first `small` counts, 2.50 - 0.50 = 2.00. Its repetition and the
    // foreign `gift` are the two refused.
    const { id, refused } = await order(guests[0], 1, small, small, gift);
    expect(guests[0].rows.get(`TICKET${id}`)!.price).toBe('2.00');
    expect(refused).toHaveLength(2);
});

/** The signed documents of orders, once they are there. */
async function documentsOf(orders: readonly { id: string }[]): Promise<{ sign: string; text: string }[]> {
    const { owner } = bar;
    return vi.waitFor(async () => {
        await owner.catchUp();
        const changes = orders.map(({ id }) => owner.all('TICKETCHANGE').find(({ ticket }) => ticket === id));
        const found = changes.map(change => owner.all('TICKETBAI').find(({ tckchg }) => tckchg === change!.objid)!);
        expect(found.every(Boolean)).toBe(true);
        // Compared as numbers, since as text "10" would come before "9".
        found.sort((one, other) => Number(one.objid) - Number(other.objid));
        const read = (xml: unknown) => new DataFolder(server.dataDir).read('tax', String(xml))!.toString('utf8');
        return found.map(({ xml, sign }) => ({ sign: sign as string, text: read(xml) }));
    });
}

/**
 * The brackets on both sides make sure that the whole signature matches and not just a part of it.
 */
const named = (sign: string) => `<SignatureValueFirmaFacturaAnterior>${sign}<`;

it('orders of guests get signed documents that name each other, and no guest gets the key', async () => {
    // Ordered at the same time, so either guest may come first; the chain must hold in both cases.
    const orders = await Promise.all(guests.map(guest => order(guest, 1)));
    const [first, second] = await documentsOf(orders);
    for (const { text } of [first, second]) verifyWithXmlsec(text, pem.certificate);
    expect(second.text).toContain(named(first.sign));
    expect(first.text).toMatch(/<SerieFactura>S00000000<.*<ImporteTotalFactura>2\.50</);

    const { owner } = bar;
    const url = owner.all('PLACELINK').find(({ link }) => link === 'pemcert')!.url as string;
    // A missing file becomes null, which can be compared: the waiter's device receives the key, a
    // guest's gets nothing, and a plain request for the URL ends in 404.
    const keyOf = async ({ device }: Follower) => (await device.ask('common/download.php', { url })).base64 ?? null;
    expect(Buffer.from(await keyOf(bar.waiter), 'base64').toString()).toContain(pem.key);
    expect([await keyOf(guests[0]), (await fetch(url)).status]).toEqual([null, 404]);
});

it('what was ordered while the certificate could not sign is signed before the next order', async () => {
    const { owner } = bar;
    const { objid } = owner.all('PLACELINK').find(({ link }) => link === 'pemcert')!;
    const upload = (text: string) =>
        owner.sync(update('PLACELINK', objid, { b64: Buffer.from(text).toString('base64') }));
    // A certificate without its key cannot sign. The order still goes through at 2.50, and its
    // document has to follow once the key is there.
    await upload(pem.certificate);
    const early = await order(guests[0], 1);
    expect(guests[0].rows.get(`TICKET${early.id}`)).toMatchObject({ price: '2.50' });
    await upload(pem.certificate + pem.key);
    const [first, second] = await documentsOf([early, await order(guests[1], 2)]);
    expect(first.text).toContain('<ImporteTotalFactura>2.50<');
    expect(second.text).toContain(named(first.sign));
});

it('what was ordered while the disk was full is signed before the next order', async () => {
    // Just one write fails; later ones reach the real method again, so the document can be written
    // at another attempt.
    const write = vi.spyOn(DataFolder.prototype, 'write').mockImplementationOnce(() => {
        throw Object.assign(new Error('no space left on device'), { code: 'ENOSPC' });
    });
    const early = await order(guests[0], 1);
    // Waits for the failing write, so that it hits the early order and not the next one.
    await vi.waitFor(() => expect(write).toHaveBeenCalled());
    const [first, second] = await documentsOf([early, await order(guests[1], 2)]);
    expect(second.text).toContain(named(first.sign));
});

it('no offer or supplement of the past changes what a guest owes', async () => {
    const { owner, place, tables } = bar;
    const [guest] = guests;
    const offer = insert('OFFER', { place, status: 'AC', price: '0.10', allday: '1' });
    const old = insert('EXTRA', { place, status: 'AC', type: 'TICKET', price: '0.01', allday: '1', allprd: '1' });
    await owner.sync(
        offer,
        old,
        insert('EXTRATABLE', { qrcode: tables[0].objid, status: 'AC' }, { extra: old.relation }),
    );
    const [gone, free] = [owner.idOf(offer), owner.idOf(old)];
    const extra = insert('EXTRA', { place, status: 'AC', type: 'TICKET', price: '1.50', allday: '1', allprd: '1' });
    await owner.sync(update('OFFER', gone, { status: 'DE' }), update('EXTRA', free, { status: 'DE' }));
    // Puts more than a second between the withdrawal and what follows, so that the two cannot
    // share a time counted in whole seconds.
    await new Promise(resolve => setTimeout(resolve, 1100));
    await owner.sync(extra, insert('EXTRATABLE', { qrcode: tables[0].objid, status: 'AC' }, { extra: extra.relation }));

    const { id, lines } = await order(guest, 1);
    // One unit at 2.50 plus the current supplement of 1.50.
    expect(guest.rows.get(`TICKET${id}`)!.price).toBe('4.00');
    const ticket = { ticket: { table: 'TICKET' as const, objid: id } };
    const applied = insert('TICKETOFFER', { offer: gone, status: 'AC' }, ticket);
    const more = [1, 2, 3].map(() =>
        insert('TICKETPRODUCT', { product: bar.product, status: 'AC' }, { ...ticket, offer: applied.relation }),
    );
    // Four units now make two pairs, 2 × 4.00 + 1.50 = 9.50. Neither the withdrawn offer at 0.10
    // nor the withdrawn supplement at 0.01 has any say.
    await guest.sync(applied, ...more, insert('TICKETEXTRA', { extra: free, status: 'AC' }, ticket));
    // Two times the offer of today, and the supplement.
    expect(guest.rows.get(`TICKET${id}`)!.price).toBe('9.50');
    // Pointing an offer already applied at the withdrawn one must not help either.
    const [holder] = guest.rows.get(`TICKET${id}`)!.offers as string[];
    await guest.sync(
        update('TICKETOFFER', holder, { offer: gone }),
        update('TICKETPRODUCT', lines[0], { status: 'AC' }),
    );
    expect(guest.rows.get(`TICKET${id}`)!.price).toBe('9.50');
    // Withdrawn again, or later orders at this table would carry the 1.50 as well.
    await owner.sync(update('EXTRA', owner.idOf(extra), { status: 'DE' }));
});

it('the bars of one company write their invoices in one series, whichever a guest sits in', async () => {
    const [here] = await documentsOf([await order(guests[0], 1)]);
    // The last test here: `bar` is the second one from now on.
    bar = await openVenue(server);
    await haveSigned(bar);
    const [there] = await documentsOf([await order(await sitDown(server, bar.tables[0]), 1)]);
    expect(there.text).toContain(named(here.sign));
    const numberOf = ({ text }: typeof here) => Number(/<NumFactura>T(\d{8})</.exec(text)![1]);
    expect(numberOf(there)).toBe(numberOf(here) + 1);
});
