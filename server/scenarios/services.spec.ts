/*
 * Checks the server's services on one demo venue: printing, payments, tax reports, the catalogue,
 * downloads, pictures and logs. The venue is opened once, and its rows, settings and files carry
 * over from one test to the next, so several tests count against what was there before or put
 * settings back when done. Requests go out through a device's ask or plain fetch, while records
 * are written with sync. Results are then read from a follower's rows, which are current only
 * after catchUp, or straight from the server's data folder.
 */
import { MOST_LOG_LINES } from '@wire/log-lines';
import type { ChangeRecord } from '@wire/records';
import { toServerTime } from '@wire/time';
import { strToU8, zipSync } from 'fflate';
import { readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PDFDocument } from 'pdf-lib';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { testCertificate } from '../../src/app/modules/model/testing/test-certificate';
import { openDemo, type DemoBar } from '../testing/demo';
import type { Device } from '../testing/serve';
import { insert, update, type Follower } from '../testing/venue';

let bar: DemoBar;
let guest: Follower;
// The guest sits at table 4, and the payment tests depend on it: they pay for that table's order
// and are refused for table 3.
beforeAll(async () => {
    bar = await openDemo();
    guest = await bar.guestAt(4);
});
afterAll(() => bar.server.close());

/**
 * A function, not a constant, because bar has no value until beforeAll has run.
 */
const root = (): string => `${bar.server.url}zbo-server/`;
/**
 * Sorted, so that index 0 is the same file on any system. The folder must exist already, or
 * readdirSync throws.
 */
const files = (...names: string[]): string[] => readdirSync(join(bar.server.dataDir, ...names)).sort();

