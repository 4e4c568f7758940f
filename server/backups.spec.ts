/*
 * Checks the nightly copies and the restore against real SQLite files in a folder that each test
 * gets for itself. The first test passes its own dates to `look`, so no clock has to be waited
 * for. The second runs a server on the same folder, and tells by the answers to a registration
 * which database is in use.
 */
import { ErrorCode } from '@wire/errors';
import { copyFileSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { passwordCode } from './accounts/passwords';
import { Backups } from './backups';
import { Store } from './store/store';
import { serve } from './testing/serve';

let dataDir: string;
beforeEach(() => void (dataDir = mkdtempSync(join(tmpdir(), 'zentabo-backup-'))));
afterEach(() => rmSync(dataDir, { recursive: true, force: true }));

const copies = () => readdirSync(join(dataDir, 'backups'));

it('copies the database once each night, and keeps the last copies', async () => {
    const store = new Store(join(dataDir, 'zentabo.sqlite'));
    const backups = new Backups(dataDir, store, 2);
    // Five looks on three days: with a limit of 2, the copies of 2 and 3 January stay and none of
    // 1 January is left. Month 0 is January.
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

it('restores a copy that was put into the data folder, and keeps the former database', async () => {
    const server = await serve({ dataDir });
    const account = { username: 'new@example.com', password: passwordCode('secret') };
    let devices = 0;
    const register = async () => {
        const device = server.device(`BROWSER${++devices}`);
        return (await device.ask('login/register.php', {}, account)).errorcode;
    };
    // Copied before anybody registers, so the copy lacks the account.
    const store = new Store(join(dataDir, 'zentabo.sqlite'));
    const backups = new Backups(dataDir, store, 1);
    backups.look(new Date(2027, 0, 1, 5));
    await backups.close();
    store.close();
    expect(await register()).toBe(ErrorCode.Success);
    expect(await register()).toBe(ErrorCode.AlreadyExists);

    copyFileSync(join(dataDir, 'backups', copies()[0]), join(dataDir, 'restore.sqlite'));
    await server.restart();
    // The account that was refused as existing a moment ago can register again, which shows that
    // the server now runs on the copy.
    expect(await register()).toBe(ErrorCode.Success);
    expect(readdirSync(dataDir).filter(name => name.startsWith('before-restore'))).not.toEqual([]);
    await server.close();
});
