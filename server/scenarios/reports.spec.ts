/*
 * Asks a demo bar for its reports, its ticket log and its till closings, as the owner, a waiter
 * and a guest, and checks the answers against rows that the tests sync beforehand. One bar is
 * opened for all tests and closed at the end, so whatever a test writes is still there for the
 * next ones. The order therefore matters: the first test of a till closing needs the SABC ticket
 * that the log test paid. Only the speed test works on a store of its own.
 */
import SQLite from 'better-sqlite3';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { Reports } from '../store/reports';
import { Store } from '../store/store';
import { openDemo, type DemoBar } from '../testing/demo';
import { insert, update } from '../testing/venue';

let bar: DemoBar;
beforeAll(async () => void (bar = await openDemo()));
afterAll(() => bar.server.close());

const DAY = 86400;
/**
 * Rounded up and two seconds ahead, so that rows written just now still fall before the end of a
 * span. Each call reads the clock again.
 */
const now = (): number => Math.ceil(Date.now() / 1000) + 2;
/**
 * Turns seconds into UTC text, so 0 becomes 1970-01-01 00:00:00. Fractions are cut off, and texts
 * of this form compare in the order of time.
 */
const time = (seconds: number): string => new Date(seconds * 1000).toISOString().slice(0, 19).replace('T', ' ');

