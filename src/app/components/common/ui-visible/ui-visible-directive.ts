/*
 * Watches an element with an IntersectionObserver from the first render on, and emits once when it
 * is seen.
 */
import { Directive, ElementRef, EventEmitter, OnDestroy, Output, afterNextRender, inject } from '@angular/core';

/** Tells once that its element has come into view. */
@Directive({ selector: '[appDetectVisibility]' })
export class UiVisibleDirective implements OnDestroy {
    @Output() readonly OnVisible = new EventEmitter<true>();

    private readonly _element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private _observer?: IntersectionObserver;

    constructor() {
        afterNextRender(() => {
            this._observer = new IntersectionObserver(entries => {
                // An observer also reports right after it starts, even for an element out of view,
                // so such entries are passed over.
                if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
                // Disconnected before emitting, so no later scroll can tell it again.
                this._observer?.disconnect();
                this.OnVisible.emit(true);
            });
            this._observer.observe(this._element);
        });
    }

    ngOnDestroy(): void {
        this._observer?.disconnect();
    }
}
