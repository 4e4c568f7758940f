import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { type AlertOptions, alertService } from '../../../../modules/common/alert-service';
import { PayAccount } from '../../../../modules/model/pay-account';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { reportService } from '../../../../modules/report-service';
import { UiPayAccountEdit } from './ui-payaccount-edit';

/** An account that owes 10.00 and 20.20, as the owner (1) or a waiter (2) sees it; `isNew` is one that is being made. */
async function open({ user = '1', isNew = false } = {}) {
    const { data, place } = openBar();
    data.Apply(
        { table: 'USER', objid: '1', places: ['1'] },
        { table: 'USER', objid: '2' },
        { table: 'INVOICEBUSINESS', objid: '4', place: '1', status: 'AC', name: 'Peña S.L.', taxid: 'B60599263' },
        { table: 'PAYACCOUNT', objid: '3', place: '1', status: 'AC', name: 'Peña', isbusiness: '1', client: '4' },
        { table: 'PLACE', objid: '1', status: 'AC', user: '1', accounts: ['3'], clients: ['4'] },
    );
    // Writes the ticket and then a venue row that names it. Called again with a known id it
    // changes the price of that ticket, which one test uses to set both to 0.00.
    const charge = (objid: string, price: string) => {
        const fields = { status: 'PP', payment: 'PAYACCOUNT', account: '3', invceno: 'T1', price };
        data.Apply({ table: 'TICKET', objid, place: '1', ...fields });
        data.Apply({ table: 'PLACE', objid: '1', status: 'AC', user: '1', tickets: [objid] });
    };
    charge('10', '10.00');
    charge('11', '20.20');
    // The new account has no id and is not yet among the accounts of the venue, though it already
    // knows its place.
    const account = isNew
        ? Object.assign(new PayAccount(null, data), { place, status: 'AC' })
        : data.Get<PayAccount>('PAYACCOUNT', '3');
    const asked: string[] = [];
    // Functions rather than values, so that an answer can change the data at the moment the
    // question is open.
    const answers: (() => unknown)[] = [];
    const Choose = async ({ message }: AlertOptions) => {
        asked.push(message!);
        // Once the answers are used up the result is null, the same as a no, so a repeated
        // question cannot go on for ever.
        return answers.shift()?.() ?? null;
    };
    // The report yields no tickets, so whatever the paid list shows in these tests comes from the
    // rows applied to the bar.
    const opened = await openScreen(UiPayAccountEdit, {
        // Whoever stands in the rows is at work.
        data,
        inputs: { account },
        rows: [{ table: 'USER', objid: user }],
        providers: [
            { provide: alertService, useValue: { Choose, Ask: async () => true } },
            { provide: reportService, useValue: { AccountTickets: async () => [] } },
        ],
    });
    const closed = vi.fn();
    opened.screen.closed.subscribe(closed);
    // A form counts as unchanged a moment after it was filled.
    await new Promise(resolve => setTimeout(resolve));
    await opened.settle();
    return { ...opened, place, account, charge, asked, answers, closed, form: opened.screen.AccountForm };
}

// Walks the submit button through its states: disabled while the name is empty, enabled with a
// name, disabled again for a business without valid client data.
it('creates an account, which joins the venue when it is saved', async () => {
    const { form, part, tap, place, account, closed, settle } = await open({ isNew: true });
    const submit = () => part<HTMLButtonElement>('payaccount-edit-submit')!;
    expect([submit().disabled, part('payaccount-pay-button')]).toEqual([true, null]);
    form.controls.name.setValue('Vecinos');
    form.markAsDirty();
    await settle();
    expect([submit().disabled, part('payaccount-business-edit')]).toEqual([false, null]);
    // A business needs its client first.
    for (const isBusiness of [true, false]) {
        // Ticking the box brings the client form and blocks the submit; unticking it removes the
        // form and frees the submit again. So both values expected below equal isBusiness.
        form.controls.isbusiness.setValue(isBusiness);
        await settle();
        expect([submit().disabled, part('payaccount-business-edit') !== null]).toEqual([isBusiness, isBusiness]);
    }
    // The account must stay out of the venue's list until the save has gone through.
    expect(place.payaccounts).not.toContain(account);
    await tap('payaccount-edit-submit');
    await vi.waitFor(() => expect(closed).toHaveBeenCalledTimes(1));
    expect([place.payaccounts.includes(account), account.name, account.client]).toEqual([true, 'Vecinos', null]);
});

