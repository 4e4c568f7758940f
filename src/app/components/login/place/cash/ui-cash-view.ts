/*
 * Shows what the till took since its last closing, lets cash be moved by hand, and closes the
 * till. Figures and closings are reckoned on first use and cached until a refresh drops them,
 * which events of the place, its tickets or the sync bring about. Once the sync is complete, a
 * refresh also reads the older tickets that the device lacks and reckons again. A new closing is
 * held in a list of printouts until the server has stored it; only then is it reported and
 * printed.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject, signal } from '@angular/core';
import { Subject, filter, merge, take } from 'rxjs';
import { alertService } from '../../../../modules/common/alert-service';
import { languageSupport } from '../../../../modules/common/language-support';
import { toastService } from '../../../../modules/common/toast-service';
import { TillTickets } from '../../../../modules/jobs/till-tickets';
import { taxReports } from '../../../../modules/jobs/tax-reports';
import type { Audit } from '../../../../modules/model/audit';
import { CashCounter } from '../../../../modules/model/till/cash-counter';
import type { CashChange } from '../../../../modules/model/cash-change';
import type { Place } from '../../../../modules/model/place';
import { type Takings, closeTill, closingsOf, openChanges, takingsOf } from '../../../../modules/model/till/till';
import { printService } from '../../../../modules/print-service';
import { syncService } from '../../../../modules/sync-service';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { closePanel } from '../../../common/close-panel';
import { timeText } from '../../../common/date-texts';
import { movedMoney } from '../../../common/money-texts';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiMore } from '../../../common/ui-more/ui-more';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';
import { UiAuditPrint } from '../../../model/audit/ui-print/ui-audit-print';
import { UiAuditThumbnal } from '../../../model/audit/ui-thumb/ui-audit-thumb';
import { UiCashInflow } from './ui-cash-inflow';

/**
 * How many closings show at first, and how many each ShowMore adds: 20, 40, 60.
 */
const CARDS = 20;

/** A closing that waits for the server before its report prints. */
interface Printout {
    readonly closing: Audit;
    /**
     * Fires once, when the report is to be printed.
     */
    readonly print: Subject<void>;
}