describe('printing', () => {
    const page = '<!DOCTYPE html><html><body><b>Comanda</b><script>alert(1)</script></body></html>';
    // Fields in more come last and so win over the defaults. The height is a fraction on purpose,
    // as measured pages seldom have whole heights.
    const slip = (device: Device, printer: string, more = {}, body = page) =>
        device.ask('printer/service/doprint.php', { place: bar.place, printer, height: 40.4, ...more }, body);

    it('keeps each page once as a file that runs nothing', async () => {
        const [first, second] = [bar.owner.device, bar.waiter.device];
        expect((await slip(first, 'cocina', { target: 'KIT' })).errorcode).toBe(0);
        expect((await slip(second, 'cocina', { target: 'KIT' })).errorcode).toBe(0);
        const folder = `${bar.place}-cocina`;
        // Two devices sent the same page to the same printer, and one file is left: the second
        // request succeeds without printing again.
        expect(files('spool', folder)).toHaveLength(1);
        const text = readFileSync(join(bar.server.dataDir, 'spool', folder, files('spool', folder)[0]), 'utf8');
        expect(text).toContain('Comanda');
        expect(text).not.toContain('<script');
        // A sandbox attribute without a value puts all its restrictions on the frame, so scripts
        // in the page would not run even if one got through.
        expect(text).toContain('<iframe sandbox ');
    });

    it('keeps an order slip once, also when its order has got a number before it came again', async () => {
        // Only the order number changes between the two slips; the id of the slip stays 1f3a. A
        // comparison of the whole text would take them for two different slips and print both.
        const body = (order: string) => `<body><div class="slip" id="1f3a"><b>${order}</b></div></body>`;
        const count = () => files('spool', `${bar.place}-cocina`).length;
        await slip(bar.waiter.device, 'cocina', {}, body(''));
        // Counted after the first slip, since the folder still holds the page from the test
        // before.
        const kept = count();
        expect(await slip(bar.waiter.device, 'cocina', {}, body('20270101-7'))).toMatchObject({ errorcode: 0 });
        expect(count()).toBe(kept);
    });

    it('opens the drawer only for the tills of the venue, and logs it', async () => {
        // The server prints what guests order.
        expect((await slip(guest.device, 'barra', { target: 'BAR' })).errorcode).toBe(2);
        const open = () => slip(bar.owner.device, 'barra', { drawer: 'true' }, 'drawer');
        // Being the owner is not enough. The drawer opens only once the device's name is stored
        // under optionPosTerminal, which the sync below does.
        expect((await open()).errorcode).toBe(2);
        const tills = { place: bar.place, opkey: 'optionPosTerminal', value: bar.owner.device.name };
        await bar.owner.sync(insert('PLACEOPT', tills));
        expect((await open()).errorcode).toBe(0);
        const span = { ini: '2000-01-01 00:00:00', end: '2999-01-01 00:00:00' };
        const { reglog } = await bar.owner.device.ask('place/ticketlog.php', { place: bar.place, ...span });
        // The list has exactly one row, so the refused attempt above must not have been logged.
        expect(reglog.filter((row: string[]) => row[0] === 'DRAWER')).toEqual([
            expect.arrayContaining(['e1', 'Barra']),
        ]);
    });

    it('prints as many copies as the printer is set to, on one of the two services that were made at once', async () => {
        const { owner, place } = bar;
        const printer = owner.all('PRINTER').find(({ device }) => device === 'barra')!;
        // The whole row is sent with the changed field laid over it. The copies setting stays at 2
        // for this printer afterwards.
        await owner.sync(update('PRINTER', printer.objid, { ...printer, copies: 2 }));
        const other = insert('RASPPI', { place, status: 'ONLINE', id: 'twin' });
        await owner.sync(other);
        // The venue already has a print service, so the insert must not create another: the new
        // record is answered with the id of the service that the printer belongs to.
        expect(owner.idOf(other)).toBe(printer.rasppi);
        const folder = `${place}-barra`;
        expect((await slip(owner.device, 'barra', {}, '<p>Factura')).errorcode).toBe(0);
        // One request leaves two files because of the copies setting, so repeats made by the
        // printer's own setting are not dropped as duplicates.
        expect(files('spool', folder)).toHaveLength(2);
    });

    it('refuses unknown printers, climbing names, and all pages while the service is off', async () => {
        expect((await slip(bar.waiter.device, 'sótano')).errorcode).toBe(3);
        // A name that climbs out of the spool folder gets the same answer as an unknown printer,
        // 3, while a known printer whose service is off gets 4.
        expect((await slip(bar.waiter.device, '../../x')).errorcode).toBe(3);
        const service = bar.owner.all('RASPPI').find(({ place }) => place === bar.place)!;
        const check = () => bar.waiter.device.ask('printer/client/check.php', { rasppi: service.objid });
        expect(await check()).toMatchObject({ errorcode: 0, online: true });
        await bar.owner.sync(update('RASPPI', service.objid, { ...service, status: 'OFFLINE' }));
        expect(await check()).toMatchObject({ errorcode: 0, online: false });
        expect((await slip(bar.waiter.device, 'barra')).errorcode).toBe(4);
        // Switched on again because the venue is shared with the tests that follow.
        await bar.owner.sync(update('RASPPI', service.objid, { ...service, status: 'ONLINE' }));
        // The service exists and is online, but it belongs to another place than 999, so the
        // answer is a bare false and not an object with an errorcode.
        const available = await bar.owner.device.ask('printer/service/available.php', {
            place: 999,
            service: service.id as string,
        });
        expect(available).toBe(false);
    });

    it('makes a receipt of the right size, whatever the page tries', async () => {
        // The page points to a local file and to a local port. Neither may keep the service from
        // delivering a single page of the size asked for.
        const hostile =
            '<html><body>Total 12,40 € <iframe src="file:///etc/passwd"></iframe><img src="http://127.0.0.1:1/x"></body></html>';
        const response = await fetch(`${root()}printer/service/export.php?width=80&height=120`, {
            method: 'POST',
            body: hostile,
        });
        expect(response.headers.get('content-type')).toBe('application/pdf');
        const pdf = await PDFDocument.load(await response.arrayBuffer());
        expect(pdf.getPageCount()).toBe(1);
        const { width, height } = pdf.getPage(0).getSize();
        // The size is asked for in millimetres and a PDF measures in points, 72 to the inch: 80 /
        // 25.4 * 72 is about 226.8 and 120 / 25.4 * 72 about 340.2. Both deviations together must
        // stay under 4 points.
        expect(Math.abs(width - 226.8) + Math.abs(height - 340.2)).toBeLessThan(4);
        const broken = await fetch(`${root()}printer/service/export.php?height=x`, { method: 'POST', body: hostile });
        expect(broken.status).toBe(400);
    });
});

