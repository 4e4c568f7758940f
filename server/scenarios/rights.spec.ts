import type { ChangeRecord } from '@wire/records';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { serve, type Device, type TestServer } from '../testing/serve';
import { Follower, follow, insert, openVenue, sitDown, update } from '../testing/venue';

let server: TestServer;
let bar: Awaited<ReturnType<typeof openVenue>>;
let guest: Follower;
let neighbour: Follower;
let stranger: Follower;
let ticket: string;

beforeAll(async () => {
    server = await serve();
    bar = await openVenue(server);
    const { owner, place, tables } = bar;
    [guest, neighbour] = [await sitDown(server, tables[0]), await sitDown(server, tables[1])];
    const device = server.device('BROWSER-stranger');
    const username = 'stranger@zentabo.example';
    device.session = (await device.ask('login/register.php', {}, { username, password: 'abc' })).session;
    stranger = await new Follower(device, { place }).connect();
    const order = insert('TICKET', { place, qrcode: tables[0].objid, status: 'AC', price: '2.50' });
    const key = Buffer.from('-----BEGIN PRIVATE KEY-----\nabc').toString('base64');
    await owner.sync(order, insert('PLACELINK', { place, link: 'pemcert', url: null, b64: key }));
    ticket = owner.idOf(order);
});
afterAll(() => server.close());

const others: [string, () => Record<string, string>][] = [
    ['a stranger', () => ({ place: bar.place })],
    ['a stranger at a table', () => ({ table: bar.tables[0].objid })],
];

it.each(others)('shows nothing to %s', async (_name, target) => {
    const { errorcode, updates } = await stranger.device.ask(
        'model/synchronize.php',
        { timestamp: 0, ...target() },
        [],
    );
    expect({ errorcode, updates }).toEqual({ errorcode: 2, updates: undefined });
});

it('shows guests their own table only, and no secret of anybody', async () => {
    await guest.catchUp();
    await neighbour.catchUp();
    expect(guest.all('TICKET').map(({ objid }) => objid)).toEqual([ticket]);
    expect(neighbour.all('TICKET')).toEqual([]);
    expect(guest.all('QRCODE').map(({ objid }) => objid)).toEqual([bar.tables[0].objid]);
    const tables = new Set([...guest.rows.values()].map(({ table }) => table));
    for (const hidden of ['USER', 'STAFF', 'AUDIT', 'CASHCHANGE', 'PAYACCOUNT']) expect(tables).not.toContain(hidden);
    const text = JSON.stringify([...guest.rows.values()]);
    for (const { authorization } of bar.tables) expect(text).not.toContain(authorization);
    expect(text).not.toContain('pemcert');
    for (const { device } of [bar.owner, bar.waiter, neighbour]) expect(text).not.toContain(device.session);
    expect(text).toContain(guest.device.session);
});

it('never shows the session of another, not even to the owner', async () => {
    await bar.owner.catchUp();
    const ids = bar.owner.all('SESSION').map(({ id }) => id);
    expect(ids.filter(id => id !== null)).toEqual([bar.owner.device.session]);
});

