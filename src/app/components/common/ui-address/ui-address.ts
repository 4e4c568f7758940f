import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    OnInit,
    Output,
    afterNextRender,
    booleanAttribute,
    inject,
    signal,
} from '@angular/core';
import { AbstractControl, ControlValueAccessor, FormGroup, NG_VALUE_ACCESSOR } from '@angular/forms';
import { IonIcon } from '@ionic/angular/ion-icon';
import { addIcons } from 'ionicons';
import { locationOutline } from 'ionicons/icons';
import { languageSupport } from '../../../modules/common/language-support';
import { overlayService } from '../../../modules/common/overlay-service';
import { InputErrors, isWrong } from '../ui-errors/input-errors';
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
export class UiAddress extends languageSupport implements ControlValueAccessor, OnInit, OnChanges {
    @Input() placeholder = '';
    @Input() title = '';
    @Input({ alias: 'formControlName' }) controlname: string | number = '';
    @Input() formgroup: FormGroup | null = null;
    @Input() errornfo: Record<string, string> | null = {};
    /** Opens the dialog at once. */
    @Input({ transform: booleanAttribute }) auto = false;

    @Output('onChange') readonly changed = new EventEmitter<void>();
    /** The dialog has closed, with an address or without. */
    @Output() readonly onClose = new EventEmitter<void>();

    protected readonly _data = signal(this._Display());
    private readonly _overlays = inject(overlayService);
    private _value: AddressValue | null = null;
    private _open = false;
    private _ended = false;
    private _report: ((value: AddressValue | null) => void) | null = null;
    private _touch: () => void = () => undefined;

    constructor() {
        super();
        addIcons({ locationOutline });
        afterNextRender(() => {
            if (this.auto) void this.showPicker();
        });
    }

    get value(): AddressValue | null {
        return this._value;
    }
    set value(value: AddressValue | null) {
        if (value === this._value) return;
        if (value && this._value && JSON.stringify(value) === JSON.stringify(this._value)) return;
        this._value = value;
        this._Refresh();
        this._report?.(value);
        this._touch();
    }

    get control(): AbstractControl | null {
        return this.formgroup?.controls[this.controlname] ?? null;
    }

    get wrong(): boolean {
        return isWrong(this.control);
    }

    ngOnInit(): void {
        if (this.control) this.Follow(this.control.events);
        this._Refresh();
    }

    ngOnChanges(): void {
        this._data.set(this._Display());
    }

    override OnDestroy(): void {
        this._ended = true;
        super.OnDestroy();
    }

    writeValue(value: AddressValue | null): void {
        const next = value || null;
        if (next === this._value) this._Refresh();
        else this.value = next;
    }
    registerOnChange(report: (value: AddressValue | null) => void): void {
        this._report = report;
    }
    registerOnTouched(touch: () => void): void {
        this._touch = touch;
    }

    onChange(): void {
        this._data.set(this._Display());
        this.changed.emit();
    }

    async showPicker(): Promise<void> {
        if (this._open) return;
        this._open = true;
        try {
            const { UiModalAddress } = await import('./ui-modal-address');
            const dialog = await this._overlays.Dialog(UiModalAddress, {
                componentProps: { title: this._data().title, value: this._value },
                cssClass: 'modal-address',
            });
            const closed = dialog.onDidDismiss();
            await dialog.present();
            const { data } = await closed;
            if (this._ended) return;
            if (data) this.value = data as AddressValue;
            this.onChange();
            this.onClose.emit();
        } finally {
            this._open = false;
        }
    }

    /** A form binds its fields while the page is being drawn, when their hosts may not change. */
    private _Refresh(): void {
        this._data.set(this._Display());
        if (this._report) this.changed.emit();
        else queueMicrotask(() => this._ended || this.changed.emit());
    }

    private _Display() {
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
