import { DataObject, describe } from './data-object';
import type { AuditInfo } from './audit-info';
import type { CashChange } from './cash-change';
import type { Place } from './place';
import type { Session } from './session';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface AuditData {
    place: Place | null;
    session: Session | null;
    cash: number | null;
    readonly cashchange: readonly CashChange[];
    readonly auditinfo: readonly AuditInfo[];
}

export class AuditData extends DataObject {
    static {
        describe(this, 'AUDIT');
    }
}

export class Audit extends AuditData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('AUDIT', objid, data, options);
    }
}
