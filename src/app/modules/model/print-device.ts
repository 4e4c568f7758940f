import { DataObject, describe } from './data-object';
import type { PlacePrint } from './place-print';
import type { PrintProduct } from './print-product';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface PrintDeviceData {
    rasppi: PlacePrint | null;
    status: string | null;
    name: string | null;
    type: string | null;
    device: string | null;
    width: number | null;
    font: number | null;
    mt: number | null;
    mr: number | null;
    mb: number | null;
    ml: number | null;
    updates: boolean;
    oncash: boolean;
    oncard: boolean;
    copies: number | null;
    bold: boolean;
    style: string | null;
    readonly products: readonly PrintProduct[];
}

export class PrintDeviceData extends DataObject {
    static {
        describe(this, 'PRINTER');
    }
}

export class PrintDevice extends PrintDeviceData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRINTER', objid, data, options);
    }
}
