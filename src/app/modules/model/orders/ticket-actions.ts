import type { UnitEvent } from '@wire/flags';
import { AskWaiter } from '../ask-waiter';
import type { Business } from '../business';
import { awaitsPayment } from '../paper/order-slip';
import type { PayAccount } from '../pay-account';
import { sumCents } from '../values/price-parts';
import type { QrCode } from '../qr-code';
import { type PaymentCode, Ticket } from '../ticket';
import { applyCopy, othersOf } from './ticket-copy';
import { joinNotes, sourcesOf } from './ticket-edits';
import { termsAt } from './ticket-update';
import { TicketInvoice } from '../ticket-invoice';
import { TicketExtra } from '../ticket-extra';
import { TicketOffer } from '../ticket-offer';
import type { TicketProduct } from '../ticket-product';

/** What staff do with an order, one operation each. None of them sends: the caller commits the tickets that it names. */

const unitsOf = (ticket: Ticket) => ticket.products.filter(({ status }) => status !== 'DE');

/** A ticket with nothing on it is a deleted one, also for the account that it was put on. */
export function closeIfEmpty(ticket: Ticket): void {
    if (unitsOf(ticket).length) return;
    ticket.status = 'DE';
    if (ticket.account) ticket.account = null;
}

/** The table shows that money has to be brought back. */
export function askRefund(ticket: Ticket): void {
    if (!ticket.ToRefund || !ticket.qrcode) return;
    const isRefund = ({ IsValid, reason }: AskWaiter) => IsValid && reason === 'REFUND';
    const request = ticket.requests.find(isRefund) ?? new AskWaiter(null, ticket.data);
    Object.assign(request, { ticket, status: 'AC', reason: 'REFUND', amount: Number(ticket.ToRefund) });
    ticket.request = request;
}

// Ordering

/**
 * What was composed or edited in the cart becomes the order. Answers the ticket to pay and to commit: for a copy the one
 * that it was made of. The others of `othersOf` are to be committed with it.
 */
export function placeOrder(cart: Ticket): Ticket {
    const ticket = cart.CopyOf ? applyCopy(cart) : cart;
    // Its screen may have been open since yesterday.
    if (ticket.ToInsert) ticket.created = null;
    if (ticket.IsEmpty) ticket.DoCancel();
    // Another device has taken the money meanwhile: the server makes an order of its own of what came on top.
    else if (ticket.IsPaid) askRefund(ticket);
    else {
        // Its guest had asked for another bill, and may ask for this one.
        for (const item of unitsOf(ticket)) item.DelEvent('PP');
        ticket.status = 'AC';
        // It may be going back to its guest at this moment.
        if (ticket.source === 'QR') ticket.FieldChanged('status');
    }
    for (const other of othersOf(cart)) if (other.ToUpdate) endChange(other);
    cart.isplaced = cart.CopyOf !== null;
    leaveCart(cart);
    return ticket;
}

/** The order could not be handed on: it stands in the cart as it was, for another try. */
export function unplaceOrder(cart: Ticket): void {
    cart.isplaced = false;
    cart.place!.AddCart(cart);
    if (!cart.CopyOf) cart.status = 'PR';
    cart.isopen = true;
}

/**
 * What is in the cart is given up, and with a copy the order itself, which is the answer then: it is to be sent, as are those
 * of `othersOf`, onto which colleagues have put a part of it.
 */
export function dropOrder(cart: Ticket): Ticket | null {
    const ticket = cart.CopyOf ? applyCopy(cart) : null;
    if (ticket) reject(ticket);
    for (const other of ticket ? othersOf(cart) : []) {
        takeBack(other, ...sourcesOf(cart).filter(item => item.ticket === other && item.status === 'AC'));
    }
    leaveCart(cart);
    return ticket;
}

function leaveCart(cart: Ticket): void {
    cart.place!.DelCart(cart);
    cart.isopen = false;
}

export function add(ticket: Ticket, ...items: TicketProduct[]): void {
    ticket.CartAdd(...items);
    ticket.Reckon();
}

// Money

/**
 * Takes the money, with the amount handed over where that was asked for. A ticket that needs an invoice holds the payment
 * back in `pendpay` until `makeInvoice`. False when another device has taken the money meanwhile, or nothing is left to pay.
 */
export function pay(ticket: Ticket, method: PaymentCode, given?: number | null): boolean {
    if (ticket.IsPaid || ticket.IsEmpty) return false;
    if (given !== undefined) ticket.given = given;
    if (ticket.ToInvoice && !ticket.invoice) {
        ticket.pendpay = method;
        ticket.DoRefresh(ticket.table, true);
        return true;
    }
    // An invoice form that was left earlier may still wait, though the order has become smaller.
    ticket.pendpay = null;
    ticket.payment = method;
    return true;
}

