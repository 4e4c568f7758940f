import type { Audit } from './audit';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { Place } from './place';
import type { Session } from './session';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface CashChangeData {
    /** Whose hands moved the cash. */
    session: Session | null;
    place: Place | null;
    readonly device: number | null;
    /** The till closing that took the movement in; none while it is open. */
    audit: Audit | null;
    concept: string | null;
    /** Below zero takes cash out. */
    amount: number | null;
}

export class CashChangeData extends DataObject {
    static {
        describe(this, 'CASHCHANGE');
    }
}

/** Cash put into the till or taken out of it by hand. */
export class CashChange extends CashChangeData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('CASHCHANGE', objid, data, options);
    }
}
