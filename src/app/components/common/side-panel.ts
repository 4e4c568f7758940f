import { Directive, ElementRef, OnDestroy, afterRenderEffect, inject, input, output } from '@angular/core';
import { backService } from '../../modules/common/back-service';

/** A panel over the screen: the keyboard works in it while it is open, and afterwards where it was before. */
@Directive({
    selector: '[sidePanel]',
    exportAs: 'sidePanel',
    host: { tabindex: '-1', '[class.open]': 'sidePanel()', '(keydown.escape)': 'onEscape.emit()' },
})
export class SidePanel implements OnDestroy {
    /** Whether the panel is open. */
    readonly sidePanel = input.required<boolean>();
    readonly onEscape = output<void>();

    private readonly _panel = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly _back = inject(backService);
    private _before: Element | null = null;
    private _closed: (() => void) | null = null;

    constructor() {
        afterRenderEffect(() => {
            if (this.sidePanel()) {
                this._before = document.activeElement;
                this._closed = this._back.Open(() => this.onEscape.emit());
                this.TakeFocus();
            } else {
                this._closed?.();
                if (this._before instanceof HTMLElement) this._before.focus();
                this._before = null;
            }
        });
    }

    ngOnDestroy(): void {
        this._closed?.();
    }

    /** A menu that opened the panel holds the focus until it has closed. False while the panel is closed. */
    TakeFocus(): boolean {
        if (this.sidePanel()) this._panel.focus({ preventScroll: true });
        return this.sidePanel();
    }
}
