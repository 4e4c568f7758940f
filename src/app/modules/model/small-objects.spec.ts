/*
 * Checks the rules of several small model objects: addresses, waiter requests, sessions, amounts
 * and merged lists. The model tests feed server rows in through Apply, read the resulting objects
 * with Get, and look in data.committed for what would be sent. Each test starts with new
 * surroundings and the same fixed time, so ages are exact and no object passes from one test to
 * the next.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Address } from './address';
import { AskWaiter } from './ask-waiter';
import { DataList } from './base/data-list';
import { priceParts } from './values/price-parts';
import type { QrCode } from './qr-code';
import { Session } from './session';
import { TestSurroundings } from './testing/test-surroundings';
import type { Ticket } from './ticket';
import type { User } from './user';

let data: TestSurroundings;

beforeEach(() => {
    // Only Date is replaced: promises and real timers go on running, which the tests that await a
    // commit or a fetch need.
    vi.useFakeTimers({ now: new Date('2027-01-01T12:00:00Z'), toFake: ['Date'] });
    data = new TestSurroundings();
});

afterEach(() => vi.useRealTimers());

/**
 * Gives the time in the form of a server row, counted back from the fixed clock: ago(30) is
 * 2027-01-01 11:59:30.
 */
const ago = (seconds: number) => new Date(Date.now() - seconds * 1000).toISOString().slice(0, 19).replace('T', ' ');

describe('an address', () => {
    it('is valid once it can be found on a map', () => {
        const address = new Address(null, data);
        address.Data = { formatted: 'Kale Nagusia 1', street: 'Kale Nagusia' };
        expect(address.IsValid).toBe(false);
        address.longitude = -3.7;
        expect(address.IsValid).toBe(true);
        data.Apply({ table: 'ADDRESS', objid: '2', formatted: 'Kale Nagusia 1', latitude: '', longitude: '0' });
        const stored = data.Get<Address>('ADDRESS', '2');
        // Coordinates that come out as 0 do not make a valid address; accuracy and timezone,
        // absent from the row, read as 0 and UTC.
        expect(stored).toMatchObject({ latitude: 0, accuracy: 0, timezone: 'UTC', IsValid: false });
        // Writing back an equal copy of the record must not mark the address for sending.
        stored.Data = { ...stored.Record };
        expect(stored.ToUpdate).toBe(false);
    });
});

describe('a waiter request', () => {
    beforeEach(() => {
        data.Apply(
            { table: 'QRCODE', objid: '4', status: 'AC' },
            { table: 'QRCODE', objid: '5', status: 'AC' },
            { table: 'TICKET', objid: '6', qrcode: '5', status: 'AC' },
            { table: 'SESSION', objid: '7', id: 'guest', qrcode: '5' },
        );
    });

    // Both links are needed: the table's requests are its children, filtered to those whose qrcode
    // is that table.
    function ask(table: QrCode): AskWaiter {
        const request = new AskWaiter(null, data);
        request.qrcode = table;
        request.status = 'AC';
        table.AddChild('requests', request);
        return request;
    }

    it('leaves the table when it is taken back before it was sent, and stays deleted after', async () => {
        const table = data.Get<QrCode>('QRCODE', '4');
        ask(table).status = 'DE';
        expect(table.requests).toEqual([]);

        const sent = ask(table);
        await sent.DoCommit();
        // The row carries the request's _uuid, by which it lands on the local object and gives it
        // the server id 9.
        data.Apply({ table: 'ASKWAITER', objid: '9', _uuid: sent._uuid, status: 'AC', qrcode: '4' });
        sent.status = 'DE';
        // DE is final, so this second change is ignored. The request stays in the table's list,
        // and the next commit sends the deletion as an update.
        sent.status = 'AC';
        expect(sent.status).toBe('DE');
        expect(table.requests).toEqual([sent]);
        await sent.DoCommit();
        expect(data.committed.at(-1)!.entrynfo).toMatchObject({ _actn: 'do_update', objid: '9', status: 'DE' });
    });

    it('belongs to the table of its ticket, and to the guests who sit there', () => {
        const request = ask(data.Get<QrCode>('QRCODE', '4'));
        const guest = data.Get<Session>('SESSION', '7');
        // Ticket 6 is at table 5, so the request made at table 4 moves there. The guest's session,
        // also at table 5, takes it in only once the reason is REFUND.
        request.ticket = data.Get<Ticket>('TICKET', '6');
        expect(request.qrcode?.objid).toBe('5');
        expect(request.InSession(guest)).toBe(false);
        request.reason = 'REFUND';
        expect(request.InSession(guest)).toBe(true);
        // Eight hours and one second later the request no longer counts for the guest.
        vi.setSystemTime(Date.now() + 8 * 3600_000 + 1000);
        expect(request.InSession(guest)).toBe(false);
    });
});

