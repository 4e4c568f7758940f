import { Directive, Input, OnChanges, inject, signal, viewChild } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import { OneAtATime } from '../../../modules/common/one-at-a-time';
import { overlayService } from '../../../modules/common/overlay-service';
import type { Place } from '../../../modules/model/place';
import type { Ticket } from '../../../modules/model/ticket';
import { reportService } from '../../../modules/report-service';
import { viewService } from '../../../modules/view-service';
import type { CsvRows } from './csv-text';
import { ReportLoader } from './report-loader';
import { moneyText } from '../../common/money-texts';
import { openTicket } from '../../model/modal/saved-modals';
import { UiPrintHost } from './ui-print-host/ui-print-host';
import type { UiSheet } from './ui-sheet/ui-sheet';

/** Base class of the reports. One that nobody sees loads nothing, and catches up when it is shown again. */
@Directive()
export abstract class ReportScreen<Data> extends languageSupport implements OnChanges {
    @Input({ required: true }) place!: Place;
    @Input() active = false;

    protected readonly view = inject(viewService);
    protected readonly _reports = inject(reportService);
    protected readonly _overlays = inject(overlayService);
    /** The details of a row are on their way. */
    private readonly _isFetching = signal(false);
    protected readonly _dialogs = new OneAtATime();
    readonly money = (amount: number) => moneyText(amount) + this.tr('@currency');
    private readonly _printed = viewChild(UiPrintHost);
    private readonly _loader = new ReportLoader<Data>({
        choice: () => this._choice,
        load: () => this._load(),
        show: data => this._show(data),
    });

    constructor() {
        super();
        // A request that began without a network may hang for long.
        this.Follow(this.view.OnOnline, () => this._Restart());
        // The chooser may send its first one before this report has its venue.
        this.Follow(this._reports.OnPeriodChanged, () => this.active && this._OnPeriod());
    }

    get IsOnline(): boolean {
        return this.view.IsOnline;
    }

    get IsLoading(): boolean {
        return this.IsOnline && (this._loader.IsLoading() || this._isFetching());
    }

    get IsLoaded(): boolean {
        return this.IsOnline && this._loader.IsLoaded();
    }

    get HasFailed(): boolean {
        return this.IsOnline && this._loader.HasFailed();
    }

    /** The page to print, as it stands now. */
    get PrintView(): Promise<HTMLElement> {
        return this._printed()!.Print();
    }

    /** Names a page or a file with its venue: those of several end on one desk. */
    Titled(text: string): string {
        return [this.place.name, text].filter(Boolean).join(' - ');
    }

    /** The rows of the data download, or null when they can't be had. */
    OnDownload(): CsvRows | null | Promise<CsvRows | null> {
        return null;
    }

    ngOnChanges(): void {
        void this.OnReload();
    }

    OnReload(): Promise<void> {
        return this._Load(() => this._loader.Load());
    }

    /** Opens a row's ticket as it is now; the row shows what is changed there. */
    OnTicketSelected(row: Ticket, sheet: UiSheet<Ticket>): Promise<void> {
        return this._dialogs.Do(async () => {
            const [ticket] = await this._Fetched(this._reports.TicketObjects([row.objid!]));
            if (!ticket) return;
            const changes = ticket.OnRefresh.subscribe(() => sheet.Update(ticket));
            await openTicket(this._overlays, ticket);
            changes.unsubscribe();
        });
    }

    /** The chooser sends a period that is not over every minute. */
    protected _OnPeriod(): void {
        void this.OnReload();
    }

    /** Loads anew what is under way. */
    protected _Restart(): Promise<void> {
        return this._Load(() => this._loader.Restart());
    }

    protected async _Fetched<T>(details: Promise<T>): Promise<T> {
        this._isFetching.set(true);
        return details.finally(() => this._isFetching.set(false));
    }

    /** What is chosen, as a text; null while nothing can be loaded. */
    protected get _choice(): string | null {
        const { Period } = this._reports;
        return Period && JSON.stringify([this.place.objid, Period]);
    }

    protected get _IsCurrent(): boolean {
        return this._loader.IsCurrent;
    }

    private async _Load(load: () => Promise<void>): Promise<void> {
        if (!this.active || !this.IsOnline) return;
        await load();
        this.Redraw();
    }

    protected abstract _load(): Promise<Data | null>;
    protected abstract _show(data: Data): void;
}
