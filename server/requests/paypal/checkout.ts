import { ErrorCode } from '@wire/errors';
import {
    Raw,
    redirect,
    Refusal,
    type AccountCall,
    type Call,
    type Handler,
    type Services,
    type SessionCall,
} from '../../http/answer';
import { escaped } from '../../http/escaped';
import { id, text } from '../../http/input';
import { printLater } from '../../orders/slips';
import { book, canBeServed, centsOf, isPayable, takesPayPal } from '../../paypal/booking';
import { plainPage } from '../../http/plain-page';
import { readSandbox } from '../../upkeep/sandbox';
import { mayLeave, ROW } from '../../rights/share';
import { Checkouts, type Checkout } from '../../store/checkouts';
import { isDemo } from '../../store/demo-venues';
import { setAccepted } from '../../store/new-units';
import type { Row } from '../../store/store';

const euros = (cents: number): string => (cents / 100).toFixed(2);
const sum = ({ tickets }: Pick<Checkout, 'tickets'>): number => tickets.reduce((total, { cents }) => total + cents, 0);

/** Whether guests of a venue may pay on the page that stands in for PayPal, where no money moves. */
const isTested = ({ site, store }: Services, place: string): boolean =>
    site.settings.testPayments ?? isDemo(store, place);

/** Prepares the payment of tickets of the guest's own table. What they cost is looked up here. */
export const checkout: Handler<SessionCall> = call => {
    const { query, store, site, caller } = call;
    if (!caller.qrcode) throw new Refusal(ErrorCode.NotAuthorized);
    if (!mayLeave(caller, ROW)) throw new Refusal(ErrorCode.NotAuthorized);
    if (query.action !== 'TICKET') throw new Refusal(ErrorCode.InvalidParameters);
    const ids = [...new Set(text(query.tickets).split(',').map(id))];
    const found = ids.map(ticket => store.get('TICKET', ticket));
    if (found.some(ticket => ticket?.qrcode !== caller.qrcode)) throw new Refusal(ErrorCode.NotAuthorized);
    const { place, authorization } = store.get('QRCODE', caller.qrcode) as Row & {
        place: string;
        authorization: string;
    };
    if (!isTested(call, place)) throw new Refusal(ErrorCode.Unapplicable);
    const tickets = (found as Row[]).map(ticket => ({ id: ticket.objid, cents: centsOf(ticket) }));
    if (!found.every(ticket => isPayable(store, ticket)) || !takesPayPal(store, place, sum({ tickets })))
        throw new Refusal(ErrorCode.Unapplicable);
    if (!(found as Row[]).every(ticket => canBeServed(ticket, call))) throw new Refusal(ErrorCode.Unapplicable);
    const { token, action, lang } = query;
    // A guest who came back to the table by the token alone finds the way back all the same.
    const back = { lang, action, token, validQR: authorization, table: caller.qrcode };
    const name = new Checkouts(store).open({ place, session: caller.session, tickets, back });
    return { redirect: { post: `${site.root}paypal/sandbox`, data: { checkout: name } } };
};

/** The page that stands in for PayPal: a person says how the payment ends. */
export const sandbox: Handler = ({ raw, store, site }) => {
    const name = new URLSearchParams(raw.toString('utf8')).get('checkout') ?? '';
    const found = new Checkouts(store).find(name);
    if (!found)
        return new Raw('text/plain; charset=utf-8', 'Este pago ya no existe. / This payment no longer exists.', 404);
    const venue = String(store.get('PLACE', found.place)?.name ?? '');
    const isEnglish = found.back.lang === 'EN';
    const words = isEnglish
        ? { note: 'Test payment: no money moves.', pay: 'Pay', cancel: 'Cancel' }
        : { note: 'Pago de prueba: no se mueve dinero.', pay: 'Pagar', cancel: 'Cancelar' };
    // Whoever pays so late that the payment is forgotten here still finds the way back to the table.
    const fields = Object.entries({ ...found.back, checkout: name }).map(
        ([key, value]) => `<input type="hidden" name="${key}" value="${escaped(value ?? '')}">`,
    );
    const body = `<p>${escaped(venue)}</p><b>${euros(sum(found)).replace('.', ',')} €</b><p>${words.note}</p>
<form method="post" action="${escaped(site.root)}paypal/return">${fields.join('')}
<button name="end" value="pay">${words.pay}</button><button name="end" value="cancel" class="quiet">${words.cancel}</button></form>`;
    return plainPage(venue, isEnglish, body);
};

/** Books the payment once, however often this page is opened, and sends the guest back to the application. */
export const paymentReturn: Handler = call => {
    const { raw, store, site } = call;
    const { checkout: name = '', end, ...back } = Object.fromEntries(new URLSearchParams(raw.toString('utf8')));
    const checkouts = new Checkouts(store);
    const found = store.write(() => {
        const open = checkouts.find(name);
        if (open?.state !== 'open' || !isTested(call, open.place)) return open;
        const done: Checkout = end === 'pay' ? book(call, open) : { ...open, state: 'failed' };
        checkouts.close(name, done);
        if (done.state === 'paid') for (const { id } of done.tickets) setAccepted(store, id, true);
        return done;
    });
    if (!found) return redirect(site.page('on-payment/failure', back));
    for (const { id } of found.state === 'paid' ? found.tickets : []) printLater(id, call);
    // "SUCCESS" says that the end is known: on the page of failures, that nothing was charged.
    const isPaid = found.state === 'paid';
    const result = { ...found.back, result: 'SUCCESS', payment: isPaid ? name : null };
    return redirect(site.page(`on-payment/${isPaid ? 'success' : 'failure'}`, result));
};

/** What the success page shows. It has no session: the name of the payment is its protection. */
export const payment: Handler = ({ query, store }: Call) => {
    const found = new Checkouts(store).find(text(query.payment, 100));
    if (!found) throw new Refusal(ErrorCode.NotFound);
    const orders = found.tickets.map(({ id }) => String(store.get('TICKET', id)?.orderno ?? '').replace(/^.*?-/, '#'));
    return {
        payment: {
            concept: orders.join(', '),
            destination: store.get('PLACE', found.place)?.name ?? '',
            source: 'cliente@paypal.example',
            amount: sum(found) / 100,
            currency: 'EUR',
            transaction: found.transaction ?? '',
            completed: found.state === 'paid',
        },
    };
};

/** Whether PayPal knows an account under this name. */
export const checkuser: Handler<AccountCall> = ({ query, site }) => {
    const email = text(query.email, 200).toLowerCase();
    const { unknownPayPal } = readSandbox(site.folder);
    return { criteria: unknownPayPal.some(entry => entry.toLowerCase() === email) ? 'NONE' : 'NAME' };
};
