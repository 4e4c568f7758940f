import { DataObject, describe } from './data-object';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface PlaceLinkData {
    place: Place | null;
    link: string | null;
    url: string | null;
    b64: string | null;
}

export class PlaceLinkData extends DataObject {
    static {
        describe(this, 'PLACELINK');
    }
}

export class PlaceLink extends PlaceLinkData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PLACELINK', objid, data, options);
    }
}