describe('PayPal', () => {
    const pay = async (tickets: string) =>
        guest.device.ask('paypal/checkout.php', { token: 'abc', action: 'TICKET', tickets, table: bar.table(4).objid });
    // Posts what the payment page would post; end tells whether the payer paid or cancelled. The
    // redirect is not followed, so that its location header can be read.
    const finish = (data: Record<string, string>, end: string) =>
        fetch(`${root()}paypal/return`, {
            method: 'POST',
            redirect: 'manual',
            body: new URLSearchParams({ ...data, end }),
        });

    it('shows the way back to the table also to who pays so late that the payment is forgotten', async () => {
        const { redirect } = await pay(bar.orderAt(4).objid);
        const page = await fetch(redirect.post, { method: 'POST', body: new URLSearchParams(redirect.data) });
        // The fields are collected from the page as shown, not from redirect.data, because the way
        // back must work with just what the browser sends.
        const fields = (await page.text()).matchAll(/type="hidden" name="(\w+)" value="([^"]*)"/g);
        const form = Object.fromEntries([...fields].map(([, name, value]) => [name, value]));
        // With a checkout that the server does not know, action, token and table can only come
        // from the form itself. The payer must still land on a page that knows the table.
        const back = (await finish({ ...form, checkout: 'forgotten' }, 'pay')).headers.get('location')!;
        expect(new URL(back).pathname).toBe('/on-payment/failure');
        const { action, token, table } = Object.fromEntries(new URL(back).searchParams);
        expect([action, token, table]).toEqual(['TICKET', 'abc', bar.table(4).objid]);
    });

    it('books a payment once, and tells the guest and the waiters', async () => {
        const ticket = bar.orderAt(4);
        const { redirect } = await pay(ticket.objid);
        const asked = await fetch(redirect.post, { method: 'POST', body: new URLSearchParams(redirect.data) });
        // The amount is shown with a decimal comma, so a price of 12.40 has to read 12,40 €.
        expect(await asked.text()).toContain(`${String(ticket.price).replace('.', ',')} €`);
        const first = (await finish(redirect.data, 'pay')).headers.get('location')!;
        // The second return says cancel and still gets the address of the first. Once a payment is
        // booked, a repeated or contradictory return must not change its outcome.
        const again = (await finish(redirect.data, 'cancel')).headers.get('location')!;
        expect(again).toBe(first);
        const back = new URL(first);
        expect(back.pathname).toBe('/on-payment/success');
        expect(Object.fromEntries(back.searchParams)).toMatchObject({
            result: 'SUCCESS',
            token: 'abc',
            table: bar.table(4).objid,
        });
        const shown = await guest.device.ask('paypal/payment.php', { payment: back.searchParams.get('payment')! });
        expect(shown.payment).toMatchObject({
            amount: Number(ticket.price),
            completed: true,
            destination: 'Bar La Esquina',
        });

        await bar.waiter.catchUp();
        expect(bar.waiter.rows.get(`TICKET${ticket.objid}`)).toMatchObject({
            status: 'PD',
            payment: 'PAYPAL',
            flags: '10001',
        });
        const payments = bar.waiter.all('PAYMENT').filter(payment => payment.ticket === ticket.objid);
        // Comparing with a list of one also shows that the second return booked nothing more.
        expect(payments).toEqual([expect.objectContaining({ amount: ticket.price, status: 'DN' })]);
        expect((await pay(ticket.objid)).errorcode).toBe(11);
    });

    it('takes no money for a ticket that was settled meanwhile, nor for another table', async () => {
        expect((await pay(bar.orderAt(3).objid)).errorcode).toBe(2);
        const order = insert('TICKET', { place: bar.place, qrcode: bar.table(4).objid, status: 'AC', price: '9.00' });
        await bar.waiter.sync(order);
        const objid = bar.waiter.idOf(order);
        // The checkout starts while the ticket is still unpaid. The waiter then takes cash, so the
        // payment has to be checked once more when the payer comes back.
        const { redirect } = await pay(objid);
        const paidon = toServerTime(Date.now());
        const paid = { ...order.entrynfo, status: 'PD', payment: 'PAYCASH', paidon };
        await bar.waiter.sync(update('TICKET', objid, paid));
        // What was paid is served after that.
        await bar.waiter.sync(update('TICKET', objid, { ...paid, status: 'RD' }));
        // The ticket now has status RD, so its status alone no longer tells that it is paid. The
        // address combines the failure page with result=SUCCESS: the payer did their part, but the
        // ticket could not be settled with it.
        expect((await finish(redirect.data, 'pay')).headers.get('location')).toMatch(
            /\/on-payment\/failure\?.*result=SUCCESS/,
        );
        await bar.waiter.catchUp();
        expect(bar.waiter.rows.get(`TICKET${objid}`)!.payment).toBe('PAYCASH');
    });
});

