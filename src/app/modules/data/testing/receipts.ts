import type { Subscription } from 'rxjs';
import type { Place } from '../../model/place';
import type { Ticket, TicketEvent } from '../../model/ticket';

/** What a device has to print and to open for the payments that are taken on it: each receipt and each drawer once. */
export class Receipts {
    private _due: { readonly event: TicketEvent['event']; readonly ticket: Ticket }[] = [];
    private readonly _surplus: string[] = [];
    private _following: Subscription | null = null;

    Follow(place: Place): void {
        this._following = place.OnTicket.subscribe(({ ticket, event, isauto }) => {
            if (event === 'OnStore' || event === 'OnCommit' || !isauto) return;
            const at = this._due.findIndex(due => due.event === event && due.ticket === ticket);
            if (at < 0) this._surplus.push(`${event} ${ticket.objref}`);
            else this._due.splice(at, 1);
        });
    }

    /** Somebody has taken the money for a ticket, and sends it next. */
    Expect(ticket: Ticket): void {
        const { payment, place } = ticket;
        const opens = payment === 'PAYCASH' && place!.OpenOnCash;
        this._due.push({ event: 'OnPrint', ticket }, ...(opens ? [{ event: 'OnDrawer', ticket } as const] : []));
    }

    /** A receipt that waited for the number of its order, or for its document, dies with the device. */
    Forget(): void {
        this._following?.unsubscribe();
        this._due = this._due.filter(({ event }) => event !== 'OnPrint');
    }

    /** What was not done, or done without a payment. */
    get Faults(): readonly string[] {
        return [...this._due.map(({ event, ticket }) => `no ${event} ${ticket.objref}`), ...this._surplus];
    }
}
