/*
 * Sells at an invented venue and checks the signed TicketBAI XML that results: its amounts, its
 * signature and the chain in which a document names the one before it. Fresh surroundings are
 * built before each test, so invoice numbers begin again at T00000001 and no earlier document is
 * known. The usual path is order, then commit, which waits for the document, then documentOf and
 * valueOf to read it. Tests of late documents take the file at PEM away, sell, put a certificate
 * back and let Repair or the next sale make what is missing.
 */
import { ticketbaiCrc8 } from '@wire/crc8';
import { toServerTime } from '@wire/time';
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { Business } from '../business';
import { dayAndTime } from '../values/local-time';
import { prepareNodeXml } from './node-xml';
import type { Place } from '../place';
import type { Product } from '../product';
import { Session } from '../session';
import { testCertificate } from '../testing/test-certificate';
import { TestSurroundings } from '../testing/test-surroundings';
import { verifyWithXmlsec } from '../testing/xmlsec';
import type { Ticket } from '../ticket';
import { TicketInvoice } from '../ticket-invoice';
import type { User } from '../user';

/**
 * The PLACELINK row points here, so tests change the venue's certificate by changing what
 * data.files holds under this address.
 */
const PEM = 'http://localhost/zbo-server/upload/cert.pem';

let pem: { certificate: string; key: string };
let data: TestSurroundings;
let place: Place;

beforeAll(async () => {
    prepareNodeXml();
    pem = await testCertificate();
});

beforeEach(() => {
    for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
    data = new TestSurroundings();
    data.files.set(PEM, pem.key + pem.certificate);
    // The names hold angle brackets, an ampersand and Spanish letters, so a missing escape shows
    // up in the XML. The price of 3.30 splits into 3.00 and 0.30 of tax; the expected amounts are
    // multiples of these.
    data.Apply(
        { table: 'ADDRESS', objid: '1', formatted: 'Gran Vía 1, Bilbao, Bizkaia' },
        { table: 'PLACEOPT', objid: '1', place: '1', opkey: 'optionBaiEnabled', value: '1' },
        { table: 'PLACELINK', objid: '1', place: '1', link: 'pemcert', url: PEM },
        {
            table: 'PLACE',
            objid: '1',
            status: 'AC',
            name: 'Bar <Ñ> & Co',
            business: 'Bar SL',
            taxid: 'B12345678',
            fiscal: '1',
            options: ['1'],
            links: ['1'],
        },
        { table: 'PRODUCT', objid: '1', place: '1', status: 'AC', name: 'Caña & tapa', price: '3.30' },
    );
    place = data.place = data.Get<Place>('PLACE', '1');
    data.session = new Session('9', data);
});

/**
 * Units enter the cart one by one, yet the document shows one line with a quantity. The ticket is
 * returned uncommitted, so a test can still change it or choose when it is sent.
 */
function order(count: number): Ticket {
    const ticket = place.CreateTicket(null);
    ticket.isopen = true;
    const product = data.Get<Product>('PRODUCT', '1');
    for (let unit = 0; unit < count; unit++) ticket.CartAdd(ticket.ToCart(product, []));
    ticket.status = 'AC';
    place.DelCart(ticket);
    return ticket;
}

/** A slow machine stores the order first. */
async function commit(ticket: Ticket): Promise<boolean> {
    const accepted = await ticket.DoCommit();
    // DoCommit can resolve before the document exists. Issued is read only afterwards, so that it
    // covers the document of this commit.
    await data.documents.Issued;
    return accepted;
}

const documentOf = (ticket: Ticket) => ticket.ticketbai?.xmldata ?? '';
const valueOf = (xml: string, name: string) => new RegExp(`<${name}>([^<]*)`).exec(xml)?.[1];

function client(name: string): TicketInvoice {
    const invoice = new TicketInvoice(null, data);
    const business = new Business(null, data);
    Object.assign(business, { name, taxid: 'A87654321', status: 'AC' });
    Object.assign(invoice, { client: business, status: 'AC' });
    return invoice;
}

