/*
 * Holds the text of a search bar and passes it on in two ways: to a form through the value
 * accessor, and to the host through onChange. Typing and clearing go through OnTyped, which
 * updates the form first and then emits at once. Texts that come from outside are loaded into the
 * field and announced in a microtask, after the current drawing.
 */
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    OnDestroy,
    OnInit,
    Output,
    ViewChild,
    booleanAttribute,
} from '@angular/core';
import { ControlValueAccessor, NG_VALUE_ACCESSOR } from '@angular/forms';
import { languageSupport } from '../../../modules/common/language-support';
import { IonIcon } from '../icons';
import { FieldValue } from '../ui-keyboard/entry-text';
import { KbInput } from '../ui-keyboard/kb-input';

/** A text by which the host filters its list. It may report the same text several times. */
@Component({
    selector: 'ui-searchbar',
    imports: [IonIcon, KbInput],
    templateUrl: './ui-search.html',
    styleUrl: './ui-search.css',
    providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: UiSearch, multi: true }],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiSearch extends languageSupport implements ControlValueAccessor, OnChanges, OnInit, OnDestroy {
    @Input() placeholder = '';
    /**
     * Read once, when the component starts. A later change only causes the held text to be
     * announced again.
     */
    @Input({ alias: 'value' }) given = '';
    @Input() color = 'default';
    @Input({ transform: booleanAttribute }) disabled = false;

    @Output() readonly onChange = new EventEmitter<string>();

    @ViewChild(KbInput, { static: true }) private readonly _field!: KbInput;
    private _text = '';
    private _ended = false;
    /**
     * Does nothing until a form registers, so the bar also works without one.
     */
    private _report: (text: string) => void = () => undefined;
    private _touch: () => void = () => undefined;

    get value(): string {
        return this._text;
    }

    get tint(): string {
        return this.color === 'default' ? '' : `ion-color-${this.color}`;
    }

    ngOnChanges(): void {
        this._AnnounceSoon();
    }

    ngOnInit(): void {
        // Sets the text directly and not through _Hold, so a starting value is not reported to a
        // form as if it had been typed.
        this._text = this.given ?? '';
        this._field.Load(this._text, true);
        this._AnnounceSoon();
    }

    ngOnDestroy(): void {
        this._ended = true;
    }

    writeValue(text: string | null): void {
        this._Hold(text ?? '');
        this._field.Load(this._text, true);
        this._AnnounceSoon();
    }
    registerOnChange(report: (text: string) => void): void {
        this._report = report;
    }
    registerOnTouched(touch: () => void): void {
        this._touch = touch;
    }

    protected OnTyped(text: FieldValue): void {
        // An empty field may give null, which becomes an empty text; a number becomes its digits.
        this._Hold(String(text ?? ''));
        this.onChange.emit(this._text);
    }

    protected Clear(): void {
        if (this.disabled || !this._text) return;
        // The field is emptied before the host hears of it, so a listener that runs during the
        // emit finds field and text in agreement.
        this._field.Load('', true);
        this.OnTyped('');
        this._field.SetFocus();
    }

    private _Hold(text: string): void {
        // An unchanged text is neither reported nor marked as touched, though OnTyped still emits
        // it.
        if (text === this._text) return;
        this._text = text;
        this._report(text);
        this._touch();
    }

    /** The host may not change while it is being drawn. */
    private _AnnounceSoon(): void {
        // The text is read when the microtask runs, so several calls in one pass all announce the
        // latest one. By then the component may be destroyed, hence the check.
        queueMicrotask(() => {
            if (!this._ended) this.onChange.emit(this._text);
        });
    }
}
