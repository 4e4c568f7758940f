/*
 * Runs two tills of one venue against one server and checks what becomes of tickets, invoice
 * numbers and signed tax documents when the tills sell or edit while cut off. The server and both
 * tills are opened once and shared by all the scenarios, so sales pile up; the first scenario
 * counts invoice numbers from one and has to run before the others sell. Most scenarios commit
 * tickets, cut the networks, change things on both sides, mend, and wait until a till's list of
 * unsent changes is empty. Only then do they read the server's rows, through a separate follower
 * named office, or the documents in its data folder.
 */
import type { UpdateRow } from '@wire/records';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { Address } from '../../src/app/modules/model/address';
import { issueTime } from '../../src/app/modules/model/values/local-time';
import { prepareNodeXml } from '../../src/app/modules/model/tax/node-xml';
import { testCertificate } from '../../src/app/modules/model/testing/test-certificate';
import { verifyWithXmlsec } from '../../src/app/modules/model/testing/xmlsec';
import type { Ticket } from '../../src/app/modules/model/ticket';
import * as staff from '../../src/app/modules/model/orders/ticket-actions';
import { TicketBAI } from '../../src/app/modules/model/ticket-bai';
import { DataFolder } from '../folder';
import { serve, type TestServer } from '../testing/serve';
import { closeTill, openTill, until, type Till } from '../testing/tills';
import { follow } from '../testing/venue';

/**
 * Sales per till during the outage. With the one sale made before the cut, a till's series has to
 * hold 13 numbers, T00000001 to T00000013.
 */
const SALES = 12;

let server: TestServer;
let certificate: string;
/**
 * The order matters: the scenarios take the owner's till from index 0 and the waiter's from index
 * 1, and heardInTurn mends them in this order.
 */
const tills: Till[] = [];

// The owner's till commits the fiscal address and certificate before the waiter's till is opened.
// The public certificate is kept on its own as well, since expectChain needs it to verify
// signatures.
beforeAll(async () => {
    prepareNodeXml();
    server = await serve({ demoVenue: true });
    const pem = await testCertificate();
    certificate = pem.certificate;
    const owner = await openTill(server, 'owner@zentabo.example');
    await askForDocuments(owner, pem.key + certificate);
    tills.push(owner, await openTill(server, 'waiter@zentabo.example'));
});
// Console output is muted unless LOUD has a non-empty value. The spies are set before each
// scenario, not once, because a scenario may restore all mocks.
beforeEach(() => {
    if (!process.env['LOUD'])
        for (const way of ['log', 'warn', 'error'] as const) vi.spyOn(console, way).mockImplementation(() => undefined);
});
afterAll(async () => {
    tills.forEach(closeTill);
    await server.close();
});

async function askForDocuments({ place }: Till, pem: string): Promise<void> {
    const fiscal = new Address(null, place.data);
    fiscal.formatted = 'Gran Vía 1, 48001 Bilbao, Bizkaia';
    place.fiscal = fiscal;
    // The link holds one base64 text made from the private key's PEM followed by the certificate's
    // PEM, in the order in which beforeAll joins them.
    place.SetLink('pemcert', null, Buffer.from(pem).toString('base64'));
    place.SetConfigOption('optionBaiEnabled', true);
    expect(await place.DoCommit(true)).toBe(true);
}

/**
 * Builds a ticket but does not commit it; that is left to the caller. The units are the same
 * product, the first with a price other than zero that is no group, so the demo venue must offer
 * one. The ticket is returned with isopen still true, and sell resets it after payment.
 */
function order({ place }: Till, units: number): Ticket {
    const ticket = place.CreateTicket(null);
    ticket.isopen = true;
    const product = place.products.find(({ price, isgroup }) => price && !isgroup)!;
    for (let unit = 0; unit < units; unit++) ticket.CartAdd(ticket.ToCart(product, []));
    ticket.status = 'AC';
    place.DelCart(ticket);
    return ticket;
}

/** An order that is sent at once and paid a moment later. */
async function sell(till: Till, units: number): Promise<Ticket> {
    const ticket = order(till, units);
    // The first commit is deliberately left running while the payment is set, so that the second
    // one may overtake or join it. Both must report success. Odd unit counts are paid in cash and
    // even ones by card: 1 and 3 give PAYCASH, 2 gives PAYCARD.
    const sent = ticket.DoCommit();
    ticket.payment = units % 2 ? 'PAYCASH' : 'PAYCARD';
    expect(await Promise.all([sent, ticket.DoCommit()])).toEqual([true, true]);
    // Waiting for Issued lets a caller look at the ticket's document as soon as sell returns, as
    // the scenario about signing again does.
    await till.data.documents.Issued;
    ticket.isopen = false;
    return ticket;
}