it('checksums are those that the tax offices publish as examples', () => {
    // The closing hyphen belongs to the input. The second checksum is 007, so the function has to
    // return text of three digits and not a number.
    expect(ticketbaiCrc8('TBAI-00000006Y-251019-btFpwP8dcLGAF-')).toBe('237');
    const address = 'https://batuz.eus/QRTBAI/?id=TBAI-00000006Y-251019-btFpwP8dcLGAF-237&s=T&nf=27174&i=4.70';
    expect(ticketbaiCrc8(address)).toBe('007');
});

describe('the document of an invoice', () => {
    it('is there once when that of the server comes while this device signs it', async () => {
        const ticket = order(1);
        await commit(ticket);
        const change = ticket.change!;
        const known = change.ticketbai!;
        // Without its document the change looks unsigned and Issue begins to sign. The timer puts
        // the known one back while that work is under way, so Issue has to look again before it
        // adds its own, or two would remain.
        change.DelChild('ticketbais', known);
        void data.documents.Issue(change);
        setTimeout(() => change.AddChild('ticketbais', known));
        await data.documents.Issued;
        expect(change.GetChildren('ticketbais')).toEqual([known]);
    });

    it('is signed so that another tool verifies it, and names the ticket', async () => {
        const ticket = order(3);
        await commit(ticket);
        const xml = documentOf(ticket);
        verifyWithXmlsec(xml, pem.certificate);
        expect(() => verifyWithXmlsec(xml.replace('>9.90<', '>0.90<'), pem.certificate)).toThrow();

        const { id, qr, sign } = ticket.ticketbai!;
        const [day, month, year] = valueOf(xml, 'FechaExpedicionFactura')!.split('-');
        const signature = valueOf(xml, 'ds:SignatureValue')!;
        expect(id).toMatch(new RegExp(`^TBAI-B12345678-${day}${month}${year.slice(2)}-.{13}-\\d{3}$`));
        // The signature begins at position 22 of the id: 4 characters for TBAI, 9 for the tax
        // number, 6 for the date and 3 hyphens. Thirteen characters of it go into the id, while
        // sign keeps the first hundred.
        expect([id!.slice(22, 35), sign]).toEqual([signature.slice(0, 13), signature.slice(0, 100)]);
        expect(qr).toContain(`QRTBAI//?id=${encodeURIComponent(id!)}&s=SABC123&nf=T00000001&i=9.90&cr=`);

        // Each tag becomes one space, so neighbouring tags leave at least two, while a product
        // name keeps its single ones. Splitting at two or more therefore leaves the name whole.
        const lines = /<DetallesFactura>.*<\/DetallesFactura>/.exec(xml)![0].replace(/<\/?\w+>+/g, ' ');
        expect(lines.trim().split(/ {2,}/)).toEqual(['Caña &amp; tapa', '3', '3.00', '0.00', '9.90']);
        expect(valueOf(xml, 'DescripcionFactura')).toBe('Ticket Bar &lt;Ñ&gt; &amp; Co');
        expect([valueOf(xml, 'BaseImponible'), valueOf(xml, 'CuotaImpuesto')]).toEqual(['9.00', '0.90']);
        // The text must have no line breaks either: the pattern for the lines above uses dots,
        // which do not match one.
        expect(xml).not.toMatch(/Destinatarios|Rectificativa|Anterior|\n/);
    });

    it('follows the ticket through other prices, clients and its cancellation', async () => {
        const ticket = order(2);
        await commit(ticket);
        const issued = ticket.change!.created!;
        // One of two units goes, and the correction carries the difference, -3.00 and -0.30, not
        // the new total.
        ticket.CartDel(ticket.products[0]);
        await commit(ticket);
        let xml = documentOf(ticket);
        expect([valueOf(xml, 'Codigo'), valueOf(xml, 'BaseRectificada'), valueOf(xml, 'CuotaRectificada')]).toEqual([
            'R5',
            '-3.00',
            '-0.30',
        ]);
        expect(xml).toContain('<NumFacturaAnterior>T00000001</NumFacturaAnterior>');

        // What has no room ends within an emoji.
        const name = `Talleres Ñu ${'x'.repeat(107)}`;
        // The name has 12 + 107 = 119 characters and the emoji adds two UTF-16 units, so a cut
        // after 120 would leave half of it. The document has to stop at 119. U+0085 replaces the
        // first space and must come out as a plain space.
        ticket.invoice = client(`${name.replace(' ', '\u0085')}😀`);
        await commit(ticket);
        xml = documentOf(ticket);
        verifyWithXmlsec(xml, pem.certificate);
        expect(xml).toContain(`<ApellidosNombreRazonSocial>${name}<`);
        expect(['Codigo', 'FacturaSimplificada', 'DescripcionFactura'].map(name => valueOf(xml, name))).toEqual([
            'R4',
            'N',
            'Emisión de factura',
        ]);

        // The server heard of it only days later: the cancellation still names the day on the invoice.
        ticket.change!.created = new Date(issued.getTime() + 3 * 86400_000);
        const last = data.last;
        ticket.DoCancel();
        await commit(ticket);
        xml = documentOf(ticket);
        verifyWithXmlsec(xml, pem.certificate);
        expect(xml).toContain('<T:AnulaTicketBai xmlns:T="urn:ticketbai:anulacion">');
        expect(valueOf(xml, 'NumFactura')).toBe('F00000001');
        expect(valueOf(xml, 'FechaExpedicionFactura')).toBe(last!.created);
        // A cancellation has neither id nor QR address, and SetLastInvoice ignores it, so the last
        // invoice on record stays the cancelled one.
        expect([ticket.ticketbai!.id, ticket.ticketbai!.qr, data.last]).toEqual([null, null, last]);
    });

    it('names the one before it, also when two tickets are sent at once', async () => {
        const tickets = [order(1), order(2), order(3)];
        // The commits overlap, but a document needs the signature of the one before it, so signing
        // has to go one by one. If two read the last invoice at the same time, both would name the
        // same predecessor.
        await Promise.all(tickets.map(ticket => commit(ticket)));
        const signs = tickets.map(ticket => ticket.ticketbai!.sign);
        const named = tickets.map(ticket => valueOf(documentOf(ticket), 'SignatureValueFirmaFacturaAnterior'));
        expect(new Set(signs).size).toBe(3);
        expect(named).toEqual([undefined, signs[0], signs[1]]);
    });

    it('is known to the other windows of the device before one of them signs the next', async () => {
        let isFree = true;
        const request = async (_name: string, work: () => Promise<void>) => {
            isFree = false;
            await work();
            isFree = true;
        };
        vi.stubGlobal('navigator', { locks: { request } });
        // Only setInterval is faked. Promises and other timers run on as usual, while the lock
        // stays held until the test moves the interval clock.
        vi.useFakeTimers({ toFake: ['setInterval'] });
        await commit(order(1));
        // The document is done and recorded, yet the lock is still held. Released at once, it
        // would let another window sign before it has heard of this invoice.
        expect([data.last?.invoice, isFree]).toEqual(['T00000001', false]);
        await vi.advanceTimersByTimeAsync(50);
        expect(isFree).toBe(true);
        vi.useRealTimers();
        vi.unstubAllGlobals();
    });

    it('another company begins a chain of its own, and cancels what the former one has issued in its name', async () => {
        const sold = order(1);
        await commit(sold);
        const hourAgo = Date.now() - 3600_000;
        // The sale moves back an hour and the former issuer's time ends one second after it. This
        // change therefore falls to Bar SL, and the orders made below to the new company.
        sold.change!.created = new Date(hourAgo);
        const until = toServerTime(hourAgo + 1000);
        const value = JSON.stringify([{ until, name: 'Bar', business: 'Bar SL', taxid: place.taxid }]);
        data.Apply({ table: 'PLACEOPT', objid: '2', place: '1', opkey: 'formerIssuers', value });
        const company = { taxid: 'B87654321', business: 'Taberna SL', fiscal: '1' };
        data.Apply({ table: 'PLACE', objid: '1', status: 'AC', ...company, options: ['1', '2'], links: ['1'] });
        const tickets = [order(1), order(2)];
        for (const ticket of tickets) await commit(ticket);
        sold.DoCancel();
        await commit(sold);
        const said = [...tickets, sold].map(ticket =>
            ['NIF', 'ApellidosNombreRazonSocial', 'NumFacturaAnterior'].map(name => valueOf(documentOf(ticket), name)),
        );
        // The new company's first document names no predecessor although T00000001 exists; its
        // second names T00000002. The cancellation carries the former company's tax number.
        expect(said).toEqual([
            ['B87654321', 'Taberna SL', undefined],
            ['B87654321', 'Taberna SL', 'T00000002'],
            ['B12345678', 'Bar SL', undefined],
        ]);
    });
});

