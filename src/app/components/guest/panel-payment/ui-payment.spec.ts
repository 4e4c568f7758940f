/*
 * Renders the payment panel over a test bar, with the guest service, the cash question and the
 * nearness check replaced by mocks. Each test gets a table with two sent bills from openBills,
 * changes the choice or the bills, and looks at what the mocks and onClose received. The mocks are
 * shared by all tests, so their calls are cleared before each one, and a different answer is set
 * for a single call only.
 */
import { TestBed } from '@angular/core/testing';
import { beforeEach, expect, it, vi } from 'vitest';
import { toastService } from '../../../modules/common/toast-service';
import { guestService } from '../../../modules/guest/guest-service';
import { nearByControl } from '../../../modules/guest/near-by-control';
import { openBar } from '../../../modules/model/testing/test-bar';
import type { QrCode } from '../../../modules/model/qr-code';
import type { Ticket } from '../../../modules/model/ticket';
import { openScreen } from '../../../../testing/screen';
import { cashAsking } from '../../model/ticket/cash-asking';
import { UiPayment } from './ui-payment';

const asked = { AskPayment: vi.fn(async () => 'sent') };
const cash = { AskGuest: vi.fn(async () => ({ amount: 50 }) as { amount: number } | undefined) };
const near = { Check: vi.fn(async () => true) };
// Clearing forgets the recorded calls but keeps the default answers given above: sent, 50 in cash,
// and near.
beforeEach(() => void vi.clearAllMocks());

/** A table with a bill of 12.50 and one of 7.30. */
async function openBills() {
    const bar = openBar();
    // With a card minimum of 10 the bill of 12.50 may be paid by card alone, and the one of 7.30
    // may not.
    bar.configure({ optionTableService: '1', optionCreditCard: '1', amountCreditCard: '10' });
    const bills: Ticket[] = [];
    for (const price of [12.5, 7.3]) {
        const bill = bar.order(bar.sell(price));
        bill.status = 'AC';
        bar.place.DelCart(bill);
        await bar.send(bill);
        bills.push(bill);
    }
    // The ids are read only after the sending, because the table refers to its bills by them.
    const tickets = bills.map(({ objid }) => objid!);
    bar.data.Apply({ table: 'QRCODE', objid: '1', place: '1', status: 'AC', number: '12', tickets });
    const table = bar.data.Get<QrCode>('QRCODE', '1');
    const providers = [
        { provide: guestService, useValue: asked },
        { provide: cashAsking, useValue: cash },
        { provide: nearByControl, useValue: near },
    ];
    const opened = await openScreen(UiPayment, { data: bar.data, inputs: { table }, providers });
    return { ...opened, bills };
}

it('a guest chooses among the bills of the table and hands over one note for them', async () => {
    const { part, tap, element, screen, bills, settle } = await openBills();
    // With two bills nothing is chosen beforehand, so there is nothing to pay until a box is
    // ticked.
    expect(part<HTMLButtonElement>('payment-show-button')!.disabled).toBe(true);
    for (const box of element.querySelectorAll<HTMLInputElement>('input[type=checkbox]')) box.click();
    await settle();
    expect(screen.price).toBe(19.8);
    await tap('payment-show-button');
    await tap('payment-cash-button');
    expect(asked.AskPayment).toHaveBeenCalledExactlyOnceWith(bills, 'PAYCASH');
    // The note of 50 is split over both bills: the second gets its exact 7.30 and the first the
    // remaining 42.70, which holds its price of 12.50 and all the change.
    expect(bills.map(({ given }) => given)).toEqual([42.7, 7.3]);
});

it('an impatient guest sends for the waiter once', async () => {
    const { tap, element, part, settle } = await openBills();
    element.querySelector<HTMLInputElement>('input[type=checkbox]')!.click();
    await settle();
    await tap('payment-show-button');
    const button = part('payment-card-button')!;
    // Both clicks come without a wait between them, so the second one meets a payment that is
    // still running.
    button.click();
    button.click();
    await settle();
    expect(asked.AskPayment).toHaveBeenCalledOnce();
});

it('nobody is sent for when the guest is away or thinks better of it, nor for too little on a card', async () => {
    const { tap, element, part, settle } = await openBills();
    // Only the second bill is ticked, and its 7.30 stays below the card minimum of 10.
    element.querySelectorAll<HTMLInputElement>('input[type=checkbox]')[1].click();
    await settle();
    await tap('payment-show-button');
    expect(part<HTMLButtonElement>('payment-card-button')!.disabled).toBe(true);
    // The first attempt ends at the nearness check, before the cash question. The second passes
    // that check and ends at the question, which is why AskGuest is called once over both
    // attempts.
    near.Check.mockResolvedValueOnce(false);
    await tap('payment-cash-button');
    cash.AskGuest.mockResolvedValueOnce(undefined);
    await tap('payment-cash-button');
    expect(cash.AskGuest).toHaveBeenCalledOnce();
    expect(asked.AskPayment).not.toHaveBeenCalled();
});

it('a guest whose friend has paid meanwhile hears so, and is not sent for', async () => {
    const { tap, element, screen, bills, data, settle } = await openBills();
    const closed = vi.fn();
    screen.onClose.subscribe(closed);
    const { ShowAlert } = TestBed.inject(toastService);
    // Marks the bills as paid first and ticks once afterwards, so the panel hears of them
    // together.
    const pay = (...paid: Ticket[]) => {
        for (const bill of paid) data.Apply({ table: 'TICKET', objid: bill.objid!, status: 'PD' });
        data.Tick();
    };
    element.querySelector<HTMLInputElement>('input[type=checkbox]')!.click();
    await settle();
    await tap('payment-show-button');
    // The bills are paid while the cash question is open, which is after the choice was taken and
    // before staff are asked. The panel is busy then, so its refresh must leave the ending to the
    // running payment; otherwise the message and the closing would come twice.
    cash.AskGuest.mockImplementationOnce(async () => {
        pay(...bills);
        return { amount: 50 };
    });
    await tap('payment-cash-button');
    expect(asked.AskPayment).not.toHaveBeenCalled();
    expect(ShowAlert).toHaveBeenCalledExactlyOnceWith('success', 'Ticket pagado');
    expect(closed).toHaveBeenCalledExactlyOnceWith(false);
});

it('closes once the last bill of the table is paid', async () => {
    const { screen, bills, data } = await openBills();
    const closed = vi.fn();
    screen.onClose.subscribe(closed);
    // The check at the start of the second round proves that one open bill keeps the panel open.
    // The first bill gets PP and the second PD, so the list empties only after the last step.
    for (const [at, { objid }] of bills.entries()) {
        expect(closed).toHaveBeenCalledTimes(0);
        data.Apply({ table: 'TICKET', objid: objid!, qrcode: '1', status: at ? 'PD' : 'PP' });
        data.Tick();
    }
    expect(closed).toHaveBeenCalledExactlyOnceWith(false);
});

it('who hears the screen is at the ways to pay once they open, and back at the bill afterwards', async () => {
    const { tap, element, part, settle } = await openBills();
    // An element can take the focus only while it is in the document.
    document.body.append(element);
    element.querySelector<HTMLInputElement>('input[type=checkbox]')!.click();
    await settle();
    // A click from code does not move the focus, so the button gets it first; it is also where the
    // focus must return.
    part('payment-show-button')!.focus();
    await tap('payment-show-button');
    expect(document.activeElement!.role).toBe('dialog');
    await tap('payment-hide-button');
    expect(document.activeElement).toBe(part('payment-show-button'));
});
