/*
 * Reduces six DOM events to three outputs. The listeners are added natively after the first
 * render, because they must be passive: a handler cannot cancel the event, so the browser need not
 * wait for it before scrolling.
 */
import { Directive, ElementRef, EventEmitter, OnDestroy, Output, afterNextRender, inject } from '@angular/core';

const NAMES = ['click', 'touchstart', 'touchend', 'touchcancel', 'touchleave', 'touchmove'] as const;

/** Tells when a finger rests on an element and when it leaves, without ever holding up a scroll. */
@Directive({ selector: '[appTouchEvents]' })
export class TouchEvents implements OnDestroy {
    @Output() readonly onTouchClick = new EventEmitter<Event>();
    @Output() readonly onTouchStart = new EventEmitter<Event>();
    @Output() readonly onTouchLeave = new EventEmitter<Event>();

    private readonly _element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    /**
     * Touchmove counts as leaving, just as the end of a touch does, so one touch may emit
     * onTouchLeave several times. It is kept in a field because removal needs the very same
     * function.
     */
    private readonly _hear = (event: Event) => {
        if (event.type === 'click') this.onTouchClick.emit(event);
        else if (event.type === 'touchstart') this.onTouchStart.emit(event);
        else this.onTouchLeave.emit(event);
    };

    constructor() {
        afterNextRender(() => {
            for (const name of NAMES) this._element.addEventListener(name, this._hear, { passive: true });
        });
    }

    ngOnDestroy(): void {
        for (const name of NAMES) this._element.removeEventListener(name, this._hear);
    }
}