// Uses one screen for both halves: first an edit that is cancelled, then the same name typed again
// and saved.
it('forgets what was typed when the edit is given up, and keeps the client of an account that is renamed', async () => {
    const { form, tap, settle, account, closed, part } = await open();
    await tap('payaccount-edit-button');
    expect(part('payaccount-delete-button')).toBeNull();
    form.controls.name.setValue('Other');
    form.markAsDirty();
    await tap('payaccount-edit-cancel');
    // Cancelling the edit of an existing account only leaves the edit mode, hence no close so far.
    expect([form.controls.name.value, form.dirty, closed.mock.calls.length]).toEqual(['Peña', false, 0]);
    await tap('payaccount-edit-button');
    form.controls.name.setValue('Other');
    form.markAsDirty();
    await settle();
    await tap('payaccount-edit-submit');
    await vi.waitFor(() => expect(closed).toHaveBeenCalledTimes(1));
    // The form works on a copy of the client, so this makes sure that saving leads back to client
    // 4 and does not make another.
    expect([account.name, account.client?.objid]).toEqual(['Other', '4']);
});

it('takes no other data of its company before somebody edits it, and saves them afterwards', async () => {
    const { tap, settle, account, closed, part } = await open();
    const address = () => part('clientedit-address-text')!.querySelector('input')!;
    expect(address().disabled).toBe(true);
    await tap('payaccount-edit-button');
    expect(address().disabled).toBe(false);
    address().value = 'Calle 2';
    // Setting the value from code raises no event, and Angular's form control learns of typing
    // only through the input event.
    address().dispatchEvent(new Event('input'));
    await settle();
    await tap('payaccount-edit-submit');
    await vi.waitFor(() => expect(closed).toHaveBeenCalledTimes(1));
    expect(account.client?.address).toBe('Calle 2');
});

it('asks again when something was charged while the customer paid, and settles what was agreed', async () => {
    const { tap, asked, answers, charge, account, part, settle } = await open();
    // The first answer charges another 5.00 before it returns PAYCASH, so the agreed 30.20 no
    // longer matches the debt. The second question names 35.20, and its PAYCARD settles.
    answers.push(
        () => (charge('12', '5.00'), 'PAYCASH'),
        () => 'PAYCARD',
    );
    await tap('payaccount-pay-button');
    await vi.waitFor(() => expect(account.invoices).toHaveLength(1));
    await settle();
    // Picks the first number out of each message, whatever the words around it.
    expect(asked.map(text => /[\d.]+/.exec(text)![0])).toEqual(['30.20', '35.20']);
    expect(account.invoices[0].amount).toBe(35.2);
    // Nothing is owed any more, so there is nothing left to pay for.
    expect(part<HTMLButtonElement>('payaccount-pay-button')!.disabled).toBe(true);
});

it('tells on which day a customer paid, beside the days of what was drunk', async () => {
    const { data, tap, part, settle } = await open();
    // Three different days, so that a mix-up shows: the payment row must give the day the invoice
    // was created, 16/01, and the ticket row the ticket's own day, 10/01.
    const span = { since: '2027-01-07 11:00:00', until: '2027-01-10 11:00:00', created: '2027-01-16 11:00:00' };
    const paid = { status: 'PD', payment: 'PAYCASH', account: '3', invceac: '6', paidon: span.created };
    data.Apply(
        { table: 'ACCOUNTINVOICE', objid: '6', account: '3', invoice: 'A00000001', amount: '10.00', ...span },
        { table: 'PAYACCOUNT', objid: '3', place: '1', status: 'AC', name: 'Peña', client: '4', invoice: ['6'] },
        { table: 'TICKET', objid: '10', place: '1', price: '10.00', invceno: 'T1', ...paid, created: span.until },
    );
    await settle();
    await tap('payaccount-paid-show');
    const day = (row: string) => /\d\d\/\d\d/.exec(part(`payaccount-paid-${row}`)!.textContent)?.[0];
    expect([day('payment'), day('ticket')]).toEqual(['16/01', '10/01']);
});

it('settles what was free: it would stand on the invoice of whoever has the account next', async () => {
    const { tap, answers, charge, account, part, settle } = await open();
    // The total is now zero while two tickets still wait, so the pay button must go by the tickets
    // and not by the sum.
    for (const objid of ['10', '11']) charge(objid, '0.00');
    await settle();
    answers.push(() => 'PAYCASH');
    await tap('payaccount-pay-button');
    await vi.waitFor(() => expect(account.invoices).toHaveLength(1));
    await settle();
    // After the settlement the pending list can no longer be unfolded, and paying is disabled.
    expect([part('payaccount-pending-show'), part<HTMLButtonElement>('payaccount-pay-button')!.disabled]).toEqual([
        null,
        true,
    ]);
});

