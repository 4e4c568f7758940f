import { setTimeout as wait } from 'node:timers/promises';
import { Business } from '../../model/business';
import { clientOf } from '../../model/tax/invoice-client';
import type { PaymentCode, Ticket } from '../../model/ticket';
import { commitChanged } from '../../model/orders/changed-tickets';
import * as staff from '../../model/orders/ticket-actions';
import { othersOf } from '../../model/orders/ticket-copy';
import type { TicketProduct } from '../../model/ticket-product';
import type { Colleague } from './colleague';
import { nameOf } from './evening';
import { KEPT_MS } from './person';

/** Something that staff can do with an order on the screens. */
export interface TicketAct {
    /** How often it is done, beside the others. */
    readonly share: number;
    fits(ticket: Ticket, by: Colleague): boolean;
    Do(ticket: Ticket, by: Colleague): Promise<void>;
}

export const METHODS: readonly PaymentCode[] = ['PAYCASH', 'PAYCARD'];

const active = ({ products }: Ticket): TicketProduct[] => products.filter(({ status }) => status === 'AC');
const isOpen = (ticket: Ticket): boolean => !ticket.IsPaid && active(ticket).length > 0;

/** One unit of a ticket, or where staff use all that there is also several. */
function some(ticket: Ticket, { dice, evening }: Colleague): TicketProduct[] {
    const units = active(ticket);
    const chosen = dice.Pick(units);
    return evening.hasAll ? units.filter(unit => unit === chosen || dice.Chance(0.3)) : [chosen];
}

function takeMoney(ticket: Ticket, by: Colleague): void {
    const { price } = ticket;
    const method = by.dice.Pick(METHODS);
    const isAsked = method === 'PAYCASH' && by.place.CashModal;
    // Guests hand over notes.
    if (isAsked) staff.pay(ticket, method, by.dice.Chance(0.5) ? Math.ceil((price ?? 0) / 20) * 20 : null);
    else staff.pay(ticket, method);
    noteMoney(ticket, price, by);
}

/** Somebody has the money for a ticket in hand. With one that waits for its invoice it is taken later. */
export function noteMoney(ticket: Ticket, price: number | null, by: Colleague): void {
    by.evening.Take(by.name, ticket, ticket.pendpay ? 0 : (price ?? 0));
    if (!ticket.pendpay) by.receipts.Expect(ticket);
}

/** The order is safe on the device. One that needs an invoice is paid with that. */
async function send(ticket: Ticket, by: Colleague): Promise<void> {
    await by.Send(ticket);
    // Who leaves the form of the invoice has taken no money.
    if (ticket.pendpay && by.dice.Chance(0.2)) ticket.pendpay = null;
    if (ticket.pendpay) await invoice.Do(ticket, by);
}

/** The order leaves the cart, and is safe once it is sent. */
export async function place(cart: Ticket, by: Colleague): Promise<void> {
    const units = cart.products.filter(item => !item.CopyOf);
    if (by.evening.hasAll && by.dice.Chance(0.05)) return drop(cart, by);
    by.evening.TakeOff([...(cart.Edits?.removed ?? [])]);
    const ticket = staff.placeOrder(cart);
    // Where payment comes first, the cart has no other way out.
    const isPaid = by.place.IsPrepay || (by.evening.hasAll && by.dice.Chance(0.2) && pay.fits(ticket, by));
    if (isPaid && !ticket.IsPaid && !ticket.IsEmpty) takeMoney(ticket, by);
    // Colleagues may have put a part of it onto other orders since.
    const others = commitChanged(othersOf(cart), false);
    await send(ticket, by);
    await others;
    by.evening.Confirm(units);
}

/** What is in the cart is given up, and with a copy its order. */
async function drop(cart: Ticket, by: Colleague): Promise<void> {
    by.evening.TakeOff([
        ...cart.products,
        ...(cart.Edits?.removed ?? []),
        ...((cart.CopyOf as Ticket)?.products ?? []),
    ]);
    const ticket = staff.dropOrder(cart);
    const others = commitChanged(othersOf(cart), false);
    if (ticket) await by.Send(ticket);
    await others;
    // A phone that dies at this moment has it in the cart again, where people see it.
    await wait(KEPT_MS);
}

/** Somebody adds to an order and takes a part of it off, on a copy that replaces it. */
const edit: TicketAct = {
    share: 1,
    fits: (ticket, by) => (by.place.IsPrepay ? pay.fits(ticket, by) : isOpen(ticket)),
    async Do(ticket, by) {
        const copy = ticket.Copy();
        by.place.AddCart(copy);
        copy.isopen = true;
        const old = active(copy);
        copy.CartAdd(...by.Choose(copy));
        const gone = by.dice.Pick(old);
        const roll = by.dice.Below(10);
        if (roll < 3) copy.CartDel(gone);
        // The same dish in another way, or another one.
        else if (roll < 5) copy.CartSet(gone, by.Choose(copy)[0] ?? null);
        if (by.place.IsPrepay) by.evening.Hand(by.name, ticket);
        await by.Linger();
        const cart = by.dice.Chance(0.1) ? await reload(copy, by) : copy;
        if (!cart) return;
        cart.isopen = true;
        // Its guests have paid somebody else: what they still want is another order.
        const source = cart.CopyOf as Ticket | null;
        if (by.place.IsPrepay && source && !by.evening.IsCashier(by.name, source)) leave(cart);
        else await place(cart, by);
    },
};

function leave(cart: Ticket): void {
    cart.isopen = false;
    cart.place!.DelCart(cart);
}

