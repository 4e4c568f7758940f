import { sumCents, toCents } from '../../model/values/price-parts';
import type { DataObject } from '../../model/base/data-object';
import { askPayment } from '../../model/orders/guest-actions';
import type { PayAccount } from '../../model/pay-account';
import type { Product } from '../../model/product';
import type { QrCode } from '../../model/qr-code';
import type { PaymentCode, Ticket } from '../../model/ticket';
import * as staff from '../../model/orders/ticket-actions';
import { settle } from '../../model/orders/table-requests';
import { othersOf } from '../../model/orders/ticket-copy';
import type { TicketProduct } from '../../model/ticket-product';
import type { Dice } from '../../sync/testing/dice';
import { typedWith } from './cart-acts';
import type { Colleague } from './colleague';
import { CONFLICT_ACTS } from './conflict-acts';
import { hasOwnNumber } from './books';
import { nameOf } from './evening';
import { all } from './person';
import { callsFor } from './table-calls';

const METHODS: readonly PaymentCode[] = ['PAYCASH', 'PAYCARD'];

/** Lists grow as their rows come: what is picked may not depend on that. */
const inOrder = <T>(list: readonly T[], nameOf: (item: T) => string | null): readonly T[] =>
    [...list].sort((one, other) => (nameOf(one) ?? '').localeCompare(nameOf(other) ?? ''));

/** One person's hands on the orders of one table: what they take off, and the money that goes through them. */
export class Hands {
    /** What this person has taken, by ticket and payment, until a colleague's payment counts instead. */
    private readonly _taken: { readonly ticket: Ticket; readonly payid: string | null; amount: number }[] = [];

    constructor(
        private readonly _order: ConflictOrder,
        readonly by: Colleague,
    ) {}

    Pick<T>(choices: readonly T[]): T {
        return this._order.dice.Pick(choices);
    }

    /** One of the tables, or the bar. */
    PickTable(): QrCode | null {
        return this.Pick([null, ...inOrder(this.by.place.tables, ({ number }) => number)]);
    }

    PickAccount(): PayAccount {
        return this.Pick(inOrder(this.by.place.payaccounts, ({ name }) => name));
    }

    PickMethod(): PaymentCode {
        return this.Pick(METHODS);
    }

    Choose(ticket: Ticket): TicketProduct {
        const menu = this.by.place.products.filter(({ isgroup }) => !isgroup);
        const product = this.Pick(inOrder(menu, ({ name }) => name)) as Product;
        return ticket.ToCart(product, [], typedWith(product, this._order.dice), this._order.Name());
    }

    TakeOff(...items: readonly TicketProduct[]): void {
        for (const item of items) this._order.gone.add(nameOf(item));
    }

    Pay(ticket: Ticket): void {
        const price = ticket.price!;
        if (staff.pay(ticket, this.PickMethod())) this._note(ticket, price);
    }

    private _note(ticket: Ticket, amount: number): void {
        this._taken.push({ ticket, payid: ticket.payid, amount });
        this._order.Take(amount);
    }

    /** Settles what the guests of a table ask for this order: the bill, or money that they get back. */
    Answer(ticket: Ticket): readonly DataObject[] {
        const { IsPaid, ToRefund } = ticket;
        const price = ticket.price!;
        const { changed } = settle(callsFor(ticket));
        if (IsPaid && ToRefund && !ticket.ToRefund) this._giveBack(ticket, Number(ToRefund));
        if (!IsPaid && ticket.IsPaid) this._note(ticket, price);
        return changed;
    }

    Refund(ticket: Ticket): void {
        this._giveBack(ticket, Number(ticket.ToRefund));
        staff.refund(ticket);
    }

    Reopen(ticket: Ticket): void {
        this._giveBack(ticket, ticket.price!);
        staff.reopen(ticket);
    }

    private _giveBack(ticket: Ticket, amount: number): void {
        this._order.Take(-amount);
        const taken = this._taken.find(({ payid }) => payid === ticket.payid);
        if (taken) taken.amount = toCents(taken.amount - amount);
    }

    /** The device says that a colleague had given this back already: the guest hands it over again. */
    AskBack(amount: number): void {
        this._order.steps.push(`${this.by.name} asks for ${amount} again`);
        this._order.Take(amount);
    }

    /** The device says that a colleague's payment counts: the guest gets this one back. */
    GiveBack({ objid, _uuid, payid }: Ticket): void {
        // A device that was started anew has other objects.
        const isIts = (ticket: Ticket) => ticket._uuid === _uuid || ticket.objid === objid;
        const overruled = this._taken.filter(taken => isIts(taken.ticket) && taken.payid !== payid);
        const amount = sumCents(overruled, taken => taken.amount);
        this._order.steps.push(`${this.by.name} gives ${amount} back`);
        this._order.Take(-amount);
        for (const taken of overruled) taken.amount = 0;
    }
}

