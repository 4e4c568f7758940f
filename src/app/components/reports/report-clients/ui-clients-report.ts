/*
 * Loads the tickets created in a period, swaps those paid by clients for their complete versions,
 * and groups them by client for the ranking, chart, print view and download. _load gives null when
 * the tickets cannot be had; otherwise its result goes to _show, which sets the clients and the
 * chart that the rest reads. Complete tickets are kept between loads, so a reload asks only for
 * new or changed ones. Which clients are open is kept apart from the loaded data, by key.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import type { ChartConfiguration } from 'chart.js';
import type { Ticket } from '../../../modules/model/ticket';
import { UiAmount } from '../../common/ui-amount/ui-amount';
import { IonIcon } from '../../common/icons';
import { UiChart } from '../../common/ui-chart/ui-chart';
import { rankingChart } from '../common/charts';
import type { CsvRows } from '../common/csv-text';
import { momentText } from '../../common/date-texts';
import { ReportScreen } from '../common/report-screen';
import { ticketColumns } from '../common/ticket-columns';
import { UiPrintHost } from '../common/ui-print-host/ui-print-host';
import { UiRanking } from '../common/ui-ranking/ui-ranking';
import { UiReportState } from '../../common/ui-report-state/ui-report-state';
import { SheetColumn, sheetTexts } from '../common/ui-sheet/sheet-column';
import { UiSheet } from '../common/ui-sheet/ui-sheet';
import { UiTool } from '../common/ui-tool/ui-tool';
import { ClientReport, clientReports } from './client-report';
import { UiClientsPrint } from './print-report/ui-clients-print';

/**
 * Limits the bars of the chart only; the list of clients and the download hold them all.
 */
const TOP = 30;

/** What the clients to whom the venue writes invoices have paid in a period. */
@Component({
    selector: 'ui-clients-report',
    imports: [IonIcon, UiAmount, UiChart, UiClientsPrint, UiPrintHost, UiRanking, UiReportState, UiSheet, UiTool],
    templateUrl: './ui-clients-report.html',
    styleUrls: ['../common/report.css', './ui-clients-report.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiClientsReport extends ReportScreen<readonly ClientReport[]> {
    /** The one with the highest income first. */
    Clients: readonly ClientReport[] = [];
    ClientsChart: ChartConfiguration | null = null;

    /**
     * One set of definitions serves the sheet, the download and the print view, and each picks its
     * own columns and order from it.
     */
    readonly Columns = ticketColumns(this, momentText);
    private readonly _opened = new Set<string>();
    /** Complete tickets, by the state in which they were fetched. */
    private _complete = new Map<string, Ticket>();

    /**
     * The number of bars in the chart: 12 clients give 12, and 45 give 30.
     */
    get Top(): number {
        return Math.min(TOP, this.Clients.length);
    }

    /** The marks of the tax services only where the venue sends its tickets to them. */
    get ColumnDefs(): readonly SheetColumn<Ticket>[] {
        const { orderno, sii, bai, ticktno, paidon, payment, price } = this.Columns;
        const { SendSIIEnabled, SendBAIEnabled } = this.place;
        const services = [...(SendSIIEnabled ? [sii] : []), ...(SendBAIEnabled ? [bai] : [])];
        return [orderno, ...services, ticktno, paidon, payment, price];
    }

    IsVisible({ Key }: ClientReport): boolean {
        return this._opened.has(Key);
    }

    /**
     * delete tells whether the key was there, so one call closes an open client and opens a closed
     * one. The key is made of tax number and name, so a client stays open through a reload or a
     * corrected address.
     */
    OnVisible({ Key }: ClientReport): void {
        if (!this._opened.delete(Key)) this._opened.add(Key);
    }

    /**
     * Works on the clients that are shown and loads nothing, so it gives no rows before the first
     * load. Each client gets two heading rows, its tickets and an empty row as a divider. Both tax
     * columns are included whatever the venue's settings.
     */
    override OnDownload(): CsvRows {
        const { orderno, ticktno, bai, sii, paidon, payment, price } = this.Columns;
        const columns = [orderno, ticktno, bai, sii, paidon, payment, price];
        return this.Clients.flatMap(({ Business, Income, Tickets }) => [
            [Business.name, this.tr('@place_reports_client_csv_income', [Income, this.tr('@currency')])],
            [Business.taxid, Business.address],
            ...sheetTexts(columns, Tickets, key => this.tr(key)),
            [],
        ]);
    }

    /**
     * Needs a period to be set. Null from either step is passed on as null, so that a failed load
     * is not taken for a period without clients.
     */
    protected async _load(): Promise<readonly ClientReport[] | null> {
        const { ini, end, steps } = this._reports.Period!;
        const listed = await this._reports.LoadCreatedTickets(this.place, ini, end);
        const tickets = listed && (await this._completed(listed));
        return tickets && clientReports(this._lang, tickets, steps);
    }

    protected _show(clients: readonly ClientReport[]): void {
        // The clients come sorted by income, so the first ones are those with the highest.
        const bars = clients
            .slice(0, TOP)
            .map(({ Business, Income }) => ({ label: Business.name ?? '', value: Income }));
        this.Clients = clients;
        this.ClientsChart = rankingChart(this.tr('@place_reports_clients_income_per_client_legend'), bars);
    }

    /** The tickets of clients with all that is on them. Only those that have changed are fetched again. */
    private async _completed(listed: readonly Ticket[]): Promise<readonly Ticket[] | null> {
        // What an account owes has no invoice yet, but a client.
        const theirs = listed.filter(
            ({ IsValid, IsPaid, client, account }) => IsValid && IsPaid && (client || account?.client),
        );
        // A ticket 7 updated at 1000 ms gives '7 1000', and a later update gives another key,
        // which is not found and so leads to a new fetch. Without an update time the key is '7
        // undefined' and stays the same.
        const stateOf = ({ objid, updated }: Ticket) => `${objid} ${updated?.getTime()}`;
        const missing = theirs.filter(ticket => !this._complete.has(stateOf(ticket)));
        const fetched = await this._reports.TicketObjects(missing.map(({ objid }) => objid!));
        // No answer to a real request counts as a failure and leaves the kept tickets as they
        // were. When nothing was missing, an empty answer is what is expected.
        if (missing.length && !fetched.length) return null;
        const found = new Map(fetched.map(ticket => [ticket.objid, ticket]));
        const complete = theirs.map(ticket => {
            const state = stateOf(ticket);
            // Fetched tickets are matched by objid alone but kept under the state of the listed
            // one, which is what the next load will look up.
            return [state, this._complete.get(state) ?? found.get(ticket.objid)] as const;
        });
        // Built anew from this list, so tickets outside the period are dropped and memory does not
        // grow with each period. One that was asked for but did not come is left out of the result
        // too, and counts as missing next time.
        this._complete = new Map(complete.filter((entry): entry is [string, Ticket] => !!entry[1]));
        return [...this._complete.values()];
    }
}
