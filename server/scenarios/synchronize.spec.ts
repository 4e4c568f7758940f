/*
 * Exercises the exchange of rows between devices and one running server, first uploads, then
 * downloads. An owner and a waiter follow the same venue: one sends changes, and the test looks at
 * what the sender gets back or what the other receives on catching up. Server and venue are shared
 * by all tests, so rows and prices carry over from one to the next. Where a row has to look old,
 * the test writes to the SQLite file directly.
 */
import SQLite from 'better-sqlite3';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import type { UpdateRow } from '@wire/records';
import { DataFolder } from '../folder';
import { serve, type TestServer } from '../testing/serve';
import { follow, insert, openVenue, update, type Follower } from '../testing/venue';

let server: TestServer;
let bar: Awaited<ReturnType<typeof openVenue>>;
let owner: Follower;
let waiter: Follower;
let place: string;

beforeAll(async () => {
    server = await serve();
    bar = await openVenue(server);
    // The parentheses are needed: a statement that begins with a brace would be read as a block.
    ({ owner, waiter, place } = bar);
});
afterAll(() => server.close());

describe('an upload', () => {
    it('is stored once, however often it is sent and under whatever session', async () => {
        const group = insert('PRODUCT', { name: 'Vinos', place, isgroup: '1' });
        const product = insert('PRODUCT', { name: 'Rioja', place, price: 3, parent: null }, { parent: group.relation });
        await owner.sync(group, product);
        const id = owner.idOf(product);
        const later = await follow(server, 'owner@zentabo.example', { place });
        // The same two changes go out again under a new session, with their relations unchanged
        // and only the name altered. The server has to recognise them and update the stored
        // product instead of adding a second one.
        await later.sync(group, { ...product, entrynfo: { ...product.entrynfo, name: 'Rioja tinto' } });
        expect(later.idOf(product)).toBe(id);
        expect(later.rows.get(`PRODUCT${id}`)).toMatchObject({
            name: 'Rioja tinto',
            price: '3.00',
            parent: owner.idOf(group),
            isgroup: '0',
        });
        expect(later.all('PRODUCT').filter(({ name }) => name === 'Rioja tinto')).toHaveLength(1);
    });

    it('of the own record as a member of staff shows the others that somebody is there', async () => {
        // The owner takes in everything older first, so that the later `catchUp` holds nothing but
        // the effect of the waiter's upload.
        await owner.catchUp();
        // A timestamp of 0 fetches rows from the beginning. Among them is the session of this
        // device, which leads to the user and from there to the STAFF record.
        const { updates } = await waiter.device.ask('model/synchronize.php', { timestamp: 0 }, []);
        const session = (updates as UpdateRow[]).find(({ id }) => id === waiter.device.session)!;
        await waiter.sync();
        const member = waiter.all('STAFF').find(({ user }) => user === session.user)!;
        await waiter.sync(update('STAFF', member.objid, { status: 'AC' }));
        const news = await owner.catchUp();
        // The comparison is exact: one SESSION row arrives, and the STAFF row that was sent does
        // not.
        expect(news.map(({ table, objid }) => table + objid)).toEqual([`SESSION${session.objid}`]);
    });

    it('that comes after a later one of its page changes nothing: what it brings has been sent again', async () => {
        // `turn` joins the name of a page with a running number. After `page.2`, the late `page.1`
        // is ignored and the price stays 2.60. `reloaded.1` also carries a 1, but belongs to
        // another page and so takes effect.
        const price = async (value: string, turn: string) => {
            const news = [update('PRODUCT', bar.product, { price: value })];
            await owner.device.ask('model/synchronize.php', { place, timestamp: 0, turn }, news);
            await owner.catchUp();
            return owner.rows.get(`PRODUCT${bar.product}`)!.price;
        };
        expect(await price('2.60', 'page.2')).toBe('2.60');
        expect(await price('2.70', 'page.1')).toBe('2.60');
        // This leaves the price at 2.50, which the test of good and bad records further down
        // expects.
        expect(await price('2.50', 'reloaded.1')).toBe('2.50');
    });

    it('finds an object of an earlier request by the identifier of its device', async () => {
        const category = insert('CATEGORY', { product: bar.product, name: 'Vaso', type: 'SINGLE' });
        await owner.sync(category);
        const option = insert('PRODUCTOPT', { product: bar.product, name: 'Jarra' }, { category: category.relation });
        // The category was stored by the request before, so its relation cannot be resolved within
        // this one; the server has to look it up among what it already holds.
        await owner.sync(option);
        const parent = owner.rows.get(`CATEGORY${owner.idOf(category)}`)!;
        expect(parent.options).toEqual([owner.idOf(option)]);
    });

    it('keeps good records beside bad ones, names the bad ones, and sends the stored rows back', async () => {
        const good = insert('PRODUCT', { place, name: 'Agua', price: '1.50' });
        // The relation names a product that nobody has sent, so the category has no parent to hang
        // on.
        const orphan = insert('CATEGORY', { name: 'x' }, { product: { table: 'PRODUCT', _uuid: 'nobody' } });
        const wrong = update('PRODUCT', bar.product, { price: 'dear' });
        const unknown = update('PRODUCT', '999999', { name: 'x' });
        // These entries carry no relation by which they could be named. They must neither appear
        // in `refused` nor keep the good record from being stored.
        const noise = [null, 7, {}, { entrynfo: { table: 'NOTHING' } }] as never[];
        await owner.sync(good, orphan, wrong, unknown, ...noise);
        expect(owner.last.refused).toEqual([orphan.relation, wrong.relation, unknown.relation]);
        // The refused price comes back as the stored one, so the device can correct its own copy.
        expect(owner.last.updates).toContainEqual(expect.objectContaining({ objid: bar.product, price: '2.50' }));
        expect(owner.idOf(good)).toMatch(/^\d+$/);
    });

    it.each([
        ['is full', { code: 'ENOSPC', syscall: 'write' }],
        ['belongs to somebody else', { code: 'EACCES', syscall: 'mkdir' }],
    ])('is kept by its device while the disk %s: a signed invoice can be made only once', async (_name, fault) => {
        // Patching the prototype reaches the server because it runs in this process. Only the
        // first write fails; the next one goes to the real method again.
        vi.spyOn(DataFolder.prototype, 'write').mockImplementationOnce(() => {
            throw Object.assign(new Error(fault.code), fault);
        });
        const ticket = insert('TICKET', { place, status: 'AC' });
        const change = insert('TICKETCHANGE', { reason: 'F' }, { ticket: ticket.relation });
        const invoice = insert('TICKETBAI', { xml: '<T/>' }, { tckchg: change.relation });
        await waiter.sync(ticket, change, invoice);
        expect(waiter.last.errorcode).not.toBe(0);
        // The very same changes are sent again, with the same relations. Had the first answer
        // reported success, the device would have had no reason to keep them.
        await waiter.sync(ticket, change, invoice);
        // The row holds the name of a file, not the XML text that was sent.
        expect(waiter.rows.get(`TICKETBAI${waiter.idOf(invoice)}`)!.xml).toMatch(/\.xml$/);
    });

    it('cannot bring a deleted row back, but for tables where people do that', async () => {
        const product = insert('PRODUCT', { place, name: 'Old', status: 'DE' });
        const area = insert('PLACEAREA', { place, name: 'Old', status: 'DE' });
        await owner.sync(product, area);
        const [productId, areaId] = [product, area].map(change => owner.idOf(change));
        await owner.sync(update('PRODUCT', productId, { status: 'AC' }), update('PLACEAREA', areaId, { status: 'AC' }));
        // A deleted product stays deleted whatever a device says, while an area of the venue may
        // be opened again.
        expect(owner.rows.get(`PRODUCT${productId}`)!.status).toBe('DE');
        expect(owner.rows.get(`PLACEAREA${areaId}`)!.status).toBe('AC');
    });

    it('gives each table a free number and a code of its own', () => {
        const [one, two] = bar.tables;
        expect([one.number, two.number]).toEqual(['1', '2']);
        expect(one).toMatchObject({ status: 'AC', authorization: expect.stringMatching(/^[0-9a-f]{24}$/) });
        expect(one.authorization).not.toBe(two.authorization);
    });
});

