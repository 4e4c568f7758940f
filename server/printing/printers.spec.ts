/*
 * Drives Printers against a real cupsd whose single queue, Kitchen, prints to a TCP server in this
 * process. The cupsd and its folder serve all the tests, while each test gets its own data folder,
 * Site and Printers. The device's port is fixed before cupsd starts, but nothing listens on it
 * until switchOn, so a test decides when pages can come out; what arrives is collected in
 * received. Without root or cupsd the tests are skipped and the hooks return at once.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { findProgram } from '../upkeep/find-program';
import { DataFolder } from '../folder';
import { settingsFrom } from '../settings';
import { Site } from '../site';
import { PrintServer } from './ipp';
import { Printers } from './printers';
import { spoolPage, trayOf } from './spool';

/** Only root can start one. */
const CUPSD = process.getuid?.() === 0 ? findProgram('cupsd') : null;
/**
 * With no slip name the id is empty, which spoolPage and isSlip don't take for a named slip.
 */
const PAGE = (text: string, slip = '') =>
    `<style>@page { size: 58mm 60mm; margin-left: 2mm }</style><div class="slip" id="${slip}">${text}</div>`;

let folder: string;
let cups: ChildProcess;
let address: string;
/**
 * Stands in the queue's DeviceURI, so the device has to listen on this very port whenever it is
 * switched on.
 */
let port: number;
let device: Server | null = null;
/**
 * One entry for each connection that the sender has finished, not for each chunk of data.
 */
const received: string[] = [];

/** A receipt printer on the network: it can be switched off. */
async function switchOn(): Promise<void> {
    device = createServer(socket => {
        const parts: Buffer[] = [];
        socket.on('data', part => parts.push(part));
        // Latin-1 turns each byte into one character, so binary data can be compared as a string.
        socket.on('end', () => received.push(Buffer.concat(parts).toString('latin1')));
    });
    await new Promise<void>(done => device!.listen(port, '127.0.0.1', done));
}

async function freePort(): Promise<number> {
    const server = createServer();
    // Port 0 lets the system pick a free one; it is closed again so that another server can take
    // it.
    await new Promise<void>(done => server.listen(0, '127.0.0.1', done));
    const { port } = server.address() as AddressInfo;
    await new Promise(done => server.close(done));
    return port;
}

async function startCups(): Promise<void> {
    const path = (...names: string[]) => join(folder, ...names);
    // In the foreground (-f) the child is cupsd itself, so kill and the exit event concern the
    // server and not a launcher.
    cups = spawn(CUPSD!, ['-f', '-c', path('cupsd.conf'), '-s', path('cups-files.conf')], { stdio: 'ignore' });
    const server = new PrintServer(address);
    // waitFor tries again only after a rejection: this waits until the server answers, whatever it
    // says about the queue.
    await vi.waitFor(() => server.knows('Kitchen'), { timeout: 20_000 });
}

beforeAll(async () => {
    if (!CUPSD) return;
    folder = mkdtempSync(join(tmpdir(), 'zentabo-cups-'));
    const path = (...names: string[]) => join(folder, ...names);
    for (const name of ['spool', 'cache', 'state', 'tmp']) mkdirSync(path(name), { mode: 0o777 });
    port = await freePort();
    address = `127.0.0.1:${await freePort()}`;
    const open = '<Location />\nAllow all\n</Location>\n<Policy default>\n<Limit All>\nAllow all\n</Limit>\n</Policy>';
    writeFileSync(path('cupsd.conf'), `Listen ${address}\nBrowsing No\nJobRetryInterval 1\n${open}\n`);
    // The empty name gives the folder itself as ServerRoot, which is where cupsd looks for
    // printers.conf.
    const places = { ServerRoot: '', RequestRoot: 'spool', TempDir: 'tmp', CacheDir: 'cache', StateDir: 'state' };
    const lines = Object.entries(places).map(([name, value]) => `${name} ${path(value)}`);
    const logs = ['AccessLog', 'ErrorLog', 'PageLog'].map(name => `${name} ${path(name)}`);
    writeFileSync(path('cups-files.conf'), [...lines, ...logs, ''].join('\n'));
    const queue = ['<Printer Kitchen>', `DeviceURI socket://127.0.0.1:${port}`, 'State Idle', 'Accepting Yes'];
    // With retry-job a page for a switched-off device stays in the queue and is tried again. The
    // file has to be there before cupsd starts, as it reads its queues then.
    writeFileSync(path('printers.conf'), [...queue, 'ErrorPolicy retry-job', '</Printer>', ''].join('\n'));
    await startCups();
});

afterAll(async () => {
    if (!CUPSD) return;
    cups.kill();
    // The folder may go only when cupsd has ended, as it keeps its spool and logs there.
    await new Promise(done => cups.once('exit', done));
    rmSync(folder, { recursive: true, force: true });
});

