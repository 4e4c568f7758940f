import type { RowStatus } from '@wire/statuses';
import { CatalogObject } from './base/catalog-object';
import { describe } from './base/describe';
import type { Product } from './product';
import { ProductDepend } from './product-depend';
import type { ProductOption } from './product-option';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface ProductCategoryData {
    product: Product | null;
    name: string | null;
    sort: number;
    /** How many of its options an order takes: one, any number, or between `fxmin` and `fxmax`. */
    type: 'SINGLE' | 'MULTIPLE' | 'FIXED' | null;
    fxmin: number | null;
    fxmax: number | null;
    readonly options: readonly ProductOption[];
    readonly depends: readonly ProductDepend[];
}

export class ProductCategoryData extends CatalogObject {
    static {
        describe(this, 'CATEGORY', { missing: { sort: 0 }, owns: ['options', 'depends'] });
    }

    AddOption(option: ProductOption): void {
        this.AddChild('options', option);
    }

    DelOption(option: ProductOption): void {
        this.DelChild('options', option);
    }

    AddDepend(depend: ProductDepend): void {
        this.AddChild('depends', depend);
    }

    DelDepend(depend: ProductDepend): void {
        this.DelChild('depends', depend);
    }
}

const sumOf = (prices: readonly number[]) => prices.reduce((sum, price) => sum + price, 0);

/** A choice among options that comes with a product. */
export class ProductCategory extends ProductCategoryData {
    private _status: RowStatus | null = null;

    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('CATEGORY', objid, data, options);
    }

    /** Known on this device alone: a changed product is saved anew, without the categories that were deleted. */
    get status(): RowStatus {
        return this._status ?? 'AC';
    }

    set status(value: RowStatus | null) {
        if (this.status === 'DE' || value === this.status) return;
        // The write of a field, so that an item of the shared catalogue becomes the venue's own.
        this.patchValue(this.Record, 'name', this.name);
        this._status = value;
        this.ToUpdate = true;
        const { product } = this;
        if (value === 'DE') product?.DelCategory(this);
        product?.DoRefresh(this.table, true);
    }

    get IsValid(): boolean {
        return this.status !== 'DE';
    }

    get IsAvailable(): boolean {
        return !this.IsCatalog && this._HasAvailable;
    }

    /** Whether an order of the product has to choose here. */
    get IsRequired(): boolean {
        const wanted = this.type === 'SINGLE' || (this.type === 'FIXED' && (this.fxmin ?? 0) > 0);
        return wanted && this._HasAvailable;
    }

    /** The least that the category adds to the product's price, or null when it adds nothing. */
    get LowestPrice(): number | null {
        const prices = this.options.filter(option => option.IsValid).map(option => option.price ?? 0);
        prices.sort((one, other) => one - other);
        const reductions = prices.filter(price => price < 0);
        if (this.type === 'SINGLE') return prices[0] ?? null;
        if (this.type === 'MULTIPLE') return reductions.length ? sumOf(reductions) : null;
        if (this.type !== 'FIXED') return null;
        const [least, most] = [this.fxmin ?? 0, this.fxmax ?? 0];
        if (prices.length < least) return null;
        const taken = prices.slice(0, Math.max(least, Math.min(most, reductions.length)));
        return taken.length ? sumOf(taken) : null;
    }

    // Conditions

    HasCondition(option: ProductOption): ProductDepend | null {
        return this.depends.find(depend => depend.option === option) ?? null;
    }

    AddCondition(option: ProductOption): void {
        if (this.HasCondition(option)) return;
        const depend = new ProductDepend(null, this.data);
        depend.category = this;
        depend.option = option;
        this.AddDepend(depend);
    }

    DelCondition(option: ProductOption): void {
        const depend = this.HasCondition(option);
        if (depend) this.DelDepend(depend);
    }

    /** Whether an order with these options is asked to choose here. */
    IsOffered(chosen: ReadonlySet<ProductOption>): boolean {
        return !this.depends.length || this.depends.some(({ option }) => option !== null && chosen.has(option));
    }

    /** Whether an order with these options leaves nothing to choose here, and has not chosen too much. */
    IsFilled(chosen: ReadonlySet<ProductOption>): boolean {
        if (!this._HasAvailable || !this.IsOffered(chosen)) return true;
        const count = this.options.filter(option => chosen.has(option)).length;
        if (this.type === 'SINGLE') return count === 1;
        if (this.type === 'FIXED') return count >= (this.fxmin ?? 0) && count <= (this.fxmax ?? 0);
        return this.type === 'MULTIPLE';
    }

    private get _HasAvailable(): boolean {
        return this.options.some(option => option.IsAvailable);
    }
}
