import type { Business } from './business';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import { toCents } from './values/price-parts';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { Ticket } from './ticket';
import { TicketBAI } from './ticket-bai';
import type { TicketSII } from './ticket-sii';

/**
 * Why a change of a ticket is recorded: its first number, another price, another client, an invoice in place of a
 * simplified ticket, or its cancellation.
 */
export type ChangeReason = 'F' | 'P' | 'D' | 'I' | 'C';

export interface TicketChangeData {
    ticket: Ticket | null;
    /** The record that this one supersedes. */
    prev: TicketChange | null;
    /** "T" marks what the server has reported to the tax agency. */
    reason: ChangeReason | 'T' | null;
    series: string | null;
    invoice: string | null;
    total: number | null;
    base: number | null;
    rate: number | null;
    taxes: number | null;
    client: Business | null;
    /** The venue had its invoices signed when it was made: a document is owed, whatever is set later. */
    tbai: boolean;
}

export class TicketChangeData extends DataObject {
    static {
        const names = { ticketbai: 'ticketbais', ticketsii: 'ticketsiis' };
        describe(this, 'TICKETCHANGE', { names, owns: ['ticketbais', 'ticketsiis'] });
    }

    /** The signed document of the record. */
    get ticketbai(): TicketBAI | null {
        return (this.GetChildren('ticketbais')[0] as TicketBAI | undefined) ?? null;
    }

    /** What became of the record at the tax office. */
    get ticketsii(): TicketSII | null {
        return (this.GetChildren('ticketsiis')[0] as TicketSII | undefined) ?? null;
    }
}

/** What a ticket was when it was numbered. The records of a ticket form a chain, and none is ever changed. */
export class TicketChange extends TicketChangeData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETCHANGE', objid, data, options);
    }

    /** The ticket lists it: its own row has come, or it was made here. */
    get IsKnown(): boolean {
        return this.IsLoaded || this.ToCommit;
    }

    /** When its number was given: a cancellation ends an earlier invoice, and bears the same one. */
    get IssuedOn(): Date | null {
        return (this.reason === 'C' ? this.prev?.created : null) ?? this.created;
    }

    /** What has happened to the ticket since this record, or null. */
    get Reason(): ChangeReason | null {
        const { ticket, client } = this;
        if (!ticket) return null;
        if (ticket.IsCancelled) return this.reason === 'C' ? null : 'C';
        // An order that was cancelled and stands again needs a new invoice.
        if (this.reason === 'C' || toCents(ticket.price ?? 0) !== toCents(this.total ?? 0)) return 'P';
        if (ticket.Client === client) return null;
        return client ? 'D' : 'I';
    }

    get isChange(): boolean {
        return this.Reason !== null;
    }

    /** A later record has taken its place. */
    get isUpdated(): boolean {
        return this.ticket?.changes.some(({ prev }) => prev === this) ?? false;
    }

    /** Adds the signed document where the venue has to send one. None is added when it could not be signed. */
    async AddTicketBAI(): Promise<void> {
        if (!this.ticket?.place?.SendBAIEnabled) return;
        if (this.ticketbai) console.warn('[CHANGE] overwriting ticketbai instance will bave no effect');
        const document = new TicketBAI(null, this.data);
        document.change = this;
        try {
            await document.Refresh();
        } finally {
            // That of the server may have come meanwhile.
            if (document.sign && !this.ticketbai) this.AddChild('ticketbais', document);
            else document.change = null;
        }
    }
}
