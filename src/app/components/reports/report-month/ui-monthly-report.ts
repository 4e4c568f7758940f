/*
 * Shows one month of a venue as a list of days with a bar chart of their income, and lets the
 * person step from month to month. The month in the selector decides what _load gathers: the
 * closings made in it and the paid tickets, dealt out to one UiOneDayReport for each calendar day.
 * _show then hands these days to the template and draws the chart from them. A step to another
 * month or a change of language ends in OnReload, which comes from ReportScreen, as do the place,
 * the dialogs and the report service used here.
 */
import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import type { ChartConfiguration } from 'chart.js';
import { venueMoment } from '../../../modules/common/venue-clock';
import type { Ticket } from '../../../modules/model/ticket';
import { IonIcon } from '../../common/icons';
import { UiChart } from '../../common/ui-chart/ui-chart';
import { barChart } from '../common/charts';
import type { CsvRows } from '../common/csv-text';
import { clockText, monthIndex } from '../../common/date-texts';
import { moneyText } from '../../common/money-texts';
import { closingReport } from '../../../modules/model/till/till';
import { ReportScreen } from '../common/report-screen';
import { openAudit } from '../../model/modal/saved-modals';
import { ticketColumns } from '../common/ticket-columns';
import { UiPrintHost } from '../common/ui-print-host/ui-print-host';
import { UiReportState } from '../../common/ui-report-state/ui-report-state';
import { SheetColumn, byNumber, byTime } from '../common/ui-sheet/sheet-column';
import { UiSheet } from '../common/ui-sheet/ui-sheet';
import { UiTool } from '../common/ui-tool/ui-tool';
import { daysLater, monthsLater, runningDay } from '../report-period/periods';
import { AuditRow, MonthData, UiOneDayReport } from './one-day-report';
import { monthRows } from './month-rows';
import { UiMonthlyPrint } from './print-report/ui-monthly-print';

/**
 * Whole years, counted back from now, that CanPrev leaves open.
 */
const YEARS_BACK = 4;