it('what people leave out or write at length fits the tax offices', async () => {
    data.Apply({ table: 'ADDRESS', objid: '1', formatted: 'Calle Dato 1, Vitoria-Gasteiz, Álava' });
    // Tax numbers are brought to nine characters: the hyphen goes, the letter becomes a capital
    // and zeros fill the front. So 5123456-e gives 05123456E, and 123P below gives 00000123P.
    place.taxid = '5123456-e';
    data.Get<Product>('PRODUCT', '1').name = ' ';
    const ticket = order(1);
    ticket.invoice = client('Ana');
    Object.assign(ticket.invoice.client!, { taxid: '123P', postalcode: '01001 Vitoria-Gasteiz' });
    await commit(ticket);
    const xml = documentOf(ticket);
    verifyWithXmlsec(xml, pem.certificate);
    expect([...xml.matchAll(/<NIF>([^<]*)/g)].slice(0, 2).map(([, taxid]) => taxid)).toEqual([
        '05123456E',
        '00000123P',
    ]);
    // The 24 characters are 6 of the date, 13 of the signature, 3 of the checksum and the 2
    // hyphens between them.
    expect(ticket.ticketbai!.id).toMatch(/^TBAI-05123456E-.{24}$/);
    expect(valueOf(xml, 'CodigoPostal')).toBe('01001 Vitoria-Gastei');
    expect(valueOf(xml, 'DescripcionDetalle')).toBe('Varios');
    const policy = /SigPolicyHash.*?DigestValue>([^<]*)/.exec(xml);
    expect(policy?.[1]).toBe('4Vk3uExj7tGn9DyUCPDsV9HRmK6KZfYdRiW3StOjcQA=');
});

