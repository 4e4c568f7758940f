import {
    DestroyRef,
    Directive,
    ElementRef,
    EventEmitter,
    Input,
    Output,
    booleanAttribute,
    inject,
    signal,
} from '@angular/core';
import { ControlValueAccessor } from '@angular/forms';
import { Subscription, merge } from 'rxjs';
import { platformService } from '../../../modules/common/platform-service';
import { FieldValue, isEcho } from './entry-text';

export type NativeField = HTMLInputElement | HTMLTextAreaElement;

/** What the single-line and the multi-line field share: the value's way in and out, the focus, and the variant. */
@Directive()
export abstract class KbField implements ControlValueAccessor {
    @Input({ alias: 'value' }) given: FieldValue | undefined;
    @Input() placeholder = '';
    @Input({ transform: booleanAttribute }) readonly = false;
    @Input({ transform: booleanAttribute }) disabled = false;
    /** Its error shows beside it. */
    @Input({ transform: booleanAttribute }) wrong = false;
    /** Read once, when the field is shown. */
    @Input({ transform: booleanAttribute }) kiosk = true;
    @Input({ alias: 'formControlName' }) controlname: string | number | null = null;
    @Input() autocomplete = 'do-not-autofill';

    @Output() readonly onChange = new EventEmitter<FieldValue>();
    @Output() readonly change = new EventEmitter<void>();
    @Output() readonly onFocus = new EventEmitter<void>();

    /** Typed on the on-screen keyboard. */
    readonly onScreen = signal(false);
    readonly focused = signal(false);
    protected readonly _held = signal<FieldValue>('');

    private readonly _host = inject<ElementRef<HTMLElement>>(ElementRef);
    private readonly _blocked = signal(false);
    private _edited = false;
    private _ended = false;
    private _report: ((value: FieldValue) => void) | null = null;
    private _touch: () => void = () => undefined;

    constructor() {
        const platform = inject(platformService);
        const followed = new Subscription();
        inject(DestroyRef).onDestroy(() => {
            this._ended = true;
            followed.unsubscribe();
        });
        void platform.ready().then(() => {
            if (this._ended || !this.kiosk) return;
            const follow = () => this.onScreen.set(platform.HasScreenKeyboard);
            follow();
            followed.add(merge(platform.OnKioskChanged, platform.OnLayoutChanged).subscribe(follow));
        });
    }

    /** What the native field shows. */
    abstract get text(): string;
    /** Takes what an edit left in the native field. */
    protected abstract _Edit(text: string): void;
    /** A value came from outside; `continued` when the next key goes on from it instead of starting anew. */
    protected abstract _Loaded(continued: boolean): void;

    get value(): FieldValue {
        return this._held();
    }
    set value(value: FieldValue) {
        if (this.Load(value, false)) this._Tell();
    }

    get isDisabled(): boolean {
        return this.disabled || this._blocked();
    }

    /** Shows a value that its sender already knows: nothing is reported. False when it is the one held. */
    Load(value: FieldValue | undefined, continued: boolean): boolean {
        const next = value ?? null;
        if (next === this._held()) return false;
        this._held.set(next);
        this._edited = true;
        this._Loaded(continued);
        // The page may hold the same text as when it was last drawn, and the field another one typed since.
        const native = this._native;
        if (native) native.value = this.text;
        return true;
    }

    /** What stands there is typed over. */
    SetFocus(): void {
        setTimeout(() => {
            this._native?.focus();
            this._native?.select();
        });
    }

    writeValue(value: FieldValue): void {
        if (isEcho(value, this._held()) || !this.Load(value, !!this.controlname)) return;
        if (this._report) this._Tell();
        else this._TellSoon();
    }
    registerOnChange(report: (value: FieldValue) => void): void {
        this._report = report;
    }
    registerOnTouched(touch: () => void): void {
        this._touch = touch;
    }
    setDisabledState(blocked: boolean): void {
        this._blocked.set(blocked);
    }

    OnInput(native: NativeField): void {
        if (!this.readonly && !this.isDisabled) this._Edit(native.value);
        const text = this.text;
        if (native.value === text) return;
        // Counted from the end, the caret stays where it was before a refused key.
        const after = native.value.length - (native.selectionEnd ?? 0);
        native.value = text;
        const caret = Math.max(0, text.length - after);
        native.setSelectionRange(caret, caret);
    }

    OnFocus(focused: boolean): void {
        this.focused.set(focused);
        this.onFocus.emit();
        if (focused) this._edited = false;
        else if (this._edited) this.change.emit();
    }

    private get _native(): NativeField | null {
        return this._host.nativeElement.querySelector('input, textarea');
    }

    protected _Set(value: FieldValue): void {
        if (value === this._held()) return;
        this._held.set(value);
        this._Tell();
    }

    /** For a value that arrived while the page was being drawn, when its hosts may not change. */
    protected _TellSoon(): void {
        const report = this._report;
        queueMicrotask(() => {
            if (this._ended) return;
            if (report) this._Tell();
            else this.onChange.emit(this._held());
        });
    }

    private _Tell(): void {
        this._report?.(this._held());
        this._touch();
        this._edited = true;
        this.onChange.emit(this._held());
    }
}
