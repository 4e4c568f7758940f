import type { Ticket } from '../../model/ticket';
import type { TicketProduct } from '../../model/ticket-product';

/** One thing that somebody has ordered. Its name stands on it, on every device and on the slips. */
interface Unit {
    /** Somebody has taken it off, or cancelled its order. */
    isGone: boolean;
    /** Who has been told that it is ordered must find it again; before that it may be there or not. */
    isConfirmed: boolean;
    /** Who looks after the money for it: people don't pay twice for the same. */
    cashier: string | null;
}

interface Taking {
    readonly amount: number;
    readonly units: readonly string[];
    readonly person?: string;
    readonly ticket?: Ticket;
    readonly payid?: string | null;
}

/** Money that guests have paid online is given back by the owner, once she has heard of it. */
export const [OWNER, ONLINE] = ['Olivia', 'the phone'];

export const nameOf = ({ comments }: TicketProduct): string => comments ?? '';

/** What the people at the bar know, whatever their devices say: what was ordered, and the money in their hands. */
export class Evening {
    readonly units = new Map<string, Unit>();
    /** What was taken for which units, or given back. */
    readonly takings: Taking[] = [];
    private readonly _counts = new Map<string, number>();

    /** With `hasAll` staff use all that the screens have. */
    constructor(readonly hasAll: boolean) {}

    /** A name for the next thing that a person orders. */
    Name(person: string): string {
        const count = (this._counts.get(person) ?? 0) + 1;
        this._counts.set(person, count);
        const name = `${person} ${count}`;
        this.units.set(name, { isGone: false, isConfirmed: false, cashier: null });
        return name;
    }

    Confirm(items: readonly TicketProduct[]): void {
        for (const item of items) this._unit(item).isConfirmed = true;
    }

    TakeOff(items: readonly TicketProduct[]): void {
        if (items.length) console.log(`[EVENING] taken off: ${items.map(nameOf).join(', ')}`);
        for (const item of items) this._unit(item).isGone = true;
    }

    /**
     * Whether this person may take the money for a ticket, or give it back: nobody else has had to do with it. Without its units,
     * which may still be on their way, nobody knows.
     */
    IsCashier(person: string, { products, payment }: Ticket): boolean {
        const isHeard = person === OWNER && payment === 'PAYPAL';
        const hands = [null, person, ...(isHeard ? [ONLINE] : [])];
        return products.length > 0 && products.every(item => hands.includes(this._unit(item).cashier));
    }

    /** Somebody looks after the money for a ticket from now on, or nobody. */
    Hand(person: string | null, { products }: Ticket): void {
        for (const item of products) this._unit(item).cashier = person;
    }

    Take(person: string, ticket: Ticket, amount: number): void {
        console.log(
            `[EVENING] money: ${person} took ${amount} for ${ticket.objref} with ${ticket.products.map(nameOf).join(', ')}`,
        );
        this.Hand(person, ticket);
        this.takings.push({ amount, units: ticket.products.map(nameOf), person, ticket, payid: ticket.payid });
    }

    /** These orders were paid in one sum. */
    Join(tickets: readonly Ticket[]): void {
        this.takings.push({ amount: 0, units: tickets.flatMap(({ products }) => products.map(nameOf)) });
    }

    /** The device of somebody says that the payment of a colleague counts: the guests get this one back. */
    GiveBack(person: string, { _uuid, objid, payid }: Ticket): void {
        const isIts = ({ ticket }: Taking) => ticket?._uuid === _uuid || ticket?.objid === objid;
        for (const taking of [...this.takings]) {
            if (taking.person !== person || !isIts(taking) || taking.payid === payid) continue;
            console.log(`[EVENING] money: ${person} gives ${taking.amount} for ${taking.units.join(', ')} back`);
            this.takings.push({ ...taking, amount: -taking.amount });
        }
    }

    /** The device of somebody says that this had been given back already: the guests hand it over again. */
    AskBack(person: string, { products }: Ticket, amount: number): void {
        console.log(`[EVENING] money: ${person} asks for ${amount} again`);
        this.takings.push({ amount, units: products.map(nameOf) });
    }

    private _unit(item: TicketProduct): Unit {
        const unit = this.units.get(nameOf(item));
        if (!unit) throw new Error(`nobody has ordered '${nameOf(item)}'`);
        return unit;
    }
}
