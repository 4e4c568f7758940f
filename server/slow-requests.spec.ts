import type { ChangeRecord } from '@wire/records';
import { randomBytes } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { childServer, type Child } from './testing/child';
import { type Follower, insert, openVenue, sitDown, update } from './testing/venue';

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
    server?.process.kill('SIGKILL');
    await rm(dataDir, { recursive: true, force: true });
});

const many = <T>(length: number, one: (at: number) => T): T[] => Array.from({ length }, (_, at) => one(at));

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
    [
        '2,000 options of a venue',
        () => bar.owner,
        () => many(2000, at => insert('PLACEOPT', { place: bar.place, opkey: `x${at}`, value: '1' })),
        1503,
    ],
];

it.each(changes)('%s keep nobody waiting', async (_name, who, made, refused) => {
    await heard(() => who().sync(...made()));
    expect(who().last.errorcode).toBe(0);
    expect(who().last.refused ?? []).toHaveLength(refused);
});

/** The page of a receipt, which anybody may have drawn. */
const receipt = (page: string) => () =>
    server.device('BROWSER-receipt').fetch('printer/service/export.php', { width: 80, height: 200 }, page);

/** Pages, and whether what is drawn of them holds more than their words. */
const pages: [string, () => Promise<string>][] = [
    [
        'a page that names a large photo 4,000 times',
        async () => {
            const b64 = Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), randomBytes(1_000_000)]).toString(
                'base64',
            );
            const { objid } = bar.owner.all('USER')[0];
            await bar.owner.sync(update('USER', objid, { photo: { b64 } }));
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
    let answer!: Response;
    await heard(async () => (answer = await receipt(page)()));
    expect(answer.headers.get('content-type')).toBe('application/pdf');
    expect(performance.now() - began).toBeLessThan(10_000);
});

/** Does something while a second client asks on, which always has to be answered soon. */
async function heard(work: () => Promise<unknown>): Promise<void> {
    let isOpen = true;
    const done = work().finally(() => (isOpen = false));
    let longest = 0;
    while (isOpen) {
        const asked = performance.now();
        await bar.waiter.device.ask('base/online.php');
        longest = Math.max(longest, performance.now() - asked);
    }
    await done;
    if (process.env['LOUD']) console.log(Math.round(longest));
    expect(longest).toBeLessThan(1000);
}
