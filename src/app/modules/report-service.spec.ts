import { Injector } from '@angular/core';
import type { UpdateRow } from '@wire/records';
import { Subject } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { downloadService } from './common/download-service';
import { languageService } from './common/language-service';
import { toastService } from './common/toast-service';
import { dataService } from './data-service';
import type { PayAccount } from './model/pay-account';
import type { Place } from './model/place';
import { Storage } from './model/storage';
import { TestSurroundings } from './model/testing/test-surroundings';
import { reportService } from './report-service';
import { syncService } from './sync-service';

const DoRequest = vi.fn();
let data: TestSurroundings;
let reports: reportService;
const place = (objid: string) => data.Get<Place>('PLACE', objid);
const ticket = (objid: string, more = {}) => ({
    table: 'TICKET',
    objid,
    place: '1',
    status: 'PD',
    price: '3.00',
    ...more,
});
const period = (day: number) => ({ ini: new Date(2027, 0, day), end: new Date(2027, 0, day + 1) });

beforeEach(() => {
    DoRequest.mockReset();
    data = new TestSurroundings();
    data.Apply({ table: 'PLACE', objid: '1' }, { table: 'PLACE', objid: '2' });
    Object.assign(data.Clock, { ClockEnable: vi.fn() });
    Object.assign(data, {
        CreateStorage: () => new Storage(),
        GetByRef: data.storage.GetByRef.bind(data.storage),
    });
    const sync = { DoRequest, OnExpired: new Subject<void>(), SortUpdates: (rows: UpdateRow[]) => rows };
    const injector = Injector.create({
        providers: [
            { provide: reportService, deps: [] },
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
    DoRequest.mockResolvedValueOnce({ errorcode: 0, tickets: [ticket('10'), ticket('9')], timestamp: '5' });
    expect((await reports.LoadIncome(place('1'))).map(({ objid }) => objid)).toEqual(['9', '10']);
    DoRequest.mockResolvedValueOnce({ errorcode: 0, tickets: [ticket('9', { price: '4.00' })], timestamp: '6' });
    expect((await reports.LoadIncome(place('1'))).map(({ price }) => price)).toEqual([4, 3]);
    expect(DoRequest.mock.calls[1][1]).toMatchObject({ timestamp: '5' });
    DoRequest.mockResolvedValueOnce({ errorcode: 0, tickets: [], timestamp: '6' });
    expect(await reports.LoadIncome(place('2'))).toEqual([]);
    expect(DoRequest.mock.calls[2][1]).toMatchObject({ place: '2', timestamp: 0 });
    expect(data.Get('TICKET', '9')).toBeNull();
});

it('drops an answer that comes after the period has changed', async () => {
    let answer = (_: unknown) => {};
    DoRequest.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    const late = reports.LoadIncome(place('1'));
    reports.Period = period(2);
    DoRequest.mockResolvedValueOnce({ errorcode: 0, tickets: [ticket('11')], timestamp: '7' });
    const current = await reports.LoadIncome(place('1'));
    answer({ errorcode: 0, tickets: [ticket('10')], timestamp: '5' });
    expect(await late).toEqual([]);
    expect(current.map(({ objid }) => objid)).toEqual(['11']);
});

it('builds past tickets with their units beside the live objects, without touching these', async () => {
    data.Apply({ table: 'PRODUCT', objid: '7', name: 'Caña' });
    const unit = { table: 'TICKETPRODUCT', objid: '20', ticket: '10', product: '7', status: 'AC', price: '1.80' };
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

it('asks again for the tickets of an account when the first load failed, and then no more', async () => {
    data.Apply({ table: 'PAYACCOUNT', objid: '3', place: '1', status: 'AC' });
    const account = data.Get<PayAccount>('PAYACCOUNT', '3');
    DoRequest.mockRejectedValueOnce({ status: 0 });
    expect(await reports.AccountTickets(account)).toEqual([]);
    DoRequest.mockResolvedValue({
        errorcode: 0,
        tickets: [ticket('10', { account: '3', status: 'PP' }), ticket('11')],
    });
    expect((await reports.AccountTickets(account)).map(({ objid }) => objid)).toEqual(['10']);
    await reports.AccountTickets(account);
    expect(DoRequest).toHaveBeenCalledTimes(2);
});
