/*
 * Prepares the charts for one product: its income and its number of units along the columns of the
 * period, and a ring of the option combinations that were chosen. The constructor does all the
 * work at once from the list of units it is given, so the charts do not follow later changes to
 * that list.
 */
import type { ChartConfiguration } from 'chart.js';
import type { languageService } from '../../../../modules/common/language-service';
import { sumCents } from '../../../../modules/model/values/price-parts';
import type { TicketProduct } from '../../../../modules/model/ticket-product';
import type { PeriodRecord } from '../../../../modules/report-service';
import { Bar, barChart, palette } from '../../common/charts';
import { columnsBetween, spread } from '../../common/step-columns';
import type { GraphProduct } from '../products-report';

/**
 * The most slices that are shown by name; a collecting one may come on top.
 */
const SLICES = 10;

/** The names of a unit's options, in their order. */
export function RequestedOptions({ options }: TicketProduct): string {
    // A unit without options gives an empty text, which _optionChart relies on.
    return options.map(({ option }) => option?.name ?? '').join(', ');
}

/** How the sales of one product spread over the period, and over its options. */
export class ProductReport {
    readonly IncomeChart: ChartConfiguration;
    readonly AmountChart: ChartConfiguration;
    /** None when no unit has options. */
    readonly OptionChart: ChartConfiguration | null;

    constructor(
        private readonly _lang: Pick<languageService, 'tr'>,
        readonly TargetProduct: GraphProduct,
        readonly Period: PeriodRecord,
        readonly RequestedList: readonly TicketProduct[],
    ) {
        const columns = columnsBetween(Period.steps);
        // The units are grouped by when they were created, one group for each column in the same
        // order, so the same index fits both.
        const units = spread(columns, RequestedList, ({ created }) => created);
        const chart = (key: string, valueOf: (items: readonly TicketProduct[]) => number) =>
            barChart(
                _lang.tr(key),
                columns.map(({ label }, at) => ({ label, value: valueOf(units[at]) })),
            );
        this.IncomeChart = chart('@place_reports_products_income_legend', items =>
            sumCents(items, ({ charge }) => charge),
        );
        // Each entry of the list is one unit, so the length of a group is the amount sold.
        this.AmountChart = chart('@place_reports_products_amount_legend', ({ length }) => length);
        this.OptionChart = this._optionChart();
    }

    /** The option combinations, the most chosen first; the rare ones stand together. */
    private _slices(): Bar[] {
        const counts = new Map<string, number>();
        for (const item of this.RequestedList) {
            const label = RequestedOptions(item);
            // The same options in another order make another text, and so are counted apart.
            counts.set(label, (counts.get(label) ?? 0) + 1);
        }
        const slices = [...counts].map(([label, value]) => ({ label, value }));
        // Combinations chosen equally often keep the order in which they first appeared.
        slices.sort((one, other) => other.value - one.value);
        if (slices.length <= SLICES) return slices;
        // Of twelve combinations, ten keep their names, and the counts of the last two are added
        // up in an eleventh slice.
        const value = slices.slice(SLICES).reduce((sum, slice) => sum + slice.value, 0);
        return [...slices.slice(0, SLICES), { label: this._lang.tr('@place_reports_products_label_other'), value }];
    }

    private _optionChart(): ChartConfiguration | null {
        const slices = this._slices();
        // Also true for an empty list, so the share below is never divided by zero.
        if (slices.every(({ label }) => !label)) return null;
        // Three units of eight give 37.5. Each share is rounded by itself: three equal ones show
        // 33.3 and come to 99.9 together.
        const share = (value: number) => ((100 * value) / this.RequestedList.length).toFixed(1);
        return {
            type: 'doughnut',
            options: { maintainAspectRatio: false, plugins: { legend: { position: 'right' } } },
            data: {
                labels: slices.map(({ label, value }) => `(${share(value)}%) ${label}`),
                datasets: [
                    {
                        label: this._lang.tr('@place_reports_products_option_legend'),
                        data: slices.map(({ value }) => value),
                        backgroundColor: palette(slices.length),
                    },
                ],
            },
        };
    }
}
