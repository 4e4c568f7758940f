import { Directive, ElementRef, inject } from '@angular/core';
import { KbField, NativeField } from './kb-field';

/** Ties a native field to the control around it. */
@Directive({
    selector: 'input[kbNative], textarea[kbNative]',
    host: {
        '[value]': 'field.text',
        '[readOnly]': 'field.readonly',
        '[disabled]': 'field.isDisabled',
        '[attr.autocomplete]': 'field.autocomplete',
        '[attr.aria-invalid]': 'field.wrong || null',
        '(input)': 'field.OnInput(_native)',
        '(change)': 'OnNotice($event)',
        '(focus)': 'field.OnFocus(true)',
        '(blur)': 'field.OnFocus(false)',
    },
})
export class KbNative {
    protected readonly field = inject(KbField);
    protected readonly _native = inject<ElementRef<NativeField>>(ElementRef).nativeElement;

    /** The browser's own notice ends here, for the control's `change` has another meaning. */
    protected OnNotice(event: Event): void {
        event.stopPropagation();
        if (this._native.value !== this.field.text) this.field.OnInput(this._native);
    }
}