/** What was being changed is in the cart again; null when all of it has run out. */
async function reload(copy: Ticket, by: Colleague): Promise<Ticket | null> {
    const names = copy.products.filter(({ CopyOf, status }) => !CopyOf && status === 'AC').map(nameOf);
    const { messages } = by.device;
    const told = messages.length;
    await by.Reload();
    const open = by.place.cart.find(({ products }) => products.some(item => names.includes(nameOf(item))));
    const isGone = messages.slice(told).some(text => text.startsWith('@cart_products_gone'));
    if (open || isGone || !names.length) return open ?? null;
    throw new Error(`${by.name} had ${names.join(', ')} in the cart, which is empty`);
}

const serve: TicketAct = {
    share: 1,
    fits: (ticket, by) => !by.place.IsDirect && ticket.ProductsToPrepare.length > 0,
    async Do(ticket, by) {
        ticket.status = 'RD';
        await by.Send(ticket);
    },
};

const pay: TicketAct = {
    share: 2,
    fits: (ticket, by) => isOpen(ticket) && by.evening.IsCashier(by.name, ticket),
    async Do(ticket, by) {
        takeMoney(ticket, by);
        await send(ticket, by);
    },
};

/** A part of the order becomes one of its own, and is paid at once. */
const payPart: TicketAct = {
    share: 1,
    fits: (ticket, by) => pay.fits(ticket, by) && active(ticket).length > 1,
    async Do(ticket, by) {
        const part = staff.split(ticket, by.dice.Pick(active(ticket)))!;
        // Others may still see it on the whole order, and would take the money for it there.
        by.evening.Hand(by.name, part);
        await by.Send(ticket, part);
        if (by.dice.Chance(0.7)) await pay.Do(part, by);
    },
};

/** Some of the guests sit down at another table, with what they have ordered. */
const part: TicketAct = {
    share: 0.5,
    fits: ticket => isOpen(ticket) && active(ticket).length > 1,
    async Do(ticket, by) {
        const units = some(ticket, by);
        if (units.length === active(ticket).length) units.pop();
        const other = staff.split(ticket, ...units)!;
        await by.Send(ticket, other);
        if (by.dice.Chance(0.5)) await move.Do(other, by);
    },
};

const correct: TicketAct = {
    share: 0.3,
    fits: (ticket, by) =>
        ticket.status === 'PD' &&
        !ticket.account &&
        ticket.payment !== 'PAYPAL' &&
        by.evening.IsCashier(by.name, ticket),
    async Do(ticket, by) {
        staff.changePayment(ticket, by.dice.Pick(METHODS));
        await by.Send(ticket);
    },
};

const takeBack: TicketAct = {
    share: 0.5,
    fits: ticket => active(ticket).length > 0,
    async Do(ticket, by) {
        const units = some(ticket, by);
        by.evening.TakeOff(units);
        staff.takeBack(ticket, ...units);
        await by.Send(ticket);
    },
};

export const refund: TicketAct = {
    share: 3,
    fits: (ticket, by) => ticket.ToRefund !== null && by.evening.IsCashier(by.name, ticket),
    async Do(ticket, by) {
        by.evening.Take(by.name, ticket, -Number(ticket.ToRefund));
        staff.refund(ticket);
        await by.Send(ticket);
    },
};

const reopen: TicketAct = {
    share: 0.2,
    fits: (ticket, by) => ticket.IsSettled && !ticket.ToRefund && by.evening.IsCashier(by.name, ticket),
    async Do(ticket, by) {
        by.evening.Take(by.name, ticket, -(ticket.price ?? 0));
        staff.reopen(ticket);
        await by.Send(ticket);
    },
};

const cancel: TicketAct = {
    share: 0.3,
    fits: ticket => !ticket.ToRefund,
    async Do(ticket, by) {
        by.evening.TakeOff(ticket.products);
        staff.reject(ticket);
        await by.Send(ticket);
    },
};

const merge: TicketAct = {
    share: 0.5,
    fits: ticket => isOpen(ticket) && staff.mergeable(ticket).length > 0,
    async Do(ticket, by) {
        const other = by.dice.Pick(staff.mergeable(ticket));
        staff.merge(ticket, other);
        await by.Send(ticket, other);
    },
};

const move: TicketAct = {
    share: 0.5,
    fits: isOpen,
    async Do(ticket, by) {
        staff.moveTo(ticket, by.dice.Pick([null, ...by.Tables]));
        await by.Send(ticket);
    },
};

export const invoice: TicketAct = {
    share: 0.3,
    fits: ({ status, account, ToRefund }) => status === 'PD' && !account && !ToRefund,
    async Do(ticket, by) {
        const typed = Object.assign(new Business(null, by.data), { name: 'Bodegas Rivas', taxid: 'B12345678' });
        await by.data.InTransaction(transaction => {
            const { client, changed } = clientOf(by.place, typed);
            const { pendpay, price } = ticket;
            staff.makeInvoice(ticket, client);
            if (pendpay) noteMoney(ticket, price, by);
            for (const item of [...changed, ticket]) transaction.SendCommit(item);
        });
    },
};

/** The customer pays later, to the owner. */
const charge: TicketAct = {
    share: 0.3,
    fits: (ticket, by) => by.place.AcceptAccount && pay.fits(ticket, by),
    async Do(ticket, by) {
        if (!staff.payOnAccount(ticket, by.dice.Pick(by.place.payaccounts))) return;
        by.evening.Take('the account', ticket, 0);
        by.receipts.Expect(ticket);
        await by.Send(ticket);
    },
};

export const TICKET_ACTS: Readonly<Record<string, TicketAct>> = {
    edit,
    serve,
    pay,
    payPart,
    part,
    correct,
    takeBack,
    refund,
    reopen,
    cancel,
    merge,
    move,
    invoice,
    charge,
};
