/*
 * Joins a form control to a list that opens in a dialog. The value lives in `_held`: the form sets
 * it through `writeValue`, the user through `ShowPicker` and `_Picked`, and both ways end in
 * `_Hold`, which also reports to the form. `onChange` tells the parent, and is put off while the
 * form is still binding its fields.
 */
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    Output,
    booleanAttribute,
    signal,
} from '@angular/core';
import { NG_VALUE_ACCESSOR } from '@angular/forms';
import { IonIcon } from '../icons';
import { InputErrors } from '../ui-errors/input-errors';
import { ChosenField } from './chosen-field';
import { PickerOption, PickerValue, samePick } from './picker-option';

/** A field whose value is chosen from a list. */
@Component({
    selector: 'ui-picker',
    imports: [IonIcon, InputErrors],
    templateUrl: './ui-picker.html',
    styleUrl: './ui-picker.css',
    host: { class: 'zb-field', '[class.wrong]': 'wrong', '[attr.title]': 'null' },
    providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: UiPicker, multi: true }],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPicker extends ChosenField<PickerValue> {
    @Input({ transform: booleanAttribute }) multiple = false;
    @Input() options: PickerOption[] = [];

    @Output() readonly onChange = new EventEmitter<void>();

    protected readonly _held = signal<PickerValue | null>(null);
    protected readonly _off = signal(false);

    get value(): PickerValue | null {
        return this._held();
    }

    override ngOnInit(): void {
        super.ngOnInit();
        // Needed for a field that starts empty: `writeValue` returns early for null then and emits
        // nothing.
        this._Soon(() => this.onChange.emit());
    }

    writeValue(value: PickerValue | null): void {
        const next = value || null;
        if (next === this._held()) return;
        this._Hold(next);
        // Angular writes the first value before it registers the report function, so a missing
        // `_report` marks the time when hosts may not change yet.
        if (this._report) this.onChange.emit();
        else this._Soon(() => this.onChange.emit());
    }
    setDisabledState(off: boolean): void {
        this._off.set(off);
    }

    async ShowPicker(): Promise<void> {
        const { title, placeholder, multiple, options } = this;
        // Stays undefined if nothing was tapped; null means that the taps left nothing ticked.
        let ticked: PickerValue | null | undefined;
        const onTick = (value: PickerValue | null) => (ticked = value);
        const shown = { title: title || placeholder, multiple, options, value: this.value, onTick };
        const answer = await this._Ask(
            () => import('./ui-modal-picker').then(file => file.UiModalPicker),
            shown,
            'modal-picker',
        );
        const picked = answer === undefined ? ticked : answer;
        // `_Ask` gives no answer once the field has gone, but `ticked` may still hold one, which
        // must not reach the form.
        if (this._ended) return;
        if (picked === undefined) this._touch();
        else this._Picked(picked);
    }

    private _Picked(value: PickerValue | null): void {
        // The list builds a new object for each answer, so contents are compared. An unchanged
        // choice is not reported to the form, which would make it dirty, but the parent still
        // hears `onChange`.
        if (!samePick(value, this._held())) this._Hold(value);
        this.onChange.emit();
    }

    private _Hold(value: PickerValue | null): void {
        this._held.set(value);
        this._report?.(value);
        this._touch();
    }
}
