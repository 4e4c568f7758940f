/*
 * Edits the two times and the weekdays of a window in a form that is built from the record when
 * first read. OnTimeChange and SetActiveDay change the form and then call onChange, which skips
 * values already told, copies a valid form into the record and emits whether it is valid. An
 * invalid entry therefore stays in the form while the record keeps its last valid window.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, booleanAttribute } from '@angular/core';
import { AbstractControl, FormControl, FormGroup, ReactiveFormsModule, ValidationErrors } from '@angular/forms';
import { languageSupport } from '../../../../modules/common/language-support';
import type { PeriodData } from '../../../../modules/model/period-data';
import { KbInput } from '../../../common/ui-keyboard/kb-input';
import { NO_DAYS, isSpan, isTime, shownTime, typedTime } from '../period-rules';

type Text = string | null;

/** One weekly window of time, of an offer or a supplement. What is valid goes into its record at once. */
@Component({
    selector: 'ui-period',
    imports: [KbInput, ReactiveFormsModule],
    templateUrl: './ui-period.html',
    styleUrl: './ui-period.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPeriod extends languageSupport {
    @Input() period: PeriodData | null = null;
    @Input({ transform: booleanAttribute }) readonly = true;

    /** After each change by the person: whether the whole window is valid. */
    @Output('onChange') readonly changed = new EventEmitter<boolean>();

    protected readonly days = [0, 1, 2, 3, 4, 5, 6];
    private _form: ReturnType<typeof this._build> | null = null;
    /** What the host knows already: the fields also report what the form wrote into them. */
    private _told = '';

    /**
     * Built on first use and then kept. The constructor would be too early, since the period input
     * is not set there yet.
     */
    get PeriodForm() {
        return (this._form ??= this._build());
    }

    protected dayName(day: number): string {
        return this.tr(`@wd0${day}`);
    }

    GetActiveDay(day: number): boolean {
        return this.PeriodForm.value.weekdays?.[day] === '1';
    }

    SetActiveDay(day: number): void {
        const { weekdays } = this.PeriodForm.controls;
        // The days are one text with a flag at each day's index: switching day 0 of "0000000"
        // gives "1000000".
        const flags = [...(weekdays.value ?? NO_DAYS)];
        flags[day] = this.GetActiveDay(day) ? '0' : '1';
        weekdays.setValue(flags.join(''));
        this.onChange();
    }

    OnTimeChange(control: FormControl<Text>): void {
        const text = control.value && typedTime(control.value);
        // Written back just when the correction changed something, as from "2030" to "20:30". Null
        // and empty text pass through unchanged.
        if (text !== control.value) control.setValue(text);
        // Setting the beginning validates that control and the group above it, not its sibling.
        // The check of the end reads the beginning, so without this line an old "pastdate" would
        // remain after the beginning is mended.
        this.PeriodForm.controls.end.updateValueAndValidity();
        this.onChange();
    }

    onChange(): void {
        const text = this._text(this.PeriodForm);
        if (text === this._told) return;
        // Remembered before the emit, so that a repeated call with the same values stops at the
        // line above.
        this._told = text;
        const { valid, value } = this.PeriodForm;
        // All three values are copied together, and the names of the controls must match the
        // record's fields. A time goes in as typed, so "9:30" gets no leading zero.
        if (valid && this.period) Object.assign(this.period, value);
        this.Redraw();
        this.changed.emit(valid);
    }

    private _build() {
        const { ini = null, end = null, weekdays = null } = this.period ?? {};
        // Stored times may carry seconds: "22:00:00" enters the form as "22:00".
        const form = new FormGroup({
            ini: new FormControl<Text>(shownTime(ini), checkTime),
            end: new FormControl<Text>(shownTime(end), [checkTime, checkEnd]),
            weekdays: new FormControl<Text>(weekdays ?? NO_DAYS, checkDays),
        });
        // Taking the starting values as told keeps the mere opening of the form from being
        // reported as a change.
        this._told = this._text(form);
        return form;
    }

    /**
     * For example "9:30,13:00,1000000". Null joins as empty text, so a null field and an emptied
     * one compare as equal.
     */
    private _text(form: FormGroup): string {
        return Object.values(form.value).join();
    }
}

function checkTime({ value }: AbstractControl<Text>): ValidationErrors | null {
    if (!value) return { required: true };
    return isTime(value) ? null : { format: true };
}

/**
 * Stays silent until both times are present and well formed, so that a misspelt time is not also
 * reported as a wrong order. A control has no parent while it is being created, hence the optional
 * chain.
 */
function checkEnd({ value, parent }: AbstractControl<Text>): ValidationErrors | null {
    const ini = parent?.get('ini')?.value as Text | undefined;
    if (!ini || !value || !isTime(ini) || !isTime(value)) return null;
    return isSpan(ini, value) ? null : { pastdate: true };
}

function checkDays({ value }: AbstractControl<Text>): ValidationErrors | null {
    return value === NO_DAYS ? { nodays: true } : null;
}