let site: Site;
let dataDir: string;
beforeEach(() => {
    if (!CUPSD) return;
    dataDir = mkdtempSync(join(tmpdir(), 'zentabo-printers-'));
    site = new Site(settingsFrom({}), new DataFolder(dataDir));
    site.printers = new Printers(site.folder, address);
    // Emptied in place, because the listener of switchOn and the tests share this one array.
    received.length = 0;
});
afterEach(async () => {
    if (!CUPSD) return;
    // Closing stops the retry timer and waits for trays being emptied, so nobody reads the data
    // folder while it is removed.
    await site.printers!.close();
    device?.close();
    device = null;
    rmSync(dataDir, { recursive: true, force: true });
});

/**
 * Counts jobs only: the .html page stays in the tray after printing, so that a repeated slip is
 * recognised.
 */
const waiting = (tray: string) =>
    readdirSync(site.folder.path('spool', trayOf(tray))).filter(name => name.endsWith('.job'));

it.skipIf(!CUPSD)('prints a slip once the printer is switched on, and opens the drawer', async () => {
    spoolPage(site, '1-Kitchen', 'TABLET', PAGE('2 x Croquetas', 'a1'), { printer: 'Kitchen' });
    // spoolPage has already started to empty the tray; this call queues behind that one. "Printed"
    // means that CUPS has taken the page, although the device is still off.
    expect(await site.printers!.empty('1-Kitchen')).toBe('printed');
    expect(waiting('1-Kitchen')).toEqual([]);
    expect(await site.printers!.openDrawer('Kitchen')).toBe('printed');
    expect(received).toEqual([]);
    const server = new PrintServer(address);
    await vi.waitFor(async () => expect(await server.delay('Kitchen')).toBeGreaterThan(1), { timeout: 10_000 });
    await switchOn();
    await vi.waitFor(() => expect(received).toHaveLength(2), { timeout: 60_000 });
    await vi.waitFor(async () => expect(await server.delay('Kitchen')).toBe(0), { timeout: 10_000 });
    // 58 mm are 58 × 72 / 25.4 = 164.4 points, so the width may be rounded to 164 or 165.
    expect(received[0]).toMatch(/^%PDF.*MediaBox \[0 0 16[45]/s);
    // An empty second page would be cut off and fall into the soup.
    expect(received[0]).toMatch(/\/Count 1\b/);
    // The same five bytes as DRAWER, 25 being \x19 and 250 \xfa: the raw type gets them through
    // CUPS unchanged.
    expect(received[1]).toBe('\x1bp\0\x19\xfa');
});

it.skipIf(!CUPSD)('keeps a slip for a printer that the print server does not know, and says so', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    spoolPage(site, '1-Bar', 'TABLET', PAGE('1 x Caña', 'a2'), { printer: 'Bar' });
    expect(await site.printers!.empty('1-Bar')).toBe('unknown');
    // Printed directly, this page is lost when refused, so the tray still holds just the one slip.
    expect(await site.printers!.print('Bar', PAGE('Total 2,00'))).toBe('unknown');
    expect(waiting('1-Bar')).toHaveLength(1);
    expect(await site.printers!.unknown(['Bar', 'Kitchen'])).toEqual(['Bar']);
});

it.skipIf(!CUPSD)('prints what waits for a printer on the one that has replaced it', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    await switchOn();
    spoolPage(site, '1-Old', 'TABLET', PAGE('1 x Tarta', 'a4'), { printer: 'Old' });
    expect(await site.printers!.empty('1-Old')).toBe('unknown');
    expect(await site.printers!.move('1-Old', '1-Kitchen', 'Kitchen')).toBe('printed');
    expect([...waiting('1-Old'), ...waiting('1-Kitchen')]).toEqual([]);
    await vi.waitFor(() => expect(received).toHaveLength(1), { timeout: 60_000 });
    // The device that made it sends it once more.
    expect(spoolPage(site, '1-Kitchen', 'TABLET', PAGE('1 x Tarta', 'a4'), { printer: 'Kitchen' })).toBe(0);
});

it.skipIf(!CUPSD)('keeps a slip while the print server is away, and prints it by itself afterwards', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    await switchOn();
    cups.kill();
    await new Promise(done => cups.once('exit', done));
    spoolPage(site, '1-Kitchen', 'TABLET', PAGE('1 x Gilda', 'a3'), { printer: 'Kitchen' });
    expect(await site.printers!.empty('1-Kitchen')).toBe('unreachable');
    // Even an empty list makes it ask for one name, so null tells a silent server from one that
    // lacks no queue.
    expect(await site.printers!.unknown([])).toBeNull();
    await startCups();
    // Nobody calls empty again: the timer in Printers finds the job within its five seconds and
    // hands it over.
    await vi.waitFor(() => expect(received).toHaveLength(1), { timeout: 60_000 });
    expect(waiting('1-Kitchen')).toEqual([]);
});
