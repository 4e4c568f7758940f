import { DataObject, describe } from './data-object';
import type { ProductOption } from './product-option';
import type { ProductSelect } from './product-select';
import type { ModelOptions, ModelSurroundings } from './surroundings';

export interface SelectOptionData {
    status: string | null;
    preselect: ProductSelect | null;
    prodopt: ProductOption | null;
}

export class SelectOptionData extends DataObject {
    static {
        describe(this, 'PRESELECTOPT');
    }
}

export class SelectOption extends SelectOptionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRESELECTOPT', objid, data, options);
    }
}
