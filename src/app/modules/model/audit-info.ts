/*
 * Keeps the figures of one till period and can work them out from the tickets on this device.
 * Reload selects the period's tickets by time, books each of them and its products into one shared
 * Totals object, and hands the result to _PatchRecord under the field names that the getters look
 * up in Record. The audit must be linked before Reload runs, because the end of the period, the
 * earlier closings and the tickets are all reached through it.
 */
import { isCalledOff } from '@wire/statuses';
import type { Audit } from './audit';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import { toCents } from './values/price-parts';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { Ticket } from './ticket';

/**
 * Merges with the class of the same name: these fields are only declared here, while the other
 * figures have getters that read the record by name.
 */
export interface AuditInfoData {
    audit: Audit | null;
    /** Takings by method of payment. */
    readonly cash: number | null;
    readonly card: number | null;
    readonly paypal: number | null;
}

interface Submissions {
    readonly ok: number | null;
    readonly ko: number | null;
}

export class AuditInfoData extends DataObject {
    static {
        describe(this, 'AUDITINFO');
    }

    get tickets() {
        return this._group('tickets_completed_amount', 'tickets_cancelled_amount');
    }

    get items() {
        const { completed_amount, cancelled_amount } = this._group('items_completed_amount', 'items_cancelled_amount');
        return {
            completed_amount,
            completed_income: this._value('items_completed_income'),
            cancelled_amount,
            cancelled_income: this._value('items_cancelled_income'),
            othehouse_amount: this._value('items_onthehouse_amount'),
            othehouse_income: this._value('items_onthehouse_income'),
        };
    }

    get ticketsii(): Submissions {
        return { ok: this._value('ticketsii_ok'), ko: this._value('ticketsii_ko') };
    }

    get ticketbai(): Submissions {
        return { ok: this._value('ticketbai_ok'), ko: this._value('ticketbai_ko') };
    }

    /**
     * The cast checks nothing, so a misspelt name would compile and show up only as a missing
     * figure.
     */
    private _value(name: string): number | null {
        return this.Record[name] as number | null;
    }

    private _group(completed: string, cancelled: string) {
        return { completed_amount: this._value(completed), cancelled_amount: this._value(cancelled) };
    }
}

const TAKINGS: Readonly<Record<string, 'cash' | 'card' | 'paypal'>> = {
    PAYCASH: 'cash',
    PAYCARD: 'card',
    PAYPAL: 'paypal',
};

/**
 * The keys are record field names, so that the totals can be patched in as they stand. Reload
 * starts from a copy, since the add functions change the object they are given.
 */
const EMPTY = {
    cash: 0,
    card: 0,
    paypal: 0,
    tickets_completed_amount: 0,
    tickets_cancelled_amount: 0,
    items_completed_amount: 0,
    items_completed_income: 0,
    items_cancelled_amount: 0,
    items_cancelled_income: 0,
    items_onthehouse_amount: 0,
    items_onthehouse_income: 0,
    ticketsii_ok: 0,
    ticketsii_ko: 0,
    ticketbai_ok: 0,
    ticketbai_ko: 0,
};

type Totals = typeof EMPTY;

/** As the server has it, or a payment in the last second of a period would be counted here and in the next one. */
export const secondOf = (time: Date | null | undefined) => Math.floor((time?.getTime() ?? 0) / 1000);

function addItems(totals: Totals, ticket: Ticket, cancelled: boolean): void {
    for (const { status, price, charge, fixed, InOffer } of ticket.products) {
        // In a cancelled ticket each product with a price counts as cancelled, whatever its own
        // status.
        if (cancelled || status === 'DE') {
            // One that another has replaced, with a note or at another price, has not disappeared.
            if (!price) continue;
            totals.items_cancelled_amount++;
            totals.items_cancelled_income += price;
            continue;
        }
        totals.items_completed_amount++;
        totals.items_completed_income += charge ?? 0;
        if (!fixed && !InOffer?.OnTheHouse) continue;
        totals.items_onthehouse_amount++;
        // Such a product has been counted as completed as well; what goes here is only the part
        // not charged. With price 10 and charge 8, completed income grows by 8 and this by 2.
        totals.items_onthehouse_income += (price ?? 0) - (charge ?? 0);
    }
}

function addTicket(totals: Totals, ticket: Ticket): void {
    const cancelled = isCalledOff(ticket.status);
    if (cancelled) totals.tickets_cancelled_amount++;
    else {
        totals.tickets_completed_amount++;
        const method = TAKINGS[ticket.payment ?? ''];
        // A payment method outside the table still leaves the ticket counted as completed, but
        // adds to no takings.
        if (method) totals[method] += ticket.price ?? 0;
    }
    // Cancelled tickets are counted here too, and one without a ticketsii goes to the ko side.
    if (ticket.ticketsii?.IsValid) totals.ticketsii_ok++;
    else totals.ticketsii_ko++;
    addItems(totals, ticket, cancelled);
}

/** What a till period brought. The server keeps it right; this device works out the first one. */
export class AuditInfo extends AuditInfoData {
    /**
     * Held on the object and not in the record, so the setters have to ask for the refresh
     * themselves.
     */
    private _sending = { sii: false, bai: false };

    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('AUDITINFO', objid, data, options);
    }

    protected override get _CanUpdate(): boolean {
        return true;
    }

    /** The period's records are being sent to the tax office again. */
    get SIISending(): boolean {
        return this._sending.sii;
    }

    set SIISending(value: boolean) {
        this._sending.sii = value;
        this.DoRefresh(this.table);
    }

    get BAISending(): boolean {
        return this._sending.bai;
    }

    set BAISending(value: boolean) {
        this._sending.bai = value;
        this.DoRefresh(this.table);
    }

    /**
     * Both numbers are passed on as the new counts; nothing is added to the earlier ones.
     */
    OnSIIResponse(ok: number, ko: number): void {
        this._PatchRecord({ ticketsii_ok: ok, ticketsii_ko: ko });
    }

    OnBAIResponse(ok: number, ko: number): void {
        this._PatchRecord({ ticketbai_ok: ok, ticketbai_ko: ko });
    }

    Reload(): void {
        const totals = { ...EMPTY };
        for (const ticket of this._AuditTickets()) addTicket(totals, ticket);
        // Done once on the finished sums, not at each addition; the counts pass through it as
        // well.
        for (const name of Object.keys(totals) as (keyof Totals)[]) totals[name] = toCents(totals[name]);
        // The server works out its own figures: only the link to the closing is sent.
        this._PatchRecord(totals);
    }

    /** The tickets that were paid or cancelled between the closing before and this one. */
    private _AuditTickets(): readonly Ticket[] {
        const { audit } = this;
        // Without an audit or its creation time this is 0, and no ticket falls into the period.
        const end = secondOf(audit?.created);
        const earlier = (audit?.place?.audits ?? [])
            .filter(other => other !== audit)
            .map(other => secondOf(other.created));
        // The latest closing not after this one opens the period; for the first closing it opens
        // at 0, which takes in all earlier tickets.
        const start = Math.max(0, ...earlier.filter(time => time <= end));
        return (audit?.place?.tickets ?? []).filter(ticket => {
            if (!ticket.paidon && !isCalledOff(ticket.status)) return false;
            // Payment time comes first, so a later change to a paid ticket does not move it to
            // another period.
            const date = secondOf(ticket.paidon ?? ticket.updated);
            // The start belongs to the period and the end does not. With closings at seconds 1000
            // and 2000, a ticket paid at 1000 counts in the second closing, and one paid at 2000
            // is left for the next.
            return start <= date && date < end;
        });
    }
}