/**
 * Gives the text between the first opening tag of exactly this name, without prefix or attributes,
 * and the next "<". An empty element gives an empty string, a missing one undefined.
 */
const valueOf = (xml: string, name: string) => new RegExp(`<${name}>([^<]*)`).exec(xml)?.[1];

it('two devices sell without a network; then every number is there once, in one chain, and every ticket paid', async () => {
    const [owner, waiter] = tills;
    const tickets = [await sell(owner, 1), await sell(waiter, 2)];

    for (const { network } of tills) network.Cut();
    for (let sale = 0; sale < SALES; sale++) {
        // Both tills sell at the same time in each round, and the units run 1, 2, 3, 1 and so on.
        // Each till thus has to number and chain its sales without hearing of the other's.
        tickets.push(...(await Promise.all(tills.map(till => sell(till, 1 + (sale % 3))))));
    }
    for (const { network } of tills) network.Mend();
    for (const { device } of tills) await until(() => expect(device.Run.sync.Changes).toHaveLength(0));

    const office = await follow(server, 'owner@zentabo.example', { place: owner.place.objid! });
    const all = (table: 'TICKET' | 'TICKETCHANGE' | 'TICKETBAI') => office.all(table);
    for (const till of tills) {
        const series = `S${till.data.serial}`;
        const sold = all('TICKET').filter(row => row.series === series);
        const numbers = sold.map(({ invceno }) => invceno).sort();
        // Sorting as text gives numeric order because the numbers are padded to eight digits.
        // Comparing with the full list rules out gaps and duplicates at once.
        expect(numbers).toEqual(Array.from({ length: SALES + 1 }, (_, at) => `T${String(at + 1).padStart(8, '0')}`));
        expect(new Set(sold.map(({ status }) => status))).toEqual(new Set(['PD']));

        const changes = all('TICKETCHANGE').filter(row => row.series === series);
        // There are as many change records as tickets, all with reason F, although sell commits a
        // ticket twice: the payment must not add a second record.
        expect(changes.map(({ reason }) => reason)).toEqual(sold.map(() => 'F'));
        const documents = changes.map(({ objid }) => all('TICKETBAI').find(({ tckchg }) => tckchg === objid)!);
        expectChain(documents);
    }
    const taken = (rows: readonly (UpdateRow | Ticket)[]) => rows.reduce((sum, { price }) => sum + Number(price), 0);
    const ids = new Set(tickets.map(({ objid }) => objid));
    expect(ids.size).toBe(tickets.length);
    // The money the server holds for these tickets must match what the tills hold, to within half
    // a cent. Number is needed as a price may come as text from a row.
    expect(taken(all('TICKET').filter(({ objid }) => ids.has(objid)))).toBeCloseTo(taken(tickets), 2);
});

/** The documents name one another in a single row, from the first to the last. */
function expectChain(documents: readonly UpdateRow[]): void {
    // The xml column does not hold the document itself but its name within the tax folder of the
    // server's data.
    const texts = documents.map(({ xml }) =>
        new DataFolder(server.dataDir).read('tax', xml as string)!.toString('utf8'),
    );
    verifyWithXmlsec(texts.at(-1)!, certificate);
    // Each document carries the signature of the one before it. Of 13 documents exactly one may
    // name none, and the other 12 must name 12 different signatures out of the same series; two
    // documents that named the same predecessor would make the set smaller.
    const named = texts.map(text => valueOf(text, 'SignatureValueFirmaFacturaAnterior') ?? null);
    const signs = documents.map(({ sign }) => sign);
    expect(named.filter(sign => sign === null)).toHaveLength(1);
    expect(new Set(named).size).toBe(documents.length);
    for (const sign of named) if (sign) expect(signs).toContain(sign);
}

