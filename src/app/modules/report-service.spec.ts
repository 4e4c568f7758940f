/*
 * Runs reportService against a scripted server and a TestSurroundings that plays the live data,
 * and checks both what a load asks for and what it hands back. Tests queue answers on DoRequest in
 * the order in which the requests will come, then read the parameters from its recorded calls.
 * Loads of one period build on each other: the timestamp of an earlier answer goes out with the
 * next request, and the rows that come back are merged into the list already held. Several tests
 * also look into the live data afterwards, where loaded rows must not turn up.
 */
import { Injector } from '@angular/core';
import type { UpdateRow } from '@wire/records';
import { Subject } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { downloadService } from './common/download-service';
import { languageService } from './common/language-service';
import { toastService } from './common/toast-service';
import { ServiceRequests } from './data/service-requests';
import { dataService } from './data-service';
import type { PayAccount } from './model/pay-account';
import type { Place } from './model/place';
import { Storage } from './model/base/storage';
import { TestSurroundings } from './model/testing/test-surroundings';
import { reportService } from './report-service';
import { syncService } from './sync-service';

const DoRequest = vi.fn();
let data: TestSurroundings;
let reports: reportService;
const place = (objid: string) => data.Get<Place>('PLACE', objid);
/**
 * A row as the server sends it, with the price as text; the built objects give it as a number.
 * Fields in more come last, so they replace the defaults.
 */
const ticket = (objid: string, more = {}) => ({
    table: 'TICKET',
    objid,
    place: '1',
    status: 'PD',
    price: '3.00',
    ...more,
});
/**
 * Months count from 0, so period(1) runs from midnight on 1 January 2027 to midnight on the 2nd,
 * in local time.
 */
const period = (day: number) => ({ ini: new Date(2027, 0, day), end: new Date(2027, 0, day + 1), steps: [] });
const list = (tickets: object[], timestamp = '5') => ({ errorcode: 0, tickets, timestamp });

beforeEach(() => {
    // A reset also drops queued answers that a test did not use up, which would otherwise be
    // served to the next one.
    DoRequest.mockReset();
    data = new TestSurroundings();
    data.Apply({ table: 'PLACE', objid: '1' }, { table: 'PLACE', objid: '2' });
    Object.assign(data.Clock, { ClockEnable: vi.fn() });
    // Each storage made here is a new one, apart from data.storage, so loaded rows can be built
    // without entering the live data. GetByRef is bound because it is called on data but has to
    // work on the storage.
    Object.assign(data, {
        CreateStorage: () => new Storage(),
        GetByRef: data.storage.GetByRef.bind(data.storage),
    });
    // SortUpdates leaves the rows as they are, so a test decides the order in which they are
    // applied.
    const sync = { DoRequest, OnExpired: new Subject<void>(), SortUpdates: (rows: UpdateRow[]) => rows };
    const injector = Injector.create({
        providers: [
            { provide: reportService, deps: [] },
            { provide: ServiceRequests, deps: [] },
            { provide: dataService, useValue: data },
            { provide: syncService, useValue: sync },
            { provide: toastService, useValue: { ShowAlert: vi.fn() } },
            { provide: languageService, useValue: { tr: (key: string) => key } },
            { provide: downloadService, useValue: {} },
        ],
    });
    reports = injector.get(reportService);
    reports.Period = period(1);
});

it('grows the list of a period with what has changed, and starts anew for another venue', async () => {
    DoRequest.mockResolvedValueOnce(list([ticket('10'), ticket('9')]));
    expect((await reports.LoadIncome(place('1')))?.map(({ objid }) => objid)).toEqual(['9', '10']);
    // Only ticket 9 comes back, with a new price; ticket 10 has to survive from the first answer,
    // which gives 4 and 3.
    DoRequest.mockResolvedValueOnce(list([ticket('9', { price: '4.00' })], '6'));
    expect((await reports.LoadIncome(place('1')))?.map(({ price }) => price)).toEqual([4, 3]);
    expect(DoRequest.mock.calls[1][1]).toMatchObject({ timestamp: '5' });
    DoRequest.mockResolvedValueOnce(list([], '6'));
    expect(await reports.LoadIncome(place('2'))).toEqual([]);
    // The timestamp '6' belongs to the list of venue 1. Sent for venue 2, it would leave out
    // everything older, so the count starts again at 0.
    expect(DoRequest.mock.calls[2][1]).toMatchObject({ place: '2', timestamp: 0 });
    expect(data.Get('TICKET', '9')).toBeNull();
});

