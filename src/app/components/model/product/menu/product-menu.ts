import { Directive, ElementRef, Injector, Input, afterNextRender, inject, signal, viewChild } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Place } from '../../../../modules/model/place';
import type { Product } from '../../../../modules/model/product';
import { Level, ProductLevels } from './product-levels';

interface Step {
    readonly parent: Product | null;
    /** How far the level below was scrolled when this one was opened. */
    readonly scroll: number;
}
const HOME: readonly Step[] = [{ parent: null, scroll: 0 }];

/** The way through a venue's menu and its search, for waiters and for guests. The template scrolls in `#content`. */
@Directive()
export abstract class ProductMenu extends languageSupport {
    @Input({ required: true }) place!: Place;

    protected readonly searched = signal('');
    private readonly _injector = inject(Injector);
    private readonly _content = viewChild.required<ElementRef<HTMLElement>>('content');
    private _found: ReadonlySet<Product> | null = null;
    private _menu = new ProductLevels(null);
    private _path = HOME;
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
        return this._levels.get(this._path[0].parent)!;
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
        for (const parent of [null, ...this._levels.keys()]) {
            const level = this._menu.Open(parent);
            if (level) this._levels.set(parent, level);
            else this._levels.delete(parent);
        }
        const path = this._path.filter(({ parent }) => this._levels.has(parent));
        this._path = path.length ? path : HOME;
    }

    MoveBack(): void {
        if (this._path.length < 2) return;
        const [{ scroll }, ...path] = this._path;
        this._path = path;
        this._scrollTo(scroll);
    }

    MoveHome(): void {
        this._path = HOME;
        this._scrollTo(0);
    }

    protected _enter(parent: Product): void {
        const level = this._menu.Open(parent);
        if (!level) return;
        this._levels.set(parent, level);
        this._path = [{ parent, scroll: this._content().nativeElement.scrollTop }, ...this._path];
        this._scrollTo(0);
    }

    /** Once the other level is drawn: the one before may be too short. */
    private _scrollTo(top: number): void {
        const scroll = () => (this._content().nativeElement.scrollTop = top);
        afterNextRender({ write: scroll }, { injector: this._injector });
        this.Redraw();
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
