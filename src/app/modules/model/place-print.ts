import { DataObject, describe } from './data-object';
import type { Place } from './place';
import type { PrintDevice } from './print-device';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface PlacePrintData {
    place: Place | null;
    id: string | null;
    status: string | null;
    ping: Date | null;
    version: string | null;
    readonly printers: readonly PrintDevice[];
}

export class PlacePrintData extends DataObject {
    static {
        describe(this, 'RASPPI');
    }
}

export class PlacePrint extends PlacePrintData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('RASPPI', objid, data, options);
    }
}
