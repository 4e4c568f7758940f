import { Directive, ElementRef, Injector, afterNextRender, computed, inject, signal, viewChild } from '@angular/core';
import { announceService } from '../../../../modules/common/announce-service';
import { backCloses } from '../../../../modules/common/back-service';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Product } from '../../../../modules/model/product';

interface Step {
    readonly parent: Product | null;
    /** How far the list before was scrolled when this one was opened. */
    readonly scroll: number;
}
const TOP: readonly Step[] = [{ parent: null, scroll: 0 }];

/**
 * A screen that leads into the groups of a menu, and back to each list as it was left. The template scrolls in `#content`,
 * where all lists on the way stay drawn: one that is made anew is too short at first.
 */
@Directive()
export abstract class GroupScreen extends languageSupport {
    private readonly _injector = inject(Injector);
    private readonly _announcer = inject(announceService);
    private readonly _content = viewChild.required<ElementRef<HTMLElement>>('content');
    private readonly _steps = signal(TOP);
    /** What was entered: the innermost first, and the top of the menu, which is null, last. */
    protected readonly entered = computed(() => this._steps().map(({ parent }) => parent));
    /** Whoever keeps the screen while others are shown says so: Back leads out of a group only there. */
    protected readonly isShown = signal(true);

    constructor() {
        super();
        backCloses(
            () => this.isShown() && this.hasParent,
            () => this.MoveBack(),
        );
    }

    get Parent(): Product | null {
        return this._steps()[0].parent;
    }

    get hasParent(): boolean {
        return this._steps().length > 1;
    }

    MoveBack(): void {
        const [{ scroll }, ...steps] = this._steps();
        if (steps.length) this._go(steps, scroll);
    }

    MoveHome(): void {
        this._go(TOP, 0);
    }

    /** Where it lies on the way here already, this leads back to it. */
    protected _enter(parent: Product | null): void {
        const known = this.entered().indexOf(parent);
        const scroll = this._content().nativeElement.scrollTop;
        this._go(known < 0 ? [{ parent, scroll }, ...this._steps()] : this._steps().slice(known), 0);
    }

    /** Leaves what can't be stood in any longer, with all that was entered from there. */
    protected _keep(isThere: (parent: Product | null) => boolean): void {
        const gone = this.entered().findLastIndex(parent => !isThere(parent));
        if (gone >= 0) this._steps.set(this._steps().slice(gone + 1));
    }

    /** Scrolls once the other list shows. */
    private _go(steps: readonly Step[], scroll: number): void {
        const [{ parent }] = steps;
        const isOther = parent !== this.Parent;
        this._steps.set(steps);
        const write = () => {
            const content = this._content().nativeElement;
            content.scrollTop = scroll;
            if (isOther) this._announcer.Arrive(content, parent?.name ?? this.tr('@place_viewproducts_tab'));
        };
        afterNextRender({ write }, { injector: this._injector });
    }
}
