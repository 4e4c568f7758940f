/*
 * Opens the cash dialog on test orders and reads the answer from its accept button, which carries
 * both the text and whether the sum is enough. Money is entered in three ways: number pad,
 * banknote buttons and real key events.
 */
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { UiCashPayModal } from './ui-cash-pay-modal';

const key = (digit: string) => `ticketcash-numpad_${digit}`;

// Digits fill up from the cents: 2, 0, 0, 0 reads as 20.00, which leaves 3.50 missing from 23.50.
// A digit after a banknote starts afresh, so 50 and then 5 is 0.05, with 23.45 missing. Taking
// back the last digit of 300.00 leaves 30.00, hence 6.50 in change.
it.each([
    ['nothing typed', [], 'Aceptar el pago', true],
    ['too little', ['2', '0', '0', '0'].map(key), 'Faltan 3,50€', false],
    ['the exact sum', ['2', '3', '5', '0'].map(key), 'Importe exacto', true],
    ['a banknote', ['ticketcash-oncash_50'], 'Cambio 26,50€', true],
    ['a digit after a banknote', ['ticketcash-oncash_50', key('5')], 'Faltan 23,45€', false],
    ['a digit taken back', [...['3', '0', '0', '0', '0'].map(key), key('B')], 'Cambio 6,50€', true],
])('says what to give back for %s', async (_, taps, answer, isEnough) => {
    const bar = openBar();
    const { element, tap, part } = await openScreen(UiCashPayModal, {
        data: bar.data,
        inputs: { tickets: [bar.order(bar.sell(23.5))] },
    });
    expect(element.textContent).toContain('(23.50€)');
    for (const id of taps) await tap(id);
    const accept = part<HTMLButtonElement>('ticketcash-submit-button')!;
    expect([accept.textContent.trim(), !accept.disabled]).toEqual([answer, isEnough]);
});

it('asks for what comes onto the order while the guest looks for the money', async () => {
    const bar = openBar();
    const ticket = bar.order(bar.sell(20));
    const { tap, part, settle } = await openScreen(UiCashPayModal, { data: bar.data, inputs: { tickets: [ticket] } });
    await tap('ticketcash-oncash_20');
    // The note of 20 was exact until this product raised the price to 23.50.
    ticket.CartAdd(ticket.ToCart(bar.sell(3.5), []));
    await settle();
    expect(part('ticketcash-submit-button')!.textContent.trim()).toBe('Faltan 3,50€');
});

it('takes what is typed on the keyboard of a till, and accepts with Enter once it is enough', async () => {
    const bar = openBar();
    const inputs = { tickets: [bar.order(bar.sell(4.2))] };
    const { screen, settle, part } = await openScreen(UiCashPayModal, { data: bar.data, inputs });
    const dismiss = vi.fn(async () => true);
    screen.modal = { dismiss };
    const type = async (...keys: string[]) => {
        for (const key of keys) document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
        await settle();
    };
    // A single 4 is only 0.04 of the 4.20 due, so Enter must do nothing yet.
    await type('4', 'Enter');
    expect(dismiss).not.toHaveBeenCalled();
    // Backspace clears the 4 first; 5, 0, 0 then reads as 5.00.
    await type('Backspace', '5', '0', '0');
    expect(part('ticketcash-submit-button')!.textContent.trim()).toBe('Cambio 0,80€');
    await type('Enter');
    expect(dismiss).toHaveBeenCalledExactlyOnceWith({ amount: 5 }, 'answered');
});
