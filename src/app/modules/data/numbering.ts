import type { InvoiceLetter } from '@wire/invoice-numbers';
import { inject } from '@angular/core';
import type { dataService } from '../data-service';
import { issueTime } from '../model/values/local-time';
import type { LastInvoice, NewTicket } from '../model/base/surroundings';
import { storeService } from '../store-service';
import { syncService } from '../sync-service';
import { deviceSerial } from '../sync/client-session';
import type { ServiceRequests } from './service-requests';

interface Reference {
    readonly objid: string | null;
}

export interface UncreatedTicket {
    readonly _uuid: string;
    readonly place: Reference | null;
    readonly invoice: Reference | null;
}

/** A change of a ticket that the tax office has to know of. */
export interface FiscalChange {
    readonly ticket: { readonly place: Reference | null; readonly timezone?: string | undefined } | null;
    readonly reason: string | null;
    readonly created: Date | null;
    readonly series: string | null;
    readonly invoice: string | null;
    readonly ticketbai?: { readonly sign: string | null; readonly id?: string | null } | null;
}

const NEW_TICKET = 'device/newticket.php';
/** A receipt waits for this answer, and can be printed without it. */
const NEW_TICKET_LIMIT_MS = 3000;
const SERVED = 'device/getticket.php';
const PREVIOUS = 'device/prvticket.php';

/**
 * Numbers tickets and invoices. Staff devices count by themselves, and so go on while the network is down; guests and
 * delivery customers, who all share one series, ask the server.
 */
export class Numbering {
    private readonly _store = inject(storeService);
    private readonly _sync = inject(syncService);

    constructor(
        private readonly _data: dataService,
        private readonly _requests: ServiceRequests,
    ) {}

    async CreateTicket(ticket: UncreatedTicket): Promise<NewTicket | null> {
        const { serial } = this._data;
        const params = { serial, place: ticket.place?.objid ?? 0, invoice: ticket.invoice?.objid ?? 0 };
        const answer = this._requests.AskOrTell(NEW_TICKET, { params, limit: NEW_TICKET_LIMIT_MS });
        const creation = answer.then(answer => (answer?.['ticket'] as NewTicket | undefined) ?? null);
        void this._sync.Reserve(
            ticket._uuid,
            creation.then(created => created?.objid ?? null),
        );
        const created = await creation;
        if (!created?.invceno || !this._data.IsStaff) return created;
        await this._store.CountersRestored;
        const isFree = ticket.place?.objid && this._store.ClaimTicket(ticket.place, serial, created.invceno);
        if (!isFree) return { ...created, series: null, invceno: null };
        return created;
    }

    /** The next number of a series, which counts as used from now on; null when there is none to be had. */
    async NextInvoice(type: InvoiceLetter): Promise<string | null> {
        await this._store.CountersRestored;
        const { place, serial } = this._data;
        if (this._data.IsStaff) {
            if (place?.objid) return this._store.DrawNumber(place, serial, type);
            console.error('[DEVICE TICKET] No invoice number without a venue that the server knows');
            return null;
        }
        const answer = await this._requests.AskOrTell(SERVED, { params: { serial, place: place?.objid } });
        const last = answer?.['last'] as Partial<Record<InvoiceLetter, string>> | undefined;
        return last?.[type] ?? null;
    }

    /** The invoice issued last in this series, to which the next fiscal document is chained. */
    async GetLastInvoice(place: Reference): Promise<LastInvoice | null> {
        await this._store.CountersRestored;
        const serial = deviceSerial(this._data.device, place);
        if (this._data.IsStaff) return place.objid ? this._store.ReadLastTicket(place, serial) : null;
        const answer = await this._requests.AskOrTell(PREVIOUS, { params: { serial, place: place.objid } });
        return (answer?.['ticket'] as LastInvoice | undefined) ?? null;
    }

    /** In the series of its own venue: its user may have left that meanwhile. */
    SetLastInvoice({ ticket, reason, created, series, invoice, ticketbai }: FiscalChange): void {
        const place = ticket?.place;
        if (reason === 'C' || !place?.objid || !series || !invoice) return;
        const [day] = issueTime(created, ticket?.timezone);
        const serial = deviceSerial(this._data.device, place);
        const known = this._store.GetLastTicket(place, serial);
        const isAgain = known?.series === series && known.invoice === invoice;
        const last: LastInvoice = {
            created: day,
            series,
            invoice,
            tbai: ticketbai?.sign ?? null,
            id: ticketbai?.id ?? null,
            before: isAgain ? known.before : known && { ...known, before: null },
        };
        this._store.SetLastTicket(place, serial, { last });
    }
}
