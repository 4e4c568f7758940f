import type { Ticket } from '../../../../../modules/model/ticket';

/** What the list has to know of a ticket, worked out once for each time that the ticket changes. */
interface Facts {
    readonly isValid: boolean;
    readonly isCancelled: boolean;
    readonly toRefund: boolean;
    readonly toPrepare: boolean;
    readonly toPay: boolean;
    /** Money waits to be brought or taken. */
    readonly isUrgent: boolean;
}

/** What of the list is shown; `tables` holds the ids of tables, and 0 for the bar. */
export interface TicketFilter {
    readonly all: boolean;
    readonly opn: boolean;
    readonly rdy: boolean;
    readonly pay: boolean;
    readonly cls: boolean;
    readonly ccl: boolean;
    readonly tables: readonly unknown[] | null;
}

const timeOf = (moment: Date | null) => moment?.getTime() ?? 0;

const closedAt = ({ paidon, updated }: Ticket) => timeOf(paidon ?? updated);

/** A merged ticket is deleted as well, but nobody has cancelled anything on it. */
function wasCancelled(ticket: Ticket): boolean {
    if (!ticket.IsCancelled) return false;
    return ticket.status === 'CC' || ticket.products.some(item => item.status === 'DE' && item.HasEvent('CC'));
}

function factsOf(ticket: Ticket): Facts {
    const [isValid, isCancelled, toRefund] = [ticket.IsValid, wasCancelled(ticket), ticket.ToRefund !== null];
    const [toPrepare, toPay] = [ticket.ToPrepare, ticket.ToPayment];
    return { isValid, isCancelled, toRefund, toPrepare, toPay, isUrgent: toRefund || (toPay && ticket.IsToPay) };
}

/** The tickets of the last hours, and the older ones of which something is still to be done. */
export class TicketLists {
    recent: readonly Ticket[] = [];
    closed: readonly Ticket[] = [];
    old: readonly Ticket[] = [];
    private readonly _facts = new WeakMap<Ticket, { readonly state: string; readonly facts: Facts }>();

    /** The tickets that are shown as they were before don't have to be looked at again. */
    Forget(ticket: Ticket): void {
        this._facts.delete(ticket);
    }

    Update(tickets: Iterable<Ticket>): void {
        const [recent, old]: Ticket[][] = [[], []];
        for (const ticket of tickets) {
            if (ticket.IsRecent) recent.push(ticket);
            else old.push(ticket);
        }
        this.recent = this._sorted(recent.filter(ticket => this.IsShown(ticket)));
        this.old = this._sorted(
            old.filter(ticket => {
                const { isCancelled, toPrepare, toPay } = this._of(ticket);
                return !isCancelled && (toPrepare || toPay);
            }),
        );
        this.closed = [...this.recent].sort((one, other) => closedAt(other) - closedAt(one));
    }

    IsShown(ticket: Ticket): boolean {
        const { isValid, isCancelled } = this._of(ticket);
        return isValid || isCancelled;
    }

    IsIn(ticket: Ticket, filter: TicketFilter, isDirect: boolean): boolean {
        const { isValid, isCancelled, toRefund, toPrepare, toPay } = this._of(ticket);
        const isRecent = ticket.IsRecent;
        if (!filter.opn && !isRecent) return false;
        if (filter.tables && !filter.tables.includes(ticket.qrcode?.objid ?? 0)) return false;
        if (toRefund) return true;
        if (filter.all) return !isCancelled || filter.ccl;
        if (!isValid) return false;
        const isOpen = (toPrepare && (filter.rdy || isDirect)) || (toPay && (filter.pay || isDirect));
        return (filter.opn && isOpen) || (filter.cls && !toPrepare && !toPay);
    }

    private _sorted(tickets: Ticket[]): Ticket[] {
        const urgency = (ticket: Ticket) => Number(this._of(ticket).isUrgent);
        return tickets.sort(
            (one, other) => urgency(other) - urgency(one) || timeOf(other.created) - timeOf(one.created),
        );
    }

    /** An old ticket tells nobody that it changed, but its status and marks do. */
    private _of(ticket: Ticket): Facts {
        const state = `${ticket.status} ${ticket.flags}`;
        const known = this._facts.get(ticket);
        if (known?.state === state) return known.facts;
        const facts = factsOf(ticket);
        this._facts.set(ticket, { state, facts });
        return facts;
    }
}
