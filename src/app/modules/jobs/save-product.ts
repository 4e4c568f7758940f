import type { dataService } from '../data-service';
import type { DataObject } from '../model/base/data-object';
import type { Place } from '../model/place';
import type { Product } from '../model/product';
import { inOrder } from '../model/catalogue/in-order';
import { adoptDraft, followLive, tidyDraft } from '../model/catalogue/product-draft';
import { followProduct } from '../model/catalogue/product-holders';
import { mapOptions } from '../model/catalogue/product-links';

type Data = Pick<dataService, 'InTransaction' | 'Clock'>;

/** How a save ended: done, refused, or not begun because somebody else has saved or removed the product meanwhile. */
export type Saved = 'saved' | 'refused' | 'overtaken';

/**
 * Saves and removes what a venue sells. A product is never changed: its edited copy becomes a record of its own, which
 * offers, supplements and printers name from then on, while the orders that were taken keep the old one. A group or a
 * template is changed in place.
 */
export class ProductSaver {
    /** Objects of a refused save, which go out with the next one. */
    private _left: readonly DataObject[] = [];

    constructor(private readonly _data: Data) {}

    SaveProduct(place: Place, old: Product, draft: Product): Promise<Saved> {
        return this._save('product-accept', () => {
            if (old.status === 'DE') return null;
            const moved = keepPlace(place, old);
            followLive(draft, old);
            adoptDraft(draft);
            tidyDraft(draft);
            const options = mapOptions(old, draft);
            draft.CopyOf = null;
            const holders = followProduct(place, old, draft, options);
            // The item of the shared catalogue stays out of the list: the draft is what has become of it.
            if (!old.IsCatalog) old.Catalog = null;
            const replaced = retire(old);
            draft.OnResolve();
            place.AddProduct(draft);
            return [...moved, ...holders, ...replaced, ...adoptGroups(place, draft), draft];
        });
    }

    /** Saves a group or template whose fields have been written. */
    SaveInPlace(place: Place, item: Product): Promise<Saved> {
        return this._save('group-accept', () => {
            if (item.status === 'DE') return null;
            if (item.status === 'CT') item.status = 'AC';
            place.AddProduct(item);
            return [...adoptGroups(place, item), item];
        });
    }

    Remove(place: Place, item: Product): Promise<Saved> {
        return this._save('product-remove', () => {
            if (item.status === 'DE') return null;
            const gone = item.Copy();
            gone.status = 'DE';
            const holders = item.isgroup ? [] : followProduct(place, item, gone);
            return [...holders, ...retire(item)];
        });
    }

    /** The screens are drawn once, when all is done. */
    private async _save(source: string, work: () => readonly DataObject[] | null): Promise<Saved> {
        let sent: readonly DataObject[] | null = null;
        try {
            const accepted = await this._data.InTransaction(transaction => {
                this._data.Clock.ClockEnable(source, false);
                sent = work();
                const items = new Set([...this._left, ...(sent ?? [])]);
                for (const item of items) if (!isGone(item)) transaction.SendCommit(item);
            });
            if (!sent) return 'overtaken';
            this._left = accepted ? [] : [...this._left, ...(sent as readonly DataObject[])];
            return accepted ? 'saved' : 'refused';
        } finally {
            this._data.Clock.ClockEnable(source, true);
        }
    }
}

/**
 * Its new record would stand behind all that share its place in the menu, as most do until somebody sorts them. Then each
 * gets a place of its own. What is new has 0: it stays behind those that nobody has sorted, and before those that are.
 */
function keepPlace({ products }: Place, old: Product): readonly Product[] {
    const isBeside = ({ IsPurchased, generic, parent }: Product) => IsPurchased && !generic && parent === old.parent;
    const level = inOrder(products.filter(isBeside));
    const at = level.indexOf(old);
    if (at < 0 || level[at + 1]?.sort !== old.sort) return [];
    const first = level.at(-1)!.sort > 0 ? 1 : -level.length;
    for (const [index, product] of level.entries()) product.sort = first + index;
    return level.filter(product => product !== old && product.IsChanged);
}

/** The next save has taken the place of what was refused before the server ever had it. */
function isGone(item: DataObject): boolean {
    return item.ToInsert && item.Record['status'] === 'DE';
}

/** The record to send for it: none when the server was never to have it. */
function retire(item: Product): readonly Product[] {
    const isKnown = !item.IsCatalog && !item.ToInsert;
    item.status = 'DE';
    return isKnown ? [item] : [];
}

/** Groups of the shared catalogue become the venue's own with the first thing that it keeps in them. */
function adoptGroups(place: Place, { ancestors }: Product): readonly Product[] {
    const adopted = ancestors.filter(group => group.status === 'CT');
    for (const group of adopted) group.status = 'AC';
    for (const group of ancestors) place.AddProduct(group);
    return adopted;
}
