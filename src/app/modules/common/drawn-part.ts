import type { ChangeDetectorRef } from '@angular/core';

/**
 * A part of the page that may be hidden. What changes in it meanwhile is drawn once, when it is shown again: a venue
 * keeps all its panels alive, and they follow the same orders.
 */
export class DrawnPart {
    private readonly _late = new Set<ChangeDetectorRef>();
    private _hidden = false;

    constructor(private readonly _around: DrawnPart | null) {}

    get IsShown(): boolean {
        return !this._hidden && (this._around?.IsShown ?? true);
    }

    set Hidden(hidden: boolean) {
        this._hidden = hidden;
        if (hidden) return;
        const late = [...this._late];
        this._late.clear();
        for (const screen of late) this.Redraw(screen);
    }

    Redraw(screen: ChangeDetectorRef): void {
        if (this._hidden) this._late.add(screen);
        else if (this._around) this._around.Redraw(screen);
        else screen.markForCheck();
    }

    Forget(screen: ChangeDetectorRef): void {
        this._late.delete(screen);
        this._around?.Forget(screen);
    }
}
