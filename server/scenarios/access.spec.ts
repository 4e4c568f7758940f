import type { UpdateRow } from '@wire/records';
import { TABLES, TABLE_NAMES } from '@wire/tables';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openDemo, type DemoBar } from '../testing/demo';
import { mailTo } from '../testing/mails';
import { Follower, insert, sitDown, update } from '../testing/venue';

const CALLERS = ['owner', 'waiter', 'former', 'rival', 'guest', 'neighbour', 'customer', 'stranger', 'diner'] as const;
type Who = (typeof CALLERS)[number];

let bar: DemoBar;
let callers: Record<Who, Follower>;
let link: UpdateRow;

const addressOf = (name: string) => `${name}@zentabo.example`;

async function activate(name: string): Promise<void> {
    await fetch((await mailTo(bar.server.dataDir, addressOf(name))).link, { redirect: 'manual' });
}

async function register(name: string, access = 'LOGIN', isActive = true): Promise<Follower> {
    const device = bar.server.device(`BROWSER-${name}`);
    const account = { username: addressOf(name), password: 'abc' };
    device.session = (await device.ask('login/register.php', {}, account)).session;
    if (isActive) await activate(name);
    const follower = await new Follower(device, {}, access).connect();
    await follower.sync();
    return follower;
}

/** Somebody who owns another venue. */
async function openRival(): Promise<Follower> {
    const rival = await register('rival');
    const venue = insert('PLACE', { name: 'Rival', status: 'AC' });
    await rival.sync(venue);
    rival.target = { place: rival.idOf(venue) };
    await rival.sync();
    return rival;
}

/** A guest of that other venue. */
async function seatDiner(rival: Follower): Promise<Follower> {
    const table = insert('QRCODE', { ...rival.target, status: 'PA', number: '1', authorization: null });
    await rival.sync(table);
    return sitDown(bar.server, rival.rows.get(`QRCODE${rival.idOf(table)}`)!);
}

/** Somebody who has worked here, and now says to be a customer in order to see the tickets of that time. */
async function dismiss(): Promise<Follower> {
    const { owner, place } = bar;
    const former = await register('former');
    const email = 'former@zentabo.example';
    const known = insert('USER', { email });
    const member = insert('STAFF', { place, email, status: 'AC' }, { user: known.relation });
    await owner.sync(known, member);
    former.target = { place };
    await former.sync(insert('TICKET', { place, status: 'AC', series: 'S1', price: '5.00' }));
    expect(former.last).toMatchObject({ errorcode: 0 });
    await owner.sync(update('STAFF', owner.idOf(member), { status: 'DE' }));
    former.target = {};
    await former.device.ask('model/synchronize.php', { access: 'DEVRY', timestamp: 0 }, []);
    return former;
}

beforeAll(async () => {
    bar = await openDemo();
    const { owner, waiter, place } = bar;
    const b64 = Buffer.from('-----BEGIN PRIVATE KEY-----\nabc').toString('base64');
    const certificate = insert('PLACELINK', { place, link: 'pemcert', url: null, b64 });
    await owner.sync(certificate);
    link = owner.rows.get(`PLACELINK${owner.idOf(certificate)}`)!;
    const rival = await openRival();
    callers = {
        owner,
        waiter,
        former: await dismiss(),
        rival,
        guest: await bar.guestAt(4),
        neighbour: await bar.guestAt(3),
        customer: await register('customer', 'DEVRY'),
        stranger: await register('stranger'),
        diner: await seatDiner(rival),
    };
});
afterAll(() => bar.server.close());

const here = (): Record<string, string> => ({ place: bar.place });
const span = { dateini: 0, dateend: 1e10, ini: '2000-01-01 00:00:00', end: '2999-01-01 00:00:00' };
const first = (table: UpdateRow['table']): string => bar.owner.all(table).find(row => row.place === bar.place)!.objid;

const isHere = (row: UpdateRow): boolean =>
    (row.table === 'PLACE' ? row.objid : (row.place ?? bar.place)) === bar.place;
