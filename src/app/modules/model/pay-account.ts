import type { AccountStatus } from '@wire/statuses';
import type { AccountInvoice } from './account-invoice';
import type { BaseObject } from './base/base-object';
import type { Business } from './business';
import { DataObject, isLive } from './base/data-object';
import { describe } from './base/describe';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings, Row } from './base/surroundings';

export interface PayAccountData {
    place: Place | null;
    /** "BL" is blocked: it can be settled, but not charged. */
    status: AccountStatus | null;
    name: string | null;
    isbusiness: boolean;
    /** None for a person's account. */
    client: Business | null;
    readonly invoices: readonly AccountInvoice[];
}

export class PayAccountData extends DataObject {
    static {
        const initial = { isbusiness: false };
        describe(this, 'PAYACCOUNT', { names: { invoice: 'invoices' }, set: ['isbusiness'], initial });
    }

    AddInvoice(invoice: AccountInvoice): void {
        this.AddChild('invoices', invoice);
    }
}

/** Lets a customer of the venue pay later. */
export class PayAccount extends PayAccountData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PAYACCOUNT', objid, data, options);
    }

    override get Children(): readonly BaseObject[] {
        return this.client ? [...this.invoices, this.client] : this.invoices;
    }

    /** One that owes something is valid again, also where it was deleted and has left the list. */
    override OnUpdate(row: Row): boolean {
        const changed = super.OnUpdate(row);
        if (changed && this.IsValid) this.place?.AddPayAccount(this);
        return changed;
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

    get IsValid(): boolean {
        return isLive(this.status);
    }

    get IsBlocked(): boolean {
        return this.status === 'BL';
    }

    /** Nothing more can be charged to it. */
    get IsClosed(): boolean {
        return this.IsBlocked || this.status === 'DE';
    }
}