it('an invoice that is signed again, since the device died before its document was safe, names the one before it', async () => {
    const [till] = tills;
    await sell(till, 1);
    const { change } = await sell(till, 1);
    // Read through the change record on each call, because the loop below replaces the document
    // that hangs on it.
    const named = () => valueOf(change!.ticketbai!.xmldata!, 'NumFacturaAnterior');
    const first = named();
    await until(() => expect(till.device.Run.sync.Changes).toHaveLength(0));
    // The server would give back what is lost here.
    till.network.Cut();
    // The document is dropped and issued again twice, so that a replacement gets replaced too.
    // Each new one must name the same earlier invoice as the first did; if the lost document
    // counted as its own predecessor, this invoice's own number would appear instead.
    for (let times = 0; times < 2; times++) {
        const lost = change!.ticketbai!;
        change!.DelChild('ticketbais', lost);
        void till.data.documents.Issue(change!);
        await till.data.documents.Issued;
        expect([named(), change!.ticketbai === lost]).toEqual([first, false]);
    }
    till.network.Mend();
});

it('what could not be signed on the day of its sale carries that day all the same', async () => {
    const [till] = tills;
    // Only Date is faked, so that timers still run and until can go on polling. The clock stands
    // 24 hours ahead from here.
    vi.useFakeTimers({ now: new Date(Date.now() + 86400_000), toFake: ['Date'] });
    till.data.documents.Forget();
    till.network.Cut();
    const ticket = await sell(till, 1);
    const sold = ticket.change!;
    expect(sold.ticketbai).toBeNull();
    const [day] = issueTime(sold.created);
    // Date.now() is already the faked time, so this moves the clock one more day on. The document
    // is therefore signed on a later date than the sale's, and a date taken from the clock would
    // show.
    vi.setSystemTime(Date.now() + 86400_000);
    till.network.Mend();
    await until(() => expect(till.device.Run.sync.Changes).toHaveLength(0));
    await sell(till, 2);
    const office = await follow(server, 'owner@zentabo.example', { place: till.place.objid! });
    const document = office.all('TICKETBAI').find(({ tckchg }) => tckchg === sold.objid)!;
    const text = new DataFolder(server.dataDir).read('tax', document.xml as string)!.toString('utf8');
    // The day reads dd-mm-yyyy, and the identifier holds it as six digits: 05-03-2027 must appear
    // there as -050327-.
    expect([valueOf(text, 'FechaExpedicionFactura'), sold.ticketbai!.id]).toEqual([
        day,
        expect.stringContaining(`-${day.slice(0, 2)}${day.slice(3, 5)}${day.slice(8)}-`),
    ]);
    vi.useRealTimers();
});

// Each case gives a title, the change made on the waiter's till, and the fields expected besides
// the payment. The second expects nothing extra: status RD must give way to PD.
it.each<[string, (ticket: Ticket) => void, object]>([
    ['writes a note on it', ticket => (ticket.comments = 'sin hielo'), { comments: 'sin hielo' }],
    ['says that it is ready', ticket => (ticket.status = 'RD'), {}],
])(
    'a ticket that one device takes the money for stays paid when another one %s',
    async (_, change, expected) => {
        const [owner, waiter] = tills;
        const ticket = order(owner, 1);
        expect(await ticket.DoCommit()).toBe(true);
        // Looks the waiter's copy up anew on each call; it is null until the ticket has reached
        // that till.
        const same = () => waiter.data.GetByRef('TICKET', ticket.objid) as Ticket | null;
        await until(() => expect(same()?.IsComplete && same()?.change).toBeTruthy());

        for (const { network } of tills) network.Cut();
        ticket.payment = 'PAYCASH';
        change(same()!);
        expect(await Promise.all([ticket.DoCommit(), same()!.DoCommit()])).toEqual([true, true]);
        // The tills reconnect one by one, the owner's first. The payment therefore arrives before
        // the waiter's change, which was made without knowing of it and must not undo it.
        for (const { network, device } of tills) {
            network.Mend();
            await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
        }
        const office = await follow(server, 'owner@zentabo.example', { place: owner.place.objid! });
        const paid = { status: 'PD', payment: 'PAYCASH', ...expected };
        expect(office.rows.get(`TICKET${ticket.objid}`)).toMatchObject(paid);
        for (const { data } of tills) {
            await until(() => expect(data.GetByRef('TICKET', ticket.objid)).toMatchObject({ ...paid, IsPaid: true }));
        }
    },
    60_000,
);