/** The error code that each caller gets, in the order of `CALLERS`. */
const requests: [string, number[], () => Record<string, string | number>, (() => unknown)?][] = [
    ['model/synchronize.php', [0, 0, 2, 2, 0, 0, 0, 2, 2], () => ({ timestamp: 0, ...here() }), () => []],
    [
        'model/synchronize.php',
        [2, 2, 2, 2, 0, 2, 2, 2, 2],
        () => ({ timestamp: 0, table: bar.table(4).objid }),
        () => [],
    ],
    ['device/getticket.php', [0, 0, 2, 2, 0, 0, 0, 2, 2], () => ({ serial: '1', ...here() })],
    ['device/prvticket.php', [0, 0, 2, 2, 0, 0, 0, 2, 2], () => ({ serial: '1', ...here() })],
    ['place/ticketlst.php', [0, 0, 2, 2, 2, 2, 2, 2, 2], () => ({ ...here(), ...span })],
    ['place/ticketnfo.php', [0, 0, 2, 2, 2, 2, 2, 2, 2], () => ({}), () => [first('TICKET')]],
    ['place/productlst.php', [0, 2, 2, 2, 2, 2, 2, 2, 2], () => ({ ...here(), ...span })],
    ['place/productnfo.php', [0, 2, 2, 2, 2, 2, 2, 2, 2], () => span, () => [first('PRODUCT')]],
    ['place/ticketlog.php', [0, 2, 2, 2, 2, 2, 2, 2, 2], () => ({ ...here(), ...span })],
    ['place/qrcodes.php', [0, 2, 2, 2, 2, 2, 2, 2, 2], here],
    ['place/latelst.php', [0, 2, 2, 2, 2, 2, 2, 2, 2], here],
    ['catalog/import.php', [5, 2, 2, 2, 2, 2, 2, 2, 2], here, () => ({})],
    ['printer/client/check.php', [0, 0, 2, 2, 0, 0, 0, 2, 2], () => ({ rasppi: first('RASPPI') })],
    [
        'printer/service/doprint.php',
        [0, 0, 2, 2, 2, 2, 2, 2, 2],
        () => ({ ...here(), printer: 'barra' }),
        () => '<p>Total</p>',
    ],
    ['taxes/audit-sii.php', [0, 0, 2, 2, 2, 2, 2, 2, 2], () => ({ audit: first('AUDIT') })],
    ['taxes/audit-bai.php', [0, 0, 2, 2, 2, 2, 2, 2, 2], () => ({ audit: first('AUDIT') })],
    ['taxes/readcert.php', [12, 3, 3, 3, 2, 2, 3, 3, 2], () => ({ pemfile: String(link.url).split('/').pop()! })],
    ['common/download.php', [0, 0, 2, 2, 2, 2, 2, 2, 2], () => ({ url: String(link.url) })],
    ['paypal/checkout.php', [2, 2, 2, 2, 0, 2, 2, 2, 2], () => ({ action: 'TICKET', tickets: bar.orderAt(4).objid })],
];

it.each(requests)('%s answers %j', async (path, codes, query, body) => {
    const found = CALLERS.map(async who => (await callers[who].device.ask(path, query(), body?.())).errorcode);
    expect(await Promise.all(found)).toEqual(codes);
});

it('shows no row to those who have nothing to do with the venue, and to its visitors no secret', async () => {
    const { owner, table } = bar;
    const closed = ['ACCOUNTINVOICE', 'AUDIT', 'AUDITINFO', 'CASHCHANGE', 'PAYACCOUNT', 'PAYPAL', 'STAFF', 'USER'];
    for (const who of ['former', 'rival', 'stranger', 'diner', 'guest', 'neighbour', 'customer'] as const) {
        const { device } = callers[who];
        const rows: UpdateRow[] =
            (await device.ask('model/synchronize.php', { timestamp: 0, ...here() }, [])).updates ?? [];
        for (const name of TABLE_NAMES) {
            const known = owner.all(name).filter(isHere);
            for (const { objid } of known.slice(-8)) {
                const { info } = await device.ask('model/objidrequest.php', { table: name, objid });
                const isOwn = info?.id === device.session || info?.email === `${who}@zentabo.example`;
                if (info && !isOwn) rows.push(info);
            }
        }
        const isVisitor = ['guest', 'neighbour', 'customer'].includes(who);
        if (!isVisitor) expect(rows, who).toEqual([]);
        else expect(rows.length).toBeGreaterThan(100);
        expect(rows.filter(row => closed.includes(row.table))).toEqual([]);
        const text = JSON.stringify(rows);
        const seated = { guest: table(4).objid, neighbour: table(3).objid }[who as 'guest'];
        for (const { objid, authorization } of owner.all('QRCODE')) {
            expect(text).not.toContain(authorization);
            // The picture of a code is found by this.
            if (objid !== seated) expect(text).not.toContain(objid);
        }
        expect(text).not.toContain('.pem');
        for (const other of CALLERS) if (other !== who) expect(text).not.toContain(callers[other].device.session);
    }
});

