import { toServerTime } from '@wire/time';
import { randomInt } from 'node:crypto';
import type { Services } from '../answer';
import type { Changed } from '../books/books';
import { optionOf } from '../option';
import type { Checkout } from '../store/checkouts';
import type { Row, Store } from '../store/store';

const SETTLED = ['PA', 'PD', 'CC', 'DE'];
/** From this amount on a ticket needs an invoice, which staff write. */
const INVOICE_CENTS = 300_000;

export const centsOf = (ticket: Row): number => Math.round(Number(ticket.price ?? 0) * 100);

export function isPayable(store: Store, ticket: Row | null): ticket is Row {
    if (!ticket || SETTLED.includes(ticket.status as string) || ticket.account) return false;
    return centsOf(ticket) > 0 && centsOf(ticket) < INVOICE_CENTS && !lacksPrice(store, ticket);
}

/** Staff have yet to say what a product of the day costs that a guest has ordered. */
function lacksPrice(store: Store, ticket: Row): boolean {
    return store.find('TICKETPRODUCT', { ticket: ticket.objid, status: 'AC' }).some(line => {
        const flags = store.get('PRODUCT', line.product as string)?.flags as string | null | undefined;
        return flags?.[3] === '1' && !line.market && line.fixed !== '1';
    });
}

/** Whether a venue takes this amount through PayPal. */
export function takesPayPal(store: Store, place: string, cents: number): boolean {
    const isSetUp = store.find('PAYPAL', { place, status: 'AC' }).length > 0;
    const least = Math.round(Number(optionOf(store, place, 'amountPaypal') ?? 0) * 100);
    return isSetUp && optionOf(store, place, 'optionPaypal') === '1' && cents >= least;
}

/**
 * Enters a confirmed payment, within one transaction. Fails when a ticket was settled or changed meanwhile: then the
 * payment must not be taken.
 */
export function book({ store, books }: Services, checkout: Checkout): Checkout {
    const found = checkout.tickets.map(({ id }) => store.get('TICKET', id));
    const isSame = found.every(
        (ticket, at) => isPayable(store, ticket) && centsOf(ticket) === checkout.tickets[at].cents,
    );
    if (!isSame) return { ...checkout, state: 'failed' };
    const transaction = `SANDBOX${randomInt(1e11, 1e12)}`;
    const changed = found.flatMap(ticket => settle(store, ticket!, checkout, transaction));
    books.keep(changed, checkout.session);
    return { ...checkout, state: 'paid', transaction };
}

function settle(store: Store, ticket: Row, { place, session }: Checkout, txnid: string): Changed[] {
    const isDirect = optionOf(store, place, 'optionTrackTicket') !== '1';
    const payment = store.insert('PAYMENT', {
        ...{ status: 'DN', source: place, ticket: ticket.objid, payer: 'cliente@paypal.example', reason: 'TICKET' },
        ...{ amount: ticket.price, currency: 'EUR', txnid },
    });
    const lines = store.find('TICKETPRODUCT', { ticket: ticket.objid, status: ['AC', 'UN'] });
    const flags = lines.map(line => marked(line.flags as string | null, 7, isDirect ? [2, 4] : [4]));
    lines.forEach(({ objid }, at) => store.update('TICKETPRODUCT', objid, { flags: flags[at] }));
    const isReady = flags.every(text => text[2] === '1');
    store.update('TICKET', ticket.objid, {
        ...{
            status: 'PD',
            payment: 'PAYPAL',
            paypal: payment.objid,
            paidon: toServerTime(Date.now()),
            paidby: session,
        },
        flags: marked(ticket.flags as string | null, 5, isReady ? [2, 4] : [4], [3]),
    });
    for (const request of store.find('ASKWAITER', { ticket: ticket.objid, status: 'AC' })) {
        if (request.reason) store.update('ASKWAITER', request.objid, { status: 'DE' });
    }
    return [{ table: 'TICKET', objid: ticket.objid }];
}

/** A flag text with some places set and others cleared. */
function marked(flags: string | null, size: number, set: readonly number[], clear: readonly number[] = []): string {
    const signs = [...(flags ?? '').padEnd(size, '0')];
    return signs.map((sign, at) => (set.includes(at) ? '1' : clear.includes(at) ? '0' : sign)).join('');
}
