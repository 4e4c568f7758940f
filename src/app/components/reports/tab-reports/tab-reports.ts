/*
 * Shows one report of a venue at a time and offers to change, print or download it. The first
 * report is chosen by _start once the tab is active and the past is loaded; after that
 * OnReportType decides. The chosen period is written to reportService, where the reports read it.
 * Printing and downloading go through the report screen that is currently rendered, so they need
 * one to be there.
 */
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    Output,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { merge } from 'rxjs';
import { alertService } from '../../../modules/common/alert-service';
import { languageSupport } from '../../../modules/common/language-support';
import { offerFile } from '../../../modules/data/files';
import type { Place } from '../../../modules/model/place';
import type { User } from '../../../modules/model/user';
import { printService } from '../../../modules/print-service';
import { PeriodRecord, reportService } from '../../../modules/report-service';
import { syncService } from '../../../modules/sync-service';
import { PanelRequest, viewService } from '../../../modules/view-service';
import { IonIcon } from '../../common/icons';
import { UiPanelBar } from '../../common/ui-panel-bar/ui-panel-bar';
import { csvText } from '../common/csv-text';
import type { ReportScreen } from '../common/report-screen';
import { UiActivityReport } from '../report-activity/ui-activity-report';
import { UiClientsReport } from '../report-clients/ui-clients-report';
import { UiIncomeReport } from '../report-income/ui-income-report';
import { UiMonthlyReport } from '../report-month/ui-monthly-report';
import { ReportPeriod } from '../report-period/report-period';
import { UiProductsReport } from '../report-products/ui-products-report';
import { REPORTS, ReportInfo } from './reports';

/**
 * A Blob stores text as UTF-8, and this mark at the start lets spreadsheet programs recognise it;
 * without it, letters such as ñ may come out garbled.
 */
const BYTE_ORDER_MARK = '\ufeff';
const FILE = 'rawdata.csv';
/** A choice is seen to be made before the options close. */
const PRESSED_MS = 100;

/** The reports of a venue: one at a time, with what can be done with it. */
@Component({
    selector: 'ui-tab-reports',
    imports: [
        IonIcon,
        ReportPeriod,
        UiActivityReport,
        UiClientsReport,
        UiIncomeReport,
        UiMonthlyReport,
        UiPanelBar,
        UiProductsReport,
    ],
    templateUrl: './tab-reports.html',
    styleUrl: './tab-reports.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TabReports extends languageSupport implements OnChanges {
    @Input() user: User | null = null;
    @Input({ required: true }) place!: Place;
    @Input() active = false;

    @Output() readonly onClose = new EventEmitter<void>();
    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    private readonly _reports = inject(reportService);
    private readonly _sync = inject(syncService);
    private readonly _print = inject(printService);
    private readonly _alert = inject(alertService);

    protected readonly reports = REPORTS;
    protected readonly Report = signal<ReportInfo | null>(null);
    protected readonly ShowOptions = signal(false);
    /**
     * Undefined as long as no element with the template reference 'report' is rendered.
     */
    protected readonly _screen = viewChild<ReportScreen<unknown>>('report');

    constructor() {
        super();
        const progress = merge(this._sync.OnRefreshPercent, this._sync.OnRefreshStage, this._sync.OnStageReady);
        // Loading may end long after the inputs were set, so each sign of progress gives _start
        // another chance.
        this.Follow(progress, () => this._start());
        this.Follow(this.view.OnOnline);
        this.Follow(this.view.OnViewChanged);
        // The place is given as a function because inputs are not set yet while the constructor
        // runs.
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('PLACE'),
        );
    }

    ngOnChanges(): void {
        this._start();
    }

    /** The venue's past is still being loaded. */
    get IsLoading(): boolean {
        // Both conditions count: the stage must be ready and the loaded fraction must have reached
        // 1.
        return !this._sync.IsStageReady || this._sync.LoadPercent.pst < 1;
    }

    get Loaded(): number {
        // The fraction becomes a whole percentage, 0.42 gives 42. Rounding can show 100 at 0.996
        // while IsLoading is still true.
        return Math.round(this._sync.LoadPercent.pst * 100);
    }

    OnPeriodChanged(period: PeriodRecord): void {
        this._reports.Period = period;
    }

    OnReportOptions(): void {
        this.ShowOptions.update(isOpen => !isOpen);
    }

    /** What lies under the open options can't be seen. */
    protected OnOptionsLeft({ currentTarget, relatedTarget }: FocusEvent, opener: HTMLElement): void {
        // Without a new target, the focus went to nothing that can hold it, and the options stay
        // open. The opener is left out because its own click toggles them: closing here first
        // would make that click open them again.
        if (!relatedTarget || relatedTarget === opener) return;
        // Focus moving between elements inside the options also fires this event, so they close
        // just when the new target lies outside.
        if (!(currentTarget as HTMLElement).contains(relatedTarget as Node)) this.ShowOptions.set(false);
    }

    OnReportType(report: ReportInfo): void {
        this.Report.set(report);
        this._closeOptions();
    }

    /**
     * The heading is put into the page that the screen hands over, and its text serves as the
     * print title too, so the two can't differ. The print service isn't waited for, which lets the
     * options close while it works.
     */
    async PrintReport({ name, style }: ReportInfo): Promise<void> {
        const screen = this._screen()!;
        const page = await screen.PrintView;
        const head = document.createElement('h2');
        // textContent takes the title as plain text, so characters such as < in a name are not
        // read as markup.
        head.textContent = screen.Titled(this.tr(`@place_reports_title_${name}`));
        page.prepend(head);
        void this._print.PrintReport(head.textContent, page, style!);
        this._closeOptions();
    }

    async DownloadData(): Promise<void> {
        const rows = await this._screen()!.OnDownload();
        // No rows means no file and no message either.
        if (!rows) return;
        offerFile(new Blob([BYTE_ORDER_MARK, csvText(rows)], { type: 'octet/stream' }), FILE, true, null);
        await this._alert.Tell(this.tr('@place_download_tittle'), this.tr('@place_download_message', [FILE]), true);
    }

    /** The first report shows itself as soon as somebody looks. */
    private _start(): void {
        // Inputs and loading can become ready in any order, so ngOnChanges and the progress events
        // both call this. A report that is already chosen stays, which makes repeated calls
        // harmless.
        if (!this.Report() && this.active && !this.IsLoading) this.Report.set(REPORTS[0]);
    }

    private _closeOptions(): void {
        this.Later(PRESSED_MS, () => this.ShowOptions.set(false));
    }
}
