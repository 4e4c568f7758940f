/*
 * Checks the dialog for what an account paid at once: when it can be printed, what reaches the
 * printer, and whom the page names. The report service is a mock whose first answer is null, so
 * every test begins with a failed load and continues by announcing that the network is back.
 */
import { TestBed } from '@angular/core/testing';
import type { Subject } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { httpService } from '../../../../modules/common/http-service';
import type { AccountInvoice } from '../../../../modules/model/account-invoice';
import type { Ticket } from '../../../../modules/model/ticket';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { printService } from '../../../../modules/print-service';
import { reportService } from '../../../../modules/report-service';
import { UiSummaryModal } from './modal-summary-invoice';

/** The invoice over one ticket, which the server gives only when it is asked again. */
async function open(invoice: string | null, client: string | null = '4') {
    // A null invoice stands for a payment without an invoice number, and a null client for an
    // account that has only its own name and no business.
    const { data } = openBar();
    const created = '2026-01-31 12:00:00';
    const span = { since: '2026-01-10 12:00:00', until: '2026-01-12 12:00:00' };
    const address = { address: 'Calle Mayor 1', postal: '48001', region: 'Bizkaia' };
    const company = { name: 'Peña S.L.', taxid: 'B60599263', ...address };
    data.Apply(
        { table: 'INVOICEBUSINESS', objid: '4', place: '1', status: 'AC', ...company },
        { table: 'PAYACCOUNT', objid: '3', place: '1', status: 'AC', name: 'Carmen', client },
        {
            table: 'ACCOUNTINVOICE',
            objid: '6',
            account: '3',
            amount: '1100.50',
            series: 'S1',
            invoice,
            created,
            ...span,
        },
        { table: 'TICKETCHANGE', objid: '20', ticket: '10', reason: 'F', client },
        { table: 'PLACE', objid: '1', status: 'AC', name: 'Bar', taxid: 'B1', printer: '7' },
        { table: 'RASPPI', objid: '7', place: '1', status: 'ONLINE', id: 'x', printers: ['8'] },
        { table: 'PRINTER', objid: '8', status: 'AC', type: 'BAR', device: 'counter' },
    );
    const paid = { status: 'PD', payment: 'PAYCASH', account: '3', invceac: '6', taxrate: '10', invceno: 'F00000007' };
    const ticket = { table: 'TICKET', objid: '10', place: '1', price: '1100.50', created: span.since } as const;
    data.Apply({ ...ticket, ...paid, changes: ['20'] });
    const LoadCreatedTickets = vi.fn(async () => [data.Get<Ticket>('TICKET', '10')]);
    // Applies to the first call only; later calls fall back to the list with ticket 10.
    LoadCreatedTickets.mockResolvedValueOnce(null as never);
    const payment = data.Get<AccountInvoice>('ACCOUNTINVOICE', '6');
    const opened = await openScreen(UiSummaryModal, {
        data,
        inputs: { payment },
        providers: [{ provide: reportService, useValue: { LoadCreatedTickets } }],
    });
    const dismiss = vi.fn(async () => true);
    // No overlay opened this dialog, so the test supplies the object through which it closes.
    opened.screen.modal = { dismiss };
    const connect = async () => {
        // The cast lets the test send the event itself, in place of a real change of the
        // connection.
        (TestBed.inject(httpService).OnOnline as Subject<boolean>).next(true);
        await opened.settle();
    };
    return { ...opened, dismiss, connect };
}

it('can be printed once its tickets are here, which are asked for again when the network is back', async () => {
    const { part, connect, tap, dismiss } = await open('A00000001');
    const button = part<HTMLButtonElement>('modalsummary-print-button')!;
    // An answer of null counts as a failure: the message is shown and the button stays off.
    expect([button.disabled, part('report-failed-info') !== null]).toEqual([true, true]);
    await connect();
    expect([button.disabled, button.textContent.trim()]).toEqual([false, 'Imprimir factura']);
    // Line breaks and indents of the template end up in textContent, so runs of white space are
    // folded before comparing.
    const shown = part('modalsummary-print-summary')!.textContent.replace(/\s+/g, ' ');
    expect(shown).toContain('Peña S.L.NIF: B60599263Calle Mayor 1, 48001, Bizkaia');
    expect(shown).toMatch(/Fecha ?31\/01\/2026/);
    // The amount includes 10% tax: 1100.50 / 1.10 gives 1000.45 and leaves 100.05. The series S1
    // is written directly before the invoice number.
    for (const text of ['S1A00000001', 'F00000007', '1,100.50€', '1,000.45€', '100.05€']) expect(shown).toContain(text);
    await tap('modalsummary-print-button');
    const { PrintPayment } = TestBed.inject(printService);
    // Takes the first call and skips its first argument; the printer and the printed element
    // follow.
    const [[, printer, page]] = vi.mocked(PrintPayment).mock.calls;
    // The place names print server 7, which lists printer 8, so 'counter' shows that this chain
    // was followed.
    expect([printer?.device, page?.textContent.includes('Peña S.L.')]).toEqual(['counter', true]);
    expect(dismiss).toHaveBeenCalledTimes(1);
});

it('names the person whose account it is, who has no tax number', async () => {
    const { part, connect } = await open('A00000001', null);
    await connect();
    const shown = part('modalsummary-print-summary')!.textContent.replace(/\s+/g, ' ');
    // The issuer's heading comes straight after the name, which proves that no tax number or
    // address is printed between them.
    expect(shown).toContain('Datos del cliente Carmen Datos del emisor');
});

it('names nobody without a number', async () => {
    const { part, connect } = await open(null);
    await connect();
    expect(part('modalsummary-print-button')!.textContent.trim()).toBe('Imprimir ticket');
    // The pattern is tied to the start of the page, so any block about client or issuer before the
    // ticket list would fail it.
    expect(part('modalsummary-print-summary')!.textContent.trim()).toMatch(/^Tickets incluidos/);
});
