/*
 * Keeps the set of options picked for a ready-made choice and answers what may be picked, whether
 * it is complete and what it costs. `Choose` replaces the set and then calls `_Drop`, which
 * removes picks whose category is no longer asked. The selection handed in is only read.
 */
import { inOrder } from '../../../../../modules/model/catalogue/in-order';
import type { Product } from '../../../../../modules/model/product';
import type { ProductCategory } from '../../../../../modules/model/product-category';
import type { ProductOption } from '../../../../../modules/model/product-option';
import { toCents } from '../../../../../modules/model/values/price-parts';
import type { ProductSelect } from '../../../../../modules/model/product-select';

/** The options of a ready-made choice while it is composed. What has run out stays in it: it will be there again. */
export class ReadyMadeOptions {
    private _chosen: ReadonlySet<ProductOption>;

    constructor(
        private readonly _product: Product,
        select: ProductSelect,
    ) {
        // Selections that are invalid or have lost their option are left out from the start.
        this._chosen = new Set(select.options.flatMap(({ IsValid, option }) => (IsValid && option) || []));
    }

    get Categories(): readonly ProductCategory[] {
        return inOrder(this._product.categories).filter(category => this._IsAsked(category));
    }

    OptionsOf({ options }: ProductCategory): readonly ProductOption[] {
        return inOrder(options.filter(({ IsValid, name }) => IsValid && name));
    }

    Has(option: ProductOption): boolean {
        return this._chosen.has(option);
    }

    CanChoose(category: ProductCategory, option: ProductOption): boolean {
        if (category.type !== 'FIXED' || this.Has(option)) return true;
        // Options that have run out take up no room: with `fxmax` 2, one available and one
        // unavailable pick still leave space for another. A picked option passes above, so that it
        // can be taken off again.
        const count = category.options.filter(other => other.IsAvailable && this.Has(other)).length;
        return count < (category.fxmax ?? 0);
    }

    Choose(category: ProductCategory, option: ProductOption): void {
        const chosen = new Set(this._chosen);
        // A SINGLE category is cleared first and the option then added, so tapping the picked one
        // keeps it. Elsewhere a second tap removes it. The limit is told by `CanChoose` and not
        // tested here.
        if (category.type === 'SINGLE') for (const other of category.options) chosen.delete(other);
        if (category.type === 'SINGLE' || !this.Has(option)) chosen.add(option);
        else chosen.delete(option);
        this._chosen = chosen;
        this._Drop();
    }

    get IsComplete(): boolean {
        return this._product.categories.every(category => category.IsFilled(this._chosen));
    }

    get Options(): readonly ProductOption[] {
        return this.Categories.flatMap(category => this.OptionsOf(category).filter(option => this.Has(option)));
    }

    get Price(): number {
        // An option or product without a price counts as 0.
        return toCents(this.Options.reduce((sum, { price }) => sum + (price ?? 0), this._product.price ?? 0));
    }

    private _IsAsked(category: ProductCategory): boolean {
        return category.options.some(({ IsAvailable }) => IsAvailable) && category.IsOffered(this._chosen);
    }

    /** A category whose condition is no longer met loses its choices, on which others may depend in turn. */
    private _Drop(): void {
        const kept = new Set(this._product.categories.filter(category => this._IsAsked(category)));
        const chosen = [...this._chosen].filter(({ category }) => category !== null && kept.has(category));
        // Ends the recursion: each further round has fewer picks than the last. Taking off a side
        // drops its sauce in the first round, and the second finds nothing more to drop.
        if (chosen.length === this._chosen.size) return;
        this._chosen = new Set(chosen);
        this._Drop();
    }
}
