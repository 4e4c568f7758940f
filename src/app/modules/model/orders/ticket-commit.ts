import type { Ticket } from '../ticket';
import { type ChangeReason, TicketChange, type TicketChangeData } from '../ticket-change';

/**
 * Takes a ticket to the server with its number and its tax record. The commits of one ticket never overlap, so that
 * numbers are given and records are chained in order.
 */
export class TicketCommit {
    private _ticketInCommit: Promise<void> | null = null;
    /** The server makes room for the ticket. What is changed meanwhile is stored all the same. */
    private _creating: Promise<void> | null = null;

    constructor(private readonly _ticket: Ticket) {}

    get Running(): Promise<void> | null {
        if (!this._creating) return this._ticketInCommit;
        return Promise.all([this._creating, this._ticketInCommit]).then(() => undefined);
    }

    /**
     * Without `force` it ends as soon as the order is safe on this device. What needs the answer of the server, its order
     * number and with that its receipt, follows.
     */
    async DoCommit(force: boolean): Promise<boolean> {
        const ticket = this._ticket;
        const start = performance.now();
        const log = (step: string) =>
            console.log(`[TICKET] ${step} completed in ${(performance.now() - start).toFixed(2)} ms`);
        const { print, drawer, isauto } = ticket.TakePrintRequests();
        // The drawer opens while the rest is still being worked out.
        if (drawer) {
            ticket.Announce('OnDrawer', isauto);
            log('On drawer check');
        }
        ticket.Recalculate();
        const release = await this._waitForLastCommit();
        let accepted: Promise<boolean>;
        try {
            log('Wait for last commit');
            // Units that were parted off an order may have been taken back since: the server still has them. And a number
            // that was drawn may not be missing at the tax office.
            const isUnknown = ticket.ToInsert && !ticket.change && ticket.products.every(({ ToInsert }) => ToInsert);
            if (isUnknown && ticket.status === 'DE') {
                ticket.place?.DelTicket(ticket);
                return true;
            }
            if (ticket.ToInsert) this._creating ??= this._create(log).finally(() => (this._creating = null));
            // Others than staff get the number of their invoice with the answer.
            if (force || !ticket.data.IsStaff) await this._creating;
            // Whatever fails here, the order has to reach the kitchen.
            await this.LogTicketChange().catch(error => console.error('[TICKET] Could not keep the change', error));
            log('Keep ticket changes');
            const changes = ticket.Commit;
            ticket.data.PushChange(changes);
            accepted = ticket.data.CommitChanges(force, () => ticket.Announce('OnStore', isauto));
            await Promise.allSettled(changes.map(({ record }) => record));
        } finally {
            // Once the records are complete the next commit may go on: its receipt must not wait for the network.
            release();
        }
        if (print) void this._print(isauto, force || accepted);
        if (!(await accepted)) return false;
        log(`Commited ticket [${ticket.objid}] with flags [${ticket.flags}]`);
        ticket.Announce('OnCommit', isauto);
        return true;
    }

    /** The receipt names the order's number, and shows the code of its signed document. */
    private async _print(isauto: boolean, accepted: Promise<boolean> | boolean): Promise<void> {
        await this._creating;
        if (!(await accepted)) return;
        await this._ticket.data.documents.Issued;
        this._ticket.DoRefresh(this._ticket.table, true);
        this._ticket.Announce('OnPrint', isauto);
    }

    /** Takes the place behind the commits that are waiting already; answers what lets the next one go on. */
    private async _waitForLastCommit(): Promise<() => void> {
        const last = this._ticketInCommit;
        let release!: () => void;
        const own = new Promise<void>(resolve => (release = resolve));
        this._ticketInCommit = own;
        if (last) {
            console.log('[TICKET] Waiting for previous commit to be completed..');
            await last;
            console.log('[TICKET] Commit is completed. Continue.');
        }
        return () => {
            if (this._ticketInCommit === own) this._ticketInCommit = null;
            release();
        };
    }