/** Two orders of a table, with all that comes of them, and what people know of it. */
export class ConflictOrder {
    readonly steps: string[] = [];
    /** The units that somebody has taken off. */
    readonly gone = new Set<string>();
    private readonly _names: string[] = [];
    private readonly _hands = new Map<Colleague, Hands>();
    private _money = 0;
    /** The tickets that have held units of it, by their server ids. */
    private readonly _tickets = new Set<string | null>();

    /** With dice of its own the same happens to it again, however the others fare. */
    constructor(
        private readonly _name: string,
        readonly dice: Dice,
    ) {}

    Name(): string {
        const name = `${this._name}-${this._names.length + 1}`;
        this._names.push(name);
        return name;
    }

    /** Whether the ticket has units of this order, or had them. */
    Knows(ticket: Ticket): boolean {
        return this._tickets.has(ticket.objid) || this._holds(ticket);
    }

    private _holds({ products }: Ticket): boolean {
        return products.some(item => nameOf(item).startsWith(`${this._name}-`));
    }

    Take(amount: number): void {
        this._money = toCents(this._money + amount);
    }

    HandsOf(by: Colleague): Hands {
        let hands = this._hands.get(by);
        if (!hands) this._hands.set(by, (hands = new Hands(this, by)));
        return hands;
    }

    /** Both orders are taken on one device; the first may be paid already, and a part of it owed. */
    async Open(by: Colleague): Promise<void> {
        const { place } = by;
        const hands = this.HandsOf(by);
        const table = hands.PickTable();
        const tickets = [2 + this.dice.Below(2), 1].map(units => {
            const cart = place.CreateTicket(table);
            cart.isopen = true;
            for (let unit = 0; unit < units; unit++) cart.CartAdd(hands.Choose(cart));
            return staff.placeOrder(cart);
        });
        await by.Send(...tickets);
        this.steps.push(`${tickets.map(describe).join(' and ')}`);
        const [ticket] = tickets;
        const isAsked = this.dice.Chance(0.2) && askPayment(ticket, null, 'PAYCASH');
        if (isAsked) {
            this.steps.push('the bill is asked for');
            await by.Send(ticket, isAsked);
        }
        if (!this.dice.Chance(0.35)) return;
        hands.Pay(ticket);
        this.steps.push('paid');
        if (this.dice.Chance(0.4)) this._do('take back', ticket, hands, null);
        await by.Send(ticket);
    }

    /** The orders as a device has them, the oldest first. */
    TicketsOf(by: Colleague): readonly Ticket[] {
        const tickets = all<Ticket>(by.data, 'TICKET').filter(ticket => this._holds(ticket));
        for (const { objid } of tickets) if (objid) this._tickets.add(objid);
        return tickets.sort((one, other) => Number(one.objid ?? Infinity) - Number(other.objid ?? Infinity) || 0);
    }

    /** Does something with one of the orders; answers the tickets to send. */
    Act(by: Colleague): readonly DataObject[] {
        const [ticket, other = null, ...parts] = this.TicketsOf(by).filter(({ IsValid }) => IsValid);
        if (!ticket) return [];
        const chosen = this.dice.Chance(0.7) ? ticket : this.dice.Pick([ticket, other ?? ticket, ...parts]);
        const partner = chosen === ticket ? other : ticket;
        const fitting = Object.entries(CONFLICT_ACTS).filter(([, act]) => act.fits(chosen, partner));
        return fitting.length ? this._do(this.dice.Pick(fitting)[0], chosen, this.HandsOf(by), partner) : [];
    }

    /** Opens the first order in the cart, and changes something there. */
    OpenCart(by: Colleague): Ticket | null {
        const ticket = this.TicketsOf(by).find(({ IsValid, IsPaid }) => IsValid && !IsPaid);
        if (!ticket) return null;
        const cart = ticket.Copy();
        by.place.AddCart(cart);
        cart.isopen = true;
        const hands = this.HandsOf(by);
        const edits: string[] = [];
        if (this.dice.Chance(0.7)) {
            const unit = hands.Pick(cart.products.filter(({ status }) => status === 'AC'));
            edits.push(`${nameOf(unit)} off`);
            hands.TakeOff(unit);
            cart.CartDel(unit);
        }
        const left = cart.products.filter(({ status }) => status === 'AC');
        if (left.length && this.dice.Chance(0.3)) {
            const unit = hands.Pick(left);
            const other = hands.Choose(cart);
            edits.push(`${nameOf(other)} for ${nameOf(unit)}`);
            hands.TakeOff(unit);
            cart.CartSet(unit, other);
        }
        if (!edits.length || this.dice.Chance(0.5)) {
            const unit = hands.Choose(cart);
            edits.push(`${nameOf(unit)} on`);
            cart.CartAdd(unit);
        }
        this.steps.push(`${by.name}: opens it in the cart, ${edits.join(', ')} [${describe(ticket)}]`);
        return cart;
    }

