/*
 * Sets the hidden attribute on its element and passes the same state to a DrawnPart of its own,
 * which is given the nearest one further up, if there is one.
 */
import { Directive, Input, inject } from '@angular/core';
import { DrawnPart } from '../../../modules/common/drawn-part';

/** Hides a part of the page, and lets the screens in it rest. */
@Directive({
    selector: '[uiHidden]',
    host: { '[hidden]': 'uiHidden' },
    providers: [
        { provide: DrawnPart, useFactory: () => new DrawnPart(inject(DrawnPart, { optional: true, skipSelf: true })) },
    ],
})
export class UiHidden {
    /**
     * Must be this element's own part, or hiding it would mark an outer one.
     */
    private readonly _part = inject(DrawnPart, { self: true });
    private _hidden = false;

    get uiHidden(): boolean {
        return this._hidden;
    }

    @Input({ required: true })
    set uiHidden(hidden: boolean) {
        this._hidden = hidden;
        this._part.Hidden = hidden;
    }
}
