/*
 * Sends a server requests that are costly to handle and checks that it goes on answering others
 * meanwhile. The server runs as a process of its own, so its work does not block the clock of the
 * test, and its memory and waiting times can be read from /proc, which ties these tests to Linux.
 * Nearly all of them pass their work to `heard`, which keeps asking as the waiter until the work
 * is done and fails if one answer took a second or more.
 */
import type { ChangeRecord } from '@wire/records';
import { strToU8, zipSync } from 'fflate';
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { childServer, type Child } from '../testing/child';
import { type Follower, insert, openVenue, sitDown, update } from '../testing/venue';

let dataDir: string;
let server: Child;
let bar: Awaited<ReturnType<typeof openVenue>>;
let guest: Follower;

beforeAll(async () => {
    dataDir = await mkdtemp(join(tmpdir(), 'zentabo-slow-'));
    server = await (await childServer())(dataDir);
    bar = await openVenue(server as never);
    guest = await sitDown(server as never, bar.tables[0]);
});
afterAll(async () => {
    // The `?.` lets the folder be removed even when the server never started.
    server?.process.kill('SIGKILL');
    await rm(dataDir, { recursive: true, force: true });
});

const many = <T>(length: number, one: (at: number) => T): T[] => Array.from({ length }, (_, at) => one(at));

/** A small picture, another one each time. */
const picture = (at: number): string => Buffer.from(`\x89PNG\r\n\x1a\n${at}`, 'latin1').toString('base64');

/** Stands for lists within each other, more than a client could write. */
const DEEP = 'deep';

const table = (number: string) => insert('QRCODE', { place: bar.place, number, status: 'AC' });

/** The changes of one request, and how many of them are refused. */
const changes: [string, () => Follower, () => ChangeRecord[], number][] = [
    [
        'two tables after whose number no other comes',
        () => bar.owner,
        () => many(2, () => table('9007199254740992')),
        2,
    ],
    ['1,000 tables with one number', () => bar.owner, () => many(1000, () => table('1')), 0],
    [
        'a weight of 200,000 digits',
        () => guest,
        () => [insert('TICKETPRODUCT', { weight: `${'1'.repeat(200_000)}x` })],
        1,
    ],
    [
        '4,000 options in one category',
        () => bar.owner,
        () => {
            // The options point to the category by its `relation`, as both are new in the same
            // request. The category comes first in the list, and so does the ticket in the case of
            // the 2,000 units.
            const category = insert('CATEGORY', { product: bar.product, name: 'Extras' });
            const option = (at: number) => insert('PRODUCTOPT', { name: `${at}` }, { category: category.relation });
            return [category, ...many(4000, option)];
        },
        0,
    ],
    [
        '2,000 units on one order',
        () => bar.waiter,
        () => {
            const ticket = insert('TICKET', { place: bar.place, status: 'AC' });
            const unit = () =>
                insert('TICKETPRODUCT', { product: bar.product, status: 'AC' }, { ticket: ticket.relation });
            return [ticket, ...many(2000, unit)];
        },
        0,
    ],
    ['10,000 addresses', () => bar.owner, () => many(10_000, () => insert('ADDRESS', {})), 0],
    [
        '2,000 options of a venue',
        () => bar.owner,
        () => many(2000, at => insert('PLACEOPT', { place: bar.place, opkey: `x${at}`, value: '1' })),
        1503,
    ],
    [
        '1,000 products with a photo each',
        () => bar.owner,
        () =>
            many(1000, at =>
                insert('PRODUCT', { place: bar.place, name: `${at}`, status: 'AC', photo: { b64: picture(at) } }),
            ),
        0,
    ],
    [
        'a setting of 30 MB for each device',
        () => bar.owner,
        () => [insert('PLACEOPT', { place: bar.place, opkey: 'optionViewTheme', value: '|'.repeat(30_000_000) })],
        1,
    ],
    [
        'a photo whose address has 30 million parts',
        () => bar.owner,
        () => [insert('PRODUCT', { place: bar.place, name: 'x', photo: { url: '/'.repeat(30_000_000) } })],
        0,
    ],
    [
        'a name of a million lists within each other',
        () => bar.owner,
        () => [insert('PRODUCT', { place: bar.place, name: DEEP })],
        1,
    ],
    [
        'a name of 600,000 lists beside each other',
        () => bar.owner,
        () => [insert('PRODUCT', { place: bar.place, name: Array(600_000).fill([]) })],
        1,
    ],
];

it.each(changes)('%s keep nobody waiting', async (_name, who, made, refused) => {
    // The table above is built before `beforeAll` has run, when `bar` and `guest` are still
    // undefined. That is why it holds functions, which are called only here.
    const { device, target } = who();
    // Puts a million opening and closing brackets in place of the quoted word. `JSON.stringify`
    // could not write such nesting itself, as it would run out of stack. The text is finished
    // before `heard` starts, so making it is not measured.
    const text = JSON.stringify(made()).replace(`"${DEEP}"`, '['.repeat(1e6) + ']'.repeat(1e6));
    const answer = await heard(() => device.ask('model/synchronize.php', { timestamp: 0, ...target }, text));
    expect(answer.errorcode).toBe(0);
    // Refusals count per change and leave the request itself a success: of the 2,000 options of a
    // venue 1,503 are refused and 497 are not, with error code 0. An answer without a list counts
    // as none.
    expect(answer.refused ?? []).toHaveLength(refused);
});

