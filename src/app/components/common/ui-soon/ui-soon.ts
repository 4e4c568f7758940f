import {
    AfterContentInit,
    Directive,
    Injectable,
    OnDestroy,
    PendingTasks,
    TemplateRef,
    ViewContainerRef,
    inject,
} from '@angular/core';
import { nextTurn } from '../../../modules/store/time-slice';

/** So long may cards hold the page before it paints and answers taps again. */
const TURN_MS = 8;

/** Shares the page's time among all lists that are being drawn. */
@Injectable({ providedIn: 'root' })
export class DrawingTime {
    private readonly _tasks = inject(PendingTasks);
    private readonly _waiting = new Set<UiSoon>();
    private _end: number | null = null;
    private _onDrawn: (() => void) | null = null;

    /** Whether another card may be drawn in this turn: the first one always may. */
    get IsLeft(): boolean {
        if (this._end === null) {
            this._end = performance.now() + TURN_MS;
            void nextTurn().then(() => this._next());
        }
        return performance.now() < this._end;
    }

    Wait(card: UiSoon): void {
        this._waiting.add(card);
        this._onDrawn ??= this._tasks.add();
    }

    Forget(card: UiSoon): void {
        this._waiting.delete(card);
    }

    private _next(): void {
        this._end = null;
        for (const card of this._waiting) {
            if (!this.IsLeft) return;
            this._waiting.delete(card);
            card.Draw();
        }
        this._onDrawn?.();
        this._onDrawn = null;
    }
}

/**
 * Marks the cards of a list that may be long: `<ui-card *uiSoon />`. They are drawn at once while there is time, and
 * those behind them in the next turns, in their order. What stands after the cards is marked too: it would move
 * under somebody's finger.
 */
@Directive({ selector: '[uiSoon]' })
export class UiSoon implements AfterContentInit, OnDestroy {
    private readonly _time = inject(DrawingTime);
    private readonly _template = inject<TemplateRef<unknown>>(TemplateRef);
    private readonly _place = inject(ViewContainerRef);

    /** By now a loop that stands before this one has drawn what it could. */
    ngAfterContentInit(): void {
        if (this._time.IsLeft) this.Draw();
        else this._time.Wait(this);
    }

    ngOnDestroy(): void {
        this._time.Forget(this);
    }

    Draw(): void {
        this._place.createEmbeddedView(this._template).detectChanges();
    }
}