describe('reports', () => {
    it('list the tickets of a span, then only what has changed', async () => {
        const { owner, place } = bar;
        // The half second checks that a start with a fraction is accepted; `time` drops it again
        // in the comparison below.
        const span = { place, dateini: now() - 5 * DAY + 0.5, dateend: now() };
        const first = await owner.device.ask('place/ticketlst.php', { ...span, timestamp: 0 });
        expect(first.errorcode).toBe(0);
        expect(first.tickets.length).toBeGreaterThan(20);
        const ticket = first.tickets.at(-1);
        expect(ticket).toMatchObject({ table: 'TICKET', place, sentto: '00' });
        expect(ticket).not.toHaveProperty('products');
        expect(ticket.created >= time(span.dateini)).toBe(true);
        // Sending back the timestamp of the last answer asks only for what came after it, here
        // nothing.
        const again = await owner.device.ask('place/ticketlst.php', { ...span, timestamp: first.timestamp });
        expect(again.tickets).toEqual([]);
        const open = first.tickets.findLast(({ status }: { status: string }) => status === 'AC');
        await owner.sync(update('TICKET', open.objid, { ...open, comments: 'Deprisa' }));
        const changed = await owner.device.ask('place/ticketlst.php', { ...span, timestamp: first.timestamp });
        // The first entry is left out of the comparison; after it the changed ticket must be the
        // only one.
        expect(changed.tickets.slice(1)).toEqual([expect.objectContaining({ objid: open.objid, comments: 'Deprisa' })]);
    });

    it('give the details of tickets and sold products, with nothing that they cannot show', async () => {
        const { owner, place } = bar;
        const span = { place, dateini: now() - 20 * DAY, dateend: now(), timestamp: 0 };
        const [change] = owner.all('TICKETCHANGE');
        // Planted for a ticket that is asked for below, so that the answer has a TICKETBAI row to
        // bring along.
        await owner.sync(insert('TICKETBAI', { tckchg: change.objid, id: 'TBAI-1' }));
        // The ids of the tickets travel in the body, as numbers, while the query stays empty.
        const { updates } = await owner.device.ask('place/ticketnfo.php', {}, [Number(change.ticket)]);
        const tables = new Set(updates.map(({ table }: { table: string }) => table));
        for (const table of ['TICKET', 'TICKETPRODUCT', 'TICKETCHANGE', 'TICKETBAI', 'PRODUCT', 'SESSION'])
            expect(tables).toContain(table);
        // These tables must stay out of the answer, even though tickets may refer to them.
        for (const table of ['USER', 'QRCODE', 'PLACE']) expect(tables).not.toContain(table);

        const { products } = await owner.device.ask('place/productlst.php', span);
        const beer = products.find(({ name }: { name: string }) => name === 'Caña');
        expect(beer).toMatchObject({
            price: 1.8,
            items: expect.arrayContaining([expect.objectContaining({ charge: 1.8 })]),
        });
        // Counts the beer's lines in the detailed report; the given dates override those of the
        // span.
        const linesIn = async (dates: object) => {
            const query = { ...span, ...dates };
            const { updates } = await owner.device.ask('place/productnfo.php', query, [beer.objid]);
            return updates.filter(({ table }: { table: string }) => table === 'TICKETPRODUCT').length;
        };
        // The list and the details must count the same units over the same span.
        expect(await linesIn({})).toBe(beer.items.length);
        // Start and end coincide here, so no sale can fall in between.
        expect(await linesIn({ dateend: span.dateini })).toBe(0);
    });

    it('keep a sale in the month in which it was paid, whatever touches the ticket later', async () => {
        const { owner, place } = bar;
        // A window of one day, long before anything else that this test writes.
        const [ini, end] = [now() - 40 * DAY, now() - 39 * DAY];
        const session = owner.all('SESSION').find(({ id }) => id)!.objid;
        // Created an hour before the window and paid an hour into it, so only the time of payment
        // can bring the ticket into the report.
        const paid = { place, session, status: 'PD', price: '3.00', series: 'S1', paidon: time(ini + 3600) };
        const sale = insert('TICKET', { ...paid, created: time(ini - 3600) });
        await owner.sync(sale);
        // The row itself is written now, weeks after the window, and must be listed all the same.
        const query = { place, dateini: ini, dateend: end, updated: 'true' };
        const { tickets } = await owner.device.ask('place/ticketlst.php', query);
        expect(tickets).toContainEqual(expect.objectContaining({ objid: owner.idOf(sale) }));
        // The session comes along in the same list, but its id, which the owner's own row does
        // have, is given as null.
        expect(tickets).toContainEqual(expect.objectContaining({ objid: session, id: null }));
    });

    it('name the units that were returned after the last answer', async () => {
        const { owner, place } = bar;
        const span = { place, dateini: now() - 5 * DAY, dateend: now() };
        const first = await owner.device.ask('place/productlst.php', span);
        // A first question without a timestamp has no earlier answer to correct, so nothing is
        // named.
        expect(first.unsold).toEqual([]);
        const open = owner.all('TICKET').filter(({ status }) => status === 'AC');
        // Both the line and its ticket must be active, so that the line counts as sold before it
        // is returned.
        const line = owner.all('TICKETPRODUCT').find(({ ticket, status }) => {
            return status === 'AC' && open.some(({ objid }) => objid === ticket);
        })!;
        // Leaves everything but the status as it was; the report must then name the line by its
        // id.
        await owner.sync(update('TICKETPRODUCT', line.objid, { ...line, status: 'DE' }));
        const { unsold } = await owner.device.ask('place/productlst.php', { ...span, timestamp: first.timestamp });
        expect(unsold).toEqual([line.objid]);
    });

    it('say what units were charged in an offer, also where their prices were set by hand, and not what was returned of it', async () => {
        const { owner, place } = bar;
        const product = owner.all('PRODUCT').find(({ price }) => Number(price) > 0)!.objid;
        const session = owner.all('SESSION').find(({ id }) => id)!.objid;
        const ticket = insert('TICKET', { place, session, status: 'PD', price: '5.00' });
        // The ticket has no id from the server yet, so the offer points to it by its relation, and
        // the units below do so to both.
        const offer = insert('TICKETOFFER', { status: 'AC', charge: '5.00' }, { ticket: ticket.relation });
        const relations = { ticket: ticket.relation, offer: offer.relation };
        // Two active units, one with a price set by hand, and one that is no longer active.
        const units = [
            { status: 'AC', fixed: '1', charge: '12.00' },
            { status: 'AC', charge: '2.50' },
            { status: 'UN', fixed: '1', charge: '12.00' },
        ].map(fields => insert('TICKETPRODUCT', { product, ...fields }, relations));
        await owner.sync(ticket, offer, ...units);
        const span = { place, dateini: now() - DAY, dateend: now(), timestamp: 0 };
        const { products } = await owner.device.ask('place/productlst.php', span);
        const sold = products.flatMap(({ items }: { items: { objid: string; charge: number }[] }) => items);
        // Finds each unit by the id it got when synced; a unit that the report leaves out gives
        // undefined.
        const charges = units.map(
            unit => sold.find(({ objid }: { objid: string }) => objid === owner.idOf(unit))?.charge,
        );
        // The offer's 5.00 is shared by the two active units, 2.50 each. The 12.00 set by hand
        // does not count, and the third unit takes no share.
        expect(charges).toEqual([2.5, 2.5, undefined]);
    });

    it('add up the sales of a busy season in a moment, for nobody is served meanwhile', async () => {
        const folder = await mkdtemp(join(tmpdir(), 'zentabo-'));
        // A separate file keeps these thousands of rows out of the bar that the other tests share.
        const store = new Store(join(folder, 'zentabo.sqlite'));
        const place = store.insert('PLACE', { name: 'Bar' }).objid;
        const product = store.insert('PRODUCT', { place, name: 'Caña', price: '2.00' }).objid;
        const created = time(now() - DAY);
        const tickets = Array.from({ length: 8000 }, (_, at) => String(at + 1));
        // Three units for each ticket, numbered without gaps: ticket 1 gets 1 to 3, ticket 8000
        // gets 23998 to 24000.
        const units = tickets.flatMap((ticket, at) =>
            [1, 2, 3].map(unit => ({
                table: 'TICKETPRODUCT' as const,
                objid: String(3 * at + unit),
                values: { ticket, product, status: 'AC', charge: '2.00', created },
            })),
        );
        const paid = { place, status: 'PD', created };
        store.plant([...tickets.map(objid => ({ table: 'TICKET' as const, objid, values: paid })), ...units]);
        // The clock starts after the rows are planted, so only the report is measured. It runs
        // synchronously and blocks the single thread of Node, hence the limit.
        const start = performance.now();
        // The span begins at the very second in which the rows were created, so its start has to
        // be inclusive.
        const [{ items }] = new Reports(store).products(place, { since: created, until: time(now()) }, 0);
        expect(items.length).toBe(24_000);
        expect(performance.now() - start).toBeLessThan(3000);
        // Closed before the folder goes, as some systems refuse to delete an open file.
        store.close();
        await rm(folder, { recursive: true });
    });

    it('are closed to those whom they are not for', async () => {
        const { owner, waiter, guestAt, place, other } = bar;
        const guest = await guestAt(1);
        // Carries the dates both as numbers and as text, since the reports below take them under
        // different names.
        const span = { dateini: 0, dateend: now(), ini: time(0), end: time(now()) };
        const [ticket] = owner.all('TICKET');
        // Each case ends with the expected code: 0 for an answer, 2 for a person or place that is
        // refused, 5 for input that cannot be read. A waiter may list tickets but not the sales by
        // product.
        const cases = [
            [waiter, 'place/ticketlst.php', { place }, undefined, 0],
            [waiter, 'place/productlst.php', { place }, undefined, 2],
            [waiter, 'place/ticketlog.php', { place }, undefined, 2],
            [waiter, 'place/qrcodes.php', { place }, undefined, 2],
            [waiter, 'place/ticketlst.php', { place: other }, undefined, 2],
            [owner, 'place/productlst.php', { place: other }, undefined, 2],
            [guest, 'place/ticketlst.php', { place }, undefined, 2],
            [guest, 'place/ticketnfo.php', {}, [ticket.objid], 2],
            [owner, 'place/ticketnfo.php', {}, ['x'], 5],
            [owner, 'place/ticketlst.php', { place, dateini: 'x' }, undefined, 5],
        ] as const;
        for (const [who, path, query, body, code] of cases) {
            // The query is spread last, so that the bad `dateini` of the last case replaces the
            // good one.
            const answer = await who.device.ask(path, { ...span, ...query }, body);
            expect(answer.errorcode, `${path} ${JSON.stringify(query)}`).toBe(code);
        }
    });
});

