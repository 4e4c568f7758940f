/*
 * Asks the server for a list of product entries and builds model objects from them for one venue,
 * each with its categories, options, dependencies and selects. A load waits for the venue's id,
 * takes out the catalogue products of an earlier load, indexes what remains by reference, and then
 * reads the entries in the order in which they came. An entry that the venue already has as a
 * product of its own is attached to that product; the others join the venue's list. References are
 * resolved against what has been read so far, so the order of the entries and of the reading steps
 * matters.
 */
import { firstValueFrom, filter } from 'rxjs';
import { AppConstants } from '../../app-constants';
import type { dataService } from '../data-service';
import type { CatalogObject } from '../model/base/catalog-object';
import type { Place } from '../model/place';
import { Product } from '../model/product';
import { ProductCategory } from '../model/product-category';
import { ProductDepend } from '../model/product-depend';
import { ProductOption } from '../model/product-option';
import { ProductSelect } from '../model/product-select';
import type { Photo } from '../model/base/schema';
import { SelectOption } from '../model/select-option';
import type { syncService } from '../sync-service';
import { httpStatus } from '../sync/requests';

interface OptionEntry {
    ref?: string | null;
    name?: string | null;
    description?: string | null;
}

interface CategoryEntry {
    name?: string | null;
    type?: string | null;
    /** The smallest and the largest number of options. */
    fixed?: readonly [number, number];
    options?: readonly OptionEntry[];
    /**
     * References of options, looked up among those of the same product that have been read by
     * then: the options of this category and of the categories before it.
     */
    depends?: readonly string[];
}

interface SelectEntry {
    name?: string | null;
    photo?: string;
    description?: string | null;
    options?: readonly string[];
}

interface ProductEntry {
    ref?: string | null;
    name?: string | null;
    description?: string | null;
    photo?: string;
    isgroup?: boolean;
    type?: string | null;
    /**
     * The `ref` of another entry, without the venue's prefix. That entry has to come earlier in
     * the list unless the venue already has a product for it.
     */
    parent?: string | null;
    categories?: readonly CategoryEntry[];
    selects?: readonly SelectEntry[];
}

const PATH = 'catalog/catalog.php';
const PICTURES = 'catalog/image/';
const CLOCK_SOURCE = 'catalog';
const VOLATILE = { volatile: true };

/** The options of the product that is being read, by their references. */
type Options = Map<string, ProductOption>;

/** Puts the ready-made products of the shared catalogue beside those of a venue. */
export class Catalog {
    private _isloaded = false;

    constructor(
        private readonly _sync: syncService,
        private readonly _data: dataService,
    ) {}

    /** A load has begun and not failed. */
    get IsLoaded(): boolean {
        return this._isloaded;
    }

    async DoLoad(place: Place): Promise<boolean> {
        console.log('[CATALOG] Loading products catalog..');
        // Set before the first wait, so that `IsLoaded` is already true while the request is still
        // running.
        this._isloaded = true;
        if (!place.objid) {
            console.warn('[CATALOG] Delay catalog load until place is commited');
            // The id becomes part of every product reference, so nothing can be matched before the
            // venue has one.
            await firstValueFrom(place.OnRefresh.pipe(filter(() => place.objid !== null)));
        }
        try {
            const entries = await this._sync.DoRequest<readonly ProductEntry[]>(PATH);
            this._loadCatalog(place, entries);
            console.log('[CATALOG] Loaded succesfully.');
            return true;
        } catch (error) {
            // Also reached when the answer is no list or an entry cannot be built. Products added
            // before such a failure carry `IsCatalog`, by which the next load finds and removes
            // them.
            this._isloaded = false;
            console.error(`[REQUEST] Error [${httpStatus(error)}] in http request '${PATH}'`);
            return false;
        }
    }

    private _loadCatalog(place: Place, entries: readonly ProductEntry[]): void {
        // Checked before anything is touched: an answer of another shape leaves the venue's
        // products as they are, and `DoLoad` turns the throw into false.
        if (!Array.isArray(entries)) throw 'no catalogue';
        this._sync.Clock.ClockEnable(CLOCK_SOURCE, false);
        try {
            // Whoever comes back to the venue finds it as it was left.
            for (const product of place.products) if (product.IsCatalog) place.DelProduct(product);
            // `groups` finds parents and grows while entries are read; `owned` holds the venue's
            // own products and stays fixed. In both the first product with a reference wins.
            const groups = new Map<string, Product>();
            const owned = new Map<string, Product>();
            for (const product of place.products) {
                const { ctgref } = product;
                // A product skipped here can neither be a parent nor keep the entry with its
                // reference out of the venue's list.
                if (!ctgref || !product.IsValid) continue;
                if (!groups.has(ctgref)) groups.set(ctgref, product);
                if (!product.IsCatalog && !owned.has(ctgref)) owned.set(ctgref, product);
            }
            for (const entry of entries) {
                const product = this._readProduct(place, entry, groups);
                // For venue 7 the entry 'A1' has the reference '7_A1'. If the venue owns a product
                // with it, the new one becomes its `Catalog` and stays out of the list. Children
                // of 'A1' then get the product that `groups` already held, not the new one.
                const own = owned.get(product.ctgref!);
                if (own) own.Catalog = product;
                else {
                    place.AddChild('products', product);
                    if (!groups.has(product.ctgref!)) groups.set(product.ctgref!, product);
                }
            }
        } finally {
            this._sync.Clock.ClockEnable(CLOCK_SOURCE, true);
        }
    }

