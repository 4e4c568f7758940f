import { DataObject, describe } from './data-object';
import type { ExtraPeriod } from './extra-period';
import type { ExtraProduct } from './extra-product';
import type { ExtraQrCode } from './extra-qr-code';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface ExtraData {
    status: string | null;
    place: Place | null;
    name: string | null;
    price: number | null;
    photo: string | null;
    photo64: string | null;
    description: string | null;
    type: string | null;
    allday: boolean;
    allprd: boolean;
    readonly periods: readonly ExtraPeriod[];
    readonly tables: readonly ExtraQrCode[];
    readonly products: readonly ExtraProduct[];
}

export class ExtraData extends DataObject {
    static {
        describe(this, 'EXTRA');
    }
}

export class Extra extends ExtraData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('EXTRA', objid, data, options);
    }
}
