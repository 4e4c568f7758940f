import { Directive, Input, OnInit, Type, inject } from '@angular/core';
import { AbstractControl, ControlValueAccessor, FormGroup } from '@angular/forms';
import { languageSupport } from '../../../modules/common/language-support';
import { overlayService } from '../../../modules/common/overlay-service';
import { isWrong } from '../ui-errors/input-errors';

/** A field of a form whose value is chosen in a dialog. */
@Directive()
export abstract class ChosenField<T> extends languageSupport implements ControlValueAccessor, OnInit {
    @Input() placeholder = '';
    @Input() title = '';
    @Input({ alias: 'formControlName' }) controlname: string | number = '';
    @Input() formgroup: FormGroup | null = null;
    @Input() errornfo: Record<string, string> | null = {};

    protected _report: ((value: T | null) => void) | null = null;
    protected _touch: () => void = () => undefined;
    private readonly _overlays = inject(overlayService);
    private _open = false;
    private _ended = false;

    get control(): AbstractControl | null {
        return this.formgroup?.controls[this.controlname] ?? null;
    }

    get wrong(): boolean {
        return isWrong(this.control);
    }

    ngOnInit(): void {
        if (this.control) this.Follow(this.control.events);
    }

    override OnDestroy(): void {
        this._ended = true;
        super.OnDestroy();
    }

    abstract writeValue(value: T | null): void;
    registerOnChange(report: (value: T | null) => void): void {
        this._report = report;
    }
    registerOnTouched(touch: () => void): void {
        this._touch = touch;
    }

    /** Shows the dialog, one at a time. Answers how it was closed, or null when the field is gone by then. */
    protected async _Ask(component: Type<unknown>, cssClass: string, componentProps: Record<string, unknown>) {
        if (this._open) return null;
        this._open = true;
        try {
            const dialog = await this._overlays.Dialog(component, { componentProps, cssClass });
            const closed = dialog.onDidDismiss();
            await dialog.present();
            const answer = await closed;
            return this._ended ? null : answer;
        } finally {
            this._open = false;
        }
    }

    /** A form binds its fields while the page is being drawn, when their hosts may not change. */
    protected _Soon(task: () => void): void {
        queueMicrotask(() => {
            if (!this._ended) task();
        });
    }
}