it('drops an answer that comes after the period has changed', async () => {
    // The promise below runs its executor at once, so answer is the real resolve function before
    // the load begins, and the test can hold the first request open.
    let answer = (_: unknown) => {};
    DoRequest.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    const late = reports.LoadIncome(place('1'));
    reports.Period = period(2);
    DoRequest.mockResolvedValueOnce(list([ticket('11')], '7'));
    const current = await reports.LoadIncome(place('1'));
    // The old answer arrives when the new period's list is already complete. It must give null to
    // its own caller and must not add ticket 10 to the current list.
    answer(list([ticket('10')]));
    expect(await late).toBeNull();
    expect(current?.map(({ objid }) => objid)).toEqual(['11']);
});

it('asks for a long period in parts, and what changed meanwhile with the next load', async () => {
    // These are 59 days, enough to be split into two requests.
    reports.Period = { ini: new Date(2026, 0, 1), end: new Date(2026, 2, 1), steps: [] };
    DoRequest.mockResolvedValueOnce(list([ticket('9')], '5')).mockResolvedValueOnce(list([ticket('10')], '8'));
    expect((await reports.LoadIncome(place('1')))?.map(({ objid }) => objid)).toEqual(['9', '10']);
    const [[, first], [, second]] = DoRequest.mock.calls;
    // The second part begins exactly where the first ends, so no ticket falls between them, and it
    // ends with the period. The parameters are in seconds, hence the division by 1000.
    expect([first.dateend, second.dateend]).toEqual([second.dateini, new Date(2026, 2, 1).getTime() / 1000]);
    DoRequest.mockResolvedValueOnce(list([ticket('9', { price: '4.00' })], '9'));
    expect((await reports.LoadIncome(place('1')))?.map(({ price }) => price)).toEqual([4, 3]);
    // The next load covers the whole period in one request and sends '5' from the first part, not
    // '8' from the second. With '8', a change to the first part made between the two answers would
    // be missed.
    expect(DoRequest.mock.calls[2][1]).toMatchObject({
        timestamp: '5',
        dateini: first.dateini,
        dateend: second.dateend,
    });
});

it('takes units back that were returned since, and says when nothing could be loaded', async () => {
    const unit = (objid: string) => ({ objid, inoffer: false, charge: 2 });
    const sold = (objid: string, ...items: string[]) => ({ objid, name: objid, price: 2, items: items.map(unit) });
    const answer = { errorcode: 0, products: [sold('1', '10', '11'), sold('2', '12')], unsold: [], timestamp: '5' };
    DoRequest.mockResolvedValueOnce(answer);
    await reports.LoadProducts(place('1'));
    // A failed load gives null but must leave the held list intact, since the next answer is
    // merged into it.
    DoRequest.mockRejectedValueOnce({ status: 0 });
    expect(await reports.LoadProducts(place('1'))).toBeNull();
    // Product 1 had units 10 and 11, loses 11 and gains 13. Product 2 loses its only unit, 12, and
    // drops out of the list. Unit 99 was not in it and changes nothing.
    DoRequest.mockResolvedValueOnce({ ...answer, products: [sold('1', '13')], unsold: ['11', '12', '99'] });
    expect(await reports.LoadProducts(place('1'))).toEqual([sold('1', '10', '13')]);
});

it('adds up the sales of a long period from its parts', async () => {
    reports.Period = { ini: new Date(2026, 0, 1), end: new Date(2026, 2, 1), steps: [] };
    const sold = (...items: string[]) => {
        return {
            objid: '1',
            name: 'Caña',
            price: 2,
            items: items.map(objid => ({ objid, inoffer: false, charge: 2 })),
        };
    };
    const answer = (timestamp: string, ...items: string[]) => {
        return { errorcode: 0, products: [sold(...items)], unsold: [], timestamp };
    };
    DoRequest.mockResolvedValueOnce(answer('5', '10')).mockResolvedValueOnce(answer('8', '11', '12'));
    expect(await reports.LoadProducts(place('1'))).toEqual([sold('10', '11', '12')]);
    // Unit 12 is reported a second time and must not be counted twice, so the total stays at three
    // units.
    DoRequest.mockResolvedValueOnce(answer('9', '12'));
    expect(await reports.LoadProducts(place('1'))).toEqual([sold('10', '11', '12')]);
    expect(DoRequest.mock.calls.map(([, { timestamp }]) => timestamp)).toEqual([0, 0, '5']);
});

