import type { Ticket } from './ticket';

/** A set of tickets in which one that was loaded again takes the place of the older object. */
export class TicketList implements Iterable<Ticket> {
    private _tickets: readonly Ticket[] = [];

    add(ticket: Ticket): void {
        this._tickets = [...this._without(ticket), ticket];
    }

    del(ticket: Ticket): void {
        this._tickets = this._without(ticket);
    }

    /** Over the tickets of this moment, whatever is added or taken out meanwhile. */
    [Symbol.iterator](): Iterator<Ticket> {
        return this._tickets[Symbol.iterator]();
    }

    private _without(ticket: Ticket): readonly Ticket[] {
        const same = this._tickets.includes(ticket)
            ? ticket
            : this._tickets.find(({ objid }) => objid !== null && objid === ticket.objid);
        return this._tickets.filter(known => known !== same);
    }
}