/** The till: what it took since it was last closed, and its closings. */
@Component({
    selector: 'ui-cash-view',
    imports: [IonIcon, UiAmount, UiAuditPrint, UiAuditThumbnal, UiCashInflow, UiMore, UiPanelBar],
    templateUrl: './ui-cash-view.html',
    styleUrl: './ui-cash-view.css',
    providers: [TillTickets],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCashView extends languageSupport {
    @Input({ required: true }) place!: Place;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    private readonly _alert = inject(alertService);
    private readonly _print = inject(printService);
    private readonly _sync = inject(syncService);
    private readonly _taxes = inject(taxReports);
    private readonly _tickets = inject(TillTickets);
    private readonly _toast = inject(toastService);

    readonly InflowMode = signal(false);
    /**
     * Made once for the view, so it outlives each opening of the cash form.
     */
    protected readonly counter = new CashCounter();
    protected readonly printouts = signal<readonly Printout[]>([]);
    protected readonly shown = signal(CARDS);
    /** The closing is being asked for, or made. */
    protected readonly isClosing = signal(false);
    /** Tickets that this device no longer holds are on their way. */
    private readonly _isReading = signal(false);
    /**
     * Null means not reckoned since the last refresh. Whatever changes the figures must reset it,
     * or the getter goes on giving the old ones.
     */
    private _report: Takings | null = null;
    private _audits: readonly Audit[] | null = null;

    constructor() {
        super();
        this.Follow(this.view.OnTheme);
        // The place is asked for through a function because inputs aren't set yet while the
        // constructor runs.
        this.FollowHeld(
            () => this.place,
            place => merge(place.OnTargetRefresh('TILL'), place.OnTargetRefresh('TICKET'), this.view.OnOnline),
            () => this._refresh(),
        );
        // The progress decides both what IsLoading says and when _refresh may start to read.
        this.Follow(this._sync.OnRefreshPercent, () => this._refresh());
    }

    /** Only a terminal of the till shows what is in it. */
    protected get IsLoading(): boolean {
        return !this._sync.IsStageReady || !this.place.IsPOSDevice || this._percent < 1 || this._isReading();
    }

    protected get Loaded(): number {
        // The share of 0 to 1 as a whole percentage: 0.375 gives 38.
        return Math.round(this._percent * 100);
    }

    private get _percent(): number {
        return this._sync.LoadPercent.pst;
    }

    get Report(): Takings {
        // Puts the older tickets that were read together with those of the place; without them a
        // long period would come out too low.
        return (this._report ??= takingsOf(this.place, this._tickets.Of(this.place)));
    }

    /** The closings that the server has. */
    get Audits(): readonly Audit[] {
        return (this._audits ??= closingsOf(this.place).filter(({ IsValid }) => IsValid));
    }

    protected get IsIncomplete(): boolean {
        return this._tickets.HasFailed;
    }

    protected OnRetry(): void {
        this._refresh();
    }

    get CashChanges(): readonly CashChange[] {
        return openChanges(this.place);
    }

    protected readonly time = timeText;

    protected moved({ amount }: CashChange): string {
        return movedMoney(amount) + this.tr('@currency');
    }

    protected readonly abs = Math.abs;

    protected ShowMore(): void {
        this.shown.update(count => count + CARDS);
    }

    OnClose(): void {
        closePanel(this, this.view, this.onPanel);
    }

    /** The drawer opens before anything is counted. */
    OnCashInOut(): void {
        // The form opens even if there is no printer to open the drawer: cash can still be booked,
        // and a toast tells of the missing printer.
        this.InflowMode.set(true);
        const printer = this.place.printsvc?.MainPrinter;
        if (printer) void this._print.OpenDrawer('tab-cash', this.place, printer);
        else this._toast.ShowAlert('danger', this.tr('@no_printer_error'));
    }

    protected OnInflowDone(): void {
        this.InflowMode.set(false);
        // The form may have booked a movement, which changes the cash that is in the till.
        this._refresh();
    }

    async OnCloseTill(): Promise<void> {
        // Set before the question, not just before the commit, and taken back in the finally
        // block, also when the answer is no or the commit throws.
        this.isClosing.set(true);
        try {
            const title = this.tr('@place_reports_cash_audit_confirm');
            const message = this.tr('@place_reports_cash_audit_message', [timeText(new Date())]);
            // Read before the closing is made, as closing starts a new period and the overdue time
            // would be gone.
            const { overdue } = this.Report;
            const warning = overdue ? this.tr('@place_cash_overdue', [timeText(overdue)]) : '';
            if (await this._alert.Ask(title, message, warning)) await this._CommitAudit();
        } finally {
            this.isClosing.set(false);
        }
    }

    private async _CommitAudit(): Promise<void> {
        const closing = closeTill(this.place);
        // Before the commit: the server's answer may come with it.
        this._hold(closing);
        // The figures start again from zero at once, without waiting for the server.
        this._refresh();
        await this.place.DoCommit(true);
    }

    /** Its report prints as soon as the server has the closing; what the tax office says of it takes its own time. */
    private _hold(closing: Audit): void {
        const printout = { closing, print: new Subject<void>() };
        this.printouts.update(printouts => [...printouts, printout]);
        // The closing may refresh before the server has it, and such events are passed over.
        // Taking just one keeps later refreshes from printing and reporting it again.
        const stored = closing.OnRefresh.pipe(
            filter(() => closing.IsLoaded),
            take(1),
        );
        this.Follow(stored, () => {
            // Not awaited, so a slow or failing report doesn't hold up the printing.
            if (this.place.SendSIIEnabled) void this._taxes.Send(closing, 'SII');
            // Leaves time for the report to be drawn with the server's totals before it goes to
            // paper.
            this.Later(0, () => {
                if (this.place.printsvc?.MainPrinter) printout.print.next();
                // Dropped only after the signal, since the report is drawn from this list; without
                // a printer it is dropped as well, or it would stay for good.
                this.printouts.update(printouts => printouts.filter(other => other !== printout));
            });
        });
    }

    private _refresh(): void {
        this._report = this._audits = null;
        // Waits for the full sync: before that, tickets still on their way would be taken for
        // missing ones.
        if (this._sync.IsStageReady && this.place.IsPOSDevice && this._percent === 1) void this._read();
    }

    private async _read(): Promise<void> {
        // Started but not yet awaited, so that the loading state can be looked at while the
        // reading runs.
        const isAsking = this._tickets.Load(this.place);
        // Another try hides nothing.
        this._isReading.set(this._tickets.IsLoading && !this._tickets.HasFailed);
        await isAsking;
        // Looked at again and not simply set to false, as another reading may have begun in the
        // meantime.
        this._isReading.set(this._tickets.IsLoading && !this._tickets.HasFailed);
        // The report may have been reckoned and cached during the wait, without the tickets that
        // have now come.
        this._report = null;
        this.Redraw();
    }
}
