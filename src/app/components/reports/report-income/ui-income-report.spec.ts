/*
 * Runs the income screen, its printed form and its brief on the same made-up tickets, so that the
 * figures of all three can be held against each other. The report helper opens the screen for a
 * period and waits until it has settled; a test that needs other tickets or another screen calls
 * openScreen itself. Where a second screen is opened, the testing module is reset first and the
 * report or brief is carried over as a plain object.
 */
import { TestBed } from '@angular/core/testing';
import { toServerTime } from '@wire/time';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../testing/screen';
import { Ticket } from '../../../modules/model/ticket';
import { printService } from '../../../modules/print-service';
import { daysService, madeUpDays, rows, words } from '../testing/made-up-days';
import { UiBriefModal } from './modal-brief/ui-brief-modal';
import { UiIncomePrint } from './print-report/ui-income-print';
import { UiIncomeReport } from './ui-income-report';

/**
 * The fields in period are handed to the made-up service; with none given, the period holds the
 * four tickets of 29 February, 187.00 in all.
 */
async function report(period = {}) {
    const { data, place, tickets } = madeUpDays();
    const { service, provider } = daysService(tickets, period);
    const opened = await openScreen(UiIncomeReport, { data, inputs: { place, active: true }, providers: [provider] });
    await opened.settle();
    return { ...opened, place, service };
}

// With the day starting at 06:00, the ticket of 00:10 on 1 March still belongs to 29 February:
// 24.20 + 121.00 + 33.00 + 8.80 + 5.50 = 192.50, or 38.50 for each of the five. The 121.00 holds
// 21.00 of tax at 21%, the other 71.50 holds 6.50 at 10%.
it('counts the night with its evening, and each ticket at its own tax rate', async () => {
    const { part, screen } = await report({ time: '06:00' });
    const brief = words(part('reportincome-brief-info'));
    for (const figure of ['pedidos5', '192,50€', 'por ticket: 38,50€', 'Neto165,00€', 'Impuestos 27,50€'])
        expect(brief).toContain(figure);
    // As they are declared.
    expect(brief).toMatch(/Neto100,00€ IVA \(21%\) 21,00€ Neto65,00€ IVA \(10%\) 6,50€/);
    // Cash is 24.20 + 5.50, card is 121.00 + 33.00.
    expect(words(part('reportincome-payment-label'))).toBe('29,70€Efectivo 154,00€Tarjeta 8,80€Paypal');
    // The paid series comes before the open one, as _incomesChart lists them.
    const [paid, open] = screen.Report.IncomesChart!.data.datasets.map(({ data }) => data as number[]);
    // Between 13:00 and 14:00, 21:00, 22:00 and after midnight.
    expect([paid[7], paid[15], paid[16], paid[18]]).toEqual([145.2, 33, 8.8, 5.5]);
    // Every ticket of this period is paid, so the open series is there but holds zeros.
    expect(open.every(income => income === 0)).toBe(true);
});

it('names the rate that the orders had, whatever the venue has now', async () => {
    const { data, place, tickets } = madeUpDays();
    // Just the tickets at 21% are kept, while the venue itself stands at 10, so a label taken from
    // the venue would read 10%.
    const { provider } = daysService(tickets.filter(({ taxrate }) => taxrate === 21));
    const { part, settle } = await openScreen(UiIncomeReport, {
        data,
        inputs: { place, active: true },
        providers: [provider],
    });
    await settle();
    expect([place.TaxRate, words(part('reportincome-brief-info'))]).toEqual([10, expect.stringContaining('IVA (21%)')]);
});

// The three methods make up the total: 66.00 + 4.40 + 2.99 = 73.39, which over five tickets is
// 14.68. Net and tax make it up as well: 61.88 + 11.51.
it('tells what is not paid yet from what is, and counts cancelled tickets among the others', async () => {
    const { part } = await report({ inidate: new Date(2024, 2, 1) });
    const brief = words(part('reportincome-brief-info'));
    for (const figure of ['pedidos5', '73,39€', '14,68€', 'Neto61,88€', '11,51€']) expect(brief).toContain(figure);
    expect(words(part('reportincome-payment-label'))).toBe('66,00€Efectivo 4,40€Pendiente 2,99€A cuenta');
});

