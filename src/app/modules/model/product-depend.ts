/*
 * Stores a link between one product category and one option as a catalogue object; its behaviour
 * is inherited, and either end may be null.
 */
import { CatalogObject } from './base/catalog-object';
import { describe } from './base/describe';
import type { ProductCategory } from './product-category';
import type { ProductOption } from './product-option';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface ProductDependData {
    category: ProductCategory | null;
    option: ProductOption | null;
}

export class ProductDependData extends CatalogObject {
    static {
        // Maps the row's productopt to the member option; category has the same name on both sides
        // and needs no entry.
        describe(this, 'CATEGORYDEP', { names: { productopt: 'option' } });
    }
}

/** A condition: the category is offered only when the option is chosen. */
export class ProductDepend extends ProductDependData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('CATEGORYDEP', objid, data, options);
    }
}
