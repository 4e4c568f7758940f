/*
 * Holds a named set of a product's options and works out its price and whether it can be ordered.
 * The set is kept as SelectOption records, each pointing to one option; AddSelection and
 * DelSelection find the record by its option and change the list. The getters store nothing: they
 * compute from those records and the product at each reading, so a change to an option shows at
 * once.
 */
import { CatalogObject } from './base/catalog-object';
import { describe } from './base/describe';
import { PriceParts, pricedParts, toCents } from './values/price-parts';
import type { Product } from './product';
import type { ProductOption } from './product-option';
import { SelectOption } from './select-option';
import type { ModelOptions, ModelSurroundings } from './base/surroundings';

export interface ProductSelectData {
    product: Product | null;
    name: string | null;
    code: string | null;
    sort: number;
    photo: string | null;
    base64: string | null;
    description: string | null;
    readonly options: readonly SelectOption[];
}

export class ProductSelectData extends CatalogObject {
    static {
        const names = { photo64: 'base64' };
        describe(this, 'PRESELECT', { names, missing: { sort: 0 }, owns: ['options'] });
    }

    AddOption(option: SelectOption): void {
        this.AddChild('options', option);
    }

    DelOption(option: SelectOption): void {
        this.DelChild('options', option);
    }
}

/** An ordered unit, as far as a ready-made choice has to know it. */
export interface ItemWithOptions {
    readonly options: readonly { readonly option: ProductOption | null }[];
}

/** A ready-made choice of a product's options, ordered with one tap. */
export class ProductSelect extends ProductSelectData {
    constructor(objid: string | null, data: ModelSurroundings, options?: ModelOptions | null) {
        super('PRESELECT', objid, data, options);
    }

    get avatar(): string | null {
        return this.photo ?? this.avatarPhoto(this.product?.name ?? null);
    }

    get hasPhoto(): boolean {
        return Boolean(this.photo) && !this.isAvatarPhoto(this.photo);
    }

    /** The choices that still stand: one that was taken out stays as a deleted record. */
    private get _chosen(): readonly SelectOption[] {
        return this.options.filter(({ status }) => status !== 'DE');
    }

    /**
     * An option that has run out (UN) still passes, unlike in IsAvailable. With no choices the
     * check on options passes, and only the product is required.
     */
    get IsValid(): boolean {
        return this.product !== null && this._chosen.every(({ option }) => option?.IsValid);
    }

    /**
     * Deleted choices are left out first, because a choice's own IsActive looks at its option and
     * not at its own status.
     */
    get IsActive(): boolean {
        return this._chosen.every(choice => choice.IsActive && this._IsOfProduct(choice));
    }

    get IsAvailable(): boolean {
        return this._chosen.every(choice => choice.option?.IsAvailable && this._IsOfProduct(choice));
    }

    /** Whether ordering it leaves nothing to choose. */
    get IsCompleted(): boolean {
        // Only choices both valid and switched on count towards filling a category; an empty
        // option adds nothing to the set. Without a product the answer is true.
        const choices = this.options.filter(choice => choice.IsValid && choice.IsActive);
        const chosen = new Set(choices.flatMap(({ option }) => option ?? []));
        return this.product?.categories.every(category => category.IsFilled(chosen)) ?? true;
    }

    get Price(): PriceParts {
        // Missing prices count as 0 and an option may lower the total: a product at 5.00 with
        // options at 1.50 and -0.50 gives 6.00.
        const options = this.options.filter(choice => choice.IsValid).map(({ option }) => option?.price ?? 0);
        return pricedParts(toCents(options.reduce((sum, price) => sum + price, this.product?.price ?? 0)))!;
    }

    /** Whether a unit was ordered with just these options. */
    IsChosen(item: ItemWithOptions | null | undefined): boolean {
        // Equal lengths come first, since the set test below would also accept an order with extra
        // options.
        if (!item || item.options.length !== this._chosen.length) return false;
        const ordered = new Set(item.options.map(({ option }) => option));
        return this._chosen.every(({ option }) => ordered.has(option));
    }

    HasSelection(option: ProductOption): SelectOption | null {
        // Looks through deleted records too, so that AddSelection can reuse one instead of adding
        // a second for the same option.
        return this.options.findLast(choice => choice.option === option) ?? null;
    }

    AddSelection(option: ProductOption): void {
        const known = this.HasSelection(option);
        if (known) {
            known.status = 'AC';
            return;
        }
        const choice = new SelectOption(null, this.data);
        choice.select = this;
        choice.option = option;
        choice.status = 'AC';
        this.AddOption(choice);
    }

    DelSelection(option: ProductOption): void {
        const choice = this.HasSelection(option);
        if (choice) this.DelOption(choice);
    }

    private _IsOfProduct({ option }: SelectOption): boolean {
        // Compares category objects by identity; an option without a category, or a choice without
        // a product, does not belong.
        return this.product?.categories.some(category => category === option?.category) ?? false;
    }
}
