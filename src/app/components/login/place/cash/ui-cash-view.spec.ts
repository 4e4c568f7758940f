/*
 * Draws the till view over a small test venue and drives it as a user would: payments arrive as
 * server rows, buttons are tapped, and the drawn figures are read back as text. The helper open
 * builds the venue with one earlier closing and replaces the server requests and the report
 * service, so that each test decides what they answer. Times are given in hours before now,
 * because what counts as open depends on the time of the last closing. Changes need a settle
 * before the figures are read.
 */
import { TestBed } from '@angular/core/testing';
import { fromServerTime } from '@wire/time';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { alertService } from '../../../../modules/common/alert-service';
import { DrawnPart } from '../../../../modules/common/drawn-part';
import { ServiceRequests } from '../../../../modules/data/service-requests';
import type { CashChange } from '../../../../modules/model/cash-change';
import type { Ticket } from '../../../../modules/model/ticket';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { printService } from '../../../../modules/print-service';
import { reportService } from '../../../../modules/report-service';
import { viewService } from '../../../../modules/view-service';
import { timeText } from '../../../common/date-texts';
import { UiCashView } from './ui-cash-view';

const HOUR_MS = 3_600_000;
/**
 * Server time text for a moment so many hours back: the ISO form cut to 19 characters, with a
 * space for the T, such as 2024-05-01 10:00:00. It is UTC, which is why open sets the venue to
 * that timezone.
 */
const ago = (hours: number) => new Date(Date.now() - hours * HOUR_MS).toISOString().slice(0, 19).replace('T', ' ');

/**
 * What a test may change about a payment; left out, it is cash, paid, and an hour old.
 */
interface Paid {
    readonly payment?: string;
    readonly status?: string;
    readonly hours?: number;
}

/** A till that was closed a day ago, or so many hours. */
async function open(closed = 24, older: Ticket[] | null = []) {
    const { data, place, configure } = openBar();
    data.timezone = 'UTC';
    // The device that runs the test is made a terminal of the till, as the view reads and shows
    // nothing on another one.
    configure({ optionPosTerminal: data.device, optionCreditCard: '1', optionSiiEnabled: '1' });
    // Closing 5 is where the open period begins. The print service and its printer are there
    // because both the drawer and the report of a closing need a main printer.
    data.Apply(
        { table: 'AUDIT', objid: '5', place: '1', created: ago(closed), cash: '0.00', auditinfo: ['6'] },
        { table: 'AUDITINFO', objid: '6', audit: '5', cash: '15.00', ticketsii_ok: '7', ticketsii_ko: '2' },
        { table: 'RASPPI', objid: '7', place: '1', status: 'ONLINE', id: 'x', printers: ['8'] },
        { table: 'PRINTER', objid: '8', status: 'AC', type: 'BAR', device: 'counter' },
        { table: 'PLACE', objid: '1', status: 'AC', audits: ['5'], printer: '7' },
    );
    // Tickets are numbered from 101, clear of the ids used in the rows above.
    let next = 100;
    const pay = (price: number, { payment = 'PAYCASH', status = 'PD', hours = 1 }: Paid = {}) => {
        const objid = String(++next);
        const fields = { status, payment, price: price.toFixed(2), paidon: ago(hours) };
        data.Apply({ table: 'TICKET', objid, place: '1', ...fields });
        // The row names only the new ticket, and those before it stay with the venue: the tests
        // add up several payments made this way.
        data.Apply({ table: 'PLACE', objid: '1', status: 'AC', tickets: [objid] });
    };
    // Keeps path and options of each request, so that a test can tell both what was sent and that
    // nothing was sent yet.
    const asked: [string, unknown][] = [];
    const Ask = async (path: string, options: object) => {
        asked.push([path, options]);
        return { errorcode: 0, ticketsok: [['1'], ['2']], ticketsko: [] };
    };
    // A list is what the server still had of older tickets; null stands for a reading that failed.
    const LoadUpdatedTickets = vi.fn(async () => older);
    const opened = await openScreen(UiCashView, {
        data,
        inputs: { place },
        providers: [
            { provide: ServiceRequests, useValue: { Ask } },
            { provide: reportService, useValue: { LoadUpdatedTickets } },
            { provide: DrawnPart, useValue: new DrawnPart(null) },
        ],
    });
    // Text of one line of the brief, or undefined when it isn't drawn. White space is folded, and
    // exactly one space is put before the first digit, so that label and amount read the same
    // however the template parts them.
    const figure = (name: string) =>
        opened
            .part(`tabcash-brief-${name}`)
            ?.textContent.replace(/\s+/g, ' ')
            .trim()
            .replace(/ ?(?=\d)/, ' ');
    return { ...opened, place, configure, pay, figure, asked, LoadUpdatedTickets };
}

