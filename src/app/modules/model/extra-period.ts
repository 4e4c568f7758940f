/*
 * Ties a period to its supplement: the period base class brings the behaviour, and this one adds
 * the link to the supplement and describes the table for it.
 */
import { describe } from './base/describe';
import type { Extra } from './extra';
import { PeriodData, periodOptions } from './period-data';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface ExtraPeriod {
    extra: Extra | null;
}

/** When a supplement applies. */
export class ExtraPeriod extends PeriodData {
    static {
        describe(this, 'EXTRAPERIOD', periodOptions('extra'));
    }

    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('EXTRAPERIOD', objid, data, options);
    }
}
