import { DataObject } from './data-object';

/**
 * Base of the catalogue's record classes. An item of the shared catalogue belongs to no venue; its first change makes it
 * the venue's own, which keeps the untouched item for the day when it is deleted again.
 */
export abstract class CatalogObject extends DataObject {
    private _catalog: CatalogObject | null = null;

    /** The untouched item of the shared catalogue. */
    get Catalog(): this | null {
        return this._catalog as this | null;
    }

    set Catalog(item: this | null) {
        if (item === this._catalog) return;
        this._JoinModel();
        this._catalog = item;
        if (item) item.CopyOf = null;
        if (!this._isCatalog) return;
        this._isCatalog = false;
        this.data.storage.SetObject(this);
    }

    override patchValue(dst: Record<string, unknown>, property: string, value: unknown): boolean {
        if (this._isCatalog && this._isLoaded && !this._catalog) this.Catalog = this.Copy();
        return super.patchValue(dst, property, value);
    }
}
