/*
 * Turns the graph of a period's income into what can be shown of it: stacked bars of the sums,
 * lines of the amounts, a ring of the payment methods, and a short record for the receipt printer.
 * OnRefresh is the one way in: it keeps the graph and builds the charts from it, and the getters
 * read what it left. Before its first call BriefTicket gives null and TicketList an empty list.
 * The ring and the brief both rest on the sums of _methods, which stay unrounded until they are
 * handed out.
 */
import type { Issuer } from '@wire/issuer';
import type { ChartConfiguration } from 'chart.js';
import type { languageService } from '../../../modules/common/language-service';
import type { Place } from '../../../modules/model/place';
import { toCents } from '../../../modules/model/values/price-parts';
import type { Ticket } from '../../../modules/model/ticket';
import { BLUE, PALE, chartOptions, slicesOf } from '../common/charts';
import type { Taxes } from '../common/taxes';
import type { IncomeGraph } from './income-graph';

/** The theme's on the screen, the ones behind them on paper. */
const COLOURS: Readonly<Record<string, string>> = {
    PAYCASH: 'var(--zb-green, rgba(47, 223, 117, 0.8))',
    PAYCARD: 'var(--zb-amber, rgba(255, 213, 52, 0.8))',
    PAYPAL: 'var(--zb-blue, rgba(66, 140, 255, 0.8))',
    PAYACCOUNT: 'var(--zb-edge, rgba(112, 68, 255, 0.8))',
    UNKNOWN: 'var(--zb-red, rgba(255, 73, 97, 0.8))',
};

/**
 * The income of the brief adds up these keys and no others, so a key added to COLOURS is counted
 * there as well as coloured.
 */
const METHODS = Object.keys(COLOURS);

/** The takings of a period in short, for the receipt printer. */
export interface BriefTicket extends Taxes {
    /**
     * Asked of the venue for the end of the period, not for its start or for today.
     */
    readonly place: Issuer;
    readonly ini: Date;
    readonly end: Date;
    readonly cash: number;
    readonly card: number;
    readonly paypal: number;
    readonly account: number;
    /**
     * What stands under the key UNKNOWN; it is part of income as well.
     */
    readonly topay: number;
    readonly income: number;
}

/** What the income report shows, on the screen, on paper and in its brief. */
export class IncomeReport {
    graph: IncomeGraph | null = null;
    IncomesChart: ChartConfiguration | null = null;
    /** None when nothing was sold. */
    PaymentChart: ChartConfiguration | null = null;
    TicketsChart: ChartConfiguration | null = null;

    constructor(
        private readonly _lang: Pick<languageService, 'tr'>,
        private readonly _place: Place,
    ) {}

    get PaymentData(): ChartConfiguration['data'] | null {
        return this.PaymentChart?.data ?? null;
    }

    /** The sums of the payment chart. */
    get Methods() {
        return slicesOf(this.PaymentChart);
    }

    /** The newest first. */
    get TicketList(): readonly Ticket[] {
        // The order is that of the graph; nothing is sorted here.
        return this.graph?.tickets ?? [];
    }

    /**
     * Built anew at each call, so a brief that was handed out keeps its figures when the report is
     * refreshed.
     */
    get BriefTicket(): BriefTicket | null {
        if (!this.graph) return null;
        const { ini, end, base, taxes, rate, parts } = this.graph;
        const sums = this._methods();
        // A method that nobody used has no entry in the map and comes out as 0.
        const sumOf = (method: string) => toCents(sums.get(method) ?? 0);
        // Adds the raw sums and rounds once at the end: 29.70 + 154.00 + 8.80 gives 192.50.
        const income = toCents(METHODS.reduce((sum, method) => sum + (sums.get(method) ?? 0), 0));
        return {
            place: this._place.IssuerOn(end),
            ini,
            end,
            income,
            base,
            taxes,
            rate,
            parts,
            cash: sumOf('PAYCASH'),
            card: sumOf('PAYCARD'),
            paypal: sumOf('PAYPAL'),
            account: sumOf('PAYACCOUNT'),
            topay: sumOf('UNKNOWN'),
        };
    }

    OnRefresh(graph: IncomeGraph): void {
        // Must come first: _paymentChart is given no graph but reads this field through _methods,
        // and would otherwise draw the sums of the graph before.
        this.graph = graph;
        this.IncomesChart = this._incomesChart(graph);
        this.PaymentChart = graph.amount ? this._paymentChart() : null;
        this.TicketsChart = this._ticketsChart(graph);
    }

    /** What was charged by each method, in the order in which the methods first appear. */
    private _methods(): Map<string, number> {
        const sums = new Map<string, number>();
        // The same method may turn up in many columns, so each sum is added to what is there
        // already. Without a graph the map stays empty.
        for (const { methods } of this.graph?.columns ?? [])
            for (const [method, income] of methods) sums.set(method, (sums.get(method) ?? 0) + income);
        return sums;
    }

    private _incomesChart({ columns }: IncomeGraph): ChartConfiguration {
        // The parameter sum picks the side of the column that is read. Rounding keeps the unit of
        // the price: a column of 24.20 and 121.00 is drawn as 145.2.
        const series = (key: string, sum: 'paid' | 'open', look: object) => ({
            label: this._lang.tr(key),
            data: columns.map(column => toCents(column[sum].income)),
            ...look,
        });
        return {
            type: 'bar',
            options: chartOptions({ stacked: true }),
            data: {
                labels: columns.map(({ label }) => label),
                datasets: [
                    series('@place_reports_income_paid_legend', 'paid', BLUE),
                    series('@place_reports_income_open_legend', 'open', PALE),
                ],
            },
        };
    }

    private _ticketsChart({ columns }: IncomeGraph): ChartConfiguration {
        // Plots the amount of each column, not its income, and so does without toCents.
        const series = (key: string, sum: 'paid' | 'open', borderColor: string) => ({
            label: this._lang.tr(key),
            data: columns.map(column => column[sum].amount),
            borderColor,
            backgroundColor: 'rgba(0, 0, 0, 0)',
            borderWidth: 2,
            pointRadius: 0,
            pointHitRadius: 12,
            // Rounded, but never below nothing.
            tension: 0.5,
            cubicInterpolationMode: 'monotone' as const,
        });
        return {
            type: 'line',
            options: chartOptions({ legend: true }),
            data: {
                labels: columns.map(({ label }) => label),
                datasets: [
                    series('@place_reports_amount_paid_legend', 'paid', 'var(--zb-blue, rgb(66, 140, 255))'),
                    series('@place_reports_amount_open_legend', 'open', 'var(--zb-edge, rgb(152, 154, 162))'),
                ],
            },
        };
    }

    private _paymentChart(): ChartConfiguration {
        // Spread into a list once, so that labels, data and colours below go by the same index.
        const methods = [...this._methods()];
        // A method that sums to 0 does not count as a slice for the border: 29.70 and 0 give a
        // width of 0, 29.70 and 8.80 a width of 2.
        return {
            type: 'doughnut',
            options: { maintainAspectRatio: false, plugins: { legend: { display: false } } },
            data: {
                labels: methods.map(([method]) => this._lang.tr(`@place_reports_ticket_payment_${method}`)),
                datasets: [
                    {
                        data: methods.map(([, income]) => toCents(income)),
                        backgroundColor: methods.map(([method]) => COLOURS[method] ?? COLOURS['UNKNOWN']),
                        borderAlign: 'inner',
                        // A ring of one slice has no seam.
                        borderWidth: methods.filter(([, income]) => income).length > 1 ? 2 : 0,
                    },
                ],
            },
        };
    }
}
