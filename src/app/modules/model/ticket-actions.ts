import type { Place } from './place';
import type { QrCode } from './qr-code';
import { Ticket } from './ticket';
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

/** A new order leaves the cart for the bar's tickets. */
export function placeOrder(ticket: Ticket): void {
    ticket.status = 'AC';
    ticket.place!.DelCart(ticket);
    ticket.isopen = false;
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
