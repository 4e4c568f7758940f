import { inOrder } from './in-order';
import { toCents } from '../values/price-parts';
import type { Product } from '../product';
import type { ProductCategory } from '../product-category';
import type { ProductOption } from '../product-option';

/** The options of a product that somebody is choosing. The product itself is never marked: others may order it too. */
export class ProductChoice {
    private _chosen: ReadonlySet<ProductOption>;

    /** Of the options chosen in advance, those count that can be had. */
    constructor(
        readonly product: Product,
        options: Iterable<ProductOption | null> = [],
    ) {
        this._chosen = new Set([...options].filter(option => option !== null));
    }

    /** The categories that are asked, given what is chosen, in their order. */
    get Categories(): readonly ProductCategory[] {
        const chosen = this._Valid;
        const asked = this.product.categories.filter(category => category.IsAvailable && category.IsOffered(chosen));
        return inOrder(asked);
    }

    OptionsOf(category: ProductCategory): readonly ProductOption[] {
        return inOrder(category.options.filter(option => option.IsAvailable));
    }

    /** What is chosen, by category and option. */
    get Options(): readonly ProductOption[] {
        const chosen = this._Valid;
        return this.Categories.flatMap(category => this.OptionsOf(category).filter(option => chosen.has(option)));
    }

    get IsComplete(): boolean {
        const chosen = this._Valid;
        return this.Categories.every(category => category.IsFilled(chosen));
    }

    Has(option: ProductOption): boolean {
        return this._chosen.has(option);
    }

    /** A category that takes no more options has to lose one first. */
    CanChoose(category: ProductCategory, option: ProductOption): boolean {
        if (category.type !== 'FIXED' || this.Has(option)) return true;
        return this.OptionsOf(category).filter(other => this.Has(other)).length < (category.fxmax ?? 0);
    }

    /** A category that is no longer asked forgets what was chosen there. */
    Choose(category: ProductCategory, option: ProductOption, isChosen: boolean): void {
        const chosen = new Set(this._chosen);
        if (category.type === 'SINGLE') for (const other of category.options) chosen.delete(other);
        if (isChosen) chosen.add(option);
        else chosen.delete(option);
        this._chosen = chosen;
        this._chosen = this._Valid;
    }

    /** What a unit costs. A price or weight that is typed with the order is given. */
    PriceOf(typed: number | null, grams: number | null): number {
        const price = (this.product.MarketPrice ? typed : this.product.price) ?? 0;
        const own = this.product.IsWeighted ? (price * (grams ?? 0)) / 1000 : price;
        return toCents(this.Options.reduce((sum, option) => sum + (option.price ?? 0), toCents(own)));
    }

    /** The chosen options that can be had and are asked for. Each one left out may close the category of another. */
    private get _Valid(): ReadonlySet<ProductOption> {
        let valid = this._chosen;
        for (;;) {
            const asked = this.product.categories.filter(category => category.IsAvailable && category.IsOffered(valid));
            const left = asked.flatMap(({ options }) =>
                options.filter(option => option.IsAvailable && valid.has(option)),
            );
            if (left.length === valid.size) return valid;
            valid = new Set(left);
        }
    }
}