it('shares a list of past tickets between screens until something has changed', async () => {
    const day = [new Date(2026, 0, 1), new Date(2026, 0, 2)] as const;
    const load = async () => (await reports.LoadCreatedTickets(place('1'), ...day))!.map(({ client }) => client);
    DoRequest.mockResolvedValueOnce(list([ticket('10')]));
    // Only one answer is queued; a second request would get undefined. Both loads therefore have
    // to be served by the first.
    expect([await load(), await load()]).toEqual([[null], [null]]);
    data.OnRefreshCompleted.next();
    DoRequest.mockResolvedValueOnce(list([ticket('10', { client: 'Ríos' })]));
    expect(await load()).toEqual(['Ríos']);
});

it('knows who took an order of long ago, whose session no device holds any more', async () => {
    data.Apply({ table: 'USER', objid: '4' });
    // The session comes with the answer, while its user 4 exists only in the live data, so the
    // link between them has to reach from the loaded rows into the live ones.
    const session = { table: 'SESSION', objid: '30', user: '4', status: 'DE' };
    DoRequest.mockResolvedValueOnce(list([session, ticket('10', { session: '30' })]));
    const [old] = (await reports.LoadCreatedTickets(place('1'), new Date(2026, 0, 1), new Date(2026, 0, 2)))!;
    expect([old.source, old.session?.user?.objid, data.Get('SESSION', '30')]).toEqual(['SF', '4', null]);
});

it('builds past tickets with their units beside the live objects, without touching these', async () => {
    data.Apply({ table: 'PRODUCT', objid: '7', name: 'Caña' });
    const unit = { table: 'TICKETPRODUCT', objid: '20', ticket: '10', product: '7', status: 'AC', price: '1.80' };
    // The unit stands before the ticket that it belongs to, and product 7 has another name here
    // than in the live data. The check for 'Caña' shows that the live product is the one used.
    const rows = [
        unit,
        { table: 'USER', objid: '1' },
        { table: 'PRODUCT', objid: '7', name: 'Otra' },
        ticket('10', { products: ['20'] }),
    ];
    DoRequest.mockResolvedValue({ errorcode: 0, updates: rows });
    const [built] = await reports.TicketObjects(['10']);
    expect(built.products[0].product?.name).toBe('Caña');
    expect([data.Get('TICKETPRODUCT', '20'), built.IsVolatile]).toEqual([null, true]);
});

it('asks for the details of many tickets in parts, and gives none when one of them fails', async () => {
    const ids = Array.from({ length: 1200 }, (_, at) => String(at + 1));
    const answer = (asked: readonly string[]) => ({ errorcode: 0, updates: asked.map(objid => ticket(objid)) });
    DoRequest.mockImplementation(async (_path, _params, asked: string[]) => answer(asked));
    expect((await reports.TicketObjects(ids)).map(({ objid }) => objid)).toEqual(ids);
    // 1200 identifiers go out as 500, 500 and 200, and the results keep the order asked for.
    expect(DoRequest.mock.calls.map(([, , asked]) => asked.length)).toEqual([500, 500, 200]);
    // Only the second part fails; a third would fall back to the implementation above and succeed.
    // The result must still be empty, so that a partial list is not taken for a full one.
    DoRequest.mockResolvedValueOnce(answer(ids.slice(0, 500))).mockRejectedValueOnce({ status: 0 });
    expect(await reports.TicketObjects(ids)).toEqual([]);
});

it('asks again for the tickets of an account when the first load failed, and then no more', async () => {
    data.Apply({ table: 'PAYACCOUNT', objid: '3', place: '1', status: 'AC' });
    const account = data.Get<PayAccount>('PAYACCOUNT', '3');
    DoRequest.mockRejectedValueOnce({ status: 0 });
    expect(await reports.AccountTickets(account)).toBeNull();
    // Ticket 11 has no account, so only ticket 10 may remain.
    DoRequest.mockResolvedValue(list([ticket('10', { account: '3', status: 'PP' }), ticket('11')]));
    expect((await reports.AccountTickets(account))?.map(({ objid }) => objid)).toEqual(['10']);
    // Clears the recorded calls but keeps the answer, so another request would succeed and be
    // noticed here.
    DoRequest.mockClear();
    await reports.AccountTickets(account);
    expect(DoRequest).not.toHaveBeenCalled();
});
