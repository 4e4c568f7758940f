import type { Place } from './place';
import type { QrCode } from './qr-code';
import { type PaymentCode, Ticket } from './ticket';
import { applyCopy } from './ticket-copy';
import type { TicketProduct } from './ticket-product';

/** What staff do with an order, one operation each. None of them sends: the caller commits the tickets. */

const reckon = (...tickets: Ticket[]) => {
    for (const ticket of tickets) {
        ticket.isopen = true;
        ticket.DoUpdate();
        ticket.isopen = false;
    }
};

const closeIfEmpty = (ticket: Ticket) => {
    if (ticket.products.every(({ status }) => status === 'DE')) ticket.status = 'DE';
};

/** An order leaves the cart. What was changed on a copy comes to the ticket that was copied, which is the answer then. */
export function placeOrder(cart: Ticket): Ticket {
    const ticket = cart.CopyOf ? applyCopy(cart) : cart;
    // When another device has taken the money meanwhile, the server makes an order of its own of what came on top.
    if (!ticket.IsPaid) ticket.status = 'AC';
    leaveCart(cart);
    return ticket;
}

/** What is in the cart is given up, and with a copy the order itself, which is the answer then: it is to be sent. */
export function dropOrder(cart: Ticket): Ticket | null {
    const ticket = cart.CopyOf ? applyCopy(cart) : null;
    ticket?.DoCancel();
    leaveCart(cart);
    return ticket;
}

function leaveCart(cart: Ticket): void {
    cart.place!.DelCart(cart);
    cart.isopen = false;
}

/** Takes the money. Where an invoice has to be made first, the payment waits for it. */
export function pay(ticket: Ticket, payment: PaymentCode, given: number | null = null): void {
    if (ticket.ToInvoice && !ticket.invoice) {
        ticket.pendpay = payment;
        return;
    }
    ticket.given = given;
    ticket.payment = payment;
}

export function add(ticket: Ticket, ...items: TicketProduct[]): void {
    for (const item of items) ticket.CartAdd(item);
    reckon(ticket);
}

export function takeBack(ticket: Ticket, ...items: TicketProduct[]): void {
    const settled = ticket.IsPaid && !ticket.IsToPay;
    for (const item of items) {
        item.status = settled ? 'UN' : 'DE';
        if (!item.HasEvent('RD')) ticket.CartDel(item, false);
    }
    ticket.DoUpdate();
    closeIfEmpty(ticket);
}

export function refund(ticket: Ticket): void {
    for (const item of ticket.products) if (item.status === 'UN') item.status = 'DE';
    for (const applied of ticket.offers) if (applied.status === 'UN') applied.status = 'DE';
    ticket.DoUpdate();
    closeIfEmpty(ticket);
}

export function reject(ticket: Ticket): void {
    ticket.DoCancel();
    ticket.DoUpdate();
    closeIfEmpty(ticket);
}

export function reopen(ticket: Ticket): void {
    for (const part of [...ticket.products, ...ticket.offers, ...ticket.extras]) {
        if (part.status === 'UN') part.status = 'DE';
    }
    for (const item of ticket.products) {
        if (item.status !== 'DE') for (const event of ['RD', 'PP', 'PD'] as const) item.DelEvent(event);
    }
    if (ticket.invoice) ticket.invoice = null;
    if (ticket.account) ticket.account = null;
    ticket.payment = null;
    ticket.status = 'AC';
    reckon(ticket);
}

function move(items: readonly TicketProduct[], from: Ticket, to: Ticket): void {
    for (const item of items) {
        from.DelProduct(item);
        item.ticket = to;
        to.AddProduct(item);
    }
}

export interface Merge {
    readonly ticket: Ticket;
    readonly other: Ticket;
    readonly items: readonly TicketProduct[];
}

/** Shows the units of the other ticket on this one. */
export function previewMerge(ticket: Ticket, other: Ticket): Merge {
    const items = other.products.filter(({ status }) => status !== 'DE');
    for (const item of items) {
        item.ticket = ticket;
        ticket.AddProduct(item);
    }
    ticket.DoUpdate();
    other.DoUpdate();
    return { ticket, other, items };
}

export function merge({ ticket, other, items }: Merge): void {
    move(items, other, ticket);
    other.DoCancel();
    reckon(ticket, other);
}

export function split(ticket: Ticket, ...items: TicketProduct[]): Ticket {
    const { place, qrcode, taxrate, data } = ticket;
    const part = new Ticket(null, data);
    part.status = ticket.status;
    Object.assign(part, { session: data.session, place, qrcode, taxrate });
    (place as Place).AddTicket(part);
    move(items, ticket, part);
    reckon(ticket, part);
    return part;
}

export function moveTo(ticket: Ticket, table: QrCode | null): void {
    ticket.qrcode?.DelTicket(ticket);
    ticket.qrcode = table;
    table?.AddTicket(ticket);
    reckon(ticket);
}
