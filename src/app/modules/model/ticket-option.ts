/*
 * Ties a chosen catalogue option to the unit it was ordered for, and tells from the option's own
 * status whether it can still be had.
 */
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { ProductOption } from './product-option';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';
import type { TicketProduct } from './ticket-product';

export interface TicketOptionData {
    product: TicketProduct | null;
    option: ProductOption | null;
}

export class TicketOptionData extends DataObject {
    static {
        describe(this, 'TICKETOPTION', { names: { prodopt: 'option' } });
    }
}

/** An option chosen for an ordered unit. */
export class TicketOption extends TicketOptionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETOPTION', objid, data, options);
    }

    /**
     * A link whose option is missing counts as not available, since `undefined` is not "AC".
     */
    get IsAvailable(): boolean {
        return this.option?.status === 'AC';
    }
}