describe('without a certificate that signs', () => {
    it.each([
        ['none can be read', '', '@ticketbai_certificate_missing'],
        ['the file has no key', 'certificate', '@ticketbai_certificate_invalid'],
        ['the key is of another kind', 'RSA', '@ticketbai_certificate_invalid'],
        ['the key is of another certificate', 'other', '@ticketbai_certificate_invalid'],
        ['the certificate has expired', 'expired', '@ticketbai_certificate_invalid'],
        ['the page did not come over HTTPS', 'http', '@ticketbai_insecure_page'],
    ])('because %s, the ticket is sent, the user told once, and the document made later', async (_, kind, warning) => {
        const expired = await testCertificate('2021-01-01');
        // In the RSA case only the label of the key block differs; the bytes are those of the good
        // key, so the label alone has to lead to the refusal.
        const files: Record<string, string> = {
            certificate: pem.certificate,
            RSA: pem.certificate + pem.key.replaceAll('PRIVATE', 'RSA PRIVATE'),
            other: pem.certificate + expired.key,
            expired: expired.certificate + expired.key,
        };
        // The http case has no entry in files and so stores an empty one. Its expected warning is
        // still the one about the page, which therefore has to be judged before the file's
        // content.
        if (kind) data.files.set(PEM, files[kind] ?? '');
        else data.files.delete(PEM);
        const { crypto } = globalThis;
        // Random values remain but subtle is absent, as on a page without HTTPS. The real object
        // is held in a constant, since after the stub globalThis.crypto is this object and the
        // call would lead back to itself.
        const limited = { getRandomValues: (bytes: Uint8Array<ArrayBuffer>) => crypto.getRandomValues(bytes) };
        if (kind === 'http') vi.stubGlobal('crypto', limited);
        const [first, second] = [order(1), order(2)];
        expect([await commit(first), await commit(second)]).toEqual([true, true]);
        vi.unstubAllGlobals();
        expect(data.warnings).toEqual([warning]);
        expect([first.change!.invoice, first.ticketbai, data.last]).toEqual(['T00000001', null, null]);

        place.PemCert!.url = `${PEM}?new`;
        data.files.set(`${PEM}?new`, pem.certificate + pem.key);
        // Emptied so that the count below covers only what the third commit sends: its own
        // document and the two late ones.
        data.committed.length = 0;
        const third = order(3);
        await commit(third);
        const chained = [first, second, third].map(ticket => valueOf(documentOf(ticket), 'NumFacturaAnterior'));
        expect(chained).toEqual([undefined, 'T00000001', 'T00000002']);
        expect(data.committed.filter(({ entrynfo }) => entrynfo.table === 'TICKETBAI')).toHaveLength(3);
    });
});

