/*
 * Ties a ticket to the client who is to be named on its invoice. The client is held as an owned
 * child of the record, and the name, tax number and address are read through it each time, so they
 * follow the client's current data and are null while there is none.
 */
import type { RowStatus } from '@wire/statuses';
import type { Business } from './business';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import { sharedTime } from './values/shared-clock';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { Ticket } from './ticket';

/**
 * Merges with the class of the same name and gives its fields their types; it produces no code of
 * its own.
 */
export interface TicketInvoiceData {
    status: RowStatus | null;
    ticket: Ticket | null;
    client: Business | null;
}

export class TicketInvoiceData extends DataObject {
    static {
        describe(this, 'TICKETINVOICE', { owns: ['client'] });
    }
}

/** The wish for an invoice to a client in place of a simplified ticket. */
export class TicketInvoice extends TicketInvoiceData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETINVOICE', objid, data, options);
    }

    override get client(): Business | null {
        return this.GetChild('client') as Business | null;
    }

    /** Choosing a client puts it at the top of the venue's list. */
    override set client(client: Business | null) {
        // Setting the same client again does nothing, so its time of last use stays as it was.
        // Setting null takes the client off without touching that time.
        if (client === this.client) return;
        if (client) client.last = new Date(sharedTime());
        // The change is announced only when the child was really replaced.
        if (this.SetChild('client', client)) this.FieldChanged('client');
    }

    get business(): string | null {
        return this.client?.name ?? null;
    }

    get taxid(): string | null {
        return this.client?.taxid ?? null;
    }

    get address(): string | null {
        return this.client?.address ?? null;
    }

    get postalcode(): string | null {
        return this.client?.postalcode ?? null;
    }

    get region(): string | null {
        return this.client?.region ?? null;
    }

    get IsValid(): boolean {
        return isLive(this.status);
    }
}
