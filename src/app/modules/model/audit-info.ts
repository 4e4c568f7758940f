import { DataObject, describe } from './data-object';
import type { Audit } from './audit';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface AuditInfoData {
    audit: Audit | null;
    cash: number | null;
    card: number | null;
    paypal: number | null;
    tickets_completed_amount: number | null;
    tickets_cancelled_amount: number | null;
    items_completed_amount: number | null;
    items_cancelled_amount: number | null;
    items_onthehouse_amount: number | null;
    items_completed_income: number | null;
    items_cancelled_income: number | null;
    items_onthehouse_income: number | null;
    ticketsii_ok: number | null;
    ticketsii_ko: number | null;
    ticketbai_ok: number | null;
    ticketbai_ko: number | null;
}

export class AuditInfoData extends DataObject {
    static {
        describe(this, 'AUDITINFO');
    }
}

export class AuditInfo extends AuditInfoData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('AUDITINFO', objid, data, options);
    }
}
