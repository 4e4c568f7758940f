import type { ExtraProduct } from '../../../../modules/model/extra-product';
import { OfferProduct } from '../../../../modules/model/offer-product';
import { OfferProductOption } from '../../../../modules/model/offer-product-option';
import type { PrintProduct } from '../../../../modules/model/print-product';
import type { Product } from '../../../../modules/model/product';
import type { ProductOption } from '../../../../modules/model/product-option';
import type { ModelSurroundings } from '../../../../modules/model/base/surroundings';

/** The record that names a product in an offer, a supplement or a printer. */
export type ProductLink = OfferProduct | ExtraProduct | PrintProduct;

/** A product that was chosen. Its link and what an offer includes of it are made when the choice is accepted. */
interface Pick {
    readonly link: ProductLink | null;
    readonly options: readonly ProductOption[] | null;
}

/** The products that are chosen in a picker, in the order in which they were. */
export class PickedProducts {
    private readonly _picks = new Map<Product, Pick>();

    constructor(links: readonly ProductLink[]) {
        for (const link of links) if (link.product) this._picks.set(link.product, { link, options: null });
    }

    get products(): readonly Product[] {
        return [...this._picks.keys()];
    }

    Has(product: Product): boolean {
        return this._picks.has(product);
    }

    Toggle(product: Product): void {
        if (!this._picks.delete(product)) this._picks.set(product, { link: null, options: null });
    }

    Remove(product: Product): void {
        this._picks.delete(product);
    }

    /** The options of a chosen product that the offer's price includes. */
    Included(product: Product): readonly ProductOption[] {
        const pick = this._picks.get(product);
        if (pick?.options) return pick.options;
        const links = pick?.link instanceof OfferProduct ? pick.link.options.filter(({ IsValid }) => IsValid) : [];
        return links.flatMap(({ prodopt }) => prodopt ?? []);
    }

    Include(product: Product, options: readonly ProductOption[]): void {
        this._picks.set(product, { link: this._picks.get(product)?.link ?? null, options });
    }

    /** One link for each product: its own where it had one. */
    Links(create: () => ProductLink): ProductLink[] {
        return [...this._picks].map(([product, { link: known, options }]) => {
            const link = known ?? create();
            if (!known) Object.assign(link, { product, status: 'AC' });
            if (options && link instanceof OfferProduct) includeOptions(link, options, link.data);
            return link;
        });
    }
}

function includeOptions(link: OfferProduct, options: readonly ProductOption[], data: ModelSurroundings): void {
    for (const option of options) {
        if (link.options.some(({ IsValid, prodopt }) => IsValid && prodopt === option)) continue;
        const added = new OfferProductOption(null, data);
        Object.assign(added, { status: 'AC', product: link, prodopt: option });
        link.AddOption(added);
    }
    for (const known of [...link.options]) if (!options.includes(known.prodopt!)) known.status = 'DE';
}