/** The money could not be taken: the order is as open as it was. */
export function unpay(ticket: Ticket): void {
    openAgain(ticket, ticket.place?.IsDirect ? ['RD', 'PP', 'PD'] : ['PP', 'PD']);
}

function openAgain(ticket: Ticket, events: readonly UnitEvent[]): void {
    for (const item of unitsOf(ticket)) for (const event of events) item.DelEvent(event);
    if (ticket.account) ticket.account = null;
    ticket.payment = null;
    ticket.status = 'AC';
}

/** Puts the ticket on a customer's account; false when it was paid, or the account blocked or deleted, meanwhile. */
export function payOnAccount(ticket: Ticket, account: PayAccount): boolean {
    if (ticket.IsPaid || account.IsClosed) return false;
    // The method first: with its account the ticket counts as paid, and would not ask for its receipt.
    ticket.payment = 'PAYACCOUNT';
    ticket.account = account;
    // Where its guests had asked for the bill the marks are the same, and others may have taken those back meanwhile.
    for (const field of ['status', 'flags']) ticket.FieldChanged(field);
    for (const item of unitsOf(ticket)) item.Touch();
    return true;
}

/** Corrects how a paid ticket was paid. */
export function changePayment(ticket: Ticket, method: PaymentCode): void {
    if (ticket.account) ticket.account = null;
    ticket.payment = method;
}

/** Writes the ticket's invoice to a client, prints it, and takes the payment that was waiting for it. */
export function makeInvoice(ticket: Ticket, client: Business): void {
    const { pendpay } = ticket;
    ticket.DoPrint(false, false, true);
    ticket.invoice = Object.assign(new TicketInvoice(null, ticket.data), { ticket, client, status: 'AC' });
    ticket.pendpay = null;
    if (pendpay && !ticket.IsPaid) ticket.payment = pendpay;
}

/** Takes units off. Those of a paid ticket wait until `refund` says that their money was given back. */
export function takeBack(ticket: Ticket, ...items: TicketProduct[]): void {
    for (const item of items) {
        item.status = item.EndStatus;
        if (!item.IsServed) ticket.CartDel(item, false);
    }
    ticket.Reckon();
    endChange(ticket);
}

/** Something was taken off the ticket. */
function endChange(ticket: Ticket): void {
    askRefund(ticket);
    closeIfEmpty(ticket);
}

const chargedOnce = ({ extras }: Ticket) => extras.filter(({ IsValid, extra }) => IsValid && extra?.type === 'TICKET');

/** The money for all that was taken off has been given back. */
export function refund(ticket: Ticket): void {
    const owed = ticket.products.filter(({ ToRefund }) => ToRefund);
    const once = sumCents(chargedOnce(ticket), ({ refund }) => refund);
    if (ticket.ToRefund) ticket.GiveBack(owed, Number(ticket.ToRefund), once);
    if (ticket.request?.reason === 'REFUND') ticket.request = null;
    for (const part of [...ticket.products, ...ticket.offers, ...ticket.extras]) {
        if (part.status === 'UN') part.status = 'DE';
    }
    ticket.DoUpdate();
    closeIfEmpty(ticket);
}

export function reject(ticket: Ticket): void {
    ticket.DoCancel();
    ticket.DoUpdate();
    endChange(ticket);
}

/** A paid ticket is an open order again, of what is still on it. Hours that have begun since change no price. */
export function reopen(ticket: Ticket): void {
    const once = sumCents(chargedOnce(ticket), ({ charge }) => charge);
    if (ticket.paidon) ticket.GiveBack(unitsOf(ticket), ticket.price ?? 0, once);
    for (const part of [...ticket.products, ...ticket.offers, ...ticket.extras]) {
        if (part.status === 'UN') part.status = 'DE';
    }
    if (ticket.invoice) ticket.invoice = null;
    ticket.invceac = null;
    // Others would take it for one that nobody prepares yet, while its slip still waits for its printer. Where payment comes
    // first, whoever took the money has told all of it.
    if (ticket.istold || ticket.place?.IsPrepay) ticket.printed = true;
    openAgain(ticket, ['RD', 'PP', 'PD']);
    ticket.Reckon(termsAt(ticket.place!, ticket.created ?? new Date()));
}

// Moving

