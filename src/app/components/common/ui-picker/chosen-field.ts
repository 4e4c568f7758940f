import { Directive, Input, OnInit, inject } from '@angular/core';
import { AbstractControl, ControlValueAccessor, FormGroup } from '@angular/forms';
import { AnswerOf, DialogLoader, DialogScreen } from '../../../modules/common/dialog-screen';
import { languageSupport } from '../../../modules/common/language-support';
import { OneAtATime } from '../../../modules/common/one-at-a-time';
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
    private readonly _dialogs = new OneAtATime();
    protected _ended = false;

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

    /** Shows the dialog, one at a time. A field that has gone meanwhile takes no answer. */
    protected async _Ask<Dialog extends DialogScreen<never>>(
        load: DialogLoader<Dialog>,
        inputs: Partial<Dialog>,
        cssClass: string,
    ): Promise<AnswerOf<Dialog> | undefined> {
        const answer = await this._dialogs.Do(() => this._overlays.Ask(load, inputs, { cssClass }));
        return this._ended ? undefined : answer;
    }

    /** A form binds its fields while the page is being drawn, when their hosts may not change. */
    protected _Soon(task: () => void): void {
        queueMicrotask(() => {
            if (!this._ended) task();
        });
    }
}
