import type { TicketStatus } from '@wire/statuses';
import { RECENT_MS } from '@wire/time';
import type { Subscription } from 'rxjs';
import { sharedTime } from '../../../../../modules/model/values/shared-clock';
import type { Ticket } from '../../../../../modules/model/ticket';

/** So long may the page be held while thousands of tickets are looked at for the first time. */
const STEP_MS = 8;

/** What the list has to know of a ticket, worked out once for each time that the ticket changes. */
interface Facts {
    /** What tells that the ticket has changed, should it not say so itself. */
    readonly status: TicketStatus | null;
    readonly flags: string | null;
    readonly isValid: boolean;
    readonly isCancelled: boolean;
    readonly toRefund: boolean;
    readonly toPrepare: boolean;
    readonly toPay: boolean;
    /** Money waits to be brought or taken. */
    readonly isUrgent: boolean;
    readonly created: number;
    readonly closed: number;
    readonly last: number;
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

const isCurrent = (facts: Facts, { status, flags }: Ticket) => facts.status === status && facts.flags === flags;

/** A merged ticket is deleted as well, but nobody has cancelled anything on it. */
function wasCancelled(ticket: Ticket): boolean {
    if (!ticket.IsCancelled) return false;
    return ticket.status === 'CC' || ticket.products.some(item => item.status === 'DE' && item.HasEvent('CC'));
}

function factsOf(ticket: Ticket): Facts {
    const [isValid, isCancelled, toRefund] = [ticket.IsValid, wasCancelled(ticket), ticket.ToRefund !== null];
    const [toPrepare, toPay] = [ticket.ToPrepare, ticket.ToPayment];
    const [created, paid] = [timeOf(ticket.created), timeOf(ticket.paidon)];
    return {
        status: ticket.status,
        flags: ticket.flags,
        isValid,
        isCancelled,
        toRefund,
        toPrepare,
        toPay,
        isUrgent: toRefund || (toPay && ticket.IsToPay),
        created,
        closed: paid || timeOf(ticket.updated),
        last: Math.max(created, paid),
    };
}

/** The tickets of the last hours, and the older ones of which something is still to be done. */
export class TicketLists {
    recent: readonly Ticket[] = [];
    closed: readonly Ticket[] = [];
    old: readonly Ticket[] = [];
    private readonly _facts = new Map<Ticket, Facts>();
    private readonly _watches = new Map<Ticket, Subscription>();

    constructor(private readonly _onChange: () => void) {}

    /** False when there are tickets left that nobody has looked at yet: the newest come first. */
    Update(tickets: readonly Ticket[]): boolean {
        const end = performance.now() + STEP_MS;
        const known: Ticket[] = [];
        let isLate = false;
        for (let at = tickets.length - 1; at >= 0; at--) {
            const ticket = tickets[at];
            const facts = this._facts.get(ticket);
            // To read the state of one that nobody has looked at yet is most of the work.
            if (isLate && !facts) continue;
            if (!facts || !isCurrent(facts, ticket)) {
                isLate ||= performance.now() > end;
                if (isLate) continue;
                this._learn(ticket);
            }
            known.push(ticket);
        }
        this._arrange(known);
        return known.length === tickets.length;
    }

    OnDestroy(): void {
        for (const watch of this._watches.values()) watch.unsubscribe();
    }

    IsIn(ticket: Ticket, filter: TicketFilter, isDirect: boolean): boolean {
        const facts = this._facts.get(ticket);
        if (!facts) return false;
        const { isValid, isCancelled, toRefund, toPrepare, toPay } = facts;
        if (!filter.opn && !isRecent(facts)) return false;
        if (filter.tables && !filter.tables.includes(ticket.qrcode?.objid ?? 0)) return false;
        if (toRefund) return true;
        if (filter.all) return !isCancelled || filter.ccl;
        if (!isValid) return false;
        const { opn, rdy, pay, cls } = filter;
        // Where the preparation is followed nobody can ask for all open ones, only for either kind.
        const isOpen = isDirect ? opn && (toPrepare || toPay) : (rdy && toPrepare) || (pay && toPay);
        return isOpen || (cls && !toPrepare && !toPay);
    }

    private _arrange(tickets: readonly Ticket[]): void {
        const of = (ticket: Ticket) => this._facts.get(ticket)!;
        const since = sharedTime() - RECENT_MS;
        const inOrder = (one: Ticket, other: Ticket) =>
            Number(of(other).isUrgent) - Number(of(one).isUrgent) || of(other).created - of(one).created;
        const shown = tickets.filter(ticket => {
            const facts = of(ticket);
            const { isValid, isCancelled } = facts;
            return facts.last > since ? isValid || isCancelled : !isCancelled && isToDo(facts);
        });
        shown.sort(inOrder);
        this.recent = shown.filter(ticket => of(ticket).last > since);
        this.old = shown.filter(ticket => of(ticket).last <= since);
        this.closed = [...this.recent].sort((one, other) => of(other).closed - of(one).closed);
    }

    private _learn(ticket: Ticket): void {
        const facts = factsOf(ticket);
        this._facts.set(ticket, facts);
        // An old one of which nothing is left to do can only be opened again, which its state tells.
        if (this._watches.has(ticket) || !(isRecent(facts) || isToDo(facts))) return;
        const watch = ticket.OnRefresh.subscribe(() => {
            this._facts.delete(ticket);
            this._onChange();
        });
        this._watches.set(ticket, watch);
    }
}

const isRecent = ({ last }: Facts) => last > sharedTime() - RECENT_MS;

/** Money that nobody has given back yet is as open as money that nobody has taken. */
const isToDo = ({ toPrepare, toPay, toRefund }: Facts) => toPrepare || toPay || toRefund;
