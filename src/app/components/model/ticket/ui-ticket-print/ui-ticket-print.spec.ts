/*
 * Renders the receipt of a ticket built from raw records and reads the line that says how it was
 * paid.
 */
import { expect, it } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { openBar } from '../../../../modules/model/testing/test-bar';
import type { Ticket } from '../../../../modules/model/ticket';
import { UiTicketPrint } from './ui-ticket-print';

// An account is named while it is what paid; once cash has settled it, the cash is named. Without
// a payment there is no such line, so the query finds nothing and the text is undefined.
it.each([
    ['charged to an account', { status: 'PP', payment: 'PAYACCOUNT', account: '3' }, 'Pagado a cuenta Carmen'],
    ['settled with the account', { status: 'PD', payment: 'PAYCASH', account: '3' }, 'Pagado en efectivo'],
    ['paid nobody knows how', { status: 'PD' }, undefined],
])('says of an order %s how it was paid, and by whom later', async (_state, fields, text) => {
    const { data } = openBar();
    data.Apply(
        { table: 'PAYACCOUNT', objid: '3', place: '1', status: 'AC', name: 'Carmen' },
        { table: 'TICKET', objid: '10', place: '1', price: '5.00', ...fields },
    );
    const inputs = { ticket: data.Get<Ticket>('TICKET', '10') };
    const { element } = await openScreen(UiTicketPrint, { data, inputs });
    // Runs of white space from the markup are joined into one blank before comparing.
    expect(element.querySelector('.paid')?.textContent.trim().replace(/\s+/g, ' ')).toBe(text);
});
