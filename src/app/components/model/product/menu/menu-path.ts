import { ElementRef, Injector, Signal, afterNextRender, computed, inject, signal } from '@angular/core';
import type { Product } from '../../../../modules/model/product';

interface Step {
    readonly parent: Product | null;
    /** How far the list before was scrolled when this one was opened. */
    readonly scroll: number;
}
const TOP: readonly Step[] = [{ parent: null, scroll: 0 }];

/** The way into the groups of a menu. Who goes back finds the list before as it was left. */
export class MenuPath {
    private readonly _injector = inject(Injector);
    private readonly _steps = signal(TOP);
    /** What was entered: the innermost first, and the top of the menu, which is null, last. */
    readonly parents = computed(() => this._steps().map(({ parent }) => parent));

    /** The lists show in an element that scrolls. */
    constructor(private readonly _content: Signal<ElementRef<HTMLElement>>) {}

    get parent(): Product | null {
        return this._steps()[0].parent;
    }

    /** Where it lies on the way here already, this leads back to it. */
    Enter(parent: Product | null): void {
        const known = this.parents().indexOf(parent);
        const scroll = this._content().nativeElement.scrollTop;
        this._go(known < 0 ? [{ parent, scroll }, ...this._steps()] : this._steps().slice(known), 0);
    }

    MoveBack(): void {
        const [{ scroll }, ...steps] = this._steps();
        if (steps.length) this._go(steps, scroll);
    }

    MoveHome(): void {
        this._go(TOP, 0);
    }

    /** Leaves what can't be stood in any longer, with all that was entered from there. */
    Keep(isThere: (parent: Product | null) => boolean): void {
        const gone = this.parents().findLastIndex(parent => !isThere(parent));
        if (gone >= 0) this._steps.set(this._steps().slice(gone + 1));
    }

    /** Scrolls once the other list is drawn: the one before may be too short. */
    private _go(steps: readonly Step[], scroll: number): void {
        this._steps.set(steps);
        const write = () => (this._content().nativeElement.scrollTop = scroll);
        afterNextRender({ write }, { injector: this._injector });
    }
}
