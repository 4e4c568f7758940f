/*
 * Checks the dialog of a saved ticket: the label of its print button, the invoice option offered
 * for each state of payment, and that repeated taps ask or print only once. Three of the four
 * tests share a setup whose overlay service never finishes a dialog. The one about a past ticket
 * keeps its records in a separate storage and follows a new invoice from the menu to the committed
 * row.
 */
import { TicketFlags } from '@wire/flags';
import type { TableName } from '@wire/tables';
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { overlayService } from '../../../../modules/common/overlay-service';
import type { Ticket } from '../../../../modules/model/ticket';
import { openBar } from '../../../../modules/model/testing/test-bar';
import type { Row } from '../../../../modules/model/base/surroundings';
import { Storage } from '../../../../modules/model/base/storage';
import { UiTicketModal } from './modal-ticket';

const IN_CASH = { status: 'PD', payment: 'PAYCASH' };
const ON_ACCOUNT = { status: 'PP', payment: 'PAYACCOUNT', account: '3' };
/**
 * Paid in cash like the first, but tied to account 3 and its invoice 6, which is what brings up
 * the option to view the account's invoice.
 */
const SETTLED = { ...IN_CASH, account: '3', invceac: '6' };

/**
 * The fields are spread last, so a case can add to the ticket or override it. Invoice record 5 is
 * there in each case but belongs to the ticket only where the case lists it.
 */
async function open(fields: object) {
    const { data, place } = openBar();
    data.Apply(
        { table: 'INVOICEBUSINESS', objid: '4', place: '1', status: 'AC', name: 'Peña' },
        { table: 'PAYACCOUNT', objid: '3', place: '1', status: 'AC', client: '4' },
        { table: 'ACCOUNTINVOICE', objid: '6', account: '3', invoice: 'A00000001' },
        { table: 'TICKETINVOICE', objid: '5', ticket: '10', status: 'AC', client: '4' },
        { table: 'TICKET', objid: '10', place: '1', price: '5.00', orderno: '1-23', ...fields },
    );
    const ticket = data.Get<Ticket>('TICKET', '10');
    // Ask returns a promise that never settles, as if the dialog it opened stayed on screen for
    // the rest of the test.
    const opened = await openScreen(UiTicketModal, {
        data,
        inputs: { ticket },
        providers: [{ provide: overlayService, useValue: { Ask: vi.fn(() => new Promise(() => undefined)) } }],
    });
    const dismiss = vi.fn(async () => true);
    opened.screen.modal = { dismiss };
    return { ...opened, place, ticket, dismiss };
}

it.each<[string, object, string | null, string]>([
    ['not paid', { status: 'AC' }, null, 'Imprimir ticket'],
    ['paid in cash', IN_CASH, 'Emitir factura', 'Imprimir ticket'],
    ['paid and cancelled', { ...IN_CASH, status: 'CC', flags: TicketFlags.of('TicketPaid') }, null, 'Imprimir ticket'],
    ['paid with an invoice', { ...IN_CASH, invoice: ['5'] }, 'Modificar factura', 'Imprimir factura'],
    ['charged to an account that owes it', ON_ACCOUNT, null, 'Imprimir ticket'],
    ['settled with an account', SETTLED, 'Ver factura de cliente', 'Imprimir ticket'],
    ['settled with an invoice of its own', { ...SETTLED, invoice: ['5'] }, null, 'Imprimir factura'],
])('offers for a ticket %s what can be done with it', async (_state, fields, option, print) => {
    const { part, element, tap } = await open(fields);
    expect(part('modalticket-print-button')!.textContent.trim()).toBe(print);
    expect(part('modalticket-options-button') !== null).toBe(option !== null);
    // Without an options button there is no menu to open, so the case ends here.
    if (!option) return;
    await tap('modalticket-options-button');
    // Picks the entries by the start of their data-id, so other entries in the menu don't disturb
    // the comparison.
    const options = [...element.querySelectorAll('ui-menu button[data-id^=modalticket-invoice]')];
    expect(options.map(entry => entry.textContent.trim())).toEqual([option]);
});