it('chains what waited to the last document that is there, also when a later one was lost with the device', async () => {
    data.files.delete(PEM);
    const [first, second] = [order(1), order(2)];
    for (const ticket of [first, second]) await commit(ticket);
    const { series, invoice } = second.change!;
    const before = { created: '01-01-2027', series: series!, invoice: 'T00000009', tbai: 'known' };
    // The record names the second order as last, with a signature that no document here has, and
    // its before leads to T00000009. The second order is itself still to be signed, so the chain
    // goes back to T00000009 and the first order continues from there.
    data.last = { ...before, invoice: invoice!, tbai: 'lost', before };
    data.files.set(PEM, pem.certificate + pem.key);
    const third = order(3);
    await commit(third);
    const chained = [first, second, third].map(ticket => valueOf(documentOf(ticket), 'NumFacturaAnterior'));
    expect(chained).toEqual(['T00000009', 'T00000001', 'T00000002']);
});

it('an invoice that is signed again never names itself, also when its user leaves the venue meanwhile', async () => {
    data.files.delete(PEM);
    const ticket = order(1);
    await commit(ticket);
    const { series, invoice } = ticket.change!;
    const before = { created: '01-01-2027', series: series!, invoice: 'T00000009', tbai: 'known' };
    // Leave is called while the signing asks for its predecessor, so the document is already under
    // way. It is not awaited, as Leave may itself wait for the document that needs this answer.
    vi.spyOn(data, 'GetLastInvoice').mockImplementation(async () => {
        void data.documents.Leave();
        return { ...before, invoice: invoice!, tbai: 'lost', before };
    });
    data.files.set(PEM, pem.certificate + pem.key);
    await data.documents.Repair(place);
    expect(valueOf(documentOf(ticket), 'NumFacturaAnterior')).toBe('T00000009');
});

it('signs without a network what was sold there, and what waited once the certificate can be read', async () => {
    data.files.delete(PEM);
    const waiting = order(1);
    await commit(waiting);
    expect(waiting.ticketbai).toBeNull();
    data.files.set(PEM, pem.certificate + pem.key);
    await data.documents.Repair(place);
    expect([data.documents.IsComplete, valueOf(documentOf(waiting), 'NumFactura')]).toEqual([true, 'T00000001']);
    // The file is gone again, yet the next sale is signed, so a certificate that was read once has
    // to be kept.
    data.files.delete(PEM);
    const sold = order(2);
    await commit(sold);
    expect(valueOf(documentOf(sold), 'NumFacturaAnterior')).toBe('T00000001');
});

