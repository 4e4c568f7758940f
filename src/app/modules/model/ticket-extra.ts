import type { ItemStatus } from '@wire/statuses';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { Extra } from './extra';
import { sumCents, toCents } from './values/price-parts';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { Ticket } from './ticket';

export interface TicketExtraData {
    status: ItemStatus | null;
    extra: Extra | null;
    ticket: Ticket | null;
    charge: number | null;
    refund: number | null;
}

export class TicketExtraData extends DataObject {
    static {
        describe(this, 'TICKETEXTRA', { parent: 'ticket', whole: true });
    }
}

/** A table supplement on a ticket. */
export class TicketExtra extends TicketExtraData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETEXTRA', objid, data, options);
    }

    get IsValid(): boolean {
        return isLive(this.status);
    }

    get price(): number {
        return this._amount(['AC']);
    }

    /** Two devices may have put the same supplement on a ticket at the same time: it counts once. */
    get Counts(): boolean {
        const same = this.ticket?.extras.find(({ IsValid, extra }) => IsValid && extra === this.extra);
        return this.IsValid && (same === undefined || same === this);
    }

    /** One that staff took off before the ticket was paid costs nothing. */
    get ChargePrice(): number {
        const { ticket } = this;
        if (!this.Counts || !ticket?.IsCharged || (this.status === 'UN' && !ticket.IsPaid)) return 0;
        return this.price;
    }

    /**
     * A charge for the ticket is given back when it was taken off, or with the last of what was ordered; one for each unit,
     * with the units given back.
     */
    get RefundPrice(): number {
        const { ticket } = this;
        // What is on an account has brought no money yet.
        if (!this.Counts || !ticket?.IsPaid || (ticket.account && !ticket.paidon)) return 0;
        const isOver = this.status === 'UN' || ticket.products.every(item => item.status !== 'AC');
        if (this.extra?.type === 'TICKET') return isOver ? this.price : 0;
        // The difference, so that a rounded percentage comes back as it was paid.
        return toCents(this._amount(['AC', 'UN']) - this.price);
    }

    /** The supplement over the ticket's units of these statuses. */
    private _amount(statuses: readonly (ItemStatus | null)[]): number {
        const { extra, ticket } = this;
        if (!extra) return 0;
        const price = extra.price ?? 0;
        if (extra.type === 'TICKET') return price;
        const units =
            ticket?.products.filter(item => statuses.includes(item.status) && extra._CheckApplies(item.product)) ?? [];
        if (extra.type === 'ITEMFIXED') return sumCents(units, () => price);
        if (extra.type === 'ITEMPCNT') return sumCents(units, item => (item.ChargePrice * price) / 100);
        console.warn(`[WARNING] not recognized extra type: '${extra.type}'`);
        return 0;
    }
}
