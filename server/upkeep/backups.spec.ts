/*
 * Checks how the database is copied at night and how a copy is brought back, on real files in a
 * folder that each test gets anew. `Backups` is driven by handing `look` a date, and `close` then
 * waits for the copy. A restore begins with a file named `restore.sqlite` in the data folder,
 * taken up by `restoreBackup` or by a restart of the server. Some tests copy the database files
 * while they are open, to get the state that a killed server leaves behind.
 */
import { ErrorCode } from '@wire/errors';
import type { UpdateRow } from '@wire/records';
import SQLite from 'better-sqlite3';
import {
    closeSync,
    copyFileSync,
    mkdtempSync,
    openSync,
    readdirSync,
    readFileSync,
    rmSync,
    statSync,
    truncateSync,
    writeFileSync,
    writeSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { passwordCode } from '../accounts/passwords';
import { Backups, restoreBackup } from './backups';
import { GUEST_SERIES, Numbers } from '../store/numbers';
import { Store } from '../store/store';
import { serve, type Device } from '../testing/serve';
import { insert, openVenue, update } from '../testing/venue';

let dataDir: string;
beforeEach(() => void (dataDir = mkdtempSync(join(tmpdir(), 'zentabo-backup-'))));
// A server that was given this folder removes it when it is disposed of, which happens before this
// runs. `force` lets the second removal pass.
afterEach(() => rmSync(dataDir, { recursive: true, force: true }));

const copies = () => readdirSync(join(dataDir, 'backups'));

it('copies the database once each night, and keeps the last copies', async () => {
    const store = new Store(join(dataDir, 'zentabo.sqlite'));
    const backups = new Backups(dataDir, store, 2);
    // Five looks fall on three days, and the limit is two copies. No day may therefore appear
    // twice, and the copy of January 1 has to be gone.
    for (const [day, hour] of [
        [1, 5],
        [2, 3],
        [2, 4],
        [2, 23],
        [3, 12],
    ]) {
        backups.look(new Date(2027, 0, day, hour));
        await backups.close();
    }
    store.close();
    expect(copies()).toEqual(['zentabo-2027-01-02.sqlite', 'zentabo-2027-01-03.sqlite']);
});

it('makes no copy that would fill the disk, and looks again an hour later', async () => {
    const errors = vi.spyOn(console, 'error').mockReturnValue();
    const db = { name: join(dataDir, 'large.sqlite'), backup: vi.fn(() => Promise.resolve()) };
    writeFileSync(db.name, '');
    // Larger than any disk, and takes no room.
    truncateSync(db.name, 2 ** 43);
    const backups = new Backups(dataDir, { db, mark() {} } as unknown as Store, 2);
    // Minute 60 rolls over to six o'clock. The looks at minutes 0 and 60 each report an error,
    // those at 1 and 59 stay quiet, which makes the two calls expected below.
    for (const minute of [0, 1, 59, 60]) {
        backups.look(new Date(2027, 0, 1, 5, minute));
        await backups.close();
    }
    expect(errors).toHaveBeenCalledTimes(2);
    expect(db.backup).not.toHaveBeenCalled();
    errors.mockRestore();
});

it('puts no copy of a damaged database in the place of a whole one', async () => {
    const errors = vi.spyOn(console, 'error').mockReturnValue();
    const path = join(dataDir, 'zentabo.sqlite');
    // Each night has a store of its own and closes it, so the file can be damaged between two
    // nights while nothing holds it open. The limit is one copy, so a copy made on the second
    // night would push out the first.
    const night = async (day: number) => {
        const store = new Store(path);
        const backups = new Backups(dataDir, store, 1);
        backups.look(new Date(2027, 0, day, 5));
        await backups.close();
        store.close();
    };
    await night(1);
    const db = new SQLite(path);
    const page = db.prepare(`SELECT rootpage FROM sqlite_master WHERE name = 'TICKETPRODUCT_ticket'`).pluck().get();
    const size = db.pragma('page_size', { simple: true }) as number;
    db.close();
    const file = openSync(path, 'r+');
    // SQLite counts pages from 1, so page 5 with a page size of 4096 begins at byte 16384. The 64
    // bytes overwrite the header of that page, while the rest of the file stays readable.
    writeSync(file, Buffer.alloc(64, 7), 0, 64, ((page as number) - 1) * size);
    closeSync(file);
    await night(2);
    expect(copies()).toEqual(['zentabo-2027-01-01.sqlite']);
    expect(String(errors.mock.calls[0][1])).toContain('the database is damaged');
    errors.mockRestore();
});

it('restores a copy that was put into the data folder, and keeps the former database', async () => {
    await using server = await serve({ dataDir });
    const account = { username: 'new@example.com', password: passwordCode('secret') };
    let devices = 0;
    // The same account is registered from a new device each time, so the answer tells whether the
    // database in use knows it already.
    const register = async () => {
        const device = server.device(`BROWSER${++devices}`);
        return (await device.ask('login/register.php', {}, account)).errorcode;
    };
    // A second connection copies the database while the server is running. This comes before the
    // first registration, so the copy lacks the account.
    const store = new Store(join(dataDir, 'zentabo.sqlite'));
    const backups = new Backups(dataDir, store, 1);
    backups.look(new Date(2027, 0, 1, 5));
    await backups.close();
    store.close();
    expect(await register()).toBe(ErrorCode.Success);
    expect(await register()).toBe(ErrorCode.AlreadyExists);

    copyFileSync(join(dataDir, 'backups', copies()[0]), join(dataDir, 'restore.sqlite'));
    await server.restart();
    // The account can be registered once more, which shows that the server now works on the copy.
    expect(await register()).toBe(ErrorCode.Success);
    expect(readdirSync(dataDir).filter(name => name.startsWith('before-restore'))).not.toEqual([]);
});

it('takes the orders that reach it after a backup was restored, also where the former database had made room for them', async () => {
    await using server = await serve({ dataDir });
    const { waiter, place, product } = await openVenue(server);
    const store = new SQLite(join(dataDir, 'zentabo.sqlite'));
    const backup = join(dataDir, 'backup');
    await store.backup(backup);
    store.close();
    const restore = () => {
        copyFileSync(backup, join(dataDir, 'restore.sqlite'));
        return server.restart();
    };
    // The ids of each time begin elsewhere.
    for (let times = 0; times < 2; times++) await restore();
    // The server gives this id after the backup was made, so the database restored next has no
    // such ticket, though the waiter's device goes on using it.
    const { ticket } = await waiter.device.ask('device/newticket.php', { serial: '0badcafe', place });
    await restore();

    const order = update('TICKET', ticket.objid, { place, status: 'AC', price: '2.50' });
    const unit = insert('TICKETPRODUCT', { product, status: 'AC', price: '2.50' }, { ticket: order.relation });
    // The answer to the first one may be lost.
    for (let times = 0; times < 2; times++) await waiter.sync(unit, order);
    expect(waiter.last.refused).toBeUndefined();
    expect(waiter.rows.get(`TICKET${ticket.objid}`)).toMatchObject({ price: '2.50', products: [waiter.idOf(unit)] });
    // Two updates that have to be refused: one for an id far beyond those given out, and one for
    // the id next to the waiter's ticket whose `changed` names nothing but the price.
    const other = update('TICKET', '99999999999999', { place, status: 'AC', price: '2.50' });
    const part = { ...update('TICKET', String(Number(ticket.objid) + 1), { price: '2.50' }), changed: ['price'] };
    await waiter.sync(other, part);
    expect(waiter.last.refused).toHaveLength(2);
});

it.each([
    ['no database', () => 'no database'],
    ['half a backup', (whole: Buffer) => whole.subarray(0, whole.length / 2)],
    ['nothing', () => ''],
])('keeps its database when it is to restore %s', (_name, make) => {
    const database = join(dataDir, 'zentabo.sqlite');
    new Store(database).close();
    // The bytes serve twice: the half backup is cut from them, and afterwards the database must
    // equal them exactly.
    const before = readFileSync(database);
    const given = join(dataDir, 'restore.sqlite');
    writeFileSync(given, make(before));
    expect(() => restoreBackup(dataDir)).toThrow(`${given} is no whole backup`);
    expect(readFileSync(database).equals(before)).toBe(true);
});

it('gives no invoice number twice when a backup is restored, and leaves those of another installation', () => {
    const database = join(dataDir, 'zentabo.sqlite');
    // Opens the database anew, takes so many numbers and returns the last. Each number comes from
    // a new `Numbers`, so the count has to be kept in the database itself.
    const next = (times: number) => {
        const store = new Store(database);
        const [{ objid }] = store.find('PLACE', {});
        const numbers = Array.from({ length: times }, () => new Numbers(store).take(objid, GUEST_SERIES, 'T'));
        store.close();
        return numbers.at(-1);
    };
    const open = (uuid: string) => {
        const store = new Store(database);
        store.insert('PLACE', { name: 'Bar' }, { uuid });
        store.close();
    };
    open('here');
    expect(next(1)).toBe('T00000001');
    const backup = join(dataDir, 'backup');
    copyFileSync(database, backup);
    // The backup knows one number, and four more are taken after it. The restored database must
    // therefore go on at 6, although by its own count 2 would be next.
    expect(next(4)).toBe('T00000005');
    copyFileSync(backup, join(dataDir, 'restore.sqlite'));
    restoreBackup(dataDir);
    expect(next(1)).toBe('T00000006');

    rmSync(database);
    // A new database whose place has another uuid stands for another installation. Its nine
    // numbers do not concern the backup, which goes on from its own 1 to 2.
    open('elsewhere');
    expect(next(9)).toBe('T00000009');
    copyFileSync(backup, join(dataDir, 'restore.sqlite'));
    restoreBackup(dataDir);
    expect(next(1)).toBe('T00000002');
});

it('keeps all of a killed server in the one file of its database when a backup is restored', () => {
    const database = join(dataDir, 'zentabo.sqlite');
    const store = new Store(database);
    copyFileSync(database, join(dataDir, 'restore.sqlite'));
    const { objid } = store.insert('PLACE', { name: 'Bar' });
    // The files are copied while the store is open, because closing it would move the content of
    // the `-wal` file into the database. Put back after the close, they look as they would after a
    // kill.
    for (const part of ['', '-wal']) copyFileSync(database + part, join(dataDir, `killed${part}`));
    store.close();
    for (const part of ['', '-wal']) copyFileSync(join(dataDir, `killed${part}`), database + part);

    restoreBackup(dataDir);
    const [former] = readdirSync(dataDir).filter(name => name.startsWith('before-restore'));
    // The former database is opened under a new name without any `-wal` beside it. The bar is
    // found only if the restore had first brought everything into the one file.
    copyFileSync(join(dataDir, former), join(dataDir, 'alone.sqlite'));
    const again = new Store(join(dataDir, 'alone.sqlite'));
    expect(again.get('PLACE', objid)?.name).toBe('Bar');
    again.close();
});

it.each([
    ['a backup that is copied over the files of a killed server holds nothing of them', true],
    ['a killed server has all that it had confirmed', false],
])('%s', async (_name, isRestored) => {
    const server = await serve();
    const names = async (device: Device) => {
        await device.login();
        const { updates } = await device.ask('model/synchronize.php', { timestamp: 0 }, []);
        return (updates as UpdateRow[]).filter(({ table }) => table === 'PLACE').map(({ name }) => name);
    };
    const device = server.device();
    await device.login();
    const add = (name: string) => device.ask('model/synchronize.php', { timestamp: 0 }, [insert('PLACE', { name })]);
    await add('Before');
    await server.restart();
    const database = 'zentabo.sqlite';
    const backup = join(dataDir, 'backup');
    const copy = new SQLite(join(server.dataDir, database));
    await copy.backup(backup);
    copy.close();
    // The backup is complete before this restart, and `After` is added behind it. That name can
    // therefore come only from the files of the killed server.
    await server.restart();
    await add('After');
    // As they lie there when it is killed.
    for (const name of readdirSync(server.dataDir).filter(name => name.startsWith(database))) {
        copyFileSync(join(server.dataDir, name), join(dataDir, name));
    }
    await server.close();
    // Without something in the `-wal` file, neither case would show whether it is read or left
    // out.
    expect(statSync(join(dataDir, `${database}-wal`)).size).toBeGreaterThan(0);
    // This replaces the database alone and leaves the `-wal` file of the killed server beside it.
    // Its pages must not find their way into the backup, so `After` has to be missing and the
    // integrity check has to pass.
    if (isRestored) copyFileSync(backup, join(dataDir, database));

    await using again = await serve({ dataDir });
    const found = await names(again.device());
    expect(found.includes('Before')).toBe(true);
    expect(found.includes('After')).toBe(!isRestored);
    const check = new SQLite(join(dataDir, database));
    expect(check.pragma('integrity_check', { simple: true })).toBe('ok');
    check.close();
});
