import type { Business } from './business';
import type { TicketBAI } from './ticket-bai';
import type { TicketChange } from './ticket-change';
import { TicketData } from './ticket-data';
import type { TicketInvoice } from './ticket-invoice';
import type { TicketSII } from './ticket-sii';

/** A ticket as the tax office sees it: to whom it is invoiced, and what was recorded of it. */
export abstract class TicketRecords extends TicketData {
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

    get Client(): Business | null {
        return this.invoice?.client ?? this.invceac?.account?.client ?? null;
    }

    /** The records that count, the newest first. */
    private get _records(): readonly TicketChange[] {
        const age = (change: TicketChange) => -(change.created?.getTime() ?? 0);
        return this.changes.filter(({ IsKnown }) => IsKnown).sort((one, other) => age(one) - age(other));
    }

    /** The latest record, to which the next one is chained. */
    get change(): TicketChange | null {
        return this._records.find(({ reason, isUpdated }) => reason !== 'T' && !isUpdated) ?? null;
    }

    get ticketbai(): TicketBAI | null {
        return this.change?.ticketbai ?? null;
    }

    get ticketsii(): TicketSII | null {
        return this._records.find(({ ticketsii }) => ticketsii)?.ticketsii ?? null;
    }
}