it('what two devices have added to a ticket, each without hearing of the other, is charged and recorded', async () => {
    const [owner, waiter] = tills;
    const ticket = order(owner, 1);
    // Taken before anything is added, as the price of one unit. At 2.00, each till shows 4.00
    // after its own addition, and both must come to 6.00 once they have heard of each other.
    const { price } = ticket;
    expect(await ticket.DoCommit()).toBe(true);
    const same = () => waiter.data.GetByRef('TICKET', ticket.objid) as Ticket | null;
    await until(() => expect(same()?.IsComplete && same()?.change).toBeTruthy());

    for (const { network } of tills) network.Cut();
    for (const copy of [ticket, same()!]) {
        copy.isopen = true;
        copy.CartAdd(copy.ToCart(ticket.products[0].product!, []));
        expect(await copy.DoCommit()).toBe(true);
        copy.isopen = false;
    }
    for (const { network, device } of tills) {
        network.Mend();
        await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    }
    for (const copy of [ticket, same()!]) await until(() => expect(copy.price).toBeCloseTo(3 * price!, 2));
    same()!.payment = 'PAYCASH';
    expect(await same()!.DoCommit()).toBe(true);
    // Of the invoices that the devices wrote for it only one still stands.
    const heads = same()!.heads.map(({ reason, total }) => [reason, total]);
    expect(heads).toEqual(expect.arrayContaining([['P', same()!.price]]));
    // Records with reason C are cancellations; besides them just one head may remain, and it has
    // to carry the full price of the merged ticket.
    expect(heads.filter(([reason]) => reason !== 'C')).toHaveLength(1);
});

it('the invoice that the server cancels for a device is cancelled at the tax office, by one document, whoever signs it', async () => {
    const [owner, waiter] = tills;
    const ticket = order(owner, 1);
    expect(await ticket.DoCommit()).toBe(true);
    const same = () => waiter.data.GetByRef('TICKET', ticket.objid) as Ticket | null;
    await until(() => expect(same()?.IsComplete && same()?.change).toBeTruthy());
    for (const { network } of tills) network.Cut();
    for (const copy of [ticket, same()!]) {
        staff.add(copy, copy.ToCart(ticket.products[0].product!, []));
        expect(await copy.DoCommit(false)).toBe(true);
    }
    await heardInTurn();
    const office = await follow(server, 'owner@zentabo.example', { place: owner.place.objid! });
    // Gives, for each cancellation of this ticket, how many documents were signed for it. [1] is
    // one cancellation signed once, [0] one not signed yet, [2] one signed twice, and [1, 1] would
    // be two cancellations.
    const documents = async () => {
        await office.catchUp();
        const cancelled = office
            .all('TICKETCHANGE')
            .filter(row => row.ticket === ticket.objid && row.reason === 'C')
            .map(({ objid }) => objid);
        const signed = office.all('TICKETBAI').map(({ tckchg }) => tckchg);
        return cancelled.map(objid => signed.filter(tckchg => tckchg === objid).length);
    };
    await until(async () => expect(await documents()).toEqual([1]));
    // The device has not heard of that, and signs it as well.
    const [cancelled] = ticket.changes.filter(({ reason }) => reason === 'C');
    // A second document for the same cancellation is committed from the owner's till. The count
    // has to stay at [1], so the server must not keep this one beside its own.
    const twin = new TicketBAI(null, owner.data);
    Object.assign(twin, { change: cancelled, sign: 'x', xmldata: '<x/>' });
    await twin.DoCommit(true);
    expect(await documents()).toEqual([1]);
});

it('a cancellation that a device could not sign is signed by the server', async () => {
    const [owner] = tills;
    const ticket = order(owner, 1);
    expect(await ticket.DoCommit()).toBe(true);
    // The invoice must have its document before the certificate is taken away below; otherwise it
    // would not be the cancellation alone that goes unsigned.
    await until(() => expect(ticket.change?.ticketbai).toBeTruthy());
    vi.spyOn(owner.data.documents, 'ReadUserCert').mockResolvedValue(null);
    staff.reject(ticket);
    expect(await ticket.DoCommit()).toBe(true);
    // The till cannot sign, so the loaded document that it ends up with has to have come from the
    // server.
    await until(() => expect([ticket.change?.reason, ticket.ticketbai?.IsLoaded]).toEqual(['C', true]));
    vi.restoreAllMocks();
});

/** What the devices hold reaches the server one after the other. */
async function heardInTurn(): Promise<void> {
    // The second till stays cut off until the first has nothing left to send, so the server hears
    // of the owner's changes before the waiter's.
    for (const { network, device } of tills) {
        network.Mend();
        await until(() => expect(device.Run.sync.Changes).toHaveLength(0));
    }
}
