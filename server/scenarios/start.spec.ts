/*
 * Puts the server into situations in which it cannot start and checks the advice that comes out.
 * Each test gets a temporary folder of its own; the faults are staged there as files, passed as
 * settings, or built as bare errors. Errors of a real start go through `remedyFor`, while wrong
 * settings already throw in `settingsFrom`.
 */
import SQLite from 'better-sqlite3';
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { settingsFrom } from '../settings';
import { remedyFor } from '../start-fault';
import { serve } from '../testing/serve';

let dataDir: string;
beforeEach(() => void (dataDir = mkdtempSync(join(tmpdir(), 'zentabo-start-'))));
afterEach(() => rmSync(dataDir, { recursive: true, force: true }));

/**
 * Turns a rejected start into a value, so that a test can compare the advice as text. A start that
 * succeeds passes null on to `remedyFor`.
 */
const remedy = async () => {
    const error = await serve({ dataDir }).then(
        () => null,
        (error: unknown) => error,
    );
    return remedyFor(error, { port: 1, host: '', dataDir });
};

it('leaves a folder to the server that works in it, until that one ends', async () => {
    // `await using` ends the server when the test's block is left, before `afterEach` removes the
    // folder under it.
    await using server = await serve({ dataDir });
    expect(await remedy()).toContain(`Another server works in ${dataDir}`);
    await server.restart();
    // The mask keeps the permission bits of group and others: 0o600 gives 0, while 0o644 would
    // give 0o044 and fail.
    expect(statSync(join(dataDir, 'zentabo.sqlite')).mode & 0o077).toBe(0);
});

it.each([
    ['', 'is empty'],
    ['no database '.repeat(100), 'is damaged'],
])('says what to do about a database that holds %j', async (content, expected) => {
    writeFileSync(join(dataDir, 'zentabo.sqlite'), content);
    expect(await remedy()).toContain(expected);
});

it.each([
    [{ PORT: 'abc' }, 'PORT=abc is no port'],
    [{ PORT: '70000' }, 'PORT=70000 is no port'],
    [{ PUBLIC_URL: 'bar.example.com' }, 'https://bar.example.com'],
    [{ PUBLIC_URL: 'localhost:8080' }, 'is no web address'],
    [{ SMTP_URL: 'mail.example.com' }, 'smtps://'],
    [{ SMTP_URL: 'smtps://a:p@ss/b@mail.example.com', MAIL_FROM: 'bar@example.com' }, '%2F'],
    [{ SMTP_URL: 'smtps://a:b@mail.example.com' }, 'MAIL_FROM'],
    [{ DEMO: 'no' }, 'DEMO=0'],
    [{ TEST_PAYMENTS: 'yes' }, 'TEST_PAYMENTS=1'],
    [{ ORIGINS: 'https://a.example.com shop.example.com' }, 'shop.example.com in ORIGINS'],
    [{ PRINT_SERVER: 'ipp://localhost' }, 'its name alone'],
    [{ BACKUPS: 'no' }, 'BACKUPS=no'],
])('says what is wrong with the setting %j', (env, expected) => {
    expect(() => settingsFrom(env)).toThrow(expected);
});

it.each([
    [{ port: 80, host: '127.0.0.1' }, { code: 'EACCES', syscall: 'listen' }, 'above 1023'],
    [{ port: 8080, host: '192.0.2.1' }, { code: 'EADDRNOTAVAIL', syscall: 'listen' }, 'has no address 192.0.2.1'],
    [{ port: 8080, host: 'nowhere' }, { code: 'ENOTFOUND', syscall: 'getaddrinfo' }, 'has no address nowhere'],
    [{ port: 8080, host: '' }, { code: 'ERR_DLOPEN_FAILED' }, 'npm ci'],
    [{ port: 8080, host: '' }, { code: 'SQLITE_IOERR_SHMSIZE' }, 'disk is full'],
])('says what to do where %j ends in %j', (where, error, expected) => {
    // The error is built by hand with the fields that Node sets, so ports, names and a full disk
    // need not be staged.
    expect(remedyFor(Object.assign(new Error(), error), { ...where, dataDir })).toContain(expected);
});

it('leaves the data of a newer version as they are', async () => {
    const db = new SQLite(join(dataDir, 'zentabo.sqlite'));
    db.pragma('user_version = 1000');
    db.close();
    expect(await remedy()).toContain('Start that version again');
});

it('finds the application from whatever folder it is started', () => {
    const home = process.cwd();
    // The data folder follows the working directory, the application does not. The expected path
    // is read from `process.cwd()` because the temporary folder may be a symbolic link, which the
    // system resolves.
    process.chdir(dataDir);
    try {
        expect(settingsFrom({}).appDir).toBe(join(home, 'dist/app'));
        expect(settingsFrom({}).dataDir).toBe(join(process.cwd(), 'data'));
    } finally {
        // The working directory belongs to the whole process, and `afterEach` is about to delete
        // this one.
        process.chdir(home);
    }
});
