import type { dataService } from '../../../../../modules/data-service';
import type { Product } from '../../../../../modules/model/product';

/** New places and groups of products, which go out together when the sorting ends. */
export class ProductSorting {
    private readonly _moved = new Set<Product>();

    constructor(private readonly _data: Pick<dataService, 'InTransaction'>) {}

    /** Moves a member of the list to another place in it. */
    Move(list: readonly Product[], from: number, to: number): void {
        const next = [...list];
        const [product] = next.splice(from, 1);
        next.splice(to, 0, product);
        this._renumber(next);
    }

    /** Puts a product last in another group; both groups are numbered anew. */
    MoveInto(group: Product | null, product: Product, left: readonly Product[], joined: readonly Product[]): void {
        product.parent = group;
        this._moved.add(product);
        this._renumber(left.filter(other => other !== product));
        this._renumber([...joined.filter(({ IsGeneric, IsCatalog }) => !IsGeneric && !IsCatalog), product]);
    }

    /**
     * Somebody may have saved a moved product meanwhile, as a record of its own: that one takes the place, and the old one,
     * which was kept here by its move, goes.
     */
    Follow(products: readonly Product[]): void {
        for (const old of [...this._moved]) {
            const isNewer = (other: Product) =>
                other.IsPurchased && other.name === old.name && Number(other.objid) > Number(old.objid);
            const next = old.ToUpdate && products.find(isNewer);
            if (!next) continue;
            const { sort, parent } = old;
            old.ToUpdate = false;
            const moved = old.IsValid ? old : next;
            Object.assign(moved, { sort, parent });
            this._moved.delete(old);
            this._moved.add(moved);
        }
    }

    /** What was refused goes out with the next try. */
    async Commit(): Promise<void> {
        const moved = [...this._moved].filter(({ IsChanged }) => IsChanged);
        if (!moved.length) return;
        const accepted = await this._data.InTransaction(transaction => {
            for (const product of moved) transaction.SendCommit(product);
        });
        // Somebody may be sorting again already.
        if (accepted) for (const product of moved) if (!product.IsChanged) this._moved.delete(product);
    }

    private _renumber(list: readonly Product[]): void {
        for (const [at, product] of list.entries()) {
            if (!product.IsPurchased || product.sort === at + 1) continue;
            product.sort = at + 1;
            this._moved.add(product);
        }
    }
}