    private _readProduct(place: Place, entry: ProductEntry, groups: ReadonlyMap<string, Product>): Product {
        const { ref = null, name = null, description = null, isgroup = false, type = null, parent = null } = entry;
        const product = new Product(null, this._data, VOLATILE);
        const plain = { name, description, isgroup, type, photo: this._getPhoto(entry.photo) };
        product.Info = { ...plain, sort: 0, status: 'CT', ctgref: this._toCtgref(place, ref), generic: false };
        // An unknown parent is logged and set as null, and the product is still built.
        if (parent) product.SetChild('parent', found(groups.get(this._toCtgref(place, parent)), 'product', parent));
        // One map for each product, filled by the categories and read by the selects, which
        // therefore have to come second.
        const options: Options = new Map();
        for (const category of entry.categories ?? []) {
            product.AddChild('categories', this._readCategory(product, category, options));
        }
        for (const select of entry.selects ?? [])
            product.AddChild('selects', this._readSelect(product, select, options));
        product.SetChild('place', place);
        return ready(product);
    }

    private _readCategory(product: Product, entry: CategoryEntry, options: Options): ProductCategory {
        const { name = null, type = null, fixed = [0, 0] } = entry;
        const category = new ProductCategory(null, this._data, VOLATILE);
        // An entry with `fixed` [1, 3] gives `fxmin` 1 and `fxmax` 3; without it both are 0.
        category.Info = { name, type, sort: 0, fxmin: fixed[0], fxmax: fixed[1] };
        category.product = product;
        for (const option of entry.options ?? []) {
            category.AddChild('options', this._readOption(product, category, option, options));
        }
        // Comes after the options, so that a category can also name its own. A reference that is
        // not found leaves a dependency whose option is null.
        for (const reference of entry.depends ?? []) {
            const depend = new ProductDepend(null, this._data, VOLATILE);
            depend.category = category;
            depend.option = found(options.get(reference), 'option', reference);
            category.AddChild('depends', ready(depend));
        }
        return ready(category);
    }

    private _readOption(
        product: Product,
        category: ProductCategory,
        { ref = null, name = null, description = null }: OptionEntry,
        options: Options,
    ): ProductOption {
        const option = new ProductOption(null, this._data, VOLATILE);
        option.Info = { name, description, sort: 0, status: 'CT', catalog: true };
        // The bare reference, without the venue's prefix that products get.
        option.Record['ctgref'] = ref;
        option.active = false;
        option.product = product;
        option.category = category;
        // A later option with the same reference still joins its category, but dependencies and
        // selects reach the first one.
        if (ref && !options.has(ref)) options.set(ref, option);
        return ready(option);
    }

    private _readSelect(product: Product, entry: SelectEntry, options: Options): ProductSelect {
        const { name = null, description = null } = entry;
        const select = new ProductSelect(null, this._data);
        select.Info = { name, description, sort: 0, photo: this._getPhoto(entry.photo) };
        select.SetChild('product', product);
        for (const reference of entry.options ?? []) {
            const option = new SelectOption(null, this._data, VOLATILE);
            option.select = select;
            option.option = found(options.get(reference), 'option', reference);
            option.Info = { status: 'AC' };
            select.AddChild('options', option);
        }
        return ready(select);
    }

    /** The reference of a catalogue item within one venue. */
    private _toCtgref(place: Place, ref: string | null): string {
        // Used for products and for their parents alike: both must be built the same way or no
        // parent would be found.
        return `${place.objid}_${ref}`;
    }

    private _getPhoto(name: string | undefined): Photo {
        // Holds just the address, or null without a name; the picture itself is not fetched here.
        return { url: name ? `${AppConstants.baseURL}${PICTURES}${name}` : null, b64: null };
    }
}

/**
 * Turns a failed lookup into a logged null instead of a throw, so that one bad reference does not
 * end the whole load.
 */
function found<T>(item: T | undefined, kind: string, reference: string): T | null {
    if (!item) console.error(`[CATALOG] ${kind} '${reference}' not found (problem in catalog?)`);
    return item ?? null;
}

/** Only now, because an item of the catalogue takes its first change for its adoption. */
function ready<T extends CatalogObject>(item: T): T {
    item.IsLoaded = true;
    item.IsCatalog = true;
    return item;
}