it('leaves out what was never sent to the kitchen, and names the clients in the file', async () => {
    const { data, place, tickets } = madeUpDays();
    const open = new Ticket('20', data, { volatile: true });
    // Created together with the first ticket, so it lies within the period and is left out for its
    // status alone. Counted in, it would make five tickets and 196.50.
    open.FromData({
        table: 'TICKET',
        objid: '20',
        status: 'PR',
        price: '9.50',
        created: toServerTime(tickets[0].created!),
    });
    const { provider } = daysService([...tickets, open]);
    const { part, screen, settle } = await openScreen(UiIncomeReport, {
        data,
        inputs: { place, active: true },
        providers: [provider],
    });
    await settle();
    const brief = words(part('reportincome-brief-info'));
    for (const figure of ['pedidos4', '187,00€']) expect(brief).toContain(figure);
    expect(screen.Report.TicketList).not.toContain(open);
    // The second column is the invoice. The brackets reach a protected member.
    const [, invoice] = screen['ColumnDefs'];
    // The first ticket has no client and gives an empty text.
    expect(tickets.slice(0, 2).map(ticket => invoice.text(ticket))).toEqual(['', 'Ríos']);
});

it('prints the same figures, with every ticket and the newest first', async () => {
    const { screen } = await report({ time: '06:00' });
    // A second screen needs a fresh testing module; the report is an ordinary object and outlives
    // the first.
    TestBed.resetTestingModule();
    const { element } = await openScreen(UiIncomePrint, { inputs: { report: screen.Report } });
    expect(words(element.querySelector('.brief-box'))).toContain(
        'Total facturadoImporte medio por ticket: 38.50€192.50€',
    );
    // The ticket of 00:10 leads, although it is counted with the day before. Paper has a point in
    // its amounts where the screen has a comma.
    expect(rows(element.querySelector('.tickets table'))).toEqual([
        '2024-5 |  | 01/03/2024 00:10 | Ticket de barra | Pagado | 5.50€',
        '2024-4 |  | 29/02/2024 22:00 | Realizado por cliente en mesa 7 | Pagado | 8.80€',
        '2024-3 |  | 29/02/2024 21:00 | Ticket de barra | Pagado | 33.00€',
        '2024-2* | Fact. | 29/02/2024 13:40 | Realizado por camarero en mesa 7 | Pagado | 121.00€',
        '2024-1 |  | 29/02/2024 13:10 | Realizado por camarero en mesa 7 | Pagado | 24.20€',
    ]);
});

it('sums up in short what the screen shows, and prints it here where the venue has no printer', async () => {
    const { screen, place } = await report({ time: '06:00' });
    TestBed.resetTestingModule();
    const brief = screen.Report.BriefTicket!;
    const { part, tap } = await openScreen(UiBriefModal, { inputs: { place, brief } });
    const text = words(part('modalbrief-print-brief'));
    // What is to pay is listed although it is 0, since that line does not depend on the venue.
    for (const line of ['Metálico29.70€', 'Tarjeta154.00€', 'PayPal8.80€', 'Por pagar0.00€'])
        expect(text).toContain(line);
    for (const line of ['Total ingresos192.50€', 'Base165.00€', 'Impuestos27.50€', 'IVA (21%)21.00€'])
        expect(text).toContain(line);
    await tap('modalbrief-print-button');
    const [[venue, printer, page]] = vi.mocked(TestBed.inject(printService).PrintAudit).mock.calls;
    // The copy that went to the printer must read just as the dialog did, and null stands for the
    // missing printer.
    expect([venue, printer, words(page)]).toEqual([place, null, text]);
});

it('keeps its figures when a refresh fails, and offers another try where there are none', async () => {
    const { part, service, settle, tap } = await report();
    // A null from the service stands for a failed load. The period is still the same, so the old
    // figures remain true and stay.
    service.LoadIncome.mockResolvedValue(null);
    service.OnPeriodChanged.next();
    await settle();
    expect(words(part('reportincome-brief-info'))).toContain('187,00€');
    // Now the period has changed and the load fails again: the old figures would belong to other
    // days, so they must go.
    service.Period = { ...service.Period!, end: new Date(2024, 2, 2) };
    service.OnPeriodChanged.next();
    await settle();
    expect(part('reportincome-brief-info')).toBeNull();
    // An empty list is a load that worked, and gives a report of 0 tickets in place of another
    // retry.
    service.LoadIncome.mockResolvedValue([]);
    await tap('report-retry-button');
    await settle();
    expect(words(part('reportincome-brief-info'))).toContain('pedidos0');
});