it('a catalogue of 9,000 products, each with a photo, keeps nobody waiting', async () => {
    // Pictures go to the first 500 and are numbered from 10,000, so that none has the same bytes
    // as those of the 1,000 products above, which use 0 to 999.
    const products = many(9000, at => ({ name: `${at}`, photo: at < 500 ? picture(10_000 + at) : null }));
    const file = zipSync({ 'catalog.json': strToU8(JSON.stringify([{ name: 'Todo', products }])) });
    const body = { uuidv4: 'x', index: 0, total: 1, base64: Buffer.from(file).toString('base64') };
    await heard(async () => {
        const { errorcode } = await bar.owner.device.ask('catalog/import.php', { place: bar.place }, body);
        expect(errorcode).toBe(0);
    });
});

/** The page of a receipt, which anybody may have drawn. */
const receipt = (page: string) => () =>
    server.device('BROWSER-receipt').fetch('printer/service/export.php', { width: 80, height: 200 }, page);

/** Pages, and whether what is drawn of them holds more than their words. */
const pages: [string, () => Promise<string>][] = [
    [
        'a page that names a large photo 4,000 times',
        async () => {
            // 'latin1' keeps \x89 a single byte; as UTF-8 it would become two and spoil the PNG
            // signature. Random bytes behind it make the file large even when compressed.
            const b64 = Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), randomBytes(1_000_000)]).toString(
                'base64',
            );
            const { objid } = bar.owner.all('USER')[0];
            await bar.owner.sync(update('USER', objid, { photo: { b64 } }));
            // The name of the stored file is known only from the row that comes back after the
            // sync.
            const photo = String(bar.owner.rows.get(`USER${objid}`)!.photo);
            expect(photo).toMatch(/png$/);
            return `<img src="/upload/${photo}">`.repeat(4000);
        },
    ],
    [
        'a page that takes all memory',
        async () => '<div style="filter:blur(9px);height:5000mm;width:500mm">x</div>'.repeat(20),
    ],
];

it.each(pages)('%s keeps nobody waiting, and is drawn or given up soon', async (_name, made) => {
    const page = await made();
    const began = performance.now();
    // A PDF is expected in either case, whether the page was drawn or given up.
    const answer = await heard(receipt(page));
    expect(answer.headers.get('content-type')).toBe('application/pdf');
    expect(performance.now() - began).toBeLessThan(10_000);
});

/** What the server has in memory, in megabytes. */
async function memory(): Promise<number> {
    const status = await readFile(`/proc/${server.process.pid}/status`, 'utf8');
    // The kernel gives this in kB, so 204,800 become 200. Anonymous memory leaves out mapped
    // files, which would blur the comparison.
    return Number(/RssAnon:\s+(\d+)/.exec(status)![1]) / 1024;
}

/** Connections that never end, each with what is sent on it. */
const endless: [string, () => Promise<string>][] = [
    [
        'bodies that never end',
        async () =>
            `POST /zbo-server/login/login.php HTTP/1.1\r\nhost: x\r\ncontent-length: 4000000\r\n\r\n${' '.repeat(3_900_000)}`,
    ],
    [
        'readers of a large menu who take nothing of it',
        async () => {
            const b64 = Buffer.concat([Buffer.from('%PDF-1.7'), randomBytes(9_000_000)]).toString('base64');
            const link = insert('PLACELINK', { place: bar.place, link: 'menu', url: null, b64 });
            await bar.owner.sync(link);
            // The request is written by hand on a bare socket, so only the path of the address is
            // needed.
            const { pathname } = new URL(String(bar.owner.rows.get(`PLACELINK${bar.owner.idOf(link)}`)!.url));
            return `GET ${pathname} HTTP/1.1\r\nhost: x\r\n\r\n`;
        },
    ],
];

it.each(endless)('%s take next to no memory', async (_name, made) => {
    const text = await made();
    const { port, hostname } = new URL(server.url);
    const before = await memory();
    // The server may drop these lines, and a socket error that nobody listens to would end the
    // test run.
    const lines = many(60, () => connect(Number(port), hostname).on('error', () => null));
    for (const line of lines) {
        // A paused socket takes nothing in, so an answer soon fills the buffers and the rest is
        // left to the server. Sixty bodies of 3.9 MB would come to 234 MB if held in memory, and
        // sixty menus of 9 MB to 540; the limit below is 60.
        line.pause();
        line.write(text);
    }
    await pause(1000);
    await heard(() => pause(500));
    if (process.env['LOUD']) console.log(_name, before, await memory());
    expect((await memory()) - before).toBeLessThan(60);
    for (const line of lines) line.destroy();
});

/** How long this test and the server have waited for other programs of the machine, in milliseconds. */
function delayed(): number {
    // The second number in `schedstat` is the time a thread was ready to run but had no processor,
    // in nanoseconds. It is read for the main thread of the server and for the thread of this
    // test.
    const { pid } = server.process;
    const files = [`/proc/${pid}/task/${pid}/schedstat`, '/proc/thread-self/schedstat'];
    return files.reduce((sum, file) => sum + Number(readFileSync(file, 'utf8').split(' ')[1]) / 1e6, 0);
}

/** Does something while a second client asks on, which always has to be answered soon. */
async function heard<T>(work: () => Promise<T>): Promise<T> {
    let isOpen = true;
    // Started but not awaited, so the loop below runs beside it. The flag falls on failure too, or
    // the loop would never end.
    const done = work().finally(() => (isOpen = false));
    let longest = 0;
    while (isOpen) {
        // Taking the delay off both readings leaves only its growth to be subtracted: 1,300 ms
        // passed, of which 400 were spent waiting for a processor, count as 900. A busy machine
        // thus does not fail the test.
        const asked = performance.now() - delayed();
        await bar.waiter.device.ask('base/online.php');
        longest = Math.max(longest, performance.now() - delayed() - asked);
    }
    if (process.env['LOUD']) console.log(Math.round(longest));
    // Checked before the result is handed on, so a slow answer fails the test even when the work
    // itself went well.
    expect(longest).toBeLessThan(1000);
    return done;
}
