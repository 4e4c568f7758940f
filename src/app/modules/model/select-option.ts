/*
 * Joins one option to one ready-made choice as a row of its own, with its own status.
 * ProductSelect reads the two tests here: one covers both statuses, the other only the option's
 * switch.
 */
import type { RowStatus } from '@wire/statuses';
import { DataObject } from './base/data-object';
import { describe } from './base/describe';
import type { ProductOption } from './product-option';
import type { ProductSelect } from './product-select';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface SelectOptionData {
    status: RowStatus | null;
    select: ProductSelect | null;
    option: ProductOption | null;
}

export class SelectOptionData extends DataObject {
    static {
        describe(this, 'PRESELECTOPT', { names: { preselect: 'select', prodopt: 'option' } });
    }
}

/** An option of a ready-made choice. */
export class SelectOption extends SelectOptionData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRESELECTOPT', objid, data, options);
    }

    get IsValid(): boolean {
        // A new record with no status yet is not valid. An option that has run out (UN) still is,
        // so it keeps counting in the choice's price.
        if (!this.status || this.status === 'DE' || !this.option) return false;
        return this.option.status !== 'DE';
    }

    get IsActive(): boolean {
        return this.option?.active ?? false;
    }
}
