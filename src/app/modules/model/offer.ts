import { DataObject, describe } from './data-object';
import type { OfferPeriod } from './offer-period';
import type { OfferProduct } from './offer-product';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface OfferData {
    status: string | null;
    place: Place | null;
    name: string | null;
    price: number | null;
    photo: string | null;
    photo64: string | null;
    description: string | null;
    ismenu: boolean;
    allday: boolean;
    readonly periods: readonly OfferPeriod[];
    readonly products: readonly OfferProduct[];
}

export class OfferData extends DataObject {
    static {
        describe(this, 'OFFER');
    }
}

export class Offer extends OfferData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('OFFER', objid, data, options);
    }
}