describe('the tax services', () => {
    it('read whose certificate a file holds, and refuse one that cannot sign', async () => {
        // The organisation's name contains an escaped comma, which must not split it, and its tax
        // number follows the prefix VATES- in the field 2.5.4.97. The common name holds another
        // number, that of a person, which must not be taken for the holder's.
        const name = 'O=Uno Bares\\, S.L., 2.5.4.97=VATES-B12345674, CN=ANA DIEZ - NIF 12345678Z, C=ES';
        const own = await testCertificate(undefined, name);
        const other = await testCertificate();
        const old = await testCertificate('2021-01-01');
        const early = await testCertificate(undefined, name, '2099-01-01');
        // The file goes as a JSON string, hence the quotes around the base64 text.
        const read = (pem: string) =>
            bar.owner.device.ask('taxes/readcert.php', {}, `"${Buffer.from(pem).toString('base64')}"`);
        const holder = { certnam: 'Uno Bares, S.L.', certnif: 'B12345674' };
        expect(await read(own.certificate + own.key)).toEqual({ errorcode: 0, ...holder });
        // Those of its issuers may stand before it.
        expect(await read(old.certificate + own.certificate + own.key)).toEqual({ errorcode: 0, ...holder });
        const start = performance.now();
        const ended = [old, early].map(({ certificate, key }) => certificate + key);
        // Useless are a certificate without its key, one with the key of another, one dated too
        // early, one dated too late, and text that is no certificate at all.
        const useless = [own.certificate, own.certificate + other.key, ...ended, 'no certificate'];
        // The last input repeats the opening marker 25,000 times without an end, 675,000
        // characters in all. A search that starts over at each marker would take far too long,
        // which the limit of three seconds for the whole loop brings out.
        for (const pem of [...useless, '-----BEGIN CERTIFICATE-----'.repeat(25_000)]) {
            expect((await read(pem)).errorcode).toBe(12);
        }
        expect(performance.now() - start).toBeLessThan(3000);
    });

    it('accept a period but for the invoices that they are told to refuse', async () => {
        const { waiter, owner, place, server } = bar;
        const closing = owner.all('AUDIT').find(audit => audit.place === place)!;
        const before = await waiter.device.ask('taxes/audit-sii.php', { audit: closing.objid });
        expect(before.ticketsko).toEqual([]);
        expect(before.ticketsok.length).toBeGreaterThan(3);
        await waiter.catchUp();
        const info = waiter.all('AUDITINFO').find(({ audit }) => audit === closing.objid)!;
        // The numbers stored with the closing must agree with the lists that the request returned:
        // all accepted, none refused.
        expect([Number(info.ticketsii_ok), info.ticketsii_ko]).toEqual([before.ticketsok.length, '0']);

        const next = owner.all('AUDIT').filter(audit => audit.place === place)[1];
        // Picks a ticket from the second period: paid at or after the first closing and before the
        // second. The owner's rows are joined with the ticket list, so that either may supply it.
        const { objid, invceno } = owner
            .all('TICKET')
            .concat((await owner.device.ask('place/ticketlst.php', { place, dateini: 0, dateend: 1e10 })).tickets)
            .find(({ paidon }) => paidon && paidon >= closing.created && paidon < next.created)!;
        // The list of refused invoices can be changed while the server runs. Emptying the file
        // further down is enough for the same invoice to be accepted when the period is sent
        // again.
        writeFileSync(join(server.dataDir, 'sandbox.json'), JSON.stringify({ refusedInvoices: [invceno] }));
        const refused = await waiter.device.ask('taxes/audit-sii.php', { audit: next.objid });
        expect(refused.ticketsko).toContainEqual([objid, expect.stringContaining('rechazada')]);
        writeFileSync(join(server.dataDir, 'sandbox.json'), '{}');
        const later = await waiter.device.ask('taxes/audit-sii.php', { audit: next.objid });
        expect(later.ticketsko).toEqual([]);
        expect((await guest.device.ask('taxes/audit-sii.php', { audit: next.objid })).errorcode).toBe(2);
    });

    it('hear with the next closing of an invoice that was written after a till was closed', async () => {
        const { waiter, owner, place } = bar;
        await owner.sync(insert('PLACEOPT', { place, opkey: 'optionSiiEnabled', value: '1' }));
        // Ten seconds back, so that the moments used below, up to second 4, already lie in the
        // past when they are synced.
        const start = Date.now() - 10_000;
        const at = (second: number) => toServerTime(start + second * 1000);
        // Writes a closing together with its info record and returns the id of the info, where the
        // counts appear. The relation ties the two together before the server has given either an
        // id.
        const close = async (second: number) => {
            const audit = insert('AUDIT', { place, cash: 0, created: at(second) });
            const info = insert('AUDITINFO', {}, { audit: audit.relation });
            await waiter.sync(audit, info);
            return waiter.idOf(info);
        };
        const counts = async (info: string) => {
            await waiter.catchUp();
            const { ticketsii_ok, ticketsii_ko } = waiter.rows.get(`AUDITINFO${info}`)!;
            return [ticketsii_ok, ticketsii_ko].map(Number);
        };
        // This closing marks the start of the period: the ticket paid at second 1 falls between it
        // and the closing at second 2.
        await close(0);
        const sold = { place, status: 'PD', price: '9.00', paidon: at(1), series: 'S9', invceno: 'T000001' };
        const ticket = insert('TICKET', sold);
        const first = { reason: 'F', series: 'S9', invoice: 'T000001', total: '9.00' };
        const record = insert('TICKETCHANGE', first, { ticket: ticket.relation });
        await waiter.sync(ticket, record);
        const info = await close(2);
        // No request for a report is made in this test. The server sends it by itself after the
        // sync, so the counts have to be polled.
        await vi.waitFor(async () => expect(await counts(info)).toEqual([1, 0]));

        const needs = { ticket: ticket.relation, prev: record.relation };
        const invoice = insert('TICKETCHANGE', { ...first, reason: 'I', invoice: 'F000001' }, needs);
        await waiter.sync(update('TICKET', waiter.idOf(ticket), { ...sold, invceno: 'F000001' }), invoice);
        // The new invoice arrives after its period was closed and reported, so the ticket counts
        // as not accepted, [0, 1], until the closing at second 3 brings it back to [1, 0].
        await vi.waitFor(async () => expect(await counts(info)).toEqual([0, 1]));
        expect(waiter.rows.get(`TICKET${waiter.idOf(ticket)}`)!.sentto).toBe('00');
        await close(3);
        await vi.waitFor(async () => expect(await counts(info)).toEqual([1, 0]));
        // Records with reason T mark what the tax office has been told, with the number and total
        // at that time. Each later state adds a mark and leaves the earlier ones: first the
        // receipt, then the invoice, then its cancellation at 0.00.
        const reported = () => {
            const marks = waiter.all('TICKETCHANGE').filter(({ reason, series }) => reason === 'T' && series === 'S9');
            return marks.map(({ invoice, total }) => `${invoice} ${total}`);
        };
        expect(reported()).toEqual(['T000001 9.00', 'F000001 9.00']);

        const cancelled = { ...first, reason: 'C', invoice: 'F000001', total: '0.00' };
        await waiter.sync(
            update('TICKET', waiter.idOf(ticket), { ...sold, invceno: 'F000001', status: 'CC', price: '0.00' }),
            insert('TICKETCHANGE', cancelled, { ticket: ticket.relation, prev: invoice.relation }),
        );
        await close(4);
        await vi.waitFor(async () => {
            await waiter.catchUp();
            expect(reported()).toEqual(['T000001 9.00', 'F000001 9.00', 'F000001 0.00']);
        });
    });

    it('refuse a signed document again when they are asked again', async () => {
        const { waiter, place, server } = bar;
        const number = { series: 'S8', invoice: 'T000001' };
        // The ticket is paid two seconds before the closing is created, which puts it inside the
        // period that is closed.
        const [paidon, created] = [2000, 0].map(before => toServerTime(Date.now() - before));
        const ticket = insert('TICKET', { place, status: 'PD', price: '9.00', paidon });
        const record = insert('TICKETCHANGE', { ...number, reason: 'F', total: '9.00' }, { ticket: ticket.relation });
        const audit = insert('AUDIT', { place, cash: 0, created });
        // For this service the refused invoice is named by series and number joined together, S8
        // and T000001, whereas the test with audit-sii.php names it by the number alone.
        writeFileSync(join(server.dataDir, 'sandbox.json'), JSON.stringify({ refusedInvoices: ['S8T000001'] }));
        await waiter.sync(ticket, record, insert('TICKETBAI', { xml: '<a/>', sign: 'x' }, { tckchg: record.relation }));
        await waiter.sync(audit, insert('AUDITINFO', {}, { audit: audit.relation }));
        const objid = waiter.idOf(ticket);
        // After the first refusal sentto must still be zero. If the ticket were marked as sent,
        // the second request would pass over it and the refusal would vanish from the answer.
        for (const _time of ['first', 'again']) {
            const { ticketsko } = await waiter.device.ask('taxes/audit-bai.php', { audit: waiter.idOf(audit) });
            expect(ticketsko).toContainEqual([objid, expect.stringContaining('rechazada')]);
            await waiter.catchUp();
            expect(Number(waiter.rows.get(`TICKET${objid}`)!.sentto)).toBe(0);
        }
        writeFileSync(join(server.dataDir, 'sandbox.json'), '{}');
    });

    it('leave a cancelled order in the period in which it was cancelled', async () => {
        const { waiter, place } = bar;
        const ticket = insert('TICKET', { place, status: 'CC', price: '0.00' });
        const invoice = { reason: 'F', series: 'S1', invoice: 'T7', total: '0.00' };
        await waiter.sync(ticket, insert('TICKETCHANGE', invoice, { ticket: ticket.relation }));
        // The closing is dated three seconds ahead, so that the ticket and its record, written
        // just before, fall within its period.
        const audit = insert('AUDIT', { place, cash: 0, created: toServerTime(Date.now() + 3000) });
        const info = insert('AUDITINFO', {}, { audit: audit.relation });
        await waiter.sync(audit, info);
        const closing = waiter.idOf(audit);
        // The second request must not lose the order because it was reported already. Both times
        // the stored count has to equal the length of the returned list, where an accepted ticket
        // is a list holding just its id.
        for (const _time of ['first', 'again']) {
            const { ticketsok } = await waiter.device.ask('taxes/audit-sii.php', { audit: closing });
            expect(ticketsok).toContainEqual([waiter.idOf(ticket)]);
            await waiter.catchUp();
            const { ticketsii_ok } = waiter.rows.get(`AUDITINFO${waiter.idOf(info)}`)!;
            expect(Number(ticketsii_ok)).toBe(ticketsok.length);
        }
    });

    it('hear of the latest state of a ticket that two devices have changed at once', async () => {
        const { waiter, owner, place } = bar;
        const [closing, next] = owner.all('AUDIT').filter(audit => audit.place === place);
        const ticket = insert('TICKET', { place, status: 'PD', price: '9.00', paidon: closing.created });
        // A record without a predecessor is the first invoice, F; one with a predecessor is a
        // later change, P, linked through prev.
        const record = (total: string, prev?: ChangeRecord) => {
            const needs = { ticket: ticket.relation, ...(prev && { prev: prev.relation }) };
            return insert('TICKETCHANGE', { reason: prev ? 'P' : 'F', series: 'S1', invoice: 'T1', total }, needs);
        };
        const first = record('2.00');
        const second = record('7.00', first);
        // The first record, 2.00, has two successors: 4.00 from one device, and 7.00 from the
        // other, which goes on to 9.00. The report has to carry 9.00, the end of the longer branch
        // and the ticket's own price, and not 4.00.
        await waiter.sync(ticket, first, record('4.00', first), second, record('9.00', second));
        await waiter.device.ask('taxes/audit-sii.php', { audit: next.objid });
        await waiter.catchUp();
        const changes = waiter.all('TICKETCHANGE').filter(row => row.ticket === waiter.idOf(ticket));
        expect(changes.find(({ reason }) => reason === 'T')).toMatchObject({ total: '9.00' });
    });
});

