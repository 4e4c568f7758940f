import type { RowStatus } from '@wire/statuses';
import { RECENT_MS } from '@wire/time';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import { PriceParts, priceParts } from './values/price-parts';
import type { QrCode } from './qr-code';
import type { Session } from './session';
import { sharedTime } from './values/shared-clock';
import type { Ticket } from './ticket';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export type AskReason = 'PAYCASH' | 'PAYCARD' | 'REFUND';

/** Whether the guest wants to pay, in cash or by card. */
export const isPayment = (reason: AskReason | null): boolean => reason === 'PAYCASH' || reason === 'PAYCARD';

export interface AskWaiterData {
    status: RowStatus | null;
    session: Session | null;
    qrcode: QrCode | null;
    /** None: the guest only calls. */
    reason: AskReason | null;
    amount: number | null;
    ticket: Ticket | null;
}

export class AskWaiterData extends DataObject {
    static {
        describe(this, 'ASKWAITER', { missing: { amount: 0 }, initial: { amount: null }, parent: 'qrcode' });
    }
}

/** A call from a table: what it wants of the staff. */
export class AskWaiter extends AskWaiterData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('ASKWAITER', objid, data, options);
    }

    override get updated(): Date | null {
        return super.updated ?? this.created;
    }

    override get ticket(): Ticket | null {
        return this.GetChild('ticket') as Ticket | null;
    }

    /** Moves the call to the ticket's table. */
    override set ticket(ticket: Ticket) {
        if (this.SetChild('ticket', ticket)) this.FieldChanged('ticket');
        this.qrcode = ticket.qrcode;
    }

    get IsValid(): boolean {
        if (!this.status || this.status === 'DE') return false;
        const { ticket } = this;
        // Money is only asked for with a ticket: without one nobody knows how much.
        if (!ticket) return !this.reason;
        // One that was moved to the bar calls nobody to its old table.
        if (!ticket.IsValid || ticket.qrcode !== this.qrcode) return false;
        return !(ticket.IsPaid && isPayment(this.reason));
    }

    get IsRecent(): boolean {
        return (this.created?.getTime() ?? 0) > sharedTime() - RECENT_MS;
    }

    /** Whether the guest of this session sees the call, and may cancel it. */
    InSession(session: Session): boolean {
        if (!this.IsValid || !this.IsRecent) return false;
        return this.session === session || (this.reason === 'REFUND' && this.qrcode === session.qrcode);
    }

    get Amount(): PriceParts {
        return priceParts(this.amount);
    }
}