/** One month, day by day: the closings of the till and the tickets that were paid. */
@Component({
    selector: 'ui-monthly-report',
    imports: [IonIcon, UiChart, UiMonthlyPrint, UiPrintHost, UiReportState, UiSheet, UiTool],
    templateUrl: './ui-monthly-report.html',
    styleUrls: ['../common/report.css', './ui-monthly-report.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiMonthlyReport extends ReportScreen<readonly UiOneDayReport[]> {
    /**
     * Empty until _show has run for the first time, so what reads its first entry has to wait for
     * that.
     */
    Days: readonly UiOneDayReport[] = [];
    DailyChart: ChartConfiguration | null = null;

    readonly OrderColumns = ticketColumns(this, clockText);
    /**
     * This runs while the fields are set up, before the constructor's own body; _auditColumns
     * therefore uses the screen only inside callbacks that are called later.
     */
    readonly AuditColumns = this._auditColumns();
    /** The first day of the month in the selector. */
    protected readonly _ini = signal(monthsLater(runningDay('00:00'), 0, 1));
    /** The days that are unfolded, by their start. */
    private readonly _opened = new Set<number>();

    /**
     * Gives a row the identity of its closing; a closing without an objid would yield undefined
     * here.
     */
    protected readonly auditId = ({ audit }: AuditRow) => audit.objid!;

    constructor() {
        super();
        // The texts of the chart are translated when it is built, so a new language needs the data
        // to be shown anew.
        this.Follow(this._lang.OnSetLanguage, () => this.OnReload());
    }

    get CanPrev(): boolean {
        const now = new Date();
        // Compares the first of the previous month with this very moment four years ago, and the
        // comparison is strict. On 15 March 2027 the limit lies on 15 March 2023: 1 April 2023 is
        // still after it, 1 March 2023 is not, so April 2023 is the earliest month to be reached.
        return monthsLater(this._ini(), -1) > monthsLater(now, -12 * YEARS_BACK);
    }

    get CanNext(): boolean {
        // The next month opens on its first day by the clock of the venue. On 31 March, 1 April is
        // still ahead and the answer is no; on 1 April both sides are equal and it is yes.
        return monthsLater(this._ini(), 1) <= runningDay('00:00');
    }

    /** The marks of the tax services only where the venue sends its tickets to them. */
    get OrdersColumnDefs(): readonly SheetColumn<Ticket>[] {
        const { orderno, invoice, sii, bai, ticktno, paidon, payment, price } = this.OrderColumns;
        const { SendSIIEnabled, SendBAIEnabled } = this.place;
        // With both services off this is an empty list, and the invoice column is followed
        // directly by the ticket number.
        const services = [...(SendSIIEnabled ? [sii] : []), ...(SendBAIEnabled ? [bai] : [])];
        return [{ ...orderno, width: 160 }, invoice, ...services, ticktno, paidon, payment, price];
    }

    OnPrev(): void {
        this._move(-1);
    }

    OnNext(): void {
        this._move(1);
    }

    IsVisible({ Day }: UiOneDayReport): boolean {
        // The set holds milliseconds because two Date objects for the same day are not equal as
        // members of a set.
        return this._opened.has(Day.getTime());
    }

    OnVisible({ Day }: UiOneDayReport): void {
        // delete answers whether the day was there: an unfolded day is folded by it, and any other
        // gets added.
        if (!this._opened.delete(Day.getTime())) this._opened.add(Day.getTime());
    }

    OnAuditSelected({ audit }: AuditRow): Promise<void> {
        return this._dialogs.Do(() => openAudit(this._overlays, audit));
    }

    /** The name of a month, and its year. */
    MonthText(date: Date): [string, number] {
        return [this.tr(`@full_month${monthIndex(date)}`), date.getFullYear()];
    }

    /** Of the month that is shown. */
    get TitleArgs(): [string, number, string] {
        // Takes the month from the loaded days and not from the selector, which has already moved
        // on while the next month is being loaded. It needs at least one loaded day.
        return [...this.MonthText(this.Days[0].Day), this.tr('@currency')];
    }

    /** What a day came to: how much happened, and the sums. */
    DayTexts({ Brief }: UiOneDayReport): { readonly head: string; readonly figures: readonly string[] } {
        const { audits, orders, total, avrge, parts } = Brief;
        const currency = this.tr('@currency');
        const counts = [
            this.tr('@place_reports_monthly_day_audits', [audits]),
            this.tr('@place_reports_monthly_day_orders', [orders]),
        ];
        // The whole day goes first as if it were a part of its own, then each part follows with
        // its base and its taxes. A rate of null has no percentage to name, so that line is put
        // together from the plain word for taxes and the sum.
        return {
            head: counts.join(', '),
            figures: [
                this.tr('@place_reports_monthly_day_income', [moneyText(total), moneyText(avrge), currency]),
                ...[Brief, ...parts].flatMap(({ base, taxes, rate }) => [
                    this.tr('@place_reports_monthly_day_base', [moneyText(base), currency]),
                    rate === null
                        ? `${this.tr('@place_reports_monthly_field_taxes')}: ${moneyText(taxes)}${currency}`
                        : this.tr('@place_reports_monthly_day_taxes', [moneyText(taxes), rate, currency]),
                ]),
            ],
        };
    }

    override OnDownload(): CsvRows {
        return monthRows(this);
    }

    protected override get _choice(): string {
        // Venue, month and language together tell one choice from another; a change in one of them
        // gives a different text.
        return JSON.stringify([this.place.objid, this._ini(), this.language]);
    }

    protected async _load(): Promise<readonly UiOneDayReport[] | null> {
        const [first, next] = [this._ini(), monthsLater(this._ini(), 1)];
        // The selector holds plain calendar days of the device; these are the moments at which the
        // same days begin at the venue.
        const [ini, end] = [venueMoment(first), venueMoment(next)];
        // The start belongs to the month and the end does not, so a closing at exactly midnight on
        // the first counts for the new month alone.
        const audits = this.place.audits.filter(({ created }) => created && created >= ini && created < end);
        // After the last midnight of a month a bar sells on: the first closing takes in what was paid before that, too.
        const since = audits.map(audit => closingReport(audit).last ?? this.place.created ?? ini);
        // The earliest moment wins. If the first closing of March reaches back to 28 February at
        // 02:00, tickets are fetched from then on; without closings the list is empty and the
        // start of the month stands.
        const start = new Date(Math.min(Number(ini), ...since.map(Number)));
        const tickets = await this._reports.LoadUpdatedTickets(this.place, start, end);
        // Null is passed on as it came, so that missing tickets are not mistaken for a month
        // without sales.
        if (!tickets) return null;
        const isPaid = ({ IsValid, IsPaid, paidon }: Ticket) =>
            IsValid && IsPaid && paidon && paidon >= start && paidon < end;
        // Tickets paid before the first of the month stay in when they lie after start, since the
        // first closing covers them.
        const month: MonthData = { audits, orders: tickets.filter(isPaid) };
        const days: UiOneDayReport[] = [];
        // Goes by calendar days and not by 24 hours, so a change of the clocks neither skips a day
        // nor doubles one.
        for (let day = first; day < next; day = daysLater(day, 1))
            days.push(new UiOneDayReport(this._lang, this.place, month, day));
        return days;
    }

    protected _show(days: readonly UiOneDayReport[]): void {
        const bars = days.map(({ Label, Income }) => ({ label: Label, value: Income }));
        this.Days = days;
        this.DailyChart = barChart(this.tr('@place_reports_monthly_income_legend'), bars);
    }

    private _move(months: number): void {
        // The unfolded days belong to the month that is being left.
        this._opened.clear();
        this._ini.update(ini => monthsLater(ini, months));
        void this.OnReload();
    }

    private _auditColumns(): SheetColumn<AuditRow>[] {
        const column = (field: string, text: (row: AuditRow) => string) => ({
            field,
            title: `@place_reports_audit_field_${field}`,
            text,
        });
        // Sorts by the number itself, because as text 1000 would come before 90.
        const amount = (field: 'income' | 'inout' | 'cash' | 'card' | 'paypal') => ({
            ...column(field, row => this.money(row[field])),
            compare: byNumber((row: AuditRow) => row[field]),
            isFigure: true,
        });
        return [
            { ...column('created', ({ created }) => clockText(created)), compare: byTime(({ created }) => created) },
            column('user', ({ user }) => user),
            {
                ...column('tickets', ({ tickets }) => String(tickets)),
                compare: byNumber(({ tickets }) => tickets),
                isFigure: true,
            },
            ...(['income', 'inout', 'cash', 'card', 'paypal'] as const).map(amount),
        ];
    }
}
