/*
 * Opens the ticket panel on orders of a test bar and works it as staff would, by tapping and
 * ticking what it draws. Each test places its tickets first, opens the panel on one of them, and
 * then compares the model, the text on the screen or the list `done` with what is expected. That
 * list gathers what the panel emits, so it shows the order of events and also that a refused step
 * emitted nothing. Mocked dialogs give the answers of the staff, and in one test the ticket
 * changes while such a dialog is open.
 */
import { TestBed } from '@angular/core/testing';
import { beforeEach, expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { alertService } from '../../../../modules/common/alert-service';
import { toastService } from '../../../../modules/common/toast-service';
import { Business } from '../../../../modules/model/business';
import { askPayment } from '../../../../modules/model/orders/guest-actions';
import { PayAccount } from '../../../../modules/model/pay-account';
import type { Product } from '../../../../modules/model/product';
import { openBar } from '../../../../modules/model/testing/test-bar';
import type { Ticket } from '../../../../modules/model/ticket';
import { moveTo, pay, placeOrder } from '../../../../modules/model/orders/ticket-actions';
import { TicketInvoice } from '../../../../modules/model/ticket-invoice';
import { cashAsking } from '../cash-asking';
import { TicketAction, UiTicketView } from './ui-ticket-view';

let bar: ReturnType<typeof openBar>;
/**
 * What the panel has emitted, in order: actions and 'close' as strings, the new part of a split as
 * the ticket itself. Tests tell the two kinds apart with `typeof`.
 */
let done: (TicketAction | 'close' | Ticket)[];

beforeEach(() => {
    bar = openBar();
    bar.place.SetConfigOption('optionCreditCard', true);
    done = [];
});

/**
 * Waits until the bar has sent the order, so that a test starts from a ticket that was handed on
 * and not from a cart.
 */
async function placed(...products: Product[]): Promise<Ticket> {
    const ticket = placeOrder(bar.order(...products));
    await bar.send(ticket);
    return ticket;
}

/**
 * Listens to three outputs of the opened panel and adds two helpers to those of `openScreen`. The
 * subscriptions start once the screen is open, so `done` holds only what is emitted after that.
 */
async function open(ticket: Ticket) {
    const opened = await openScreen(UiTicketView, { data: bar.data, inputs: { place: bar.place, ticket } });
    const { screen, tap, part, element, settle } = opened;
    screen.onAction.subscribe(action => done.push(action));
    screen.onSplit.subscribe(part => done.push(part));
    screen.onClose.subscribe(() => done.push('close'));
    return {
        ...opened,
        choose: async (option: string) => {
            await tap('ticketview-options-button');
            await tap(`ticketview-${option}-option`);
            // The menu closes a moment later.
            await vi.waitFor(() => expect(part('ticketview-print-option')).toBeNull());
        },
        /** Ticks so many units of those that are listed. */
        tick: async (count: number) => {
            // Boxes are taken in the order in which they are drawn, and a count above their number
            // simply ticks them all. The screen settles once, after the last click.
            const boxes = element.querySelectorAll<HTMLElement>('[data-id="productticket-expand-product-check"]');
            for (const box of [...boxes].slice(0, count)) box.click();
            await settle();
        },
    };
}

// The seven prices add up to 33.75. The first two boxes belong to the two units of 1.80, which
// gives 3.60, and the next three to 8.50, 12 and 4.35, which gives 24.85. The bill that was there
// first keeps 3.10 and 2.20.
it('a bill of seven is split in three: one part is paid in cash, one by card, one goes on an account', async () => {
    bar.place.SetConfigOption('optionPayAccount', true);
    const account = Object.assign(new PayAccount(null, bar.data), { place: bar.place, name: 'Peña', status: 'AC' });
    bar.place.AddPayAccount(account);
    const ticket = await placed(...[3.1, 2.2, 4.35, 12, 8.5, 1.8, 1.8].map(price => bar.sell(price)));
    const { choose, tick, tap, set, part } = await open(ticket);
    const parts: Ticket[] = [];
    for (const [units, price] of [
        [2, '3,60€'],
        [3, '24,85€'],
    ] as const) {
        await choose('split');
        await tick(units);
        expect(part('ticketview-split-price')?.textContent).toBe(price);
        await tap('ticketview-submit-split');
        // The strings in `done` are passed over, and so is the part of the round before, which
        // leaves the ticket that this split has just emitted.
        parts.push(done.find(entry => typeof entry === 'object' && !parts.includes(entry)) as Ticket);
    }
    const bills = [ticket, ...parts];
    expect(bills.map(({ Length }) => Length)).toEqual([2, 2, 3]);
    // Added up in cents, 530 + 360 + 2485 is 3375, so no cent is lost between the bills. The
    // comparison is a close one because the prices are floating-point numbers.
    expect(bills.reduce((sum, { price }) => sum + price! * 100, 0)).toBeCloseTo(3375);

    // The guest hands over 50 for a bill of 5.30. That amount has to end up in `given`, which
    // stays null for the card and the account.
    vi.spyOn(TestBed.inject(cashAsking), 'Ask').mockResolvedValue({ amount: 50 });
    await tap('ticketview-paycash-button');
    // The same panel goes on with another ticket, as it does when the shell replaces its input.
    await set({ ticket: parts[0] });
    await tap('ticketview-paycard-button');
    await set({ ticket: parts[1] });
    await choose('account');
    await tap('ticketview_Peña_radio');
    await tap('ticketview-submit-payaccount');
    expect(bills.map(({ payment, given }) => [payment, given])).toEqual([
        ['PAYCASH', 50],
        ['PAYCARD', null],
        ['PAYACCOUNT', null],
    ]);
    // Cash and card only close the panel, while an account emits its action first and then closes.
    // The parts themselves are filtered out, since they are tickets and not strings.
    expect(done.filter(entry => typeof entry === 'string')).toEqual([
        'SPLIT',
        'SPLIT',
        'close',
        'close',
        'ACCOUNT',
        'close',
    ]);
});

it('the next step is to take the money in the way that the guest asked for', async () => {
    const ticket = await placed(bar.sell(15));
    const { element, settle } = await open(ticket);
    // Gives the name of the button that is marked as the main one, read after the ticket was
    // updated and the screen has settled.
    const next = async () => {
        ticket.DoUpdate();
        await settle();
        return element.querySelector('.zb-actions .main')?.getAttribute('data-id');
    };
    expect(await next()).toBe('ticketview-paycash-button');
    askPayment(ticket, bar.data.session, 'PAYCARD');
    expect(await next()).toBe('ticketview-paycard-button');
    // The guest still asks for the card, but with tracking on there is something to prepare, and
    // that goes before the money.
    bar.place.SetConfigOption('optionTrackTicket', true);
    expect(await next()).toBe('ticketview-prepare-button');
    // Where guests pay first, preparing no longer comes before the money, so the request for the
    // card decides again.
    bar.place.SetConfigOption('optionPrePayment', true);
    expect(await next()).toBe('ticketview-paycard-button');
});

// Singly the two dishes cost 22.00, in the menu 15.90. The test doesn't fix how the menu price is
// shared out, only that the dish has a share above zero and that this share leaves the price.
it('a dish of a paid menu goes back, and its share of the price with it', async () => {
    const [salad, fish] = [bar.sell(7.5), bar.sell(14.5)];
    bar.offer(15.9, [salad], [fish]);
    const ticket = await placed(salad, fish);
    const { choose, tick, tap, element } = await open(ticket);
    await tap('ticketview-paycard-button');
    await choose('return');
    await tick(1);
    await tap('ticketview-submit-return');
    const refund = Number(ticket.ToRefund);
    expect(refund).toBeGreaterThan(0);
    expect(element.querySelector('[data-id="ticketview-submit-refund"]')!.textContent).toContain(refund.toFixed(2));
    await tap('ticketview-submit-refund');
    // Rounded to cents, because subtracting two prices may leave a tiny remainder that would fail
    // an exact comparison.
    expect([ticket.ToRefund, ticket.price]).toEqual([null, Math.round((15.9 - refund) * 100) / 100]);
    // The payment by card has already emitted a 'close', which says nothing about the return.
    expect(done.filter(entry => entry !== 'close')).toEqual(['RETURN', 'REFUND']);
});

it('whoever gives back a dish that was paid online reads where its money has to come from', async () => {
    const ticket = await placed(bar.sell(11), bar.sell(7.2));
    ticket.payment = 'PAYPAL';
    const { choose, tick, tap, part } = await open(ticket);
    // Answering no keeps the ticket paid, so the return can still be tried on it afterwards. The
    // question only has to name the whole price, 11 + 7.20 = 18.20.
    const ask = vi.spyOn(TestBed.inject(alertService), 'Ask').mockResolvedValue(false);
    await choose('reopen');
    expect(ask.mock.lastCall![1]).toContain('18,20€');
    await choose('return');
    await tick(1);
    await tap('ticketview-submit-return');
    expect(part('ticketview-refund-paypal')).not.toBeNull();
});

it('the buttons to pay are in sight once a dish from the end of a long order went back, and so are the tables', async () => {
    const { choose, tick, tap, element } = await open(await placed(bar.sell(3), bar.sell(4)));
    const list = element.querySelector('.scroll')!;
    await choose('return');
    // Ticking must not move the list, or staff would lose their place in a long order. Going back
    // to the plain view, or on to the tables, does bring it to the top.
    list.scrollTop = 300;
    await tick(1);
    expect(list.scrollTop).toBe(300);
    await tap('ticketview-submit-return');
    expect(list.scrollTop).toBe(0);
    list.scrollTop = 300;
    await choose('table');
    expect(list.scrollTop).toBe(0);
});

it('a bill of 3,000 and more is paid with its invoice, and not before', async () => {
    const ticket = await placed(bar.sell(3000));
    ticket.comments = 'Factura a Olmo';
    const { tap, part, settle } = await open(ticket);
    await tap('ticketview-paycard-button');
    // The chosen way of paying waits in `pendpay`, and the ticket doesn't count as paid until the
    // invoice is there.
    expect([ticket.IsPaid, ticket.pendpay]).toEqual([false, 'PAYCARD']);
    expect(part('ticketview-comments-info')!.textContent).toBe('“Factura a Olmo”');
    // Setting `value` from code fires no event, so the input event is sent by hand for the form to
    // notice the text.
    const type = async (field: string, text: string) => {
        const input = part(field)!.querySelector('input')!;
        input.value = text;
        input.dispatchEvent(new Event('input'));
        await settle();
    };
    const create = part<HTMLButtonElement>('ticketinvoice-create-button')!;
    await type('clientedit-name-text', 'Talleres Olmo');
    await type('clientedit-taxid-text', '12345678A');
    expect(create.disabled).toBe(true);
    // Only the last letter differs from the attempt before: A keeps the button disabled, while a
    // small z enables it and is stored as a capital.
    await type('clientedit-taxid-text', '12345678z');
    expect(create.disabled).toBe(false);
    await tap('ticketinvoice-create-button');
    expect([ticket.payment, ticket.pendpay, ticket.invoice!.taxid]).toEqual(['PAYCARD', null, '12345678Z']);
});

it('the client of one bill is not proposed for the next, and another device may name one meanwhile', async () => {
    const [one, other] = [await placed(bar.sell(3000)), await placed(bar.sell(4000))];
    const { tap, part, set, settle } = await open(one);
    const field = () => part('clientedit-name-text')!.querySelector('input')!;
    await tap('ticketview-paycard-button');
    field().value = 'Talleres Olmo';
    field().dispatchEvent(new Event('input'));
    await settle();
    // Its money was taken in another panel.
    pay(other, 'PAYCASH');
    // This ticket already waits for its invoice when it is handed over, so the panel opens
    // straight on the invoice form, and the name typed for the first client must not be in it.
    await set({ ticket: other });
    expect(field().value).toBe('');
    const client = Object.assign(new Business(null, bar.data), { name: 'Bodegas Sur', taxid: '12345678Z' });
    // The invoice arrives while the empty form is open, and its client has to show up in the field
    // without a tap.
    other.invoice = Object.assign(new TicketInvoice(null, bar.data), { ticket: other, client, status: 'AC' });
    await settle();
    expect(field().value).toBe('Bodegas Sur');
});

it('a payment that could not be handed on was none, also when it waited for its invoice', async () => {
    const [ticket, large] = [await placed(bar.sell(3)), await placed(bar.sell(3000))];
    const { tap, set, part, settle, data } = await open(ticket);
    data.refuses = true;
    await tap('ticketview-paycard-button');
    // The refused payment is taken back from the ticket, and no 'close' was emitted, so staff can
    // simply tap again.
    expect([ticket.IsPaid, ticket.payment, done]).toEqual([false, null, []]);
    data.refuses = false;
    await tap('ticketview-paycard-button');
    expect([ticket.payment, done]).toEqual(['PAYCARD', ['close']]);

    await set({ ticket: large });
    // Here the money is taken after the ticket was handed over, so it is the ticket's own refresh
    // and not the changed input that brings up the invoice form.
    pay(large, 'PAYCASH');
    await settle();
    for (const [id, text] of [
        ['name', 'Talleres Olmo'],
        ['taxid', '12345678Z'],
    ]) {
        const input = part(`clientedit-${id}-text`)!.querySelector('input')!;
        input.value = text;
        input.dispatchEvent(new Event('input'));
    }
    await settle();
    data.refuses = true;
    await tap('ticketinvoice-create-button');
    expect([large.IsPaid, large.pendpay]).toEqual([false, 'PAYCASH']);
    data.refuses = false;
    await tap('ticketinvoice-create-button');
    // Two attempts were made, yet one valid invoice remains: the refused one must not count beside
    // the second.
    expect([large.payment, large.pendpay, large.invoices.filter(({ IsValid }) => IsValid).length]).toEqual([
        'PAYCASH',
        null,
        1,
    ]);
});

it('shows a merged bill before it is merged, and leaves both as they are when that is called off', async () => {
    const [one, other] = [await placed(bar.sell(3)), await placed(bar.sell(4))];
    other.comments = 'Alergia';
    const { choose, tap, part } = await open(one);
    const price = () => part('ticketview-header-price')!.textContent;
    await choose('merge');
    await tap('ticketview-ticket-merge');
    // The header already shows 3 + 4 = 7, but both tickets keep their own price, since only a
    // preview was made.
    expect([price(), one.price, other.price]).toEqual(['7,00€', 3, 4]);
    await tap('ticketview-cancel-merge');
    expect(price()).toBe('3,00€');
    await choose('merge');
    await tap('ticketview-ticket-merge');
    await tap('ticketview-submit-merge');
    expect([one.price, one.comments, other.status, done]).toEqual([7, 'Alergia', 'DE', ['MERGE']]);
});

// Each row changes the other bill after it was picked and before the merge is confirmed. A moved
// bill gives the general message, a paid one the message about the other order.
it.each([
    ['it has moved', 'Juntar comandas', 'ha cambiado de mesa', (other: Ticket) => moveTo(other, null)],
    ['it was paid', 'Ya estaba pagada', 'la otra comanda', (other: Ticket) => pay(other, 'PAYCARD')],
])('says why another bill can no longer be merged: %s', async (_, title, message, change) => {
    const [one, other] = [await placed(bar.sell(3)), await placed(bar.sell(4))];
    const { choose, tap } = await open(one);
    await choose('merge');
    await tap('ticketview-ticket-merge');
    change(other);
    await tap('ticketview-submit-merge');
    const { Tell } = TestBed.inject(alertService);
    expect(Tell).toHaveBeenCalledExactlyOnceWith(title, expect.stringContaining(message));
});

it('another ticket starts without what was being done to the last one, and money taken elsewhere is not taken twice', async () => {
    const [one, other] = [await placed(bar.sell(3), bar.sell(2)), await placed(bar.sell(4))];
    const { choose, tick, tap, set, part } = await open(one);
    await choose('split');
    await tick(1);
    await set({ ticket: other });
    expect(part('ticketview-submit-split')).toBeNull();
    // The marks stand on the units of the first ticket, so they have to be cleared there although
    // the panel now shows another.
    expect(one.products.some(({ isSelected }) => isSelected)).toBe(false);
    // While the cash dialog is open, the ticket is paid by card elsewhere. The 10 that come back
    // must then neither overwrite that payment nor close the panel.
    vi.spyOn(TestBed.inject(cashAsking), 'Ask').mockImplementation(async () => {
        other.payment = 'PAYCARD';
        return { amount: 10 };
    });
    await tap('ticketview-paycash-button');
    expect([other.payment, done]).toEqual(['PAYCARD', []]);
    expect(TestBed.inject(alertService).Tell).toHaveBeenCalledOnce();
});

it('tells the accounts of somebody with two companies apart', async () => {
    bar.place.SetConfigOption('optionPayAccount', true);
    // Both accounts are called Jon and differ only in their company, so the label has to carry the
    // company's name as well.
    for (const [objid, name] of Object.entries({ 4: 'Naviera', 5: 'Norte' })) {
        const fields = { place: '1', status: 'AC' } as const;
        bar.data.Apply({ table: 'INVOICEBUSINESS', objid, name, ...fields });
        bar.data.Apply({ table: 'PAYACCOUNT', objid, name: 'Jon', client: objid, ...fields });
    }
    const { choose, element } = await open(await placed(bar.sell(5)));
    await choose('account');
    const accounts = [...element.querySelectorAll('[data-id="ticketview-account-radiogroup"] label')];
    expect(accounts.map(account => account.textContent.trim())).toEqual(['Jon Naviera', 'Jon Norte']);
});

it('charges no account that was blocked while its name stood in the list', async () => {
    bar.place.SetConfigOption('optionPayAccount', true);
    const account = Object.assign(new PayAccount(null, bar.data), { place: bar.place, name: 'Peña', status: 'AC' });
    bar.place.AddPayAccount(account);
    const ticket = await placed(bar.sell(3));
    const { choose, tap, element, settle } = await open(ticket);
    await choose('account');
    element.querySelector<HTMLInputElement>('[data-id="ticketview-account-radiogroup"] input')!.click();
    await settle();
    // The account is blocked after it was picked and before it is confirmed, so the check has to
    // happen at the moment of charging and not when the list is filled.
    account.status = 'BL';
    await tap('ticketview-submit-payaccount');
    expect([ticket.account, ticket.IsPaid, done]).toEqual([null, false, []]);
    expect(TestBed.inject(toastService).ShowAlert).toHaveBeenCalledOnce();
});