    /** Asks the server to make room for a new ticket, which gives it its order number at once. */
    private async _create(log: (step: string) => void): Promise<void> {
        const ticket = this._ticket;
        if (!ticket.ToInsert || !ticket.place?.objid || ticket.status === 'DE') return;
        const created = await ticket.data.CreateTicket(ticket);
        if (created) {
            ticket.OnCreated(created);
            log(`Created ticket [${created.objid}]`);
        } else console.warn('WARNING: Could not pre-create ticket!');
    }

    /** Numbers the ticket, logs what was done to it, and writes its tax record when there is something to record. */
    async LogTicketChange(): Promise<void> {
        const ticket = this._ticket;
        ticket.Recheck();
        // The server keeps the books of guests, who could write anything into them.
        const isHere = ticket.IsComplete && ticket.changes.every(({ IsKnown }) => IsKnown);
        const toRecord = ticket.data.IsStaff && isHere;
        const last = ticket.change;
        // When two devices have changed the ticket at once, each has issued an invoice for all of it. One of them counts.
        if (toRecord) await this._cancel(ticket.heads.filter(head => head !== last));
        // What ended before it was ever sent needs no invoice.
        const first = ticket.status === 'DE' ? null : 'F';
        const reason = last ? last.Reason : first;
        const isNumbered = toRecord && reason !== null && (await this._number(reason));
        if (isNumbered) await this._record(reason, last);
        // Somebody has sent the number of an invoice that was cancelled since.
        else if (toRecord && last && !reason && !ticket.HasNumberOf(last)) this._bear(last.series, last.invoice);
        // An invoice that was replaced counts again once the one in its place is cancelled.
        if (toRecord && ticket.IsCancelled) await this._cancel(ticket.uncancelled);
        await ticket.data.LogTicketAction(ticket);
    }

    /** Draws the number that a change asks for; false when there is none to be had. */
    private async _number(reason: ChangeReason): Promise<boolean> {
        const ticket = this._ticket;
        const series = `S${ticket.data.serial}`;
        // A number that another device has given is recorded there.
        const isOwn = reason === 'C' || (reason === 'F' && ticket.series === series);
        if (ticket.invceno && isOwn) return true;
        const first = ticket.IsInvoice ? 'F' : 'T';
        const letter = reason === 'I' ? 'F' : reason === 'F' || reason === 'C' ? first : 'R';
        const invceno = await ticket.data.NextInvoice(letter);
        if (!invceno) return false;
        this._bear(series, invceno);
        ticket.DoRefresh(ticket.table, true);
        return true;
    }

    /** Another device may number it at this moment: half of each, they would name another sale. Both may count the same. */
    private _bear(series: string | null, invceno: string | null): void {
        Object.assign(this._ticket, { series, invceno });
        for (const field of ['series', 'invceno']) this._ticket.FieldChanged(field);
    }

    private _record(reason: ChangeReason, prev: TicketChange | null): Promise<void> {
        const ticket = this._ticket;
        const { total, base, tax, rate } = ticket.SplitPrice;
        const amounts = { total: total.Val, base: base.Val, rate, taxes: tax.Val };
        const { series, invceno, Client: client } = ticket;
        const number = reason === 'C' ? { series: prev!.series, invoice: prev!.invoice } : { series, invoice: invceno };
        return this._add({ prev, reason, ...number, ...amounts, client });
    }

    private async _cancel(records: readonly TicketChange[]): Promise<void> {
        for (const prev of records) {
            if (prev.reason === 'C') continue;
            const { series, invoice, total, base, rate, taxes, client } = prev;
            await this._add({ prev, reason: 'C', series, invoice, total, base, rate, taxes, client });
        }
    }

    private async _add(values: Partial<TicketChangeData>): Promise<void> {
        const ticket = this._ticket;
        const change = new TicketChange(null, ticket.data);
        Object.assign(change, { ticket, tbai: ticket.place?.SendBAIEnabled, ...values });
        ticket.AddChange(change);
        await ticket.data.documents.Issue(change);
    }
}
