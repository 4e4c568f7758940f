import { DataObject, describe } from './data-object';
import type { PlaceArea } from './place-area';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface DrawData {
    status: string | null;
    type: string | null;
    area: PlaceArea | null;
    custom: string | null;
    shape: string | null;
    sort: number | null;
    coord_x: number | null;
    coord_y: number | null;
    coord_w: number | null;
    coord_h: number | null;
    coord_r: number | null;
}

export class DrawData extends DataObject {
    static {
        describe(this, 'DRAWITEM');
    }
}

export class DrawItem extends DrawData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('DRAWITEM', objid, data, options);
    }
}
