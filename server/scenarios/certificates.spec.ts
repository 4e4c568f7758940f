/*
 * Follows a venue's signing certificate and the invoices signed with it through a real test
 * server. The owner's till sells and signs, while a second device of the owner, the office,
 * uploads certificates, makes closings and reads how many tickets of a closing were reported. The
 * first test gives the venue its certificate and turns signing on; the later ones replace that
 * same certificate and need both to be there, so the order of the tests matters. Signing and
 * reporting go on after a commit has returned, hence the polling.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { Address } from '../../src/app/modules/model/address';
import { testCertificate } from '../../src/app/modules/model/testing/test-certificate';
import { verifyWithXmlsec } from '../../src/app/modules/model/testing/xmlsec';
import * as staff from '../../src/app/modules/model/orders/ticket-actions';
import type { Ticket } from '../../src/app/modules/model/ticket';
import { DataFolder } from '../folder';
import { serve, type TestServer } from '../testing/serve';
import { closeTill, openTill, until, type Till } from '../testing/tills';
import { follow, insert, update, type Follower } from '../testing/venue';

let server: TestServer;
let owner: Till;
/** Another device of the owner, which only follows what happens. */
let office: Follower;

beforeAll(async () => {
    server = await serve({ demoVenue: true });
    owner = await openTill(server, 'owner@zentabo.example');
    office = await follow(server, 'owner@zentabo.example', { place: owner.place.objid! });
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
    // Both stores are watched from before the certificate is set, so that writes made while the
    // network is cut are caught too.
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
    // Proves that the spies did record the writes of this commit; without it the checks for the
    // key would also pass on an empty record.
    expect(text).toContain('optionBaiEnabled');
    // JSON escapes line breaks, so the key is searched line by line, leaving out its header. The
    // base64 form is searched by its first 200 characters, which stand for 150 bytes: the key
    // comes first in the upload, so these are the same with the certificate behind it.
    const lines = key.split('\n').slice(1, 4);
    for (const line of [...lines, Buffer.from(key).toString('base64').slice(0, 200)]) expect(text).not.toContain(line);
});

/**
 * Replaces the content of the existing link and returns once the owner's till has another url for
 * it, so a sale made afterwards meets the new certificate.
 */
async function upload(...pem: string[]): Promise<void> {
    await office.catchUp();
    const { objid, url } = office.all('PLACELINK').find(({ link }) => link === 'pemcert')!;
    await office.sync(update('PLACELINK', objid, { b64: Buffer.from(pem.join('')).toString('base64') }));
    await until(() => expect(owner.place.PemCert!.url).not.toBe(url));
}

/**
 * Sells the first product that has a price and is no group, then waits for the server's id of the
 * change and for the till's documents to settle. After that ticketbai can be checked without
 * polling, also when it is null. With payment null the ticket stays unpaid and can be added to.
 */
async function sell({ place }: Till, payment: 'PAYCASH' | null = 'PAYCASH'): Promise<Ticket> {
    const ticket = place.CreateTicket(null);
    ticket.isopen = true;
    ticket.CartAdd(
        ticket.ToCart(
            place.products.find(({ price, isgroup }) => price && !isgroup)!,
            [],
        ),
    );
    ticket.status = 'AC';
    place.DelCart(ticket);
    if (payment) ticket.payment = payment;
    expect(await ticket.DoCommit(true)).toBe(true);
    await until(() => expect(ticket.change!.objid).toBeTruthy());
    await ticket.data.documents.Issued;
    return ticket;
}

/** How many tickets of a closing the tax office has, and has not. */
async function reported(info: string): Promise<number[]> {
    await office.catchUp();
    const { ticketbai_ok, ticketbai_ko } = office.rows.get(`AUDITINFO${info}`)!;
    return [ticketbai_ok, ticketbai_ko].map(Number);
}

/**
 * Both records go in one sync, so the info points to the audit by its relation, as there is no id
 * yet. The wait puts more than a second between the closing and the sales before it.
 */
async function close(): Promise<string> {
    const audit = insert('AUDIT', { place: owner.place.objid, cash: 0 });
    const info = insert('AUDITINFO', {}, { audit: audit.relation });
    await new Promise(resolve => setTimeout(resolve, 1100));
    await office.sync(audit, info);
    return office.idOf(info);
}

it('what was sold after the certificate had ended is signed with the next one, also when documents were off meanwhile', async () => {
    const [old, next] = [await testCertificate('2021-01-01'), await testCertificate()];
    // This sale and closing draw a line, so that the next closing counts just the three sales made
    // below: one signed, two not.
    await sell(owner);
    await close();
    const signed = await sell(owner);
    expect(signed.ticketbai).toBeTruthy();
    await upload(old.key, old.certificate);
    const sold = [await sell(owner), await sell(owner)];
    expect(sold.map(({ ticketbai }) => ticketbai)).toEqual([null, null]);
    // Two sales without a usable certificate, but the owner is told once.
    expect(owner.device.messages.filter(text => text.includes('certificate'))).toEqual([
        '@ticketbai_certificate_invalid',
    ]);
    const closing = await close();
    await until(async () => expect(await reported(closing)).toEqual([1, 2]));

    const { objid } = office.all('PLACEOPT').find(({ opkey }) => opkey === 'optionBaiEnabled')!;
    await office.sync(update('PLACEOPT', objid, { value: '0' }));
    await until(() => expect(owner.place.SendBAIEnabled).toBe(false));
    const unasked = await sell(owner);
    const quiet = await close();
    await new Promise(resolve => setTimeout(resolve, 1100));
    await upload(next.key, next.certificate);
    await office.sync(update('PLACEOPT', objid, { value: '1' }));
    await until(() => expect(sold.every(({ ticketbai }) => ticketbai?.valid)).toBe(true));
    // Both waiting sales are signed by now, so a signature for this one would show. It was made
    // while documents were off and stays without, and its closing lists nothing either way.
    expect(unasked.ticketbai).toBeNull();
    await until(async () => expect(await reported(closing)).toEqual([3, 0]));
    const audit = office.rows.get(`AUDITINFO${quiet}`)!.audit as string;
    expect(await office.device.ask('taxes/audit-bai.php', { audit })).toMatchObject({ ticketsok: [], ticketsko: [] });
});