// User 2 is not the owner of the venue: paying is open to them, while blocking, editing and
// deleting are not even shown.
it('lets a waiter settle an account, and change nothing of it', async () => {
    const { part, data, settle } = await open({ user: '2' });
    expect(part<HTMLButtonElement>('payaccount-pay-button')!.disabled).toBe(false);
    for (const id of ['doblock', 'edit', 'delete']) expect(part(`payaccount-${id}-button`)).toBeNull();
    // A blocked account does show its unblock button to the waiter, but disabled.
    data.Apply({ table: 'PAYACCOUNT', objid: '3', place: '1', status: 'BL', name: 'Peña', client: '4' });
    await settle();
    expect(part<HTMLButtonElement>('payaccount-unblock-button')!.disabled).toBe(true);
});

it('shows no debt and takes no money for it while tickets are still loading', async () => {
    const { part, load } = await open();
    // The same two tickets are in the data as before; the load percentage alone hides the debt and
    // the button.
    await load(0.9);
    expect([part('payaccount-pending-title'), part('payaccount-pay-button')]).toEqual([null, null]);
    await load(1);
    expect(part('payaccount-pending-title')!.textContent).toContain('30');
});

it('takes what others change while nobody types, and keeps what somebody has typed', async () => {
    const { form, tap, data, settle, part } = await open();
    await tap('payaccount-edit-button');
    // Stands for a change made on another device: the row arrives from outside and touches no form
    // control.
    const rename = async (name: string) => {
        data.Apply({ table: 'PAYACCOUNT', objid: '3', place: '1', status: 'AC', name, isbusiness: '1', client: '4' });
        await settle();
        await settle();
    };
    await rename('Peña 2');
    expect([form.controls.name.value, form.dirty]).toEqual(['Peña 2', false]);
    const taxid = part('clientedit-taxid-text')!.querySelector('input')!;
    // Typing into the nested client form has to mark the account form as changed too. That is why
    // the second rename below leaves the name at Peña 2.
    taxid.value = 'B';
    taxid.dispatchEvent(new Event('input'));
    await rename('Peña 3');
    expect([form.controls.name.value, form.dirty]).toEqual(['Peña 2', true]);
});

// Changes the name and the client's address together, so that a refused save has to take back
// both.
it('shows the account as it was when a refused save is given up', async () => {
    const { form, tap, data, account, part, settle, closed } = await open();
    await tap('payaccount-edit-button');
    form.controls.name.setValue('Other');
    form.markAsDirty();
    const address = part('clientedit-address-text')!.querySelector('input')!;
    address.value = 'Calle 2';
    address.dispatchEvent(new Event('input'));
    data.refuses = true;
    await settle();
    await tap('payaccount-edit-submit');
    // After the refusal the screen stays open in edit mode with the typed name, ready for another
    // try.
    expect([closed.mock.calls.length, form.controls.name.value, part('payaccount-edit-submit') !== null]).toEqual([
        0,
        'Other',
        true,
    ]);
    await tap('payaccount-edit-cancel');
    // Giving up brings back the old name, and the client is still number 4 with its status
    // unchanged.
    expect([form.controls.name.value, account.client?.objid, account.client?.status]).toEqual(['Peña', '4', 'AC']);
});

it('deletes an account once all tickets are here and none of them is owed', async () => {
    const { tap, part, load, data, settle, account, place, closed } = await open();
    await tap('payaccount-edit-button');
    // Marks both tickets as paid, which leaves no debt and lets the delete button appear.
    for (const objid of ['10', '11']) {
        const paid = { status: 'PD', payment: 'PAYCASH', account: '3', price: '1.00', paidon: '2026-12-31 12:00:00' };
        data.Apply({ table: 'TICKET', objid, place: '1', ...paid });
    }
    await settle();
    expect(part('payaccount-delete-button')).not.toBeNull();
    // With half of the venue loaded an owed ticket could still be on its way, so the button
    // disappears until loading is complete.
    await load(0.5);
    expect(part('payaccount-delete-button')).toBeNull();
    await load(1);
    data.refuses = true;
    await tap('payaccount-delete-button');
    // A refused deletion must leave the status, the venue's list and the open screen as they were;
    // the second try, which is accepted, changes all three.
    expect([account.status, place.payaccounts, closed.mock.calls.length]).toEqual(['AC', [account], 0]);
    data.refuses = false;
    await tap('payaccount-delete-button');
    expect([account.status, place.payaccounts, closed.mock.calls.length]).toEqual(['DE', [], 1]);
});