    /** The order in the cart is sent, paid or given up. */
    async LeaveCart(by: Colleague, cart: Ticket): Promise<void> {
        const hands = this.HandsOf(by);
        const roll = this.dice.Below(4);
        this.steps.push(`${by.name}: ${['gives it up', 'pays'][roll] ?? 'sends it'}`);
        let ticket: Ticket;
        if (roll === 0) {
            hands.TakeOff(...cart.products, ...(cart.CopyOf as Ticket).products);
            ticket = staff.dropOrder(cart)!;
        } else {
            ticket = staff.placeOrder(cart);
            if (roll === 1) hands.Pay(ticket);
        }
        await by.Send(ticket, ...othersOf(cart));
    }

    private _do(name: string, ticket: Ticket, hands: Hands, other: Ticket | null): readonly DataObject[] {
        this.steps.push(`${hands.by.name}: ${name} [${describe(ticket)}]`);
        return CONFLICT_ACTS[name].Do(ticket, hands, other!);
    }

    /** What is wrong with the orders as a device has them; null when all is right. */
    FaultOf(by: Colleague): string | null {
        const tickets = this.TicketsOf(by);
        const valid = tickets.filter(({ IsValid }) => IsValid);
        const paid = valid.filter(({ IsPaid, account, paidon }) => IsPaid && (!account || paidon));
        const money = sumCents(paid, ({ price }) => price);
        if (money !== this._money) return `${money} is paid, and ${this._money} there`;
        const found = valid.flatMap(({ products }) => products.filter(({ status }) => status === 'AC').map(nameOf));
        const expected = this._names.filter(name => !this.gone.has(name));
        if (found.sort().join() !== expected.sort().join()) return `there is ${found.join()}, not ${expected.join()}`;
        for (const ticket of valid.filter(({ IsPaid }) => !IsPaid)) {
            const copy = ticket.Copy();
            copy.Reckon();
            if (copy.price! < ticket.price!) return `${ticket.price} is asked for what costs ${copy.price}`;
        }
        for (const ticket of tickets) {
            const standing = ticket.heads.filter(({ reason }) => reason !== 'C').map(({ total }) => total);
            const due = ticket.IsCancelled ? [] : [ticket.price];
            if (standing.join() !== due.join()) return `invoices over ${standing.join()} for ${describe(ticket)}`;
            if (!hasOwnNumber(ticket)) return `the number of another sale for ${describe(ticket)}`;
            const records = ticket.changes.filter(({ reason }) => reason !== 'T');
            const documents = records.map(change => change.GetChildren('ticketbais').length);
            if (documents.some(count => count !== 1)) return `${documents.join()} documents for ${describe(ticket)}`;
        }
        return null;
    }

    /** Whether devices have all of the orders, and show the same. */
    IsKnown(staff: readonly Colleague[]): boolean {
        const isWhole = ({ IsLoaded, IsComplete, change }: Ticket) => IsLoaded && IsComplete && change !== null;
        return !this.Differs(staff) && staff.every(person => this.TicketsOf(person).every(isWhole));
    }

    /** What two devices show of the orders, when that is not the same. */
    Differs([first, ...others]: readonly Colleague[]): string | null {
        const shown = this.ShownTo(first);
        const other = others.find(person => this.ShownTo(person) !== shown);
        return other ? `${first.name} has ${shown}\n    ${other.name} has ${this.ShownTo(other)}` : null;
    }

    /** What a device shows, in one text. */
    ShownTo(by: Colleague): string {
        return this.TicketsOf(by).map(describe).sort().join(' | ');
    }
}

export function describe(ticket: Ticket): string {
    const { objid, status, products, price, qrcode, IsPaid, ToRefund, payment } = ticket;
    const units = products.map(item => `${nameOf(item)} ${item.product?.name} ${item.status}`).sort();
    const money = `${price}${IsPaid ? ` by ${payment}` : ''}${ToRefund ? `, ${ToRefund} to go back` : ''}`;
    return `${objid ?? 'new'} ${status} at ${qrcode?.number ?? 'the bar'}: ${units.join(', ')} for ${money}`;
}