it('what an earlier run of the application left unsigned is signed before anything newer', async () => {
    const record = {
        table: 'TICKETCHANGE',
        ticket: '5',
        total: '3.30',
        base: '3.00',
        taxes: '0.30',
        rate: '10',
    } as const;
    // The option row from beforeEach is created when the surroundings open, so a change with this
    // time is not older than the venue's wish for documents.
    const now = toServerTime(Date.now());
    const times = { created: now, updated: now, series: 'SABC123' };
    const early = '2026-12-01 10:00:00';
    data.Apply(
        { ...record, ...times, objid: '1', reason: 'F', invoice: 'T00000007' },
        // Before the venue asked for documents there were none.
        { ...record, ...times, objid: '2', reason: 'F', invoice: 'T00000006', created: early },
        // It has asked for them before, and not for a while.
        { ...record, ...times, objid: '3', reason: 'F', invoice: 'T00000005', created: early, tbai: '1' },
        // This is left to the server.
        { ...record, ...times, objid: '4', reason: 'F', invoice: 'T00000004', updated: early, tbai: '1' },
        { table: 'TICKET', objid: '5', place: '1', status: 'PD', price: '3.30', changes: ['1', '2', '3', '4'] },
        { table: 'PLACE', objid: '1', name: 'Bar', taxid: 'B12345678', fiscal: '1', tickets: ['5'] },
    );
    const ticket = order(1);
    await commit(ticket);
    const sent = data.committed.filter(({ entrynfo }) => entrynfo.table === 'TICKETBAI');
    // Two of the four rows are signed. Row 3, created earlier, goes before row 1, and the new
    // order comes last although its number is the lowest.
    expect(sent.map(({ entrynfo }) => valueOf(entrynfo.xml as string, 'NumFactura'))).toEqual([
        'T00000005',
        'T00000007',
        'T00000001',
    ]);
    expect(valueOf(documentOf(ticket), 'NumFacturaAnterior')).toBe('T00000007');
});

it('the owner hears a month before that the certificate ends, once a day', async () => {
    const end = Date.now() + 20 * 86400_000;
    const { key, certificate } = await testCertificate(new Date(end).toISOString());
    data.files.set(PEM, key + certificate);
    await data.documents.Repair(place);
    expect(data.warnings).toEqual([]);
    // Until here Repair stays silent, as the session's user is not the venue's. From now on both
    // are the same object, and two repairs give one warning.
    data.session!.user = place.user = data.NewObject('USER', '1') as User;
    for (let turn = 0; turn < 2; turn++) await data.documents.Repair(place);
    expect(data.warnings).toEqual([`@ticketbai_certificate_ends ${dayAndTime(end).date}`]);
});

it('at each venue people hear that its certificate is missing', async () => {
    data.files.delete(PEM);
    for (let sale = 0; sale < 2; sale++) await commit(order(1));
    // order still makes its ticket at the first venue. Only data.place changes, and that has to be
    // enough for a second warning.
    data.place = data.NewObject('PLACE', '2') as Place;
    await commit(order(1));
    expect(data.warnings).toEqual(['@ticketbai_certificate_missing', '@ticketbai_certificate_missing']);
});

it('whoever leaves a venue waits for one document, not for all that are late', async () => {
    data.files.delete(PEM);
    const late = [order(1), order(1), order(1)];
    for (const ticket of late) await commit(ticket);
    data.files.set(PEM, pem.certificate + pem.key);
    const repaired = data.documents.Repair(place);
    // Asks every millisecond; at the usual 50 ms all three could be signed before the test notices
    // the first.
    await vi.waitFor(() => expect(late[0].ticketbai).toBeTruthy(), { interval: 1 });
    await data.documents.Leave();
    expect(late[2].ticketbai).toBeNull();
    await repaired;
});

it('an order is stored while its certificate is still being read; its document follows, and its receipt waits for that', async () => {
    let read!: () => void;
    const fetch = data.FetchFile.bind(data);
    const reading = new Promise<void>(resolve => (read = resolve));
    // Only the first reading waits for read to be called; later ones go straight through.
    vi.spyOn(data, 'FetchFile').mockImplementationOnce(url => reading.then(() => fetch(url)));
    const ticket = order(1);
    const printed: boolean[] = [];
    ticket.OnPrint.subscribe(() => printed.push(ticket.ticketbai !== null));
    ticket.payment = 'PAYCASH';
    // DoCommit is called directly, because commit would also wait for Issued, and the document
    // cannot be made before read is called.
    expect(await ticket.DoCommit()).toBe(true);
    const sent = () => data.committed.map(({ entrynfo }) => entrynfo.table);
    expect([sent().includes('TICKETCHANGE'), sent().includes('TICKETBAI'), printed]).toEqual([true, false, []]);
    read();
    await vi.waitFor(() => expect(printed).toEqual([true]));
    expect(sent().filter(table => table === 'TICKETBAI')).toHaveLength(1);
});
