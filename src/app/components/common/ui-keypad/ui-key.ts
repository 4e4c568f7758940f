import { Directive, EventEmitter, Output } from '@angular/core';

/**
 * A key on the screen. Who types fast has the next finger down before the last one is up, and browsers make no click of
 * either touch: so a touch counts when it ends.
 */
@Directive({
    selector: '[uiKey]',
    host: {
        '(pointerdown)': '_touched = false',
        '(pointerup)': '_OnUp($event)',
        '(touchend)': '_OnTouched($event)',
        '(click)': '_OnClick()',
    },
})
export class UiKey {
    @Output() readonly uiKey = new EventEmitter<void>();

    protected _touched = false;

    protected _OnUp({ pointerType }: PointerEvent): void {
        if (pointerType !== 'touch') return;
        this._touched = true;
        this.uiKey.emit();
    }

    /** A click would be the same press once more, on whatever is under the finger by then. */
    protected _OnTouched(event: TouchEvent): void {
        if (event.cancelable) event.preventDefault();
    }

    protected _OnClick(): void {
        if (!this._touched) this.uiKey.emit();
        this._touched = false;
    }
}