describe('the books', () => {
    it('log what happens to a ticket, and show what was changed by other means', async () => {
        const { waiter, owner, place, server } = bar;
        // The session of this very device, which the log must name as the one that created the
        // order.
        const session = waiter.all('SESSION').find(({ id }) => id === waiter.device.session)!.objid;
        const order = insert('TICKET', {
            place,
            session,
            qrcode: 0,
            status: 'AC',
            price: '4.20',
            series: 'SABC',
            invceno: 'T00000001',
        });
        await waiter.sync(order);
        const objid = waiter.idOf(order);
        const paid = { status: 'PD', payment: 'PAYCASH', paidon: time(now() - 5), paidby: session };
        // Sends the fields of the order again along with those of the payment.
        await waiter.sync(update('TICKET', objid, { ...order.entrynfo, ...paid }));
        const read = async () => {
            const { header, reglog } = await owner.device.ask('place/ticketlog.php', {
                place,
                ini: time(now() - 60),
                end: time(now()),
            });
            // Rows come as bare arrays; pairing each value with the header at the same position
            // makes objects of them.
            const rows = reglog.map((row: unknown[]) =>
                Object.fromEntries(row.map((value, at) => [header[at], value])),
            );
            // Other tests write tickets within the same minute, so only this series is kept.
            return rows.filter(({ series }: { series: string }) => series === 'SABC');
        };
        // `toMatchObject` also compares the length of arrays, so there must be exactly these two
        // entries, in this order.
        expect(await read()).toMatchObject([
            { action: 'CREATED', event: 'e0', status: 'AC', price: '4.20', session, hshchk: true },
            { action: 'PAYMENT', event: 'e0', status: 'PD', payment: 'PAYCASH', hshchk: true },
        ]);
        // Writes to the database file behind the server's back, and only to the entry that tells
        // of the creation.
        const db = new SQLite(join(server.dataDir, 'zentabo.sqlite'));
        db.exec(
            `UPDATE activity SET entry = replace(entry, '4.20', '0.20') WHERE entry LIKE '%SABC%' AND entry LIKE '%CREATED%'`,
        );
        db.close();
        // The altered entry fails its check, while the payment after it still passes.
        expect(await read()).toMatchObject([{ hshchk: false }, { hshchk: true }]);
    });

    it('log the payment of an order that was on the house, which is no cancelled one', async () => {
        const { waiter, owner, place } = bar;
        // A price of zero could be mistaken for a cancellation, so the log must still call the
        // second entry a payment.
        const order = insert('TICKET', { place, status: 'AC', price: '0.00', series: 'SHOUSE', invceno: 'T00000001' });
        await waiter.sync(order);
        const paid = { status: 'PD', payment: 'PAYCASH', paidon: time(now() - 5) };
        await waiter.sync(update('TICKET', waiter.idOf(order), { ...order.entrynfo, ...paid }));
        const span = { ini: time(now() - 60), end: time(now()) };
        const { header, reglog } = await owner.device.ask('place/ticketlog.php', { place, ...span });
        const ofOrder = reglog.filter((row: string[]) => row[header.indexOf('series')] === 'SHOUSE');
        // Takes the first value of each row, which relies on the action being the first column.
        expect(ofOrder.map(([action]: string[]) => action)).toEqual(['CREATED', 'PAYMENT']);
    });

    it('count a till closing, and count it again when one of its tickets changes', async () => {
        const { waiter, place } = bar;
        const audit = insert('AUDIT', { place, session: null, cash: 0 });
        const info = insert('AUDITINFO', { audit: null }, { audit: audit.relation });
        await waiter.sync(audit, info);
        // A function, so that each use reads the row as it is by then.
        const counted = () => waiter.rows.get(`AUDITINFO${waiter.idOf(info)}`)!;
        const before = Number(counted().cash);
        // The SABC ticket, paid with 4.20 in cash by an earlier test, has to be part of this
        // closing.
        expect(before).toBeGreaterThanOrEqual(4.2);
        const ticket = waiter.all('TICKET').find(({ series }) => series === 'SABC')!;
        await waiter.sync(update('TICKET', ticket.objid, { ...ticket, price: '3.20' }));
        // The new figures come from the server, so the device has to fetch them before they are
        // read.
        await waiter.catchUp();
        // One euro less on the ticket, 3.20 for 4.20, takes one from the cash; decimals are
        // compared with a tolerance.
        expect(Number(counted().cash)).toBeCloseTo(before - 1);
        expect(counted().tickets_completed_amount).toMatch(/^\d+$/);
    });

    it('count a ticket that is opened again and paid anew in the period of the new payment alone', async () => {
        const { waiter, place } = bar;
        // Makes a closing at a given time and answers a function that reads its cash and card
        // later, as the figures may still change.
        const close = async (created: number) => {
            const audit = insert('AUDIT', { place, created: time(created), session: null, cash: 0 });
            const info = insert('AUDITINFO', { audit: null }, { audit: audit.relation });
            await waiter.sync(audit, info);
            return () => {
                const { cash, card } = waiter.rows.get(`AUDITINFO${waiter.idOf(info)}`)!;
                return [Number(cash), Number(card)];
            };
        };
        const start = now() - 1000;
        // This closing only marks where the first period begins, so that older sales stay out of
        // it.
        await close(start);
        const sale = { place, series: 'SABC', price: '4.10', status: 'PD', payment: 'PAYCASH' };
        // Paid ten seconds after the start, hence within the period that ends at second 20.
        const ticket = insert('TICKET', { ...sale, invceno: 'T00000901', paidon: time(start + 10) });
        await waiter.sync(ticket);
        const first = await close(start + 20);
        expect(first()).toEqual([4.1, 0]);
        const opened = { status: 'AC', payment: null, paidon: null, price: '3.00', invceno: 'R00000902' };
        // `changed` names the fields that this update touches, including those set to null.
        await waiter.sync({ ...update('TICKET', waiter.idOf(ticket), opened), changed: Object.keys(opened) });
        // Second 30 lies after the first closing and before both of the later ones.
        const again = { status: 'PD', payment: 'PAYCARD', paidon: time(start + 30) };
        await waiter.sync(update('TICKET', waiter.idOf(ticket), again));
        // Made before the closing of second 40, so it holds the new payment until that earlier one
        // arrives and claims it.
        const third = await close(start + 50);
        // A device without a network closed the till in between.
        const second = await close(start + 40);
        await waiter.catchUp();
        // The first period loses its 4.10, the second gets 3.00 by card, and the third, from
        // second 40 to 50, is left with nothing.
        expect([first(), second(), third()]).toEqual([
            [0, 0],
            [0, 3],
            [0, 0],
        ]);
    });

    it('count cash that was moved by hand in one of two closings that are made at once', async () => {
        const { waiter, place } = bar;
        const movement = insert('CASHCHANGE', { place, concept: 'Cambio', amount: 50 });
        await waiter.sync(movement);
        const id = waiter.idOf(movement);
        // Both closings claim the same 50, as two devices would that do not know of each other.
        const closings = [1, 2].map(() => insert('AUDIT', { place, cash: 50 }));
        for (const audit of closings) {
            const taken = { ...update('CASHCHANGE', id, { place, concept: 'Cambio', amount: 50, audit: null }) };
            // The closing has no id until it is synced, so the null `audit` is filled by way of
            // its relation.
            taken.requires = {
                audit: { intofrom: { to: 'cashchange', by: 'audit' }, relation: audit.relation, requires: {} },
            };
            await waiter.sync(audit, insert('AUDITINFO', { audit: null }, { audit: audit.relation }), taken);
        }
        await waiter.catchUp();
        const cash = closings.map(audit => Number(waiter.rows.get(`AUDIT${waiter.idOf(audit)}`)!.cash));
        // One movement belongs to one closing: the first to arrive keeps the 50, and the second is
        // corrected to 0.
        expect(cash).toEqual([50, 0]);
    });

    it('agree with the closings that the demo came with', async () => {
        const { owner, place, waiter } = bar;
        const closings = owner.all('AUDIT').filter(audit => audit.place === place);
        // Sorted by creation, this is the fourth oldest closing of the bar.
        const closing = closings.sort((a, b) => a.created.localeCompare(b.created))[3];
        const figures = () => owner.all('AUDITINFO').find(({ audit }) => audit === closing.objid)!;
        // The time of the last update is set aside, since it may change while the figures must
        // not.
        const { updated: _updated, ...before } = figures();
        const { errorcode } = await waiter.device.ask('taxes/audit-bai.php', { audit: closing.objid });
        expect(errorcode).toBe(0);
        await owner.catchUp();
        expect(figures()).toMatchObject(before);
    });
});
