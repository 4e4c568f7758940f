import { DataObject, describe } from './data-object';
import type { ProductOption } from './product-option';
import type { TicketProduct } from './ticket-product';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface TicketOptionData {
    product: TicketProduct | null;
    prodopt: ProductOption | null;
}

export class TicketOptionData extends DataObject {
    static {
        describe(this, 'TICKETOPTION');
    }
}

export class TicketOption extends TicketOptionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('TICKETOPTION', objid, data, options);
    }
}
