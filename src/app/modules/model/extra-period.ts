import { DataObject, describe } from './data-object';
import type { Extra } from './extra';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface ExtraPeriodData {
    extra: Extra | null;
    status: string | null;
    weekdays: string | null;
    ini: string | null;
    end: string | null;
    timezone: number | null;
}

export class ExtraPeriodData extends DataObject {
    static {
        describe(this, 'EXTRAPERIOD');
    }
}

export class ExtraPeriod extends ExtraPeriodData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('EXTRAPERIOD', objid, data, options);
    }
}
