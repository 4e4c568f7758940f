import { AskWaiter, isPayment } from '../ask-waiter';
import { optionsOf } from './cart-products';
import { canBeHad, canOrder, isOnMenu } from './guest-order';
import { sumCents, toCents } from '../values/price-parts';
import { presentChoice, presentOf } from '../catalogue/product-links';
import type { Product } from '../product';
import type { QrCode } from '../qr-code';
import type { Session } from '../session';
import type { Ticket } from '../ticket';
import type { TicketProduct } from '../ticket-product';

/** What guests at a table do, one operation each. None of them sends: the caller commits what it names. */

export type WaiterPayment = 'PAYCASH' | 'PAYCARD';

/** What staff owe somebody at the table is no call that a guest could end. */
export const isOwnCall = ({ reason }: AskWaiter): boolean => reason !== 'REFUND';

// Ordering

/** The units that can't be had now. */
export function missingUnits(ticket: Ticket): readonly TicketProduct[] {
    const ordered = ticket.products.filter(({ status }) => status === 'AC');
    return ordered.filter(item => !canBeHad(item) || !canOrder(item.product!) || (item.ToInsert && isGone(item)));
}

/**
 * The menu no longer has what was chosen: an option of it, or the product itself. One that was saved anew has the old name,
 * or at least the old place.
 */
function isGone(item: TicketProduct): boolean {
    const product = item.product!;
    if (presentOf(product)) return !presentChoice(product, optionsOf(item));
    const isThere = ({ IsValid, parent, sort }: Product) =>
        IsValid && sort !== 0 && sort === product.sort && parent === product.parent;
    return !product.place?.products.some(isThere);
}

/** The guest's own order that is not sent yet, or not paid where guests pay first. */
export function pendingOrder(table: QrCode, session: Session | null): Ticket | null {
    return (
        table.tickets.find(ticket => ticket.session === session && ticket.status === 'PR' && ticket.IsRecent) ?? null
    );
}

/**
 * What is not sent yet costs what the menu says now, also when the owner has just saved it anew. What the server has may be
 * paid at this moment: in place of that, it would be cooked and asked for once more.
 */
export function followMenu(cart: Ticket): void {
    if (!cart.isopen) return;
    for (const item of cart.products) {
        const { product, status, comments } = item;
        const isOld = status === 'AC' && product?.status === 'DE' && (item.ToInsert || !isOnMenu(product));
        // Without an option that was chosen it is not what the guest wanted.
        const now = isOld && presentChoice(product, optionsOf(item));
        if (now) cart.CartSet(item, cart.ToCart(now.product, now.options, null, comments));
    }
    cart.DoUpdate();
}

export function placeGuestOrder(ticket: Ticket): void {
    const { place, IsEmpty } = ticket;
    // Its guest may have read the menu for an hour.
    if (ticket.ToInsert) ticket.created = null;
    ticket.status = IsEmpty ? 'DE' : place!.IsPrepay ? 'PR' : 'AC';
    place!.DelCart(ticket);
    ticket.isopen = false;
}

/** The guest is still to hear that the order is ready. Where all of it was taken back, nothing comes. */
export function isReadyNews(ticket: Ticket, session: Session): boolean {
    const { IsReady, ready, products } = ticket;
    return ticket.InSession(session) && IsReady && !ready && products.some(({ status }) => status === 'AC');
}

/** The order was refused, or is not paid yet: its guest may change it again. */
export function resumeGuestOrder(ticket: Ticket): void {
    ticket.place!.AddCart(ticket);
    ticket.status = 'PR';
    ticket.isopen = true;
    ticket.DoUpdate();
}

/** The order was paid on another page of the phone: what was chosen on this one since then is the next order. */
export function leavePaidOrder(cart: Ticket): void {
    const place = cart.place!;
    place.DelCart(cart);
    cart.isopen = false;
    const chosen = cart.products.filter(({ ToInsert, status }) => ToInsert && status === 'AC');
    if (!chosen.length) return;
    cart.CartClear(chosen);
    const next = place.CreateTicket(cart.qrcode);
    for (const item of chosen) {
        const options = optionsOf(item).flatMap(option => option ?? []);
        next.CartAdd(next.ToCart(item.product!, options, null, item.comments));
    }
}

