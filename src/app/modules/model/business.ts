import { DataObject, describe } from './data-object';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface BusinessData {
    place: Place | null;
    status: string | null;
    name: string | null;
    taxid: string | null;
    region: string | null;
    address: string | null;
    postalcode: string | null;
    /** When it was last invoiced. */
    last: Date | null;
}

export class BusinessData extends DataObject {
    static {
        describe(this, 'INVOICEBUSINESS', { names: { postal: 'postalcode' } });
    }
}

export class Business extends BusinessData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('INVOICEBUSINESS', objid, data, options);
    }
}
