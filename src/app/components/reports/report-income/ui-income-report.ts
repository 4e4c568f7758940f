/*
 * The screen of the income report: it loads the tickets of the chosen period, has a graph made of
 * them and passes that to one IncomeReport, which the screen, the paper and the brief all read.
 * The base class calls for loading and showing through _load and _show. Beside that, the code here
 * decides how a ticket reads in the sheet, where status and payment are worked out from its flags.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { isCalledOff, type TicketStatus } from '@wire/statuses';
import type { Ticket } from '../../../modules/model/ticket';
import { UiChart } from '../../common/ui-chart/ui-chart';
import { timeText } from '../../common/date-texts';
import { ReportScreen } from '../common/report-screen';
import { taxText } from '../common/taxes';
import { ticketColumns } from '../common/ticket-columns';
import { methodText, originText, statusText } from '../common/ticket-texts';
import { UiAmount } from '../../common/ui-amount/ui-amount';
import { UiPrintHost } from '../common/ui-print-host/ui-print-host';
import { UiReportState } from '../../common/ui-report-state/ui-report-state';
import type { SheetColumn } from '../common/ui-sheet/sheet-column';
import { UiSheet } from '../common/ui-sheet/ui-sheet';
import { UiTool } from '../common/ui-tool/ui-tool';
import { IncomeGraph, incomeGraph } from './income-graph';
import { IncomeReport } from './income-report';
import { UiIncomePrint } from './print-report/ui-income-print';

/** What was charged in a period, how it was paid, and every ticket behind it. */
@Component({
    selector: 'ui-income-report',
    imports: [UiAmount, UiChart, UiIncomePrint, UiPrintHost, UiReportState, UiSheet, UiTool],
    templateUrl: './ui-income-report.html',
    styleUrls: ['../common/report.css', './ui-income-report.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiIncomeReport extends ReportScreen<IncomeGraph> {
    /**
     * Runs while the screen is being constructed, before its inputs are set, so _columns must not
     * read the place outside the text functions.
     */
    protected readonly ColumnDefs = this._columns();
    protected readonly timeText = timeText;
    protected readonly taxText = taxText;
    private _report: IncomeReport | null = null;

    get Report(): IncomeReport {
        // Made at the first use, when the place input is there, and kept from then on with that
        // place.
        return (this._report ??= new IncomeReport(this._lang, this.place));
    }

    OnBriefPrint(): Promise<void> {
        const { place } = this;
        // Needs a graph: before the first _show there is no brief. It is taken before the dialog
        // loads, so a refresh in between does not alter it.
        const brief = this.Report.BriefTicket!;
        const load = () => import('./modal-brief/ui-brief-modal').then(file => file.UiBriefModal);
        return this._dialogs.Do(() => this._overlays.Ask(load, { place, brief }, { cssClass: 'ticket-modal' }));
    }

    /** What a ticket has come to: its flags may say more than its stored status. */
    GetTicketStatus(ticket: Ticket): TicketStatus | null {
        // Comes first, so a cancelled ticket reads as cancelled even if it was paid.
        if (isCalledOff(ticket.status)) return 'CC';
        if (ticket.IsPaid) return 'PD';
        if (ticket.IsToPay) return 'PP';
        return ticket.IsReady ? 'RD' : ticket.status;
    }

    GetTicketPayment(ticket: Ticket): string | null {
        // A cancelled ticket gives PENDING too, whatever method it was paid by.
        return ticket.IsPaid && !isCalledOff(ticket.status) ? ticket.payment : 'PENDING';
    }

    protected async _load(): Promise<IncomeGraph | null> {
        // Read before the wait, so the graph is laid out for the period of this call even if
        // another is chosen meanwhile.
        const period = this._reports.Period!;
        const tickets = await this._reports.LoadIncome(this.place);
        // A failed load stays null, but an empty list is truthy and becomes a graph without
        // tickets.
        return tickets && incomeGraph(period, tickets, this.place.TaxRate);
    }

    protected _show(graph: IncomeGraph): void {
        this.Report.OnRefresh(graph);
    }

    private _columns(): SheetColumn<Ticket>[] {
        const { orderno, invoice, created, payment, price } = ticketColumns(this, timeText);
        // The field also ends the key of the title, so a new column needs a text under that key.
        const column = (field: string, text: (ticket: Ticket) => string) => ({
            field,
            title: `@place_reports_ticket_field_${field}`,
            text,
        });
        return [
            orderno,
            // In a file, an accountant looks for the client here.
            { ...invoice, text: ticket => ticket.client ?? ticket.Client?.name ?? '' },
            created,
            column('source', ticket => originText(this, ticket)),
            column('status', ticket => statusText(this, this.GetTicketStatus(ticket))),
            { ...payment, text: ticket => methodText(this, this.GetTicketPayment(ticket)) },
            price,
        ];
    }
}
