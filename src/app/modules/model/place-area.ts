import { DataObject, describe } from './data-object';
import type { DrawItem } from './draw-item';
import type { Place } from './place';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface PlaceAreaData {
    status: string | null;
    place: Place | null;
    name: string | null;
    coord_w: number | null;
    coord_h: number | null;
    readonly draw: readonly DrawItem[];
}

export class PlaceAreaData extends DataObject {
    static {
        describe(this, 'PLACEAREA');
    }
}

export class PlaceArea extends PlaceAreaData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PLACEAREA', objid, data, options);
    }
}
