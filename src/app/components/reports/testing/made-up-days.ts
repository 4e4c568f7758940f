import { toServerTime } from '@wire/time';
import { Subject } from 'rxjs';
import { vi } from 'vitest';
import type { Place } from '../../../modules/model/place';
import { TestSurroundings } from '../../../modules/model/testing/test-surroundings';
import { Ticket } from '../../../modules/model/ticket';
import {
    type PeriodConfig,
    type PeriodRecord,
    type ProductSales,
    reportService,
} from '../../../modules/report-service';
import { periodEnd, periodStart, periodSteps } from '../report-period/periods';

/**
 * Two days of a bar, the last of February and the first of March 2024, whose figures were worked out by hand. The night
 * between them belongs to the first. The venue's rate is 10 %, but not everything is taxed at it.
 *
 *  no.  ordered      paid         price    rate   base     method
 *  1    29/2 13:10   29/2 14:00   24.20    10 %   22.00    cash
 *  2    29/2 13:40   29/2 14:30  121.00    21 %  100.00    card, with an invoice to the office
 *  3    29/2 21:00    1/3 00:30   33.00    10 %   30.00    card, at the bar
 *  4    29/2 22:00   29/2 22:05    8.80    10 %    8.00    PayPal, by a guest; 2.20 were given back
 *  5     1/3 00:10    1/3 00:40    5.50    10 %    5.00    cash
 *  6     1/3 10:00        -        4.40    10 %    4.00    not paid yet
 *  7     1/3 11:00        -        0.00    10 %    0.00    cancelled
 *  8     1/3 12:00    1/3 12:30    2.99     4 %    2.875   to the account of the club
 *  9     1/3 13:00    1/3 13:05   60.50    21 %   50.00    cash, with an invoice to the office at its new address
 *
 * The till was closed on 29/2 at 16:00, when 20.00 more had been taken out of it than put in, and on 1/3 at 02:00.
 */
export function madeUpDays() {
    const data = new TestSurroundings();
    const [evening, night] = [time(29, '16:00'), time(30, '02:00')];
    data.Apply(
        { table: 'USER', objid: '1', firstname: 'Carmen', lastname: 'Olmedo' },
        { table: 'SESSION', objid: '50', id: 'waiter', user: '1' },
        { table: 'SESSION', objid: '51', id: 'guest' },
        { table: 'QRCODE', objid: '7', place: '10', number: '7', status: 'AC' },
        { table: 'INVOICEBUSINESS', objid: '31', place: '10', name: 'Ríos', taxid: 'B1', address: 'Calle Vieja\n3' },
        { table: 'INVOICEBUSINESS', objid: '32', place: '10', name: 'Ríos', taxid: 'B1', address: 'Calle Nueva\n8' },
        { table: 'INVOICEBUSINESS', objid: '33', place: '10', name: '=Peña', taxid: 'G2', address: 'Plaza; 1' },
        { table: 'PAYACCOUNT', objid: '40', place: '10', status: 'AC', client: '33' },
        { table: 'AUDIT', objid: '60', place: '10', session: '50', cash: '-20.00', created: evening },
        { table: 'AUDIT', objid: '61', place: '10', session: '50', cash: '0.00', created: night },
        { table: 'PLACE', objid: '10', name: 'Bar La Esquina', status: 'AC', user: '1', audits: ['60', '61'] },
    );
    const bill = (no: string, client: string): object => {
        data.Apply({ table: 'TICKETINVOICE', objid: `8${no}`, ticket: no, client, status: 'AC' });
        return { client: 'Ríos', invoice: [`8${no}`], sentto: '10' };
    };
    const [cash, card] = [{ payment: 'PAYCASH' }, { payment: 'PAYCARD' }];
    const waiter = { qrcode: '7', session: '50' };
    const account = { payment: 'PAYACCOUNT', account: '40' };
    const tickets = [
        ticket('1', [29, '13:10'], [29, '14:00'], '24.20', '10', { ...cash, ...waiter }),
        ticket('2', [29, '13:40'], [29, '14:30'], '121.00', '21', { ...card, ...waiter, ...bill('2', '31') }),
        ticket('3', [29, '21:00'], [30, '00:30'], '33.00', '10', card),
        ticket('4', [29, '22:00'], [29, '22:05'], '8.80', '10', {
            payment: 'PAYPAL',
            qrcode: '7',
            session: '51',
            refund: '2.20',
        }),
        ticket('5', [30, '00:10'], [30, '00:40'], '5.50', '10', cash),
        ticket('6', [30, '10:00'], null, '4.40', '10', { status: 'AC' }),
        ticket('7', [30, '11:00'], null, '0.00', '10', { status: 'CC' }),
        ticket('8', [30, '12:00'], [30, '12:30'], '2.99', '4', account),
        ticket('9', [30, '13:00'], [30, '13:05'], '60.50', '21', { ...cash, ...bill('9', '32') }),
    ].map(row => {
        const copy = new Ticket(row.objid, data, { volatile: true });
        copy.FromData(row);
        return copy;
    });
    data.Tick();
    return { data, place: data.Get<Place>('PLACE', '10'), tickets };
}