describe('a download', () => {
    it('brings every change of one second exactly once, also when answers fall between them', async () => {
        await waiter.catchUp();
        for (const name of ['a', 'b', 'c']) {
            await owner.sync(update('PRODUCT', bar.product, { name }));
            const rows = await waiter.catchUp();
            // Matching against an array also checks its length: a repeated change would give two
            // rows, a skipped one none. The rounds follow each other fast enough to share a
            // second, which a bare comparison of times could not tell apart.
            expect(rows.filter(({ table }) => table === 'PRODUCT')).toMatchObject([{ name }]);
        }
    });

    it('brings the parents of a new or moved row, whose lists hold it', async () => {
        const [from, to] = bar.tables.map(({ objid }) => objid);
        const ticket = insert('TICKET', { place, qrcode: from, status: 'AC', price: '5.00' });
        const line = insert('TICKETPRODUCT', { product: bar.product }, { ticket: ticket.relation });
        await owner.sync(ticket, line);
        await waiter.catchUp();
        const id = owner.idOf(ticket);
        expect(waiter.rows.get(`QRCODE${from}`)!.tickets).toContain(id);
        expect(waiter.rows.get(`PLACE${place}`)!.tickets).toContain(id);
        expect(waiter.rows.get(`TICKET${id}`)).toMatchObject({ products: [owner.idOf(line)], qrcode: from });
        // Only the order changes here, yet the table it moves to has to be sent as well, because
        // that table's list now holds the order.
        await owner.sync(update('TICKET', id, { qrcode: to }));
        await waiter.catchUp();
        expect(waiter.rows.get(`QRCODE${to}`)!.tickets).toContain(id);
    });

    it('lists an old ticket again that somebody changes, for the devices that no longer hold it', async () => {
        const paid = { place, qrcode: bar.tables[0].objid, status: 'PD', price: '5.00' };
        const ticket = insert('TICKET', paid);
        await owner.sync(ticket);
        const id = owner.idOf(ticket);
        const db = new SQLite(join(server.dataDir, 'zentabo.sqlite'));
        // No upload sets this time, so the stored JSON is changed directly to make the order look
        // years old.
        db.exec(`UPDATE TICKET SET json = json_set(json, '$.updated', '2020-01-01 00:00:00') WHERE objid = ${id}`);
        db.close();
        // Clears earlier news, so the rows below come from the comment alone.
        await waiter.catchUp();
        await owner.sync(update('TICKET', id, { ...paid, comments: 'x' }));
        const rows = await waiter.catchUp();
        for (const table of ['PLACE', 'QRCODE']) {
            expect(rows).toContainEqual(expect.objectContaining({ table, tickets: [id] }));
        }
    });

    it('holds the same rows for a device that loads all and for one that has followed', async () => {
        await waiter.catchUp();
        const fresh = await follow(server, 'waiter@zentabo.example', { place });
        // Reduces each row to its table, number and time of change. Sorting is needed because the
        // two devices received their rows in a different order. Four tables are left out, among
        // them PLACE and QRCODE, whose lists of orders depend on what a device has been sent.
        const content = (follower: Follower) =>
            [...follower.rows.values()]
                .filter(({ table }) => !['SESSION', 'USER', 'PLACE', 'QRCODE'].includes(table))
                .map(({ table, objid, updated }) => `${table} ${objid} ${updated}`)
                .sort();
        expect(content(waiter)).toEqual(content(fresh));
    });

    it('brings an order of long ago to a new device while money has to go back for it', async () => {
        const order = insert('TICKET', { place, status: 'CC', price: '5.00' });
        const needs = { ticket: order.relation };
        const line = insert('TICKETPRODUCT', { product: bar.product, status: 'UN' }, needs);
        await owner.sync(order, line);
        const [id, unit] = [order, line].map(change => owner.idOf(change));
        // Makes the order old again before each look, since a change to its unit may have renewed
        // the time, and then logs in a new device that has to load everything. The column
        // `updated` is set here, not the field inside the JSON.
        const isKnown = async () => {
            const db = new SQLite(join(server.dataDir, 'zentabo.sqlite'));
            db.exec(`UPDATE TICKET SET updated = '2020-01-01 00:00:00' WHERE objid = ${id}`);
            db.close();
            return (await follow(server, 'waiter@zentabo.example', { place })).rows.has(`TICKET${id}`);
        };
        expect(await isKnown()).toBe(true);
        await owner.sync(update('TICKETPRODUCT', unit, { status: 'DE' }));
        // With the unit at DE instead of UN nothing is left to pay back, and the old order is no
        // longer sent to a new device.
        expect(await isKnown()).toBe(false);
    });
});