it('shows each payment as soon as it is made, and none that was taken back or stands in a closing', async () => {
    const { pay, figure, settle } = await open();
    expect(figure('total')).toBe('Efectivo en caja 0,00€');
    pay(10);
    pay(5.5, { payment: 'PAYCARD' });
    pay(7, { payment: 'PAYACCOUNT' });
    // Left out for its status, while the 80 below is left out for its time: paid 30 hours ago,
    // before the closing of 24 hours ago. The sales are 10 + 5.50; the 7 on account is in neither
    // sales nor cash.
    pay(90, { status: 'CC' });
    pay(80, { hours: 30 });
    await settle();
    expect([figure('cash'), figure('card'), figure('sales'), figure('total')]).toEqual([
        'Pagos efectivo 10,00€',
        'Pagos tarjeta 5,50€',
        'Total ventas 15,50€',
        'Efectivo en caja 10,00€',
    ]);
});

it.each([
    ['tells of money that a forgotten closing has left there, before it is added to that of today', 50, true],
    ['says nothing of who paid just after the closing of yesterday, which was earlier', 27, false],
])('%s', async (_name, hours, isTold) => {
    // The last closing is 60 hours old, so all three payments are still open, and only the age of
    // the first decides about the warning.
    const { pay, part, tap, settle } = await open(60);
    pay(10, { hours });
    // Older than the cash payment, yet the warning must give the time of the cash: what goes on an
    // account leaves no money in the till.
    pay(5, { payment: 'PAYACCOUNT', hours: 55 });
    pay(20);
    await settle();
    expect(part('tabcash-overdue-info') !== null).toBe(isTold);
    await tap('tabcash-audit-button');
    // Without overdue money the question still gets its third argument, as an empty text.
    const since = isTold ? expect.stringContaining(timeText(fromServerTime(ago(hours)))) : '';
    expect(TestBed.inject(alertService).Ask).toHaveBeenCalledWith(expect.anything(), expect.anything(), since);
});

it('names the card money of a venue that takes no cards: an account was settled so, and the sums must add up', async () => {
    const { configure, data, pay, figure, settle, part } = await open();
    const closed = async (card: string) => {
        // The same totals row is written again with another card sum, so the one thumbnail changes
        // and no second closing appears.
        data.Apply({ table: 'AUDITINFO', objid: '6', audit: '5', cash: '15.00', card });
        await settle();
        return part('audit-thumb-payment-method')!.textContent.trim();
    };
    configure({ optionCreditCard: '0' });
    // With no card money at all, neither the closing nor the brief has a line for cards.
    expect([await closed('0.00'), figure('card')]).toEqual(['Pagos efectivo 15,00€', undefined]);
    pay(10);
    pay(5.5, { payment: 'PAYCARD' });
    await settle();
    // One card payment is enough to bring the line back, since 15,50 in sales could not be
    // explained by 10,00 in cash.
    expect([figure('card'), figure('sales')]).toEqual(['Pagos tarjeta 5,50€', 'Total ventas 15,50€']);
    expect(await closed('7.00')).toBe('Pagos efectivo 15,00€Pagos tarjeta 7,00€');
});

it('takes cash out by notes, tells what for, and counts it in the next closing', async () => {
    const { tap, part, place, pay, settle, figure, data, element } = await open();
    pay(100);
    await tap('tabcash-inout-button');
    // The drawer opens on entering the form, before any coin is counted.
    expect(TestBed.inject(printService).OpenDrawer).toHaveBeenCalledTimes(1);
    const less = part('tabcash-coin-50€')!.querySelector<HTMLElement>('[data-id=tabcash-delcoin_1]')!;
    less.click();
    await settle();
    await settle();
    less.click();
    await settle();
    await settle();
    // Two clicks of one note each: -2 times 50 makes the -100 that is booked below.
    expect(part('tabcash-coin-50€')!.querySelector('b')!.textContent).toBe('-2');
    await tap('tabcash-change-accept');
    expect(place.cashchanges.map(({ amount }: CashChange) => amount)).toEqual([-100]);
    // The line shows the amount without its sign and tells the direction by its label. The 100
    // paid in less the 100 taken out leaves 0.
    expect([figure('inout'), figure('total')]).toEqual(['Retirada efectivo 100,00€', 'Efectivo en caja 0,00€']);
    expect(part('tabcash-change-info')!.textContent).toContain('- 100.00€');

    // Forgets the commit of the movement itself, so that the list below holds only what the
    // closing sends.
    data.committed.length = 0;
    await tap('tabcash-audit-button');
    // The movement is sent once more, now along with the closing that counts it.
    expect(data.committed.map(({ entrynfo }) => entrynfo.table).sort()).toEqual(['AUDIT', 'AUDITINFO', 'CASHCHANGE']);
    expect([figure('cash'), figure('inout')]).toEqual(['Pagos efectivo 0,00€', 'Entrada efectivo 0,00€']);
    // Only the old closing is listed: the new one has to wait until the server has it.
    expect(element.querySelectorAll('ui-audit-thumbnail')).toHaveLength(1);
});