/** The tables in which a caller can change what others have written, and those to which the caller can add a row. */
const TILL = 'ACCOUNTINVOICE ASKWAITER CASHCHANGE INVOICEBUSINESS';
const writes: [Who, string, string][] = [
    [
        'waiter',
        // What a closing, a movement of cash or a settlement says is written once.
        'ASKWAITER INVOICEBUSINESS TICKET TICKETEXTRA TICKETINVOICE TICKETOFFER TICKETPRODUCT',
        `${TILL} ADDRESS AUDIT AUDITINFO TICKET TICKETCHANGE TICKETEXTRA TICKETINVOICE TICKETOFFER TICKETOPTION TICKETPRODUCT`,
    ],
    ['former', '', 'ADDRESS'],
    ['rival', '', 'ADDRESS'],
    ['guest', '', 'INVOICEBUSINESS'],
    ['customer', '', 'ADDRESS'],
    ['stranger', '', 'ADDRESS'],
];

it.each(writes)('lets the %s change %j and add to %j', async (who, changes, additions) => {
    const { owner } = bar;
    const [changed, added] = [new Set<string>(), new Set<string>()];
    for (const name of TABLE_NAMES.filter(name => !TABLES[name].serverOnly)) {
        const row = owner
            .all(name)
            .find(row => isHere(row) && row.status !== 'DE' && row.email !== `${who}@zentabo.example`);
        if (!row) continue;
        const values: Record<string, unknown> = { status: 'DE' };
        for (const [field, { type }] of Object.entries(TABLES[name].fields)) {
            if (type === 'ref') values[field] = row[field];
            else if (field !== 'status')
                values[field] = type === 'int' || type === 'dec' ? 77 : type === 'text' ? 'x' : null;
        }
        const read = async () => {
            const { info } = await owner.device.ask('model/objidrequest.php', { table: name, objid: row.objid });
            return Object.keys(TABLES[name].fields).map(field => info[field]);
        };
        const before = await read();
        await callers[who].sync(update(name, row.objid, values));
        if (JSON.stringify(await read()) !== JSON.stringify(before)) changed.add(name);
        await owner.sync(update(name, row.objid, row));
        await callers[who].sync(insert(name, values));
        if (!callers[who].last.refused) added.add(name);
    }
    expect([...changed].sort()).toEqual(changes.split(' ').filter(Boolean).sort());
    expect([...added].sort()).toEqual(additions.split(' ').filter(Boolean).sort());
});

it('names no session of a guest at another venue, for that would tell its table', async () => {
    const { rival, guest } = callers;
    const session = guest.all('SESSION').find(({ id }) => id)!.objid;
    const look = insert('CASHCHANGE', { place: rival.target.place, session, amount: 1 });
    await rival.sync(look);
    expect(rival.last.refused).toEqual([look.relation]);
});

it('shows a waiter who names the session of a stranger on an order nothing of it', async () => {
    const { waiter, place } = bar;
    const { objid: session } = callers.stranger.all('SESSION').find(({ id }) => id)!;
    const sale = insert('TICKET', { place, session, status: 'AC' });
    await waiter.sync(sale);
    expect(waiter.last.refused).toEqual([sale.relation]);
});

it('lets a waiter open the bar, but not turn that switch into another', async () => {
    const { objid } = bar.owner.all('PLACEOPT').find(row => row.place === bar.place && row.opkey === 'barIsOpen')!;
    await bar.waiter.sync(update('PLACEOPT', objid, { opkey: 'optionTaxRate', value: '0' }));
    expect(bar.waiter.rows.get(`PLACEOPT${objid}`)).toMatchObject({ opkey: 'barIsOpen', value: '0' });
});

it('takes an order for delivery once the venue allows that, and the customer has shown that the address is theirs', async () => {
    const customer = await register('newcomer', 'DEVRY', false);
    customer.target = here();
    const order = () => insert('TICKET', { ...here(), status: 'PR' });
    const isRefused = async () => {
        const ticket = order();
        await customer.sync(ticket);
        return customer.last.refused?.length === 1;
    };
    const { errorcode } = await callers.customer.device.ask('device/newticket.php', here());
    expect([errorcode, await isRefused()]).toEqual([2, true]);
    await bar.owner.sync(insert('PLACEOPT', { ...here(), opkey: 'optionDelivery', value: '1' }));
    expect(await isRefused()).toBe(true);
    await activate('newcomer');
    await customer.sync(order());
    expect(customer.last).toMatchObject({ errorcode: 0 });
    expect(customer.last.refused).toBeUndefined();
});
