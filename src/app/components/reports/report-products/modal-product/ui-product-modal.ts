/*
 * Shows the sales of one product in a dialog, with charts, a list of units that grows by steps,
 * and printing. ngOnInit turns the inputs and the period held by reportService into one
 * ProductReport, from which the charts are read. The list is cut from request by a length kept in
 * a signal, whereas the report receives the units uncut. PrintReport takes its page from the print
 * host in the view, so the view has to be rendered first.
 */
import { ChangeDetectionStrategy, Component, Input, OnInit, inject, signal, viewChild } from '@angular/core';
import type { ChartConfiguration } from 'chart.js';
import { DialogScreen } from '../../../../modules/common/dialog-screen';
import type { TicketProduct } from '../../../../modules/model/ticket-product';
import { printService } from '../../../../modules/print-service';
import { reportService } from '../../../../modules/report-service';
import { IonIcon } from '../../../common/icons';
import { UiChart } from '../../../common/ui-chart/ui-chart';
import { UiTitleBar } from '../../../common/ui-title-bar/ui-title-bar';
import { UiVisibleComponent } from '../../../common/ui-visible/ui-visible-component';
import { timeText } from '../../../common/date-texts';
import { moneyText } from '../../../common/money-texts';
import { slicesOf } from '../../common/charts';
import { UiPrintHost } from '../../common/ui-print-host/ui-print-host';
import { UiProductPrint } from '../print-product/ui-product-print';
import type { GraphProduct } from '../products-report';
import { ProductReport, RequestedOptions } from './product-report';

type ChartName = 'income' | 'amount' | 'option';

interface ProductChart {
    readonly name: ChartName;
    readonly data: ChartConfiguration;
    /** What its colours mean, where that stands beside it. */
    readonly slices?: ReturnType<typeof slicesOf>;
}

/** A canvas cuts long names. */
const withoutLegend = (chart: ChartConfiguration): ChartConfiguration => ({
    ...chart,
    options: { ...chart.options, plugins: { legend: { display: false } } },
});

const FIRST = 10;
const STEP = 50;

/** How one product was sold over the period, down to every single unit. */
@Component({
    selector: 'modal-product',
    imports: [IonIcon, UiChart, UiPrintHost, UiProductPrint, UiTitleBar, UiVisibleComponent],
    templateUrl: './ui-product-modal.html',
    styleUrl: './ui-product-modal.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductModal extends DialogScreen implements OnInit {
    @Input({ required: true }) product!: GraphProduct;
    /** The units that were sold. */
    @Input({ required: true }) request!: readonly TicketProduct[];

    private readonly _reports = inject(reportService);
    private readonly _print = inject(printService);
    /**
     * The query is required, so reading it before the view holds a print host throws.
     */
    private readonly _printed = viewChild.required(UiPrintHost);

    protected Report!: ProductReport;
    protected readonly Chart = signal<ChartName>('income');
    protected readonly _length = signal(FIRST);
    protected readonly timeText = timeText;
    protected readonly RequestedOptions = RequestedOptions;
    protected readonly count = String;
    /**
     * An arrow function keeps its this, so it can be handed on as a plain value, like count and
     * timeText.
     */
    protected readonly money = (amount: number) => moneyText(amount) + this.tr('@currency');

    ngOnInit(): void {
        // Inputs are not set yet in a constructor, so the report is built here. The period must be
        // set by then, and a later change of period or inputs does not rebuild the report.
        this.Report = new ProductReport(this._lang, this.product, this._reports.Period!, this.request);
    }

    /** The units shown so far: thousands would keep the dialog from opening. */
    get RequestedView(): readonly TicketProduct[] {
        // With 10 units at first and 50 more for each step, 75 units show as 10, then 60, then 75.
        // slice stops at the end of the array, so a length beyond it does no harm.
        return this.request.slice(0, this._length());
    }

    /**
     * Each read wraps the report's charts in new objects. Without an OptionChart there are two
     * entries; with one, its legend is hidden and its slices come along instead.
     */
    get Charts(): readonly ProductChart[] {
        const { IncomeChart, AmountChart, OptionChart } = this.Report;
        return [
            { name: 'income', data: IncomeChart },
            { name: 'amount', data: AmountChart },
            ...(OptionChart
                ? [{ name: 'option' as const, data: withoutLegend(OptionChart), slices: slicesOf(OptionChart) }]
                : []),
        ];
    }

    /** The end of the list has come into view. */
    OnScroll(): void {
        this._length.update(length => length + STEP);
    }

    /**
     * If making the page fails, the promise rejects before anything reaches the print service.
     */
    async PrintReport(): Promise<void> {
        const page = await this._printed().Print();
        const title = this.tr('@place_reports_product_title', [this.product.name]);
        await this._print.PrintReport(title, page, 'assets/styles/report-product.css');
    }
}
