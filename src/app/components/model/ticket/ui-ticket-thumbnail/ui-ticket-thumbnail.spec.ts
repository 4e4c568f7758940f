/*
 * Follows one large bill on its card in the list, from the payment that has to wait for an invoice
 * to the moment the invoice exists.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { Business } from '../../../../modules/model/business';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { makeInvoice, placeOrder } from '../../../../modules/model/orders/ticket-actions';
import { cashAsking } from '../cash-asking';
import { UiTicketThumbnail } from './ui-ticket-thumbnail';

it('asks for an invoice when a large bill is to be paid, and not when the cash was called off', async () => {
    const bar = openBar();
    bar.place.SetConfigOption('optionCreditCard', true);
    // 3000 is enough for the payment to require an invoice first.
    const ticket = placeOrder(bar.order(bar.sell(3000)));
    await bar.send(ticket);
    const { screen, tap, part, settle } = await openScreen(UiTicketThumbnail, {
        data: bar.data,
        inputs: { place: bar.place, ticket },
    });
    const asked = vi.fn();
    screen.onInvoice.subscribe(asked);
    await tap('ticketthumb-paycard-button');
    // The card payment is only noted in `pendpay`; the ticket is not paid, and the invoice was
    // asked for once.
    expect([ticket.pendpay, ticket.IsPaid, asked.mock.calls.length]).toEqual(['PAYCARD', false, 1]);
    // Undefined stands for cash that was called off. The count of requests must then stay at one.
    vi.spyOn(TestBed.inject(cashAsking), 'Ask').mockResolvedValue(undefined);
    await tap('ticketthumb-paycash-button');
    expect(asked).toHaveBeenCalledOnce();
    // No further tap is needed: making the invoice also completes the payment.
    makeInvoice(ticket, new Business(null, bar.data));
    await settle();
    expect([ticket.IsPaid, part('ticketthumb-invoice-icon') !== null]).toEqual([true, true]);
});
