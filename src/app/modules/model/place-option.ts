import { DataObject, describe } from './data-object';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface PlaceOptionData {
    place: Place | null;
    opkey: string | null;
    value: string | null;
}

export class PlaceOptionData extends DataObject {
    static {
        describe(this, 'PLACEOPT');
    }
}

export class PlaceOption extends PlaceOptionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PLACEOPT', objid, data, options);
    }
}
