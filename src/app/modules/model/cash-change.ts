import { DataObject, describe } from './data-object';
import type { Audit } from './audit';
import type { Place } from './place';
import type { Session } from './session';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface CashChangeData {
    session: Session | null;
    place: Place | null;
    device: number | null;
    audit: Audit | null;
    concept: string | null;
    amount: number | null;
}

export class CashChangeData extends DataObject {
    static {
        describe(this, 'CASHCHANGE');
    }
}

export class CashChange extends CashChangeData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('CASHCHANGE', objid, data, options);
    }
}