/** Those who prepare the units hear of each of them once, whichever ticket it is on by then. */
function moveEdits(items: readonly TicketProduct[], from: Ticket, to: Ticket): void {
    const untold = items.filter(item => from.Edits?.added.delete(item) || awaitsPayment(from));
    if (awaitsPayment(from) && awaitsPayment(to)) return;
    if (awaitsPayment(to)) {
        // The server has to hear that they are told here.
        for (const item of unitsOf(to)) item.Touch();
        untold.push(...unitsOf(to));
        to.printed = true;
    }
    for (const item of untold) to.DoChange('add', item);
}

function move(items: readonly TicketProduct[], from: Ticket, to: Ticket): void {
    moveEdits(items, from, to);
    for (const { products, offer, fixed, price, IsValid } of from.offers) {
        if (!IsValid || !products.length || !products.every(item => items.includes(item))) continue;
        // It comes along with its units: its price may have been set by hand, or the catalogue have a newer one.
        const own = Object.assign(new TicketOffer(null, to.data), { ticket: to, offer, status: 'AC', fixed, price });
        to.AddOffer(own);
        for (const item of products) item.offer = own;
    }
    for (const item of items) {
        from.DelProduct(item);
        item.ticket = to;
        to.AddProduct(item);
    }
    for (const ticket of [from, to]) ticket.Reckon();
}

/** The orders of the same table, or of the bar, that can be merged into this one. What is paid would be charged again. */
export function mergeable(ticket: Ticket): readonly Ticket[] {
    if (ticket.IsPaid) return [];
    return ticket.place!.tickets.filter(other => {
        const isNear = other !== ticket && other.qrcode === ticket.qrcode && other.IsRecent;
        const isOrdered = (other.status === 'AC' || other.status === 'RD') && other.IsValid;
        return isNear && isOrdered && !other.IsPaid && !other.IsToPay;
    });
}

/** How the ticket will look with the other one merged into it: a copy to show, which changes neither of them. */
export function previewMerge(ticket: Ticket, other: Ticket): Ticket {
    const [preview, source] = [ticket.Copy(), other.Copy()];
    move(unitsOf(source), source, preview);
    return preview;
}

/** Takes in the other ticket, which ends; both have to be committed. False when one of them was paid meanwhile. */
export function merge(ticket: Ticket, other: Ticket): boolean {
    if (!mergeable(ticket).includes(other)) return false;
    move(unitsOf(other), other, ticket);
    // Allergies stand there.
    const notes = joinNotes(ticket.comments, other.comments);
    if (notes) ticket.comments = notes;
    other.status = 'DE';
    return true;
}

/** Parts units off into an order of their own; both have to be committed. Null when the ticket was paid meanwhile. */
export function split(ticket: Ticket, ...items: TicketProduct[]): Ticket | null {
    if (ticket.IsPaid) return null;
    const { data, status, place, qrcode, taxrate, printed, comments } = ticket;
    const part = new Ticket(null, data);
    // Allergies stand there.
    Object.assign(part, { status, session: data.session, place, qrcode, taxrate, printed, comments });
    // Whoever prepares the dishes by now has read them.
    part.TakeEdits();
    place!.AddTicket(part);
    // The supplements come along: their hours may be over, or staff have taken them off.
    for (const { extra, status, IsValid } of ticket.extras) {
        if (IsValid) part.AddExtra(Object.assign(new TicketExtra(null, data), { ticket: part, extra, status }));
    }
    move(items, ticket, part);
    return part;
}

/** What the order will cost into which these units are parted off. An offer that it has no longer costs them more. */
export function previewSplit(ticket: Ticket, items: readonly TicketProduct[]): number {
    const part = ticket.Copy();
    for (const item of part.products) if (!items.includes(item.CopyOf as TicketProduct)) item.status = 'DE';
    part.Reckon();
    return part.price ?? 0;
}

/** Moves the ticket to another table, or to the bar, with what its guests have asked for. */
export function moveTo(ticket: Ticket, table: QrCode | null): void {
    const { qrcode } = ticket;
    const requests = ticket.requests.filter(({ IsValid }) => IsValid);
    qrcode?.DelTicket(ticket);
    ticket.qrcode = table;
    table?.AddTicket(ticket);
    for (const request of table ? requests : []) {
        qrcode?.DelRequest(request);
        request.ticket = ticket;
        table!.AddRequest(request);
    }
    // Whoever is still preparing something would send it to the table that the guests have left.
    if (unitsOf(ticket).some(({ IsServed }) => !IsServed)) {
        ticket.DoChange('set', null);
        ticket.Edits!.left = qrcode?.number ?? null;
    }
    ticket.Reckon();
}
