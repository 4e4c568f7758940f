import {
    ChangeDetectionStrategy,
    Component,
    Input,
    OnChanges,
    OnInit,
    SimpleChanges,
    booleanAttribute,
    signal,
} from '@angular/core';
import { NG_VALUE_ACCESSOR } from '@angular/forms';
import { UiKioskInput } from '../ui-kiosk/ui-kiosk-input';
import {
    FieldValue,
    amountLabel,
    amountOfCents,
    centsText,
    editedCents,
    editedNumber,
    isEcho,
    isEmptyValue,
    numberOfText,
    withPoint,
} from './entry-text';
import { KbField } from './kb-field';
import { KbNative } from './kb-native';

const MODES: Record<string, string> = { number: 'decimal', email: 'email' };

/** The bare single-line field under every form field. A price field is a cash register: the digits typed are cents. */
@Component({
    selector: 'kb-input',
    imports: [KbNative, UiKioskInput],
    templateUrl: './kb-input.html',
    styleUrls: ['./kb-field.css', './kb-input.css'],
    providers: [
        { provide: NG_VALUE_ACCESSOR, useExisting: KbInput, multi: true },
        { provide: KbField, useExisting: KbInput },
    ],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class KbInput extends KbField implements OnChanges, OnInit {
    @Input() type = '';
    /** Lets a number or an amount have a minus. */
    @Input({ transform: booleanAttribute }) signed = false;

    /** The cents typed so far; null while they follow from the value. */
    private readonly _cents = signal<string | null>(null);
    /** The text of a number being typed, where it is not yet its value, such as a lone minus. */
    private readonly _typing = signal<string | null>(null);
    /** Somebody has just come to the field: the first digit takes the place of the amount or number that stands there. */
    private _isFresh = false;

    get priced(): boolean {
        return this.type === 'price';
    }

    get Price(): string {
        return amountLabel(this._held());
    }

    get mode(): string | null {
        return this.signed ? null : (MODES[this.type] ?? null);
    }

    get text(): string {
        return this.priced ? this.Price : (this._typing() ?? String(this._held() ?? ''));
    }

    ngOnChanges({ given }: SimpleChanges): void {
        if (!given || given.firstChange || isEcho(this.given, this._held())) return;
        if (this.Load(this.given, true)) this._TellSoon();
    }

    ngOnInit(): void {
        if (this.given !== undefined) this._held.set(this.given);
        if (!this.priced && this.type !== 'number') return;
        const value = this._held();
        if (isEmptyValue(value)) this._held.set(null);
        else if (typeof value === 'string' && value.includes(',')) {
            this._held.set(withPoint(value));
            this._TellSoon();
        }
    }

    override OnFocus(focused: boolean): void {
        this._isFresh = focused;
        super.OnFocus(focused);
    }

    /** Types one key of an on-screen pad: a digit, "Backspace" and, in a number, "," or ".". */
    OnKeyPress(key: string): void {
        if (this.readonly || this.isDisabled || !/^(\d|[,.]|Backspace)$/.test(key)) return;
        const typed = (text: string) => (key === 'Backspace' ? text.slice(0, -1) : text + key);
        if (this.type === 'number') this._EditNumber(typed(this.text));
        else if (this.priced && !/[,.]/.test(key)) this._SetCents(typed(this._digits));
    }

    /** The digits of a price have no caret of their own. */
    protected ToEnd(native: HTMLInputElement): void {
        native.setSelectionRange(native.value.length, native.value.length);
    }

    /** Where a tap would set the caret, a number is chosen as a whole; the next tap sets it. */
    protected OnClick(native: HTMLInputElement): void {
        if (this.type === 'number' && this._isFresh && native.selectionStart === native.selectionEnd) native.select();
        this._isFresh = false;
    }

    protected OnKey(event: KeyboardEvent): void {
        if (/^(Arrow|Home|End|Page)/.test(event.key)) event.preventDefault();
    }

    /** A pasted amount is the amount that it reads, not a row of cents. */
    protected OnPaste(event: ClipboardEvent): void {
        event.preventDefault();
        const text = withPoint((event.clipboardData?.getData('text') ?? '').replace(/[\s€]/g, ''));
        if (this.readonly || this.isDisabled || !/^\d{1,9}(\.\d{1,2})?$/.test(text)) return;
        this._isFresh = false;
        this._cents.set(null);
        this._Set(String(Number(text)));
    }

    protected _Loaded(continued: boolean): void {
        this._typing.set(null);
        this._cents.set(continued ? null : '');
    }

    protected _Edit(text: string): void {
        if (this.priced) this._EditPrice(text);
        else if (this.type === 'number') this._EditNumber(text);
        else {
            // The keyboards of phones end a word that they complete with a blank.
            const typed = this.type === 'email' ? text.trim() : text;
            if (typed !== this.text) this._Set(typed);
        }
    }

    private get _digits(): string {
        return (this._cents() ?? centsText(this._held())).replace('-', '');
    }

    /** The field holds the amount as it is seen, and heard; what counts are its digits. */
    private _EditPrice(text: string): void {
        if (this.signed && text.split('-').length > this.text.split('-').length) return this._TurnSign();
        const [before, now] = [this.text, text].map(shown => shown.replace(/\D/g, ''));
        const isAnew = this._cents() === '';
        if (text === '' && this.onScreen()) {
            this._cents.set('');
            this._Set(null);
        } else if ((this._isFresh || isAnew) && now.length > before.length && now.startsWith(before)) {
            this._SetCents(now.slice(before.length));
        } else if (now !== before) this._SetCents(isAnew && now.length < before.length ? '' : now);
    }

    /** A minus that comes first stays unseen until there are digits. */
    private _TurnSign(): void {
        const cents = this._cents() || centsText(this._held());
        const turned = cents.startsWith('-') ? cents.slice(1) : `-${cents}`;
        this._isFresh = false;
        this._cents.set(turned);
        if (this._digits) this._Set(amountOfCents(turned));
    }

    private _SetCents(digits: string): void {
        this._isFresh = false;
        const cents = editedCents(this._cents() ?? centsText(this._held()), digits);
        if (cents === null) return;
        this._cents.set(cents);
        this._Set(amountOfCents(cents));
    }

    private _EditNumber(text: string): void {
        const number = editedNumber(text, this.signed || this.text.startsWith('-'));
        if (number === null) return;
        this._isFresh = false;
        this._typing.set(number);
        const value: FieldValue = numberOfText(number);
        this._Set(value === '' && this.onScreen() ? null : value);
    }
}
