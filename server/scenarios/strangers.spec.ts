/*
 * Measures how much callers with few rights can leave in the database and the upload folder of one
 * demo server. Each caller tries to place an order, then sends filled rows for nearly every table
 * and a series of photos, and the growth between two calls of `stored` has to stay under that
 * caller's limits. Because the tests share the server, only differences count, not totals. One
 * more test sets the opposite bound: a new owner's large menu has to get through.
 */
import type { UpdateRow } from '@wire/records';
import { TABLES, TABLE_NAMES, type TableName } from '@wire/tables';
import SQLite from 'better-sqlite3';
import { randomBytes, randomUUID } from 'node:crypto';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openDemo, type DemoBar } from '../testing/demo';
import { mailTo } from '../testing/mails';
import { Follower, insert, update } from '../testing/venue';

let bar: DemoBar;
beforeAll(async () => void (bar = await openDemo()));
afterAll(() => bar.server.close());

async function register(access: string, isProved: boolean): Promise<Follower> {
    const device = bar.server.device(`BROWSER-${randomUUID()}`);
    const username = `${randomUUID()}@zentabo.example`;
    device.session = (await device.ask('login/register.php', {}, { username, password: 'abc' })).session;
    // Opening the mailed link is what proves the account. The redirect is not followed, since only
    // the request itself matters here.
    if (isProved) await fetch((await mailTo(bar.server.dataDir, username)).link, { redirect: 'manual' });
    return new Follower(device, access === 'DEVRY' ? { place: bar.place } : {}, access).connect();
}

/** All rows of the database, and the bytes that they and the uploaded files take. */
function stored(): { rows: number; bytes: number } {
    const db = new SQLite(join(bar.server.dataDir, 'zentabo.sqlite'), { readonly: true });
    const sizes = TABLE_NAMES.map(table => {
        // `total` gives 0 for an empty table, where `sum` would give null.
        return db.prepare(`SELECT count(*) AS rows, total(length(json)) AS bytes FROM "${table}"`).get();
    }) as { rows: number; bytes: number }[];
    db.close();
    const folder = join(bar.server.dataDir, 'upload');
    // A file adds bytes but no row, so both lists can be summed by the same function.
    const files = readdirSync(folder).map(name => ({ rows: 0, bytes: statSync(join(folder, name)).size }));
    const sum = (name: 'rows' | 'bytes') => [...sizes, ...files].reduce((all, size) => all + size[name], 0);
    return { rows: sum('rows'), bytes: sum('bytes') };
}

/**
 * The PNG signature comes first so that the data begin like an image. With latin1 the character
 * \x89 stays one byte; as UTF-8 it would become two and spoil the signature.
 */
const photo = (size: number) => ({
    b64: Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), randomBytes(size)]).toString('base64'),
});

/** A row with all that its fields can hold, on an order of the caller's own. */
function full(table: TableName, ticket: string | null, size: number): Record<string, unknown> {
    const isFine = ({ place, price, flags }: UpdateRow) => place === bar.place && price && flags === '00000';
    // Only references to a product get a real row, one of this venue with a price and plain flags.
    // References to other tables stay null, apart from the order and the place that are filled in
    // below.
    const first = (name: TableName) => (name === 'PRODUCT' ? bar.owner.all(name).find(isFine)!.objid : null);
    const values = Object.entries(TABLES[table].fields).map(([name, { type, to }]) => {
        // The order of these tests matters: a field's name decides before its reference, and its
        // reference before its type.
        if (name === 'status') return [name, 'AC'];
        if (name === 'email') return [name, `${randomUUID()}@zentabo.example`];
        if (to) return [name, to === 'TICKET' ? ticket : to === 'PLACE' ? bar.place : first(to)];
        // At the largest size of 15,000 this makes a photo of 300,000 random bytes.
        if (type === 'photo') return [name, photo(20 * size)];
        return [name, type === 'text' && name !== 'reason' ? 'x'.repeat(size) : null];
    });
    return Object.fromEntries(values);
}

it('a new owner brings the menu along when the venue is saved for the first time', async () => {
    const owner = await register('LOGIN', true);
    const venue = insert('PLACE', { name: 'Bar', status: 'AC' });
    // Random bytes cannot be compressed away. The 6,000,008 bytes become about 8 million
    // characters in base64.
    const b64 = Buffer.concat([Buffer.from('%PDF-1.7'), randomBytes(6_000_000)]).toString('base64');
    // Both rows travel in one request. The venue has no number yet, so the link points to it by
    // its relation.
    await owner.sync(venue, insert('PLACELINK', { link: 'pdfmenu', url: null, b64 }, { place: venue.relation }));
    expect(owner.last).toMatchObject({ errorcode: 0 });
    expect(owner.last.refused).toBeUndefined();
});

/**
 * Each entry holds a name, a way in, and the limits for rows and bytes. The way in is a function
 * because `bar` is still unset when the table is read.
 */
const callers: [string, () => Promise<Follower>, number, number][] = [
    ['an account that nobody has proved', () => register('LOGIN', false), 1000, 1e6],
    ['an account without a venue', () => register('LOGIN', true), 1000, 1e6],
    ['a customer', () => register('DEVRY', true), 1000, 1e6],
    ['a guest', () => bar.guestAt(4), 2000, 3e6],
];

it.each(callers)('%s leaves no more than a small part behind', async (_name, enter, rows, bytes) => {
    const caller = await enter();
    const order = insert('TICKET', { place: bar.place, status: 'PR' });
    await caller.sync(order);
    const ticket = caller.last.refused ? null : caller.idOf(order);
    // Taken after the account and the order exist, so neither counts towards the limits.
    const before = stored();
    // Who opens a venue is no stranger any more.
    for (const table of TABLE_NAMES.filter(name => name !== 'PLACE')) {
        // Many tiny rows test the limit on rows, few large ones the limit on bytes. Each table
        // gets 521 attempts in three requests.
        for (const [size, count] of [
            [1, 500],
            [2000, 20],
            [15_000, 1],
        ]) {
            await caller.sync(...Array.from({ length: count }, () => insert(table, full(table, ticket, size))));
        }
    }
    const [user] = caller.all('USER');
    // Ten photos of 300,000 random bytes come to just over 3 million, above even the guest's
    // limit, so the test cannot pass if every one of them is kept. A caller who holds no USER row
    // skips the loop.
    for (let round = 0; user && round < 10; round++) {
        await caller.sync(update('USER', user.objid, { ...user, photo: photo(300_000) }));
    }
    const after = stored();
    const left = { rows: after.rows - before.rows, bytes: after.bytes - before.bytes };
    if (process.env['LOUD']) console.log(_name, left);
    expect(left.rows).toBeLessThan(rows);
    expect(left.bytes).toBeLessThan(bytes);
});