it.each([
    ['', false],
    [', also when the till was left before', true],
])('prints a closing and reports it once the server has it%s', async (_when, isLeft) => {
    const { tap, data, place, settle, asked, part } = await open();
    const { PrintAudit } = TestBed.inject(printService);
    await tap('tabcash-audit-button');
    await settle();
    // The report is drawn already, but neither printed nor sent to the tax office while the
    // closing exists on this device only.
    expect([part('tabcash-audit-print') !== null, asked]).toEqual([true, []]);
    expect(PrintAudit).not.toHaveBeenCalled();
    // Stands for a user who has left the till; the report has to print all the same.
    TestBed.inject(DrawnPart).Hidden = isLeft;
    const closing = place.audits.find(({ objid }) => objid !== '5')!;
    // The server's rows carry the _uuid of the local closing, which is how they land on it and not
    // on a new one. No ticket was paid here, so 33.00 on paper can only come from these rows.
    const totals = { objid: '10', _uuid: closing.auditinfo!._uuid, audit: '9', cash: '33.00' };
    data.Apply(
        { table: 'AUDITINFO', ...totals },
        { table: 'AUDIT', objid: '9', _uuid: closing._uuid, place: '1', created: ago(0), cash: '0.00' },
    );
    await settle();
    // Printing is put off to a later turn, so it may not have happened yet when settle is done.
    await vi.waitFor(() => expect(PrintAudit).toHaveBeenCalledTimes(1));
    expect(vi.mocked(PrintAudit).mock.calls[0]![2]?.textContent).toContain('33.00€');
    // The request carries id 9, which the closing only has since the server's answer.
    expect(asked).toEqual([['taxes/audit-sii.php', { params: { audit: '9' } }]]);
});

it('asks before a counted amount is lost, also when another panel is opened', async () => {
    const { tap, part, settle } = await open();
    const { Ask } = TestBed.inject(alertService);
    await tap('tabcash-inout-button');
    part('tabcash-coin-1€')!.querySelector<HTMLElement>('[data-id=tabcash-addcoin_5]')!.click();
    await settle();
    // Refuses just once; the next question gets the usual yes, which is why the same call is
    // granted the second time.
    vi.mocked(Ask).mockResolvedValueOnce(false);
    expect(await TestBed.inject(viewService).GrantViewChange()).toBe(false);
    expect(part('tabcash-change-accept')).not.toBeNull();
    expect(await TestBed.inject(viewService).GrantViewChange()).toBe(true);
    await settle();
    // The button of the brief is back, so the granted change has closed the form too.
    expect(part('tabcash-audit-button')).not.toBeNull();
});

it('asks the server once for a long period, and again after a failure', async () => {
    // Six days since the last closing, and a first reading that fails.
    const { LoadUpdatedTickets, pay, settle, figure, part } = await open(24 * 6, null);
    expect(LoadUpdatedTickets).toHaveBeenCalledTimes(1);
    expect(part('tabcash-missing-info')).not.toBeNull();
    // Already in the form of the model, with a number and a Date, as it comes from the report
    // service and not as a server row.
    const older = { objid: '70', status: 'PD', payment: 'PAYCASH', price: 20, paidon: new Date(Date.now() - HOUR_MS) };
    LoadUpdatedTickets.mockResolvedValue([older as Ticket]);
    for (const price of [1, 2]) {
        pay(price);
        await settle();
        await settle();
    }
    // The first payment sets off the second try, which succeeds; the second payment finds the
    // tickets there and asks no more. The cash is 20 + 1 + 2.
    expect(LoadUpdatedTickets).toHaveBeenCalledTimes(2);
    expect([figure('cash'), part('tabcash-missing-info')]).toEqual(['Pagos efectivo 23,00€', null]);
});
