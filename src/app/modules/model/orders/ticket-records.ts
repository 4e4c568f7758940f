import type { Business } from '../business';
import type { TicketBAI } from '../ticket-bai';
import type { TicketChange } from '../ticket-change';
import { TicketData } from '../ticket-data';
import type { TicketInvoice } from '../ticket-invoice';
import type { TicketSII } from '../ticket-sii';

const SUBMITTED = ['series', 'invoice', 'total'] as const;

/** A ticket as the tax office sees it: to whom it is invoiced, and what was recorded of it. */
export abstract class TicketRecords extends TicketData {
    /** Nothing of it is sold, and no money has to go back. */
    abstract get IsCancelled(): boolean;

    get invoice(): TicketInvoice | null {
        return this.invoices.find(invoice => invoice.IsValid) ?? null;
    }

    set invoice(invoice: TicketInvoice | null) {
        for (const known of this.invoices) if (known !== invoice) known.status = 'DE';
        if (invoice) this.AddInvoice(invoice);
        this.DoRefresh(this.table, true);
    }

    get IsInvoice(): boolean {
        return this.invoice !== null;
    }

    /** To whom it is invoiced. Once an account has settled it that stays, whoever holds the account later. */
    get Client(): Business | null {
        const { invoice, invceac } = this;
        const settled = invceac && !invceac.ToCommit ? this.change : null;
        return invoice?.client ?? (settled ?? invceac?.account)?.client ?? null;
    }

    /** The records that count, the newest first. */
    private get _records(): readonly TicketChange[] {
        const age = (change: TicketChange) => -(change.created?.getTime() ?? 0);
        return this.changes.filter(({ IsKnown }) => IsKnown).sort((one, other) => age(one) - age(other));
    }

    /** The records that no other has followed: more than one when two devices have changed the ticket at once. */
    get heads(): readonly TicketChange[] {
        return this._records.filter(({ reason, isUpdated }) => reason !== 'T' && !isUpdated);
    }

    /** The invoices that the tax office still has, the newest first. */
    get uncancelled(): readonly TicketChange[] {
        const cancelled = new Set(this.changes.map(({ reason, prev }) => reason === 'C' && prev));
        const isKept = (record: TicketChange) =>
            !['C', 'T'].includes(record.reason!) && !cancelled.has(record) && !record.ticketbai?.error;
        return this.changes.filter(isKept).reverse();
    }

    /** The record of the ticket as it stands, to which the next one is chained. */
    get change(): TicketChange | null {
        const { heads } = this;
        // One that two devices have recorded may have both: then what was cancelled is not asked for again.
        const standing = this.IsCancelled ? [] : heads.filter(({ reason }) => reason !== 'C');
        const latest = standing.length ? standing : heads;
        return latest.find(head => this.HasNumberOf(head)) ?? latest[0] ?? null;
    }

    HasNumberOf({ series, invoice }: TicketChange): boolean {
        return this.series === series && this.invceno === invoice;
    }

    get ticketbai(): TicketBAI | null {
        return this.change?.ticketbai ?? null;
    }

    /** What SII says of the ticket as it stands; null when it knows another invoice or sum, or nothing. */
    get ticketsii(): TicketSII | null {
        const mark = this._records.find(({ ticketsii }) => ticketsii);
        const { change } = this;
        const isPresent = SUBMITTED.every(field => !change || mark?.[field] === change[field]);
        return isPresent ? (mark?.ticketsii ?? null) : null;
    }
}