it('what a device has left unsigned is signed by the server a day later, in a chain of its own', async () => {
    const [old, next] = [await testCertificate('2021-01-01'), await testCertificate()];
    await upload(old.key, old.certificate);
    const lost = await openTill(server, 'waiter@zentabo.example');
    const sold = [await sell(lost), await sell(lost)].map(({ change }) => change!);
    const serial = lost.data.serial;
    closeTill(lost);
    await upload(next.key, next.certificate);
    const documents = async () => {
        await office.catchUp();
        const found = sold.map(({ objid }) => office.all('TICKETBAI').find(({ tckchg }) => tckchg === objid));
        return found.map(row => row && new DataFolder(server.dataDir).read('tax', String(row.xml))!.toString('utf8'));
    };
    // Nothing signals that a document was not made, so a fixed wait has to do before checking that
    // there is none.
    await new Promise(resolve => setTimeout(resolve, 500));
    expect(await documents()).toEqual([undefined, undefined]);

    const now = Date.now;
    // The original function is kept in now, or the mock would call itself. 25 hours take the clock
    // past the day that the server leaves to the device.
    vi.spyOn(Date, 'now').mockImplementation(() => now() + 25 * 3600_000);
    await upload(next.certificate, next.key);
    await until(async () => expect((await documents()).every(Boolean)).toBe(true));
    vi.mocked(Date.now).mockRestore();
    const [first, second] = (await documents()) as string[];
    verifyWithXmlsec(second, next.certificate);
    expect(first).toContain(`<SerieFactura>S${serial}</SerieFactura><NumFactura>${sold[0].invoice}<`);
    expect(second).toContain(`<NumFacturaAnterior>${sold[0].invoice}<`);
    // The server's signing has not become the previous ticket of this serial, which shows that the
    // two chains are kept apart.
    const { ticket } = await office.device.ask('device/prvticket.php', { place: owner.place.objid, serial });
    expect(ticket).toBeNull();
});

it('a refused invoice is settled by its correction, and not sent again', async () => {
    const { invceno } = await sell(owner);
    await close();
    // The refusal has to be arranged before the sale, so the number is worked out ahead: T00000041
    // gives 41, then 42, then T00000042. No other sale of this till may come in between.
    const next = `T${String(Number(invceno!.slice(1)) + 1).padStart(8, '0')}`;
    writeFileSync(join(server.dataDir, 'sandbox.json'), JSON.stringify({ refusedInvoices: [next] }));
    const ticket = await sell(owner, null);
    // Kept now, because the commits below give the ticket another change.
    const refused = ticket.change!;
    await until(() => expect(refused.ticketbai?.error).toContain('rechazada'));
    ticket.CartAdd(ticket.ToCart(ticket.products[0].product!, []));
    expect(await ticket.DoCommit(true)).toBe(true);
    ticket.payment = 'PAYCASH';
    expect(await ticket.DoCommit(true)).toBe(true);
    const closing = await close();
    // The refused invoice counts on neither side; the one ticket reported is its correction.
    await until(async () => expect(await reported(closing)).toEqual([1, 0]));
    const audit = office.rows.get(`AUDITINFO${closing}`)!.audit as string;
    expect(await office.device.ask('taxes/audit-bai.php', { audit })).toMatchObject({ ticketsko: [] });
    expect(refused.ticketbai!.IsValid).toBe(false);

    // The office has nothing to cancel of it either.
    staff.reject(ticket);
    staff.refund(ticket);
    expect(await ticket.DoCommit(true)).toBe(true);
    await until(() => expect(ticket.change!.ticketbai?.valid).toBeTruthy());
    await ticket.data.documents.Issued;
    await until(() => expect(owner.device.Run.sync.Changes).toHaveLength(0));
    expect(await reported(closing)).toEqual([1, 0]);
});

it('a key leaves the server with the last venue that names it', async () => {
    const keys = () => readdirSync(join(server.dataDir, 'keys')).length;
    expect(keys()).toBe(1);
    const { key, certificate } = await testCertificate();
    const b64 = Buffer.from(key + certificate).toString('base64');
    const venues = [insert('PLACE', { name: 'Uno', status: 'AC' }), insert('PLACE', { name: 'Dos', status: 'AC' })];
    const links = venues.map(({ relation: place }) =>
        insert('PLACELINK', { link: 'pemcert', url: null, b64 }, { place }),
    );
    await office.sync(...venues, ...links);
    // Two venues with the same content add one key, not two: 1 becomes 2. Clearing the first link
    // leaves it, as the other venue still names it; removing that venue takes it away.
    expect(keys()).toBe(2);
    await office.sync(update('PLACELINK', office.idOf(links[0]), { url: null }));
    expect(keys()).toBe(2);
    await office.sync(update('PLACE', office.idOf(venues[1]), { status: 'DE' }));
    expect(keys()).toBe(1);
});
