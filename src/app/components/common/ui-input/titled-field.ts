/*
 * Carries a value between a form or page on one side and an inner keyboard field on the other.
 * Typed and written values both pass through one gate, which stores them, reports them to the form
 * and drops repeats. Subclasses supply the inner field, the readable form of the value and the
 * handling of writes. Page listeners are told at once when the form already listens, and otherwise
 * in a microtask, after the current drawing.
 */
import {
    ChangeDetectorRef,
    Directive,
    EventEmitter,
    Input,
    OnChanges,
    OnDestroy,
    OnInit,
    Output,
    SimpleChanges,
    booleanAttribute,
    inject,
    signal,
} from '@angular/core';
import { AbstractControl, ControlValueAccessor, FormGroup } from '@angular/forms';
import { Subscription } from 'rxjs';
import { isWrong } from '../ui-errors/input-errors';
import { FieldValue } from '../ui-keyboard/entry-text';
import { KbField } from '../ui-keyboard/kb-field';

/** A field with its title above the text and its control's errors under it. */
@Directive()
export abstract class TitledField implements ControlValueAccessor, OnInit, OnChanges, OnDestroy {
    @Input({ alias: 'formControlName' }) controlname: string | number = '';
    @Input() formgroup: FormGroup | null = null;
    @Input() errornfo: Record<string, string> | null = {};
    @Input() placeholder = '';
    @Input() title = '';
    @Input({ transform: booleanAttribute }) kiosk = true;
    @Input({ alias: 'value' }) given: FieldValue | undefined;
    @Input({ transform: booleanAttribute }) readonly = false;
    @Input({ transform: booleanAttribute }) disabled = false;

    @Output() readonly onChange = new EventEmitter<void>();
    @Output() readonly change = new EventEmitter<void>();
    @Output() readonly onFocus = new EventEmitter<void>();

    /**
     * The value as it came, possibly a number. It starts as an empty text, so a first write of
     * null still counts as a change.
     */
    protected readonly _held = signal<FieldValue>('');
    private readonly _changes = inject(ChangeDetectorRef);
    private _control: AbstractControl | null = null;
    private _followed: Subscription | undefined;
    private _ended = false;
    private _announcing = false;
    private _report: ((value: FieldValue) => void) | null = null;
    private _touch: () => void = () => undefined;

    protected abstract readonly _field: KbField;
    /** The value as pages and forms read it. */
    abstract get value(): FieldValue;
    abstract get titled(): boolean;

    get control(): AbstractControl | null {
        return this.formgroup?.controls[this.controlname] ?? null;
    }

    get isDisabled(): boolean {
        return this.disabled || !!this.control?.disabled;
    }

    get wrong(): boolean {
        // With no messages to show the field is never marked wrong, whatever state its control is
        // in.
        return !!Object.keys(this.errornfo ?? {}).length && isWrong(this.control);
    }

    ngOnInit(): void {
        // Set directly and not through _Hold: a starting value is neither reported to the form nor
        // counted as a touch.
        if (this.given !== undefined) this._held.set(this.given);
        this._field.Load(this.value, true);
    }

    ngOnChanges({ given }: SimpleChanges): void {
        // The first value is left to ngOnInit, which Angular runs after the first ngOnChanges.
        if (given && !given.firstChange) this._Given(this.given ?? null);
        // The group or the name may have been exchanged, so the old control is let go before the
        // new one is followed. Its events are needed because a change of status or touch alters no
        // input, and a host with OnPush would not be redrawn.
        if (this.control !== this._control) {
            this._control = this.control;
            this._followed?.unsubscribe();
            this._followed = this._control?.events.subscribe(() => this._changes.markForCheck());
        }
        this._Announce();
    }

    ngOnDestroy(): void {
        this._ended = true;
        this._followed?.unsubscribe();
    }

    SetFocus(): void {
        this._field.SetFocus();
    }

    registerOnChange(report: (value: FieldValue) => void): void {
        this._report = report;
    }
    registerOnTouched(touch: () => void): void {
        this._touch = touch;
    }
    /** The state itself is read from the control: this only says that it changed. */
    setDisabledState(): void {
        this._changes.markForCheck();
    }
    abstract writeValue(value: FieldValue): void;

    protected abstract _Given(value: FieldValue): void;

    protected _Typed(value: FieldValue): void {
        this._Hold(value);
        // Emitted after _Hold, so a listener that reads the form finds the new value there.
        this.onChange.emit();
    }

    protected _Hold(value: FieldValue): void {
        // Stops a value that comes back from the form from being reported again.
        if (value === this._held()) return;
        this._held.set(value);
        this._report?.(value);
        // A changed value counts as touching the field; leaving it unchanged does not.
        this._touch();
    }

    /** Takes what a form or a page's binding wrote, and reports it back once the form listens. */
    protected _Written(value: FieldValue): void {
        this._Hold(value);
        // A value from a named control is continued by the next key, whereas one from a page
        // binding is typed over: after 3.5 in a form the key 5 makes 35.05, after 8.00 on a page
        // the key 7 makes 0.07.
        this._field.Load(this.value, !!this.controlname);
        if (this._report) this.onChange.emit();
        else this._Announce();
    }

    protected _Soon(task: () => void): void {
        queueMicrotask(() => {
            // The field may have been destroyed before the microtask runs.
            if (!this._ended) task();
        });
    }

    /** Emits once the page is drawn: while it is being drawn its hosts may not change. */
    private _Announce(): void {
        // Several calls before the microtask runs give one emission. The flag falls before the
        // emit, so a listener that causes another change can queue a new one.
        if (this._announcing) return;
        this._announcing = true;
        this._Soon(() => {
            this._announcing = false;
            this.onChange.emit();
        });
    }
}