/** An order that the server has is deleted there; one that was never sent is gone with its commit. */
export function dropGuestOrder(ticket: Ticket): void {
    ticket.status = 'DE';
    ticket.place!.DelCart(ticket);
    ticket.isopen = false;
}

// Calling and paying

export function callWaiter(table: QrCode, session: Session | null): AskWaiter {
    const request = new AskWaiter(null, table.data);
    Object.assign(request, { session, qrcode: table, status: 'AC' });
    table.AddRequest(request);
    return request;
}

/** What is still to be paid at the table, whoever ordered it. */
export const openBills = ({ tickets }: QrCode): readonly Ticket[] =>
    tickets.filter(({ IsValid, IsPaid, IsToPay, IsRecent }) => IsValid && IsRecent && !IsPaid && !IsToPay);

/** The first ticket carries the change that the waiter brings; all together are the cash that the guest hands over. */
export function shareCash(tickets: readonly Ticket[], amount: number | null): void {
    const [first, ...others] = tickets;
    if (amount === null) {
        first.given = toCents(first.given ?? 0);
        return;
    }
    for (const ticket of others) ticket.given = ticket.price;
    first.given = toCents(amount - sumCents(others, ({ price }) => price ?? 0));
}

/** Somebody at the table has asked a waiter to take the money for it. */
export const isAskedFor = ({ requests }: Ticket): boolean =>
    requests.some(({ IsValid, reason }) => IsValid && isPayment(reason));

/** Asks a waiter to take the money for a ticket; null when somebody has asked already, or staff have taken it off the table. */
export function askPayment(ticket: Ticket, session: Session | null, reason: WaiterPayment): AskWaiter | null {
    if (ticket.IsPaid || isAskedFor(ticket) || !ticket.qrcode) return null;
    const request = callWaiter(ticket.qrcode, session);
    Object.assign(request, { reason, ticket, amount: ticket.given ?? 0 });
    ticket.status = 'PP';
    return request;
}

/** Ends a call. Answers the ticket that can be paid in another way now, if there is one. */
export function withdraw(request: AskWaiter, session: Session | null): Ticket | null {
    const { ticket } = request;
    request.status = 'DE';
    if (!ticket || !isPayment(request.reason) || ticket.IsPaid) return null;
    for (const item of ticket.products) if (item.status !== 'DE') item.DelEvent('PP');
    // Where guests pay first, an order that nobody prepares yet goes back to its guest.
    const isUnsent = ticket.place!.IsPrepay && ticket.session === session && !ticket.printed;
    ticket.status = isUnsent ? 'PR' : 'AC';
    return ticket;
}

/** The guest has paid it, and may still have its receipt. */
export const hasReceipt = ({ IsPaid, IsRecent, paidby }: Ticket, session: Session | null): boolean =>
    IsPaid && IsRecent && paidby === session;

/** What the guest's calls come to. */
export interface CallSum {
    readonly reason: 'GENERIC' | 'REFUND' | WaiterPayment;
    /** What is still to be paid; below zero what staff owe. */
    readonly amount: number;
    readonly method: WaiterPayment;
}

/** Null without a call. A ticket is paid once, however many have asked to. */
export function sumOfCalls(requests: readonly AskWaiter[]): CallSum | null {
    if (!requests.length) return null;
    const payments = requests.filter(({ reason }) => isPayment(reason));
    const tickets = new Set(payments.flatMap(({ ticket }) => ticket ?? []));
    const refunds = requests.filter(({ reason, ticket }) => reason === 'REFUND' && ticket);
    const owed = sumCents([...tickets], ({ price }) => price ?? 0);
    const amount = toCents(owed - sumCents(refunds, ({ amount }) => amount ?? 0));
    const method = payments.some(({ reason }) => reason === 'PAYCARD') ? 'PAYCARD' : 'PAYCASH';
    return { reason: amount === 0 ? 'GENERIC' : amount < 0 ? 'REFUND' : method, amount, method };
}
