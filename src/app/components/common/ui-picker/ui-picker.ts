import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnInit,
    Output,
    booleanAttribute,
    inject,
    signal,
} from '@angular/core';
import { AbstractControl, ControlValueAccessor, FormGroup, NG_VALUE_ACCESSOR } from '@angular/forms';
import { IonIcon } from '@ionic/angular/ion-icon';
import { addIcons } from 'ionicons';
import { chevronDownOutline } from 'ionicons/icons';
import { languageSupport } from '../../../modules/common/language-support';
import { overlayService } from '../../../modules/common/overlay-service';
import { InputErrors, isWrong } from '../ui-errors/input-errors';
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
export class UiPicker extends languageSupport implements ControlValueAccessor, OnInit {
    @Input() placeholder = '';
    @Input() title = '';
    @Input({ transform: booleanAttribute }) multiple = false;
    @Input() options: PickerOption[] = [];
    @Input({ alias: 'formControlName' }) controlname: string | number = '';
    @Input() formgroup: FormGroup | null = null;
    @Input() errornfo: Record<string, string> | null = {};

    @Output() readonly onChange = new EventEmitter<void>();

    protected readonly _held = signal<PickerValue | null>(null);
    protected readonly _off = signal(false);
    private readonly _overlays = inject(overlayService);
    private _open = false;
    private _ended = false;
    private _report: ((value: PickerValue | null) => void) | null = null;
    private _touch: () => void = () => undefined;

    constructor() {
        super();
        addIcons({ chevronDownOutline });
    }

    get value(): PickerValue | null {
        return this._held();
    }

    get control(): AbstractControl | null {
        return this.formgroup?.controls[this.controlname] ?? null;
    }

    get wrong(): boolean {
        return isWrong(this.control);
    }

    ngOnInit(): void {
        if (this.control) this.Follow(this.control.events);
        this._AnnounceSoon();
    }

    override OnDestroy(): void {
        this._ended = true;
        super.OnDestroy();
    }

    writeValue(value: PickerValue | null): void {
        const next = value || null;
        if (next === this._held()) return;
        this._Hold(next);
        if (this._report) this.onChange.emit();
        else this._AnnounceSoon();
    }
    registerOnChange(report: (value: PickerValue | null) => void): void {
        this._report = report;
    }
    registerOnTouched(touch: () => void): void {
        this._touch = touch;
    }
    setDisabledState(off: boolean): void {
        this._off.set(off);
    }

    /** Only the list's close button answers: whoever leaves it in another way keeps what was chosen. */
    async ShowPicker(): Promise<void> {
        if (this._open) return;
        this._open = true;
        try {
            const { PICKED, UiModalPicker } = await import('./ui-modal-picker');
            const { title, placeholder, multiple, options } = this;
            const dialog = await this._overlays.Dialog(UiModalPicker, {
                componentProps: { title: title || placeholder, multiple, options, value: this._held() },
                cssClass: 'modal-picker',
            });
            const closed = dialog.onDidDismiss();
            await dialog.present();
            const { role, data } = await closed;
            if (role === PICKED && !this._ended) this._Picked(data ?? null);
        } finally {
            this._open = false;
        }
    }

    private _Picked(value: PickerValue | null): void {
        if (!samePick(value, this._held())) this._Hold(value);
        this.onChange.emit();
    }

    private _Hold(value: PickerValue | null): void {
        this._held.set(value);
        this._report?.(value);
        this._touch();
    }

    /** The host may not change while it is being drawn. */
    private _AnnounceSoon(): void {
        queueMicrotask(() => {
            if (!this._ended) this.onChange.emit();
        });
    }
}