it('shows the invoice of the account once', async () => {
    const { tap, part } = await open(SETTLED);
    // The first Ask is still pending in the second round, so choosing the entry again must not
    // open a second dialog.
    for (let taps = 0; taps < 2; taps++) {
        await tap('modalticket-options-button');
        await tap('modalticket-invoice-view');
        // Waits until the menu has closed, so that the next round opens it instead of acting on
        // the old one.
        await vi.waitFor(() => expect(part('modalticket-invoice-view')).toBeNull());
    }
    expect(TestBed.inject(overlayService).Ask).toHaveBeenCalledOnce();
    expect(part('modalticket-print-ticket')).not.toBeNull();
});

it('writes an invoice for a ticket of the past in place of its receipt, which then shows its new number', async () => {
    const { data, sell } = openBar();
    data.Apply({ table: 'INVOICEBUSINESS', objid: '4', place: '1', status: 'AC', name: 'Peña', taxid: 'B60599263' });
    data.Apply({ table: 'PLACE', objid: '1', status: 'AC', clients: ['4'] });
    const storage = new Storage();
    // Loads a row as a volatile object in the separate storage, apart from the bar's live records.
    const past = (table: TableName, objid: string, fields: object) => {
        // The ticket names its product and change rows before they are loaded. If an object with
        // that id is already in the storage, it is filled instead of a second one being added.
        const known = storage.GetByRef(table, objid);
        const object = known ?? data.NewObject(table, objid, { volatile: true, storage });
        if (!known) storage.AddObject(object);
        object.FromData({ table, objid, ...fields } as Row);
        return object;
    };
    const unit = { status: 'AC', price: '5.00', charge: '5.00', product: sell(5).objid };
    const number = { series: 'S1', invceno: 'T00000007' };
    const lists = { products: ['20'], changes: ['21'] };
    const ticket = past('TICKET', '10', { place: '1', price: '5.00', ...number, ...IN_CASH, ...lists }) as Ticket;
    past('TICKETPRODUCT', '20', { ...unit, ticket: '10' });
    past('TICKETCHANGE', '21', { ticket: '10', reason: 'F', series: 'S1', invoice: 'T00000007', total: '5.00' });
    const { tap, part, settle } = await openScreen(UiTicketModal, { data, inputs: { ticket } });
    await tap('modalticket-options-button');
    await tap('modalticket-invoice-edit');
    // While the client is being chosen, the dialog offers neither printing nor the menu.
    expect([part('modalticket-print-button'), part('modalticket-options-button')]).toEqual([null, null]);
    // The thumbnail has no handler of its own, so the click on its text bubbles up to whoever
    // listens on the element.
    part('clientthumb-brief-info')!.click();
    await settle();
    await tap('ticketinvoice-create-button');
    // Gives undefined until a ticket row has been committed, which is what the wait below relies
    // on.
    const sent = () => data.committed.find(({ relation }) => relation.table === 'TICKET')?.entrynfo;
    await vi.waitFor(() => expect(sent()).toBeDefined());
    // The invoice gets a number of its own and doesn't continue from the receipt's T00000007.
    expect(sent()!['invceno']).toBe('F00000001');
    await settle();
    expect(part('modalticket-print-button')!.textContent.trim()).toBe('Imprimir factura');
    expect(part('modalticket-print-ticket')!.textContent).toContain('F00000001');
});

it('prints once, however often it is tapped, and closes', async () => {
    const { tap, place, ticket, dismiss } = await open(IN_CASH);
    const printed = vi.fn();
    // The dialog prints by raising an event on the place, so the test listens there and needs no
    // printer.
    place.OnTicket.subscribe(printed);
    await tap('modalticket-print-button');
    // Dismissing is only a mock, so the dialog is still on screen and its button can be tapped
    // again.
    await tap('modalticket-print-button');
    // Comparing the whole list of calls checks both that there was just one and what it carried.
    expect(printed.mock.calls).toEqual([[{ ticket, event: 'OnPrint', isauto: false }]]);
    expect(dismiss).toHaveBeenCalledTimes(1);
});