type Moment = readonly [day: number, clock: string];

/** February had 29 days. */
const at = ([day, clock]: Moment) => new Date(2024, 1, day, Number(clock.slice(0, 2)), Number(clock.slice(3)));
const time = (...moment: Moment) => toServerTime(at(moment));

function ticket(objid: string, created: Moment, paid: Moment | null, price: string, taxrate: string, more: object) {
    const orderno = `2024-${objid}`;
    const [series, invceno] = ['S1', `T${objid}`];
    const paidon = paid && time(...paid);
    const written = { created: time(...created), updated: time(...(paid ?? created)), paidon };
    const row = {
        table: 'TICKET' as const,
        objid,
        place: '10',
        status: 'PD',
        price,
        taxrate,
        orderno,
        series,
        invceno,
    };
    return { ...row, ...written, ...more };
}

const SALES: readonly ProductSales[] = [
    { objid: '70', name: 'Caña', price: 2.5, items: sold(4, 2.5, true) },
    { objid: '71', name: 'Tortilla', price: 9.5, items: sold(2, 9.5) },
    { objid: '72', name: 'Caña', price: 3, items: sold(6, 3) },
];

function sold(amount: number, charge: number, inoffer = false): ProductSales['items'] {
    return Array.from({ length: amount }, (_, at) => ({ objid: `${charge}-${at}`, charge, inoffer }));
}

/** The service behind the reports, with the tickets of these days. */
export function daysService(tickets: readonly Ticket[], period: Partial<PeriodConfig> = {}) {
    const config = { step: 'DAY', inidate: new Date(2024, 1, 29), day: 29, time: '00:00', ...period } as const;
    const within = (timeOf: (ticket: Ticket) => Date | null) => async (_: Place | null, ini: Date, end: Date) =>
        tickets.filter(ticket => (timeOf(ticket) ?? end) >= ini && (timeOf(ticket) ?? end) < end);
    const steps = periodSteps(config, key => key);
    const Period: PeriodRecord | null = { ini: periodStart(config), end: periodEnd(config), steps };
    const service = {
        Period,
        Config: null,
        OnPeriodChanged: new Subject<void>(),
        LoadIncome: vi.fn<reportService['LoadIncome']>(async () => tickets),
        LoadProducts: vi.fn<reportService['LoadProducts']>(async () => SALES),
        LoadCreatedTickets: vi.fn(within(({ created }) => created)),
        LoadUpdatedTickets: vi.fn(within(({ paidon }) => paidon)),
        TicketObjects: vi.fn(async (ids: readonly string[]) => tickets.filter(({ objid }) => ids.includes(objid!))),
        ProductObjects: vi.fn(async () => []),
    };
    return { service, provider: { provide: reportService, useValue: service } };
}

/** What a person reads there. */
export const words = (element: Element | null): string => element!.textContent!.replace(/\s+/g, ' ').trim();

/** A printed table, cell by cell; without its head where it has one. */
export function rows(table: Element | null): string[] {
    const lines = [...(table as HTMLTableElement).rows].filter(row => !row.querySelector('th'));
    return lines.map(row => [...row.cells].map(words).join(' | '));
}
