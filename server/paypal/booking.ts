import { ProductFlags } from '@wire/flags';
import { isCalledOff } from '@wire/statuses';
import { INVOICE_MAX_PRICE } from '@wire/taxes';
import { randomInt } from 'node:crypto';
import type { Services } from '../http/answer';
import { optionOf } from '../option';
import { isSettled, isTaken } from '../merging/payments';
import { isComplete } from '../orders/new-orders';
import { openTicket } from '../orders/stored-ticket';
import type { Checkout } from '../store/checkouts';
import { noteNewUnit } from '../store/new-units';
import type { Row, Store } from '../store/store';

export const centsOf = (ticket: Row): number => Math.round(Number(ticket.price ?? 0) * 100);

export function isPayable(store: Store, ticket: Row | null): ticket is Row {
    if (!ticket || ticket.status === 'PA' || isCalledOff(ticket.status) || isTaken(ticket)) return false;
    // From a certain amount on a ticket needs an invoice, which staff write.
    return centsOf(ticket) > 0 && centsOf(ticket) < INVOICE_MAX_PRICE * 100 && !lacksPrice(store, ticket);
}

/** Where guests pay first, nobody has seen yet whether their order can be had. */
export const canBeServed = (ticket: Row, services: Services): boolean =>
    ticket.status !== 'PR' || isComplete(openTicket(ticket, services).ticket);

/** Staff have yet to say what a product of the day costs. */
function lacksPrice(store: Store, ticket: Row): boolean {
    return store.find('TICKETPRODUCT', { ticket: ticket.objid, status: 'AC' }).some(line => {
        const flags = store.get('PRODUCT', line.product as string)?.flags as string | null | undefined;
        return ProductFlags.has(flags, 'MarketPrice') && !line.market && line.fixed !== '1';
    });
}

/** Whether a venue takes this amount through PayPal. */
export function takesPayPal(store: Store, place: string, cents: number): boolean {
    const isSetUp = store.find('PAYPAL', { place, status: 'AC' }).length > 0;
    const least = Math.round(Number(optionOf(store, place, 'amountPaypal') ?? 0) * 100);
    return isSetUp && optionOf(store, place, 'optionPaypal') === '1' && cents >= least;
}

/**
 * Enters a confirmed payment, within one transaction. Fails when a ticket was settled or changed meanwhile, or something
 * of it has run out: then the payment must not be taken.
 */
export function book(services: Services, checkout: Checkout): Checkout {
    const { store } = services;
    const found = checkout.tickets.map(({ id }) => store.get('TICKET', id));
    const isSame = found.every(
        (ticket, at) => isPayable(store, ticket) && centsOf(ticket) === checkout.tickets[at].cents,
    );
    if (!isSame || !found.every(ticket => canBeServed(ticket!, services))) return { ...checkout, state: 'failed' };
    const transaction = `SANDBOX${randomInt(1e11, 1e12)}`;
    for (const ticket of found) settle(ticket!, checkout, transaction, services);
    return { ...checkout, state: 'paid', transaction };
}

/** The ticket itself knows what a payment does to its units. */
function settle({ objid, price }: Row, { place, session }: Checkout, txnid: string, services: Services): void {
    const { store } = services;
    const payer = 'cliente@paypal.example';
    const sum = { amount: price, currency: 'EUR', txnid };
    const paid = { status: 'DN', source: place, ticket: objid, payer, reason: 'TICKET', ...sum };
    const { objid: paypal } = store.insert('PAYMENT', paid);
    const { ticket, data } = openTicket(store.update('TICKET', objid, { paypal, paidby: session }), services);
    ticket.payment = 'PAYPAL';
    data.Keep([ticket, ...ticket.products, ...ticket.offers, ...ticket.extras]);
    // Where guests pay first, nobody has heard of the order yet, whoever took it.
    const isNew = ticket.place!.IsPrepay && !ticket.printed;
    for (const { objid: unit, status } of isNew ? ticket.products : []) if (status === 'AC') noteNewUnit(store, unit!);
    // No money without its ticket: this undoes the whole payment.
    if (!isSettled(store.get('TICKET', objid))) throw new Error(`ticket ${objid} could not be paid`);
    for (const request of store.find('ASKWAITER', { ticket: objid, status: 'AC' })) {
        if (request.reason) store.update('ASKWAITER', request.objid, { status: 'DE' });
    }
}