describe('the catalogue', () => {
    it('offers shared products whose pictures and references exist', async () => {
        const entries = (await bar.waiter.device.ask('catalog/catalog.php')) as unknown as {
            ref: string;
            photo?: string;
            parent?: string;
        }[];
        // Filled while the list is walked, so a parent has to stand before its children; an entry
        // that came ahead of its parent would fail here.
        const known = new Set<string>();
        for (const { ref, photo, parent } of entries) {
            if (parent) expect(known).toContain(parent);
            known.add(ref);
            if (photo) expect((await fetch(`${root()}catalog/image/${photo}`)).status, photo).toBe(200);
        }
        // The slashes are escaped so that fetch does not resolve the dots itself, and the climbing
        // path reaches the server as written.
        expect((await fetch(`${root()}catalog/image/..%2F..%2Fpackage.json`)).status).toBe(404);
        const english = await bar.waiter.device.ask('catalog/catalog.php', { lang: 'EN' });
        expect(english).toMatchObject({ 0: { ref: 'cervezas', name: 'Beers' } });
        // Splitting gives one piece more than there are names, in both lists alike. Equal numbers
        // mean that the translation neither drops nor adds a named item.
        const countNames = (list: unknown) => JSON.stringify(list).split('"name":').length;
        expect(countNames(english)).toBe(countNames(entries));
    });

    it('is imported from packets, all of it or nothing', async () => {
        // Prices in the file are whole cents given as text: 950 becomes 9.50 in the PRODUCT row.
        const options = [{ name: 'Grande', price: '150' }];
        const product = {
            name: 'Pizza',
            code: '7',
            price: '950',
            type: 'KIT',
            categories: [{ name: 'Tamaño', type: 'SINGLE', options }],
            directs: [
                { name: 'Pizza grande', options: [{ category: 'Tamaño', option: 'Grande' }] },
                { name: 'Pizza sin nada', options: [] },
                { name: 'Pizza', options: [] },
            ],
        };
        // The group without a name puts Pan and Vino at the top level. Pescados has before: 1, the
        // index of Vino among those two, which decides its place in the menu.
        const groups = [
            { parent: null, name: null, products: [{ name: 'Pan' }, { name: 'Vino' }] },
            { parent: null, name: 'Pizzas', products: [product] },
            {
                parent: null,
                name: 'Pescados',
                before: 1,
                products: [{ name: 'Rodaballo', price: '0', market: true, weight: true, hideapp: true }],
            },
        ];
        // Zips the content, cuts its base64 text after 40 characters and sends both packets under
        // one id. The answer to the last packet is returned, as the file is complete only then.
        const send = async (content: unknown, name = 'catalog.json', mark = '') => {
            const text = strToU8(mark + JSON.stringify(content));
            const file = Buffer.from(zipSync({ [name]: text })).toString('base64');
            const packets = [file.slice(0, 40), file.slice(40)];
            const id = String(Math.random());
            const codes: number[] = [];
            for (const [index, base64] of packets.entries()) {
                const body = { uuidv4: id, index, total: packets.length, psize: 40, base64 };
                codes.push((await bar.owner.device.ask('catalog/import.php', { place: bar.place }, body)).errorcode);
            }
            return codes.at(-1);
        };
        // The good groups come first and a price that is no number comes last. Code 9 must mean
        // that nothing of it was stored, or Pizza would turn up twice below.
        expect(await send([...groups, { name: 'Rota', products: [{ name: 'x', price: 'gratis' }] }])).toBe(9);
        const wrong = [
            { name: ' ' },
            { name: 'x', price: '-100' },
            { name: 'x', categories: [{ name: 'y', type: 'ANY' }] },
            { name: 'x', type: 'KITCHEN' },
            { name: 'x', type: 'UNK' },
        ];
        for (const product of wrong) expect(await send([{ name: 'Rota', products: [product] }])).toBe(9);
        // Well formed but far too many: 30,000 products shrink to a small zip, so the size of the
        // upload alone would not give them away.
        expect(await send([{ name: 'Sin fin', products: Array(30_000).fill({ name: 'x' }) }])).toBe(9);
        // As somebody packs it who has changed a price by hand.
        expect(await send(groups, 'carta/catalog.json', '\uFEFF')).toBe(0);
        await bar.owner.catchUp();
        // Rota, the group name in the refused files, is looked for too, so any trace of them would
        // lengthen the list.
        const found = bar.owner
            .all('PRODUCT')
            .filter(({ name }) => name === 'Pizza' || name === 'Pizzas' || name === 'Rota');
        expect(found.map(({ name, price }) => [name, price])).toEqual([
            ['Pizzas', null],
            ['Pizza', '9.50'],
        ]);
        expect(found[1].selects).toHaveLength(2);
        const top = bar.owner.all('PRODUCT').filter(({ name }) => /^(Pan|Vino|Pizzas|Pescados)$/.test(String(name)));
        top.sort((one, other) => Number(one.sort) - Number(other.sort));
        // Pizzas has no before and stands ahead of the loose products, while Pescados sits right
        // in front of Vino.
        expect(top.map(({ name }) => name)).toEqual(['Pizzas', 'Pan', 'Pescados', 'Vino']);
        const others = bar.owner
            .all('PRODUCT')
            .filter(
                ({ status, parent, name }) => status !== 'DE' && parent === null && !top.some(row => row.name === name),
            );
        // The imported entries go behind what the venue had: the highest sort among the other
        // top-level products that are not deleted is below that of the first new one.
        expect(Math.max(...others.map(({ sort }) => Number(sort)))).toBeLessThan(Number(top[0].sort));
        const fish = bar.owner.all('PRODUCT').find(({ name }) => name === 'Rodaballo');
        expect(fish).toMatchObject({ generic: '0', flags: '10011' });
    });
});

