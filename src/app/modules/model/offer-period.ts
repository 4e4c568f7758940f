import { DataObject, describe } from './data-object';
import type { Offer } from './offer';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface OfferPeriodData {
    offer: Offer | null;
    status: string | null;
    weekdays: string | null;
    ini: string | null;
    end: string | null;
    timezone: number | null;
}

export class OfferPeriodData extends DataObject {
    static {
        describe(this, 'OFFERPERIOD');
    }
}

export class OfferPeriod extends OfferPeriodData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('OFFERPERIOD', objid, data, options);
    }
}
