/*
 * Checks the clients report from made-up tickets: how they are grouped by client, printed and
 * downloaded, how tax marks follow later answers, and which tickets are fetched again. The report
 * helper opens the screen for a week and waits until it has settled, so tests that use it start
 * with the clients loaded.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { openScreen } from '../../../../testing/screen';
import { csvText } from '../common/csv-text';
import { daysService, madeUpDays, rows, words } from '../testing/made-up-days';
import { UiClientsPrint } from './print-report/ui-clients-print';
import { UiClientsReport } from './ui-clients-report';

async function report() {
    const { data, place, tickets } = madeUpDays();
    const { service, provider } = daysService(tickets, { step: 'WEEK' });
    const opened = await openScreen(UiClientsReport, { data, inputs: { place, active: true }, providers: [provider] });
    await opened.settle();
    return { ...opened, service };
}

it('knows a client again by its tax number, and shows where it is now', async () => {
    const { element, screen } = await report();
    const clients = [...element.querySelectorAll('[data-id="clientsreport-select-client"]')].map(words);
    // Address and amount run together in the text: 'Calle Nueva 8' is followed by '181,50€', which
    // is 121,00 and 60,50 added up, and 'Plaza; 1' by '2,99€'.
    expect(clients).toEqual(['Ríos, NIF/CIF: B1 Calle Nueva 8181,50€', '=Peña, NIF/CIF: G2 Plaza; 12,99€']);
    // TestBed takes no new configuration once it has created something, so it is reset before the
    // print view opens. The first screen still serves as its input.
    TestBed.resetTestingModule();
    const { element: page } = await openScreen(UiClientsPrint, { inputs: { report: screen } });
    expect(rows(page.querySelector('table'))).toEqual([
        '2024-2 | S1T2 | Si | No | 29/2/2024 14:30 | Tarjeta | 121,00€',
        '2024-9 | S1T9 | Si | No | 1/3/2024 13:05 | Efectivo | 60,50€',
    ]);
});

it('downloads what guests have written as texts, each in its cell', async () => {
    const { screen } = await report();
    // Cells with a line break or a semicolon are quoted, and a name that begins with '=' gets an
    // apostrophe, so that a spreadsheet does not read it as a formula. The income in the heading
    // is the plain number, while prices are formatted.
    expect(csvText(screen.OnDownload()!)).toBe(
        `Ríos;Ingresos: 181.5€;
B1;"Calle Nueva
8";
PEDIDO;TICKET;BAI;SII;FECHA PAGO;PAGADO;PRECIO;
2024-2;S1T2;No;Si;29/2/2024 14:30;Tarjeta;121,00€;
2024-9;S1T9;No;Si;1/3/2024 13:05;Efectivo;60,50€;

'=Peña;Ingresos: 2.99€;
G2;"Plaza; 1";
PEDIDO;TICKET;BAI;SII;FECHA PAGO;PAGADO;PRECIO;
2024-8;S1T8;No;No;1/3/2024 12:30;A cuenta;2,99€;

`,
    );
});

it('marks what a tax service has refused since it had accepted an earlier invoice', async () => {
    const { data, place, tickets } = madeUpDays();
    const [, office] = tickets;
    const change = { table: 'TICKETCHANGE', ticket: '2', series: 'S1', total: '121.00' } as const;
    // Change 90 is accepted, then 91 follows it by prev and is refused.
    data.Apply(
        { ...change, objid: '90', reason: 'F', invoice: 'T1', ticketbai: ['92'], created: '2024-02-29 13:30:00' },
        {
            ...change,
            objid: '91',
            reason: 'P',
            prev: '90',
            invoice: 'T2',
            ticketbai: ['93'],
            created: '2024-02-29 13:31:00',
        },
        { table: 'TICKETBAI', objid: '92', tckchg: '90', valid: '2024-02-29 13:30:01' },
        { table: 'TICKETBAI', objid: '93', tckchg: '91', error: 'Rechazada' },
    );
    for (const objid of ['90', '91']) office.AddChange(data.Get('TICKETCHANGE', objid));
    const { screen } = await openScreen(UiClientsReport, {
        data,
        inputs: { place },
        providers: [daysService(tickets).provider],
    });
    // The accepted record of change 90 does not count here: the mark follows the later change,
    // which was refused.
    expect([office.sentto, screen.Columns.bai.text(office)]).toEqual([['TICKETSII'], 'No']);
    // The same record now becomes valid. The column reads the ticket anew each time, so the mark
    // changes without another load.
    data.Apply({ table: 'TICKETBAI', objid: '93', tckchg: '91', valid: '2024-02-29 13:32:00' });
    expect(screen.Columns.bai.text(office)).toBe('Si');
});

it('fetches complete tickets once, and a changed one again', async () => {
    const { service, settle } = await report();
    service.OnPeriodChanged.next();
    await settle();
    // The second load still asks, but with an empty list, because no ticket has changed its state
    // since the first.
    expect(service.TicketObjects.mock.calls.map(([ids]) => ids)).toEqual([['2', '8', '9'], []]);
});
