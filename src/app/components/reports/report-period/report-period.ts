/*
 * Lets the person pick a length, a day and a time of day, and emits the resulting period with its
 * columns. The choice itself lives in the report service, as Config together with IsLatest, which
 * tells whether the period should move along with the running day. Buttons and form write through
 * the Period setter, which stores and publishes; _follow writes Config directly and leaves
 * publishing to its callers. A tick each minute publishes a recent period again, so that late
 * sales are fetched.
 */
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    OnInit,
    Output,
    SimpleChanges,
    inject,
    signal,
} from '@angular/core';
import { AbstractControl, FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { languageSupport } from '../../../modules/common/language-support';
import { venueMoment } from '../../../modules/common/venue-clock';
import { PeriodConfig, PeriodLength, PeriodRecord, reportService } from '../../../modules/report-service';
import { syncService } from '../../../modules/sync-service';
import { viewService } from '../../../modules/view-service';
import { IonIcon } from '../../common/icons';
import { UiInput } from '../../common/ui-input/ui-input';
import { dayText, timeText } from '../../common/date-texts';
import { UiTool } from '../common/ui-tool/ui-tool';
import {
    STEPS,
    latestPeriod,
    monthsLater,
    moved,
    parseDay,
    parseTime,
    periodEnd,
    periodStart,
    periodSteps,
    runningDay,
} from './periods';

const YEARS_BACK = 4;
/** The button is seen to be pressed before its form closes. */
const PRESSED_MS = 100;

/**
 * An empty field passes here, because the required validator already reports it.
 */
const formatOf = (parse: (text: string) => unknown) => (control: AbstractControl<string | null>) =>
    control.value && !parse(control.value) ? { format: true } : null;

/** Chooses the time that the reports cover. What is chosen outlives the chooser. */
@Component({
    selector: 'ui-report-period',
    imports: [IonIcon, ReactiveFormsModule, UiInput, UiTool],
    templateUrl: './report-period.html',
    styleUrl: './report-period.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReportPeriod extends languageSupport implements OnInit, OnChanges {
    /** The reports are what the person looks at. */
    @Input() active = true;
    @Output() readonly onChange = new EventEmitter<PeriodRecord>();

    protected readonly view = inject(viewService);
    private readonly _reports = inject(reportService);
    private readonly _clock = inject(syncService).Clock;

    protected readonly steps = STEPS;
    protected readonly timeText = timeText;
    protected readonly _showDate = signal(false);
    readonly PeriodForm = new FormGroup({
        date: new FormControl('', { nonNullable: true, validators: [Validators.required, formatOf(parseDay)] }),
        time: new FormControl('', { nonNullable: true, validators: [Validators.required, formatOf(parseTime)] }),
    });

    get Period(): PeriodConfig {
        // The first read fills the service with today; later choosers find what was left there.
        return (this._reports.Config ??= latestPeriod('DAY', '00:00'));
    }

    set Period(config: PeriodConfig) {
        this._reports.Config = config;
        // Config has to be stored first, since CanNext reads it. A single day without a later one
        // is followed; for longer steps this gives false.
        this._reports.IsLatest = config.step === 'DAY' && !this.CanNext;
        this._publish();
    }

    get Ini(): Date {
        return periodStart(this.Period);
    }

    get End(): Date {
        return periodEnd(this.Period);
    }

    get CanPrev(): boolean {
        // The limit is a report day and counts as reachable, so the period that starts exactly
        // four years ago can still be opened.
        return moved(this.Period, -1) >= monthsLater(this._today, -12 * YEARS_BACK);
    }

    get CanNext(): boolean {
        // The next period must have begun already. With the 3rd shown and the 3rd running, the 4th
        // is still ahead, and the answer is no.
        return moved(this.Period, 1) <= this._today;
    }

    ngOnInit(): void {
        // Catches up before the first publishing, so that a stale day is not announced first.
        this._follow();
        this._publish();
        // The labels of the columns speak the new language.
        this.Follow(this._lang.OnSetLanguage, () => this._publish());
        // Follow comes from the base class, as does Later, which is used to close the form.
        this.Follow(this._clock.OnOneMinuteTick, () => this._refresh());
    }

    ngOnChanges({ active }: SimpleChanges): void {
        // The first change comes before ngOnInit, which does the same work itself. On later ones
        // the period is published only if it moved.
        if (active?.currentValue && !active.firstChange && this._follow()) this._publish();
    }

    OnPrev(): void {
        if (this.CanPrev) this._move(-1);
    }

    OnNext(): void {
        if (this.CanNext) this._move(1);
    }

    /** The latest period of this length, also when the length stays the same. */
    OnStep(step: PeriodLength): void {
        this.Period = latestPeriod(step, this.Period.time);
        // Must come after the assignment, whose setter has just put false here for a week, a month
        // or a year.
        this._reports.IsLatest = true;
    }

    OnDateOptions(): void {
        const { inidate, time } = this.Period;
        // The fields are filled only on opening, from the period in force, so edits that were
        // given up do not come back.
        if (!this._showDate()) this.PeriodForm.reset({ date: dayText(inidate), time });
        this._showDate.update(isShown => !isShown);
    }

    OnDatetime(): void {
        const { date, time } = this.PeriodForm.getRawValue();
        // Relies on the validators of the form: the date has to be one that parseDay accepts.
        const inidate = parseDay(date)!;
        // The day of the month is kept apart from the date, so a monthly period from the 31st
        // returns to it after a shorter month.
        this.Period = { step: this.Period.step, inidate, day: inidate.getDate(), time };
        this.Later(PRESSED_MS, () => this._showDate.set(false));
    }

    private get _today(): Date {
        return runningDay(this.Period.time);
    }

    /** A till runs for weeks, and would show the day of its first report for as long. */
    private _follow(): boolean {
        const { step, time } = this.Period;
        // Nothing to do when the period was chosen by hand or no later one has begun.
        if (!this._reports.IsLatest || !this.CanNext) return false;
        this._reports.Config = latestPeriod(step, time);
        return true;
    }

    private _move(lengths: number): void {
        // Only the first day changes; the remembered day, the length and the time are carried
        // over.
        this.Period = { ...this.Period, inidate: moved(this.Period, lengths) };
    }

    private _publish(): void {
        const steps = periodSteps(this.Period, key => this.tr(key));
        this.onChange.emit({ ini: this.Ini, end: this.End, steps });
    }

    /** Yesterday still gets what was sold in its last minute, and what phones without a network bring later. */
    private _refresh(): void {
        // Compares with midnight, whatever time the report day starts at. If the 3rd ends at 06:00
        // on the 4th, it is published through the whole of the 4th and no longer from midnight on
        // the 5th.
        if (this.End >= venueMoment(runningDay('00:00'))) this._publish();
    }
}
