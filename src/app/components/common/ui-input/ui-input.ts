import { ChangeDetectionStrategy, Component, Input, ViewChild, booleanAttribute } from '@angular/core';
import { NG_VALUE_ACCESSOR } from '@angular/forms';
import { InputErrors } from '../ui-errors/input-errors';
import { FieldValue, isEcho } from '../ui-keyboard/entry-text';
import { KbInput } from '../ui-keyboard/kb-input';
import { TitledField } from './titled-field';

/** The titled single-line field of every form. Elements with `slot="start"` or `slot="end"` stand beside the text. */
@Component({
    selector: 'ui-input',
    imports: [KbInput, InputErrors],
    templateUrl: './ui-input.html',
    styleUrls: ['./titled-field.css', './ui-input.css'],
    host: { class: 'zb-field', '[class.wrong]': 'wrong', '[class.read]': 'readonly', '[attr.title]': 'null' },
    providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: UiInput, multi: true }],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiInput extends TitledField {
    @Input() type = '';
    @Input({ transform: booleanAttribute }) signed = false;
    @Input() autocomplete = 'do-not-autofill';

    @ViewChild(KbInput, { static: true }) protected readonly _field!: KbInput;

    get value(): FieldValue {
        const value = this._held();
        return value === null || value === '' ? null : String(value);
    }
    /** An amount set this way is complete: the next digit starts a new one. */
    set value(value: FieldValue) {
        if (value === this._held()) return;
        this._Hold(value);
        this._field.Load(this.value, false);
        this.onChange.emit();
    }

    get titled(): boolean {
        return this.value !== null;
    }

    OnKeyPress(key: string): void {
        this._field.OnKeyPress(key);
    }

    writeValue(value: FieldValue | undefined): void {
        const next = value ?? null;
        if (next === this._held() || isEcho(next, this._held())) return;
        this._Written(next);
        // Forms hold texts: a number goes back as the text that a person would have typed.
        if (typeof next !== 'number') return;
        this._Soon(() => {
            if (this._held() === next) this._Typed(this.value);
        });
    }

    protected _Given(value: FieldValue): void {
        if (isEcho(value, this._held()) || !this._field.Load(value, true)) return;
        this._Soon(() => this._Typed(this._field.value));
    }
}
