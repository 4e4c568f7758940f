/*
 * Ties a native textarea to a form control. Both providers point at the same KbTextArea instance,
 * so the form and the KbNative directive share one held value: KbNative shows `text` and hands the
 * input back. Of the two textareas in the template only the one for the on-screen keyboard has the
 * class that UiKioskInput selects.
 */
import { ChangeDetectionStrategy, Component, Input, OnInit } from '@angular/core';
import { NG_VALUE_ACCESSOR } from '@angular/forms';
import { UiKioskInput } from '../ui-kiosk/ui-kiosk-input';
import { KbField } from './kb-field';
import { KbNative } from './kb-native';

/** The bare multi-line field. A later change of its `value` is not taken: bind it both ways. */
@Component({
    selector: 'kb-textarea',
    imports: [KbNative, UiKioskInput],
    template: `
        @if (onScreen()) {
            <textarea
                kbNative
                class="ngkiosk"
                inputmode="none"
                data-kioskboard-type="all"
                data-id="kbkiosk-textarea"
                [rows]="rows"
                [attr.maxlength]="maxlength"
                [placeholder]="placeholder"
            ></textarea>
        } @else {
            <textarea
                kbNative
                data-id="keyboard-textarea"
                [rows]="rows"
                [attr.maxlength]="maxlength"
                [placeholder]="placeholder"
            ></textarea>
        }
    `,
    styleUrl: './kb-field.css',
    providers: [
        { provide: NG_VALUE_ACCESSOR, useExisting: KbTextArea, multi: true },
        { provide: KbField, useExisting: KbTextArea },
    ],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class KbTextArea extends KbField implements OnInit {
    @Input() rows: number | string = 1;
    @Input() maxlength: number | null = null;

    get text(): string {
        return String(this._held() ?? '');
    }

    ngOnInit(): void {
        // Undefined means that nothing was bound and leaves the held value alone; null is taken
        // and shows as an empty text.
        if (this.given !== undefined) this._held.set(this.given);
    }

    protected _Edit(text: string): void {
        if (text !== this.text) this._Set(text);
    }

    /**
     * There is no half-typed state to drop here, as there is in KbInput.
     */
    protected _Loaded(): void {}
}
