/*
 * Holds the levels of a venue's menu that were opened, while the inherited screen keeps the way
 * between them. A product refresh builds the menu anew, opens the kept levels again and leaves
 * those that no longer open. A search narrows which products count as found and does not move the
 * user; subclasses settle in IsShown what is on show.
 */
import { Directive, Input, signal } from '@angular/core';
import type { Place } from '../../../../modules/model/place';
import type { Product } from '../../../../modules/model/product';
import { GroupScreen } from './group-screen';
import { Level, ProductLevels } from './product-levels';

/** The way through a venue's menu and its search, for waiters and for guests. */
@Directive()
export abstract class ProductMenu extends GroupScreen {
    @Input({ required: true }) place!: Place;

    protected readonly searched = signal('');
    /**
     * Null means no search, so everything counts as found. An empty set is a search without hits.
     */
    private _found: ReadonlySet<Product> | null = null;
    private _menu = new ProductLevels(null);
    /** What was opened once stays drawn: the way back is short. */
    private readonly _levels = new Map<Product | null, Level>();

    constructor() {
        super();
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('PRODUCT'),
            () => this._refresh(),
        );
    }

    protected _isOffered(_product: Product): boolean {
        return true;
    }

    protected get levels(): Iterable<Level> {
        return this._levels.values();
    }

    protected get level(): Level {
        // Never missing once the menu is built: _enter stores a level before it moves there, and
        // _refresh leaves those that it deletes.
        return this._levels.get(this.Parent)!;
    }

    protected get isEmpty(): boolean {
        return this._menu.IsEmpty;
    }

    /** Whether the card of a product is on show. */
    protected abstract IsShown(product: Product): boolean;

    protected IsFound(product: Product): boolean {
        return this._found?.has(product) ?? true;
    }

    /** A search has left nothing of the level on show. */
    protected get hasNoResults(): boolean {
        const { products, directs } = this.level;
        return this._found !== null && !directs.length && !products.some(product => this.IsShown(product));
    }

    protected _refresh(): void {
        this._menu = new ProductLevels(this.place, product => this._isOffered(product));
        if (this.searched()) this._search();
        // Null goes first so that the top opens on the first run too, when no level is kept yet.
        for (const parent of [null, ...this._levels.keys()]) {
            const level = this._menu.Open(parent);
            if (level) this._levels.set(parent, level);
            else this._levels.delete(parent);
        }
        // Has to follow the loop, as it asks which levels are left.
        this._keep(parent => this._levels.has(parent));
    }

    protected override _enter(parent: Product | null): void {
        const level = this._menu.Open(parent);
        if (!level) return;
        // Stored before the move, because the level is looked up by the new parent as soon as that
        // changes.
        this._levels.set(parent, level);
        super._enter(parent);
    }

    protected OnProductSearch(text: string): void {
        if (text === this.searched()) return;
        this.searched.set(text);
        this._search();
        this.Redraw();
    }

    private _search(): void {
        const text = this.searched();
        this._found = text ? new Set(this.place.ProductSearch(text)) : null;
    }
}