describe('a session', () => {
    it('is active for a minute after its last sign, and then asks again from time to time', async () => {
        const fetched = vi.spyOn(data, 'FetchByObjid');
        // The body runs only when a fetch happens, after row below has been set; its sign of life
        // is then one second old, which makes the session active again.
        fetched.mockImplementation(async () => ({ errorcode: 0, info: { ...row, updated: ago(1) } }));
        const row = { table: 'SESSION', objid: '7', status: 'AC', user: '8', created: ago(9000) } as const;
        data.Apply({ ...row, updated: ago(30) });
        const session = data.Get<Session>('SESSION', '7');
        expect(session.IsActive).toBe(true);

        // Seven hours is past the six-hour limit: the session is given up, and reading IsActive
        // must not start a request.
        data.Apply({ ...row, updated: ago(7 * 3600) });
        expect(session.IsActive).toBe(false);
        data.OnRefreshCompleted.next();
        await Promise.resolve();
        expect(fetched).not.toHaveBeenCalled();

        // Two minutes lies between the one-minute and six-hour limits, so the session reads as
        // inactive but asks the server again.
        data.Apply({ ...row, updated: ago(120) });
        let told = 0;
        data.Get<User>('USER', '8').OnRefresh.subscribe(() => told++);
        // The second reading falls within the waiting time of at least 60 seconds, hence the
        // single fetch expected below.
        expect([session.IsActive, session.IsActive]).toEqual([false, false]);
        data.OnRefreshCompleted.next();
        await vi.waitFor(() => expect(session.IsActive).toBe(true));
        data.Tick();
        expect(told).toBe(1);
        expect(fetched).toHaveBeenCalledTimes(1);
    });

    it('takes its row by its identifier, and is never sent', async () => {
        // The identifier serves as the session's _uuid, so the row with id abc fills this object
        // instead of creating another. The user that the row names is not volatile, though the
        // session is.
        const own = new Session(null, data, 'abc');
        data.storage.AddObject(own);
        data.Apply({ table: 'SESSION', objid: '7', id: 'abc', status: 'AC', user: '8' });
        expect(data.Get('SESSION', '7')).toBe(own);
        expect(own.user?.IsVolatile).toBe(false);
        await own.DoCommit();
        expect(data.committed).toEqual([]);
    });
});

// The sign is kept apart from the text, so -2 shows as 2,00 with Neg set. An amount that rounds to
// zero is not negative, and null shows as zero.
it.each([
    [12.5, '12,50', false],
    [0.7 + 0.1, '0,80', false],
    [1.005, '1,01', false],
    [-2, '2,00', true],
    [-0.001, '0,00', false],
    [null, '0,00', false],
])('shows the amount %s as %s', (amount, text, negative) => {
    expect(priceParts(amount)).toMatchObject({ Str: text, Neg: negative });
});

it('keeps the list that a screen shows, and adds new members in their order', () => {
    const shown = ['A', 'B', 'C'];
    // The same array must come back, changed in place: A and B go, C stays, D and E are added.
    // With a comparison, the newcomer F takes its sorted place.
    expect(new DataList(shown).merge(['C', 'D', 'E'])).toBe(shown);
    expect(shown).toEqual(['C', 'D', 'E']);
    expect(new DataList(shown).merge(['F', 'E', 'C'], (a, b) => a.localeCompare(b))).toEqual(['C', 'E', 'F']);
});
