/*
 * Joins the titled field's shared behaviour to a multi-line input. The component registers itself
 * as the form's value accessor, and what a form writes goes through writeValue into the base
 * class, whose held value the getters read back.
 */
import { ChangeDetectionStrategy, Component, Input, ViewChild } from '@angular/core';
import { NG_VALUE_ACCESSOR } from '@angular/forms';
import { InputErrors } from '../ui-errors/input-errors';
import { TitledField } from '../ui-input/titled-field';
import { FieldValue, isEmptyValue } from '../ui-keyboard/entry-text';
import { KbTextArea } from '../ui-keyboard/kb-text-area';

/** The titled multi-line field. */
@Component({
    selector: 'ui-textarea',
    imports: [KbTextArea, InputErrors],
    templateUrl: './ui-textarea.html',
    styleUrls: ['../ui-input/titled-field.css', './ui-textarea.css'],
    host: { class: 'zb-field', '[class.wrong]': 'wrong', '[class.read]': 'readonly', '[attr.title]': 'null' },
    providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: UiTextarea, multi: true }],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTextarea extends TitledField {
    /**
     * Takes a string too, because a plain attribute such as rows="3" arrives as text.
     */
    @Input() rows: number | string = 1;
    @Input() maxlength: number | null = null;

    /**
     * Static, so the field is already there when ngOnInit runs.
     */
    @ViewChild(KbTextArea, { static: true }) protected readonly _field!: KbTextArea;

    get value(): FieldValue {
        return this._held();
    }

    get titled(): boolean {
        return !isEmptyValue(this._held());
    }

    writeValue(value: FieldValue | undefined): void {
        // A missing value is passed on as null, so the base class never gets undefined from here.
        this._Written(value ?? null);
    }

    /** The value given is only where the text starts. */
    protected _Given(): void {}
}
