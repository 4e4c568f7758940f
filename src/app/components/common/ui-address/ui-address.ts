/*
 * Shows a postal address in a form and lets a dialog choose another. Writes by the form and
 * answers of the dialog both go through the `value` setter, which ignores equal addresses,
 * rebuilds the display and reports the change. The template's data is a snapshot in `_data`, so
 * whatever changes the value or the inputs has to build it again with `_Display`.
 */
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    Output,
    afterNextRender,
    booleanAttribute,
    signal,
} from '@angular/core';
import { NG_VALUE_ACCESSOR } from '@angular/forms';
import { IonIcon } from '../icons';
import { InputErrors } from '../ui-errors/input-errors';
import { ChosenField } from '../ui-picker/chosen-field';
import { AddressValue } from './address-value';

/** A field for a postal address, which a dialog finds and places on the map. */
@Component({
    selector: 'ui-address',
    imports: [IonIcon, InputErrors],
    templateUrl: './ui-address.html',
    styleUrl: '../ui-picker/ui-picker.css',
    host: { class: 'zb-field', '[class.wrong]': 'wrong', '[attr.title]': 'null' },
    providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: UiAddress, multi: true }],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAddress extends ChosenField<AddressValue> implements OnChanges {
    /** Opens the dialog at once. */
    @Input({ transform: booleanAttribute }) auto = false;

    @Output('onChange') readonly changed = new EventEmitter<void>();
    /** The dialog has closed, with an address or without. */
    @Output() readonly onClose = new EventEmitter<void>();

    protected readonly _data = signal(this._Display());
    private _value: AddressValue | null = null;

    constructor() {
        super();
        // Inputs are not set yet in the constructor, so `auto` is read after the first render.
        afterNextRender(() => {
            if (this.auto) void this.showPicker();
        });
    }

    get value(): AddressValue | null {
        return this._value;
    }
    set value(value: AddressValue | null) {
        if (value === this._value) return;
        // A copy with the same content counts as no change, so it is neither reported nor marks
        // the field as touched. The comparison is by JSON text, so the order of the keys matters.
        if (value && this._value && JSON.stringify(value) === JSON.stringify(this._value)) return;
        this._value = value;
        this._Refresh();
        this._report?.(value);
        this._touch();
    }

    override ngOnInit(): void {
        super.ngOnInit();
        this._Refresh();
    }

    ngOnChanges(): void {
        this._data.set(this._Display());
    }

    writeValue(value: AddressValue | null): void {
        const next = value || null;
        // An unchanged value still rebuilds the display; another one takes the setter's way, with
        // its report.
        if (next === this._value) this._Refresh();
        else this.value = next;
    }

    onChange(): void {
        this._data.set(this._Display());
        this.changed.emit();
    }

    async showPicker(): Promise<void> {
        const answer = await this._Ask(
            () => import('./ui-modal-address').then(file => file.UiModalAddress),
            { title: this._data().title, value: this._value },
            'modal-address',
        );
        // A dialog closed without an answer keeps the old address and only marks the field as
        // touched. `changed` and then `onClose` are emitted either way, after the value has been
        // set.
        if (answer) this.value = answer;
        else this._touch();
        this.onChange();
        this.onClose.emit();
    }

    private _Refresh(): void {
        this._data.set(this._Display());
        // Without a `_report` the event is left to `_Soon` instead of being emitted on the spot.
        if (this._report) this.changed.emit();
        else this._Soon(() => this.changed.emit());
    }

    private _Display() {
        // The initializer of `_data` calls this before `_value` has its own, so the value can
        // still be undefined here.
        const value = this._value ?? null;
        const title = this.title || this.placeholder;
        const formatted = value?.formatted;
        return {
            title,
            showTitle: !!value,
            showPlaceholder: !formatted,
            text: formatted || this.placeholder || title,
            value,
        };
    }
}