describe('a change', () => {
    const product = (values: object) => () => update('PRODUCT', bar.product, { status: 'AC', ...values });
    const cases: [string, () => Follower, () => ChangeRecord, object][] = [
        ['waiter: price of a product', () => bar.waiter, product({ price: '0.01' }), { price: '2.50' }],
        [
            'waiter: product sold out',
            () => bar.waiter,
            product({ status: 'UN', name: 'x' }),
            { status: 'UN', name: 'Caña' },
        ],
        ['waiter: venue', () => bar.waiter, () => update('PLACE', bar.place, { name: 'Mine' }), { name: 'Bar' }],
        ['owner: another owner', () => bar.owner, () => update('PLACE', bar.place, { user: '2' }), { user: '1' }],
        [
            'guest: number of the table',
            () => guest,
            () => update('QRCODE', bar.tables[0].objid, { ...bar.tables[0], number: '99' }),
            { number: '1' },
        ],
        ['guest: product', () => guest, product({ price: '0.01' }), { price: '2.50' }],
        [
            'guest: paid',
            () => guest,
            () => update('TICKET', ticket, { status: 'PD', price: '0' }),
            { status: 'AC', price: '2.50' },
        ],
        ['guest: asks to pay', () => guest, () => update('TICKET', ticket, { status: 'PP' }), { status: 'PP' }],
        ['guest: other table', () => neighbour, () => update('TICKET', ticket, { status: 'AC' }), { status: 'PP' }],
        ['stranger', () => stranger, () => update('TICKET', ticket, { status: 'AC' }), { status: 'PP' }],
    ];

    it.each(cases)('by %s counts only as far as it may', async (_name, who, change, stored) => {
        const record = change();
        await who().sync(record);
        await bar.owner.catchUp();
        expect(bar.owner.rows.get(record.relation.table + record.relation.objid)).toMatchObject(stored);
    });

    it('by a waiter to the address of a customer takes the account along, and to nobody else', async () => {
        const { owner, waiter, place } = bar;
        const client = (values: object) => insert('INVOICEBUSINESS', { place, status: 'AC', name: 'Peña', ...values });
        const [old, corrected, other] = [{ taxid: 'B1' }, { taxid: 'B1', address: 'Calle 2' }, { taxid: 'B2' }].map(
            client,
        );
        const account = insert('PAYACCOUNT', { place, status: 'AC', name: 'Peña' }, { client: old.relation });
        await owner.sync(old, other, account);
        const objid = owner.idOf(account);
        await waiter.sync(corrected);
        for (const record of [corrected, other]) {
            const id = (record === other ? owner : waiter).idOf(record);
            await waiter.sync(update('PAYACCOUNT', objid, { client: id, name: 'Mine' }));
        }
        await owner.catchUp();
        const stored = { client: waiter.idOf(corrected), name: 'Peña', status: 'AC' };
        expect(owner.rows.get(`PAYACCOUNT${objid}`)).toMatchObject(stored);
    });

    it('never takes a sale out of its venue', async () => {
        const { waiter, place, owner } = bar;
        const sale = insert('TICKET', { place, status: 'AC', price: '2.50' });
        const line = insert('TICKETPRODUCT', { product: bar.product }, { ticket: sale.relation });
        const rows = [sale, line, insert('CASHCHANGE', { place, amount: 5 }), insert('AUDIT', { place, cash: 5 })];
        await waiter.sync(...rows);
        for (const row of rows) {
            const [table, objid] = [row.relation.table, waiter.idOf(row)];
            await waiter.sync(update(table, objid, { place: null, ticket: null }));
            const { info } = await owner.device.ask('model/objidrequest.php', { table, objid });
            expect(info, table).toMatchObject(table === 'TICKETPRODUCT' ? { ticket: waiter.idOf(sale) } : { place });
        }
    });

    it('cannot name rows of others in order to read them', async () => {
        const other = insert('PLACE', { name: 'Other' });
        const owner = await follow(server, 'owner@zentabo.example');
        await owner.sync(other);
        const place = owner.idOf(other);
        const { user } =
            (await stranger.device.ask('model/objidrequest.php', { table: 'SESSION', objid: 1 })).info ?? {};
        expect(user).toBeUndefined();
        const steal = [
            insert(
                'CATEGORY',
                { product: bar.product, name: 'x' },
                { product: { table: 'PRODUCT', objid: bar.product } },
            ),
            insert('STAFF', { place, user: '2', email: 'guess@zentabo.example', status: 'AC' }),
            insert('PRODUCT', { place, name: 'x', parent: bar.product }),
        ];
        await owner.sync(...steal);
        expect(owner.last.refused).toEqual(steal.slice(1).map(({ relation }) => relation));
    });
});

it('says in the log who may not change which fields of what, and nothing that stands in them', async () => {
    const log = vi.spyOn(console, 'warn').mockReturnValue();
    const { user } = bar.waiter.all('STAFF')[0];
    await bar.waiter.sync(update('PRODUCT', bar.product, { price: '0.01', name: 'Secreto', 'no field\n': '1' }));
    const who = `user ${String(user)}, waiter of venue ${bar.place}`;
    const refusal = `[SYNC] refused PRODUCT ${bar.product} by ${who} [name, price]: not allowed to change it`;
    expect(log.mock.calls).toEqual([[refusal]]);
    log.mockRestore();
});

it('lets a removed waiter neither read nor write', async () => {
    const [member] = bar.owner.all('STAFF');
    await bar.owner.sync(update('STAFF', member.objid, { status: 'DE' }));
    await bar.waiter.sync(update('TICKET', ticket, { status: 'PD' }));
    expect(bar.waiter.last).toMatchObject({ updates: [], refused: [{ table: 'TICKET', objid: ticket }] });
    await bar.waiter.sync();
    expect(bar.waiter.last.errorcode).toBe(2);
});

it.each<[string, string, Record<string, string>]>([
    ['device/getticket.php', 'a stranger', { serial: '1' }],
    ['device/newticket.php', 'a stranger', { serial: '1', invoice: '0' }],
    ['update/run_sanitize.php', 'a waiter', {}],
    ['update/get_update.php', 'a waiter', {}],
])('refuses %s to %s', async (path, who, query) => {
    const device: Device = who === 'a waiter' ? server.device('BROWSER-w') : stranger.device;
    if (who === 'a waiter') await device.login('waiter@zentabo.example');
    expect((await device.ask(path, { place: bar.place, ...query })).errorcode).toBe(2);
});
