/*
 * Declares a period record that belongs to an offer: the static block registers the class under
 * 'OFFERPERIOD' with the options that periodOptions builds from 'offer', and the constructor
 * passes the same name up.
 */
import { describe } from './base/describe';
import type { Offer } from './offer';
import { PeriodData, periodOptions } from './period-data';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface OfferPeriod {
    offer: Offer | null;
}

/** When an offer applies. */
export class OfferPeriod extends PeriodData {
    static {
        describe(this, 'OFFERPERIOD', periodOptions('offer'));
    }

    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('OFFERPERIOD', objid, data, options);
    }
}
