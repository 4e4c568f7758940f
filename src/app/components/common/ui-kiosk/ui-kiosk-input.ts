/*
 * Passes the focus and blur of an element with the class `ngkiosk` on to kioskService, whose show
 * and hide events UiKioskBoard follows.
 */
import { Directive, ElementRef, inject } from '@angular/core';
import { KioskField, KioskKeyboard, kioskService } from '../../../modules/common/kiosk-service';

/** Tells the on-screen keyboard which field has the focus and which keys it wants. */
@Directive({ selector: '.ngkiosk', host: { '(focus)': 'OnFocus()', '(blur)': 'OnBlur()' } })
export class UiKioskInput {
    private readonly _kiosk = inject(kioskService);
    private readonly _field = inject<ElementRef<KioskField>>(ElementRef).nativeElement;

    protected OnFocus(): void {
        // A read-only field can still take the focus, but keys would be of no use to it.
        if (this._field.disabled || this._field.readOnly) return;
        this._kiosk.show(this._field, this._field.getAttribute('data-kioskboard-type') as KioskKeyboard);
    }

    protected OnBlur(): void {
        this._kiosk.hide();
    }
}