describe('files and pictures', () => {
    it('hands out own files only, also when their address is escaped twice', async () => {
        const { pdfurl } = await bar.owner.device.ask('place/qrcodes.php', { place: bar.place });
        // A fresh device without a login is used for each download, so what is handed out depends
        // on the address alone.
        const load = async (url: string) => bar.server.device().ask('common/download.php', { url });
        const sheet = await load(encodeURIComponent(pdfurl));
        const pdf = await PDFDocument.load(Buffer.from(sheet.base64, 'base64'));
        expect(pdf.getPageCount()).toBe(2);
        // Asking again in the same language gives the same file address, while another language
        // gets a file of its own.
        expect((await bar.owner.device.ask('place/qrcodes.php', { place: bar.place })).pdfurl).toBe(pdfurl);
        const english = await bar.owner.device.ask('place/qrcodes.php', { place: bar.place, lang: 'EN' });
        expect(english.pdfurl).not.toBe(pdfurl);
        expect((await load(`${root()}upload/beer.webp`)).errorcode).toBe(0);
        // A climbing path, the same one escaped, a folder that is not for downloads and a missing
        // picture all get code 3, so the answer does not tell which of them exist.
        const closed = [
            'upload/../zentabo.sqlite',
            'upload/%2e%2e%2fzentabo.sqlite',
            'outbox/x.json',
            'upload/none.png',
        ];
        for (const path of closed) expect((await load(root() + path)).errorcode, path).toBe(3);
        expect((await load('http://elsewhere.example/zbo-server/upload/beer.webp')).errorcode).toBe(3);
        // A broken percent sequence makes decodeURIComponent throw. It must end as an ordinary
        // refusal and not as a server error.
        expect((await load('%E0%A4%A')).errorcode).toBe(3);
    });

    it('draws initials, and no markup', async () => {
        // The name decodes to <b> Ñu, whose words start with < and Ñ. Both are drawn as initials,
        // so the first has to be escaped as &lt; in the SVG. The colour x is no colour and must
        // not spoil the picture.
        const response = await fetch(`${root()}avatar/avatar.php?size=64&background=00ff00&color=x&name=%3Cb%3E%20Ñu`);
        const picture = await response.text();
        expect(response.headers.get('content-type')).toContain('image/svg+xml');
        expect(picture).toContain('&lt;Ñ');
        expect(picture).toContain('width="64"');
    });

    it('takes log lines from those who opened a campaign', async () => {
        const device = bar.server.device();
        const logs = [{ level: 'Info', message: 'hello', extras: {} }];
        // Opening a campaign returns the token that later LOG commands need. The source tries to
        // climb out of the log folder, yet the file is found inside it below.
        const { authtok } = await device.ask('logger/writer.php', {}, { command: 'INI', source: '../night' });
        // A batch of exactly the largest size must still be accepted.
        const night = Array(MOST_LOG_LINES).fill(logs[0]);
        expect((await device.ask('logger/writer.php', {}, { command: 'LOG', authtok, logs: night })).errorcode).toBe(0);
        expect((await device.ask('logger/writer.php', {}, { command: 'LOG', authtok: 'x.y', logs })).errorcode).toBe(
            10,
        );
        expect(readFileSync(join(bar.server.dataDir, 'log', files('log')[0]), 'utf8')).toContain('"message":"hello"');
        // Others may have filled the folder long ago.
        for (let count = 0; count < 70; count++) {
            writeFileSync(join(bar.server.dataDir, 'log', `old${count}.log`), '');
            // Dated to 1970, so that these are the oldest files in the folder and the first to go.
            utimesSync(join(bar.server.dataDir, 'log', `old${count}.log`), 0, 0);
        }
        const next = await device.ask('logger/writer.php', {}, { command: 'INI', source: 'next', logs });
        expect(next.errorcode).toBe(0);
        // Seventy old files and the new ones exceed the limit, so opening a campaign has to clear
        // the folder down to 60 and must keep the file it has just started.
        expect(files('log')).toHaveLength(60);
        expect(files('log')).toContain('next.log');
    });
});
