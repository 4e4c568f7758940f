/*
 * Follows guests on their own phones from the link of a table to the paid receipt, and customers
 * of home delivery through their login. One bar is opened for the whole run. Tests with an order
 * take a table off the end of `tables`, so that `ordersOf` finds only their own orders. `owner` is
 * a second view of the data, used to check what guests caused and to play the staff by writing
 * records. Options changed for one test are set back at its end, because the others use the same
 * bar.
 */
import { readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { events, insert, ticketFlags, update, type Follower } from '../server/testing/venue';
import { Guest } from './screens/guest';
import type { Demo } from './support/demo';
import { linkOf, openBar, phoneAt } from './support/tables';

let demo: Demo;
let owner: Follower;
let tables: number[];
let ordersOf: Awaited<ReturnType<typeof openBar>>['ordersOf'];
beforeAll(async () => {
    ({ demo, owner, tables, ordersOf } = await openBar());
});
// `demo` is still undefined when opening the bar has failed, and the question mark keeps that
// first error from being hidden by another.
afterAll(() => demo?.close());

/**
 * Gives a guest whose menu is already on the screen, reached by the link that belongs to the
 * table.
 */
const sitDown = async (table: number): Promise<Guest> =>
    new Guest(await phoneAt(demo.browser, owner, demo.url + linkOf(owner, table))).shown();

it('a phone that is too old for the menu says who has one', async () => {
    // The blank page gives room to register the script, which has to run before any code of the
    // app does.
    const page = await phoneAt(demo.browser, owner, 'about:blank');
    await page.addInitScript(() => Reflect.deleteProperty(Array.prototype, 'findLast'));
    // This table is only looked at and stays in the list, as no order is made here.
    await page.goto(demo.url + linkOf(owner, tables[0]));
    await page.getByText('Este navegador es demasiado antiguo para la carta. Pídesela a tu camarero.').waitFor();
    await page.context().close();
});

it('four at a table order on their phones, and one of them asks for the whole bill', async () => {
    const table = tables.pop()!;
    const guests = await Promise.all([table, table, table, table].map(sitDown));
    await Promise.all(
        guests.map(async (guest, at) => {
            // Only the first guest, at index 0, adds two gildas. The others have just a water, so
            // the four orders are not all alike.
            await guest.choose('agua_mineral', ...(at ? [] : ['gilda', 'gilda']));
            await guest.send();
        }),
    );
    // The first guest is the payer, and one of the others stands for those who must no longer be
    // asked.
    const [payer, friend] = guests;
    await payer.tap('guest-pay-bill');
    // `all` does not wait for elements, so the four bills have to be there before they are gone
    // through.
    await expect.poll(() => payer.at('payment-select-ticket').count()).toBe(4);
    for (const bill of await payer.at('payment-select-ticket').all()) await bill.click();
    await payer.tap('payment-show-button', 'payment-card-button');
    await payer.at('guest-view-waiter').waitFor();
    await expect
        .poll(async () => (await ordersOf(table)).map(({ status }) => status))
        .toEqual(['PP', 'PP', 'PP', 'PP']);
    const orders = await ordersOf(table);
    const calls = owner.all('ASKWAITER').filter(({ ticket }) => orders.some(({ objid }) => objid === ticket));
    // One request for the card reader makes a call for each of the four tickets, not one for the
    // table.
    expect(calls.map(({ reason, status }) => [reason, status])).toEqual(Array(4).fill(['PAYCARD', 'AC']));
    // Nobody is asked to pay what is being paid.
    await friend.at('guest-pay-bill').waitFor({ state: 'detached' });
    for (const { page } of guests) await page.context().close();
});

it('a guest orders without a network, and pays online once it is back', async () => {
    const table = tables.pop()!;
    const guest = await sitDown(table);
    await guest.choose('agua_mineral', 'gilda', 'gilda');
    // The order is put together with a network and sent without one, so it has to wait on the
    // phone.
    await guest.page.context().setOffline(true);
    await guest.tapHere('order-submit-ticket');
    await guest.page.getByText('Sin conexión: el pedido se enviará').waitFor();
    await guest.page.context().setOffline(false);
    await guest.at('guest-pay-bill').waitFor();
    // Exactly one order may arrive: a list with two entries would fail here as well.
    await expect.poll(async () => (await ordersOf(table)).map(({ status }) => status)).toEqual(['AC']);

    await guest.tap('guest-pay-bill', 'payment-show-button', 'paypal-button');
    // The first payment is broken off, which must leave the order open so that the same way of
    // paying can be chosen again.
    await guest.endPayment('Cancelar');
    await guest.tap('paymentcancel-done-button');
    await guest.shown();
    await guest.tap('guest-pay-bill', 'payment-show-button', 'paypal-button');
    await guest.endPayment('Pagar');
    await guest.at('paymentcompleted-success-info').waitFor();
    // The confirmation has to survive a reload, since the guest comes to it from the payment page.
    await guest.page.reload();
    await guest.tap('paymentcompleted-done-button');
    await guest.shown();
    await guest.tap('guest-view-paid');
    await guest.at('receipt-ticket-download').waitFor();
    await expect.poll(() => ordersOf(table)).toMatchObject([{ status: 'PD', payment: 'PAYPAL' }]);
    await guest.page.context().close();
});

it('where guests pay first, the order waits for its payment also after a new start', async () => {
    // Writes the option as the owner would, through the same synchronisation that carries the
    // orders.
    const option = (value: string) =>
        owner.sync(insert('PLACEOPT', { place: owner.target.place, opkey: 'optionPrePayment', value }));
    await option('1');
    const table = tables.pop()!;
    const guest = await sitDown(table);
    await guest.choose('gilda', 'gilda', 'gilda');
    await guest.tapHere('order-submit-ticket');
    await guest.tap('payment-show-button', 'paypal-button');
    await guest.page.getByRole('button', { name: 'Pagar', exact: true }).waitFor();
    // The order is already stored before it is paid, in a status of its own, PR, and not as AC
    // like an order that was sent normally.
    await expect.poll(() => ordersOf(table)).toMatchObject([{ status: 'PR' }]);
    // Going back leaves the payment without an answer. The menu starts anew and has to offer the
    // order that was begun.
    await guest.page.goBack();
    await guest.page.getByText('Continúa con tu pedido').click();
    // The guest object outlives the new start of the page, so its flag is put back by hand before
    // `tapHere` is used again.
    guest.isLocated = false;
    await guest.tapHere('order-submit-ticket');
    await guest.tap('payment-show-button', 'paypal-button');
    await guest.endPayment('Pagar');
    await guest.at('paymentcompleted-success-info').waitFor();
    // Taking the first order is enough here, as the table was free before this test.
    const [order] = await ordersOf(table);
    expect(order).toMatchObject({ status: 'PD', payment: 'PAYPAL' });
    const slips = join(demo.dataDir, 'spool', `${owner.target.place}-cocina`);
    const printed = readdirSync(slips).map(name => readFileSync(join(slips, name), 'utf8'));
    // The order was submitted twice but must reach the kitchen once, so exactly one slip may carry
    // its number.
    expect(printed.filter(page => page.includes(order.orderno as string))).toHaveLength(1);
    await guest.page.context().close();
    // Later tests order without paying first.
    await option('0');
});

it('a guest hears when the order is ready, and calls a waiter who then comes', async () => {
    const table = tables.pop()!;
    const guest = await sitDown(table);
    await guest.choose('gilda');
    await guest.send();
    const [order] = await ordersOf(table);
    // One gilda was ordered, so the order has a single unit to be made ready.
    const [unit] = order.products as string[];
    // Plays the kitchen: the ticket and its unit are changed in one go, so the phone does not get
    // one without the other.
    await owner.sync(
        update('TICKET', order.objid, { status: 'RD', flags: ticketFlags('NewTicketPrinted', 'TicketReady') }),
        update('TICKETPRODUCT', unit, { flags: events('AC', 'RD') }),
    );
    await guest.tap('isready-ticket-close');
    await guest.shown();
    await guest.tapHere('guest-call-waiter');
    await guest.at('waiter-request-cancel').waitFor();
    // The call was written by the guest's phone, so the owner's copy must be brought up to date
    // before it is searched.
    await owner.catchUp();
    const call = owner.all('ASKWAITER').find(({ qrcode, status }) => qrcode === order.qrcode && status === 'AC')!;
    // Ending the call stands for the waiter who comes, and the guest's button for calling has to
    // return.
    await owner.sync(update('ASKWAITER', call.objid, { status: 'DE' }));
    await guest.at('guest-call-waiter').waitFor();
    await guest.page.context().close();
});

it('where nobody comes to the tables, a guest goes to the bar to pay, and may choose another way first', async () => {
    const served = (value: string) =>
        owner.sync(insert('PLACEOPT', { place: owner.target.place, opkey: 'optionTableService', value }));
    // From here nobody serves at the tables, so paying leads to a notice to go to the bar.
    await served('0');
    const table = tables.pop()!;
    const guest = await sitDown(table);
    await guest.choose('gilda', 'croquetas_de_jamon');
    await guest.send();
    await guest.tap('guest-pay-bill', 'payment-show-button', 'payment-cash-button', 'ticketcash-submit-button');
    // Giving up the cash payment frees the bill, which is why it can be paid by card in the next
    // step.
    await guest.tap('nowaiter-ticket-brief', 'nowaiter-ticket-done', 'nowaiter-cancel-button');
    await guest.tap('guest-pay-bill', 'payment-show-button', 'payment-card-button', 'nowaiter-close-button');
    await guest.at('guest-pending-actions').waitFor();
    await expect.poll(() => ordersOf(table)).toMatchObject([{ status: 'PP' }]);
    const [{ objid, products }] = await ordersOf(table);
    const calls = owner.all('ASKWAITER').filter(({ ticket }) => ticket === objid);
    // The abandoned call is kept and closed with DE, and only the one for the card is still open.
    // The order of the list matters further down, where `calls[1]` is the open one.
    expect(calls.map(({ reason, status }) => [reason, status])).toEqual([
        ['PAYCASH', 'DE'],
        ['PAYCARD', 'AC'],
    ]);
    // Cuts fractions and zone off the ISO time and puts a space for the T, so `T18:30:00.000Z`
    // ends as ` 18:30:00`, still in UTC.
    const paidon = new Date().toISOString().slice(0, 19).replace('T', ' ');
    // Plays the bar taking the money: ticket, unit and call change together, after which nothing
    // may be pending on the phone.
    await owner.sync(
        update('TICKET', objid, {
            status: 'PD',
            payment: 'PAYCARD',
            paidon,
            flags: ticketFlags('NewTicketPrinted', 'TicketPaid'),
        }),
        update('TICKETPRODUCT', (products as string[])[0], { flags: events('AC', 'PP') }),
        update('ASKWAITER', calls[1].objid, { status: 'DE' }),
    );
    await guest.at('guest-pending-actions').waitFor({ state: 'detached' });
    await guest.tap('guest-view-paid');
    await guest.at('receipt-ticket-download').waitFor();
    await guest.page.context().close();
    await served('1');
});

it('a customer of home delivery registers, stays logged in, and leaves', async () => {
    const page = await phoneAt(demo.browser, owner, `${demo.url}delivery`);
    // Finds the input by the name of its form control, which login and registration share for the
    // user name.
    const field = (name: string) => page.locator(`[formcontrolname=${name}] input`);
    await page.getByText('Ahora mismo eres un invitado').click();
    await page.getByText('Regístrese ahora').click();
    for (const id of ['register-password1-text', 'register-password2-text']) {
        await page.getByTestId(id).locator('input').fill('long-enough');
    }
    // It stands in the form for the login as well, which was there until now.
    await field('username').fill('leire@zentabo.example');
    await page.getByRole('checkbox').check();
    await page.getByText('¡Registrarme!').click();
    await page.getByText('No tienes direcciones').waitFor();
    // The login must come from what the browser has kept, because nothing is typed again after
    // this.
    await page.reload();
    await page.getByText('No tienes direcciones').click();
    await page.getByTestId('useredit-close-button').click();
    // Leaves the account, which has to be confirmed, and then enters again with the name and
    // password just registered.
    await page.locator('footer .square').click();
    await page.getByRole('button', { name: 'Si', exact: true }).click();
    await page.getByText('Ahora mismo eres un invitado').click();
    await field('username').fill('leire@zentabo.example');
    await field('password').fill('long-enough');
    await field('password').press('Enter');
    await page.getByText('No tienes direcciones').waitFor();
    await page.context().close();
});

it('a guest whose session has ended gets another one, and finds the order that was begun in it after a reload', async () => {
    const guest = await sitDown(tables.pop()!);
    const { page } = guest;
    let session = '';
    let arrivals = 0;
    // Listening starts after the guest has sat down, so the first arrival is not counted and
    // `arrivals` stands for renewals only.
    page.on('request', request => {
        const { pathname, searchParams } = new URL(request.url());
        if (pathname.endsWith('synchronize.php')) session = searchParams.get('session')!;
        if (pathname.endsWith('guest/access.php')) arrivals++;
    });
    // The session is known only once a synchronisation has carried it in its address.
    await expect.poll(() => session).not.toBe('');
    // Ends the session on the server behind the page's back, so the page learns of it from a later
    // answer.
    await page.request.get(`${demo.url}zbo-server/login/logout.php?session=${session}`);
    await guest.tap('modal-alert-button-ok');
    await expect.poll(() => arrivals).toBe(1);
    await guest.shown();
    await guest.choose('agua_mineral');
    const begun = page.getByTestId('order-submit-ticket').locator('visible=true');
    await begun.waitFor();
    // The dialog's entry has been left by then.
    await expect.poll(() => page.evaluate(() => history.state.layers)).toBe(1);
    await page.reload();
    await guest.shown();
    // The reload must go on with the new session: another arrival would mean that it was not kept.
    expect(arrivals).toBe(1);
    await guest.tap('guest-make-order');
    await begun.waitFor();
    await page.context().close();
});

it('who hears the menu goes on beside what a question was about', async () => {
    const guest = await sitDown(tables.pop()!);
    const { page } = guest;
    const focused = () => page.evaluate(() => document.activeElement!.textContent.trim());
    // The position is moved away from the venue after the guest has sat down, which brings up the
    // message about being away when the order is sent.
    await page.context().setGeolocation({ latitude: 0, longitude: 0 });
    await guest.choose('agua_mineral', 'gilda', 'gilda');
    await page.getByRole('button', { name: 'Gilda, ¿Quitar' }).click();
    await page.getByRole('button', { name: 'Si', exact: true }).click();
    // Answering closes the question, and the focus has to return to the product it was about, not
    // to the top of the page.
    await expect.poll(focused).toMatch(/^Gilda/);
    // The second message follows from the answer to the first.
    await guest.tapHere('order-submit-ticket');
    await guest.tap('away-close-button');
    // Here it returns to the button that led to the messages, so the order can be sent again from
    // there.
    await expect.poll(focused).toBe('Enviar pedido');
    await page.context().close();
});
