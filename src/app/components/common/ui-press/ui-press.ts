import {
    DestroyRef,
    Directive,
    ElementRef,
    EventEmitter,
    Input,
    Output,
    booleanAttribute,
    inject,
} from '@angular/core';

const HOLD_MS = 1_000;
/** A finger never rests quite still. */
const SLIP_PX = 10;

/**
 * The click that ends a press which was held is no tap, wherever it lands: something may have opened under the finger. Not
 * every device sends one.
 */
function swallowClick(): void {
    const next = new AbortController();
    const swallow = (event: Event) => {
        event.stopImmediatePropagation();
        event.preventDefault();
        next.abort();
    };
    const options = { capture: true, signal: next.signal };
    window.addEventListener('click', swallow, options);
    for (const begun of ['pointerdown', 'keydown']) window.addEventListener(begun, () => next.abort(), options);
}

/** Tells a tap from a press that is held. */
@Directive({ selector: '[uiPress]' })
export class UiPress {
    /** Whether the element can be held. */
    @Input({ transform: booleanAttribute }) uiPress = true;

    @Output() readonly onTap = new EventEmitter<void>();
    @Output() readonly onHold = new EventEmitter<void>();

    private _timer?: ReturnType<typeof setTimeout>;
    private _from: Pick<PointerEvent, 'clientX' | 'clientY'> | null = null;

    constructor() {
        const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
        const ended = new AbortController();
        // Heard here and not by the template, which would be drawn anew at each movement.
        const listen = <Name extends keyof HTMLElementEventMap>(
            names: readonly Name[],
            hear: (event: HTMLElementEventMap[Name]) => void,
        ) => names.forEach(name => element.addEventListener(name, hear, { signal: ended.signal }));
        listen(['pointerdown'], event => this._down(event));
        listen(['pointermove'], event => this._move(event));
        listen(['pointerup', 'pointerleave', 'pointercancel'], () => this._stop());
        listen(['contextmenu'], event => this._from && event.preventDefault());
        listen(['click'], () => this.onTap.emit());
        inject(DestroyRef).onDestroy(() => {
            ended.abort();
            this._stop();
        });
    }

    private _down(event: PointerEvent): void {
        this._stop();
        if (!this.uiPress || !this.onHold.observed || event.button !== 0) return;
        this._from = event;
        this._timer = setTimeout(() => {
            this._stop();
            swallowClick();
            this.onHold.emit();
        }, HOLD_MS);
    }

    private _move({ clientX, clientY }: PointerEvent): void {
        if (this._from && Math.hypot(clientX - this._from.clientX, clientY - this._from.clientY) > SLIP_PX)
            this._stop();
    }

    private _stop(): void {
        clearTimeout(this._timer);
        this._from = null;
    }
}
