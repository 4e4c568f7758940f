/*
 * Shows the data of a bar chart as a ranked list. Names come from the chart's labels and bars from
 * its first data set, each as a share of the first value.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import type { ChartConfiguration } from 'chart.js';
import { languageSupport } from '../../../../modules/common/language-support';

/** What came first: name, bar and figure, one below the other. */
@Component({
    selector: 'ui-ranking',
    template: `
        <ol>
            @for (row of rows(); track $index) {
                <li>
                    <span>{{ row.name }}</span>
                    <i [style.width.%]="row.part"></i>
                    <b>{{ row.figure }}</b>
                </li>
            } @empty {
                <li class="none">{{ tr('@place_reports_empty') }}</li>
            }
        </ol>
    `,
    styleUrl: './ui-ranking.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiRanking extends languageSupport {
    /** Bars, the longest first. */
    readonly chart = input.required<ChartConfiguration>();
    readonly figure = input<(value: number) => string>(String);

    /**
     * The first value is the measure for all bars, so the data must come sorted. With 200 first, a
     * value of 50 gets a bar of 25 percent. Negative values get no bar, and when the first value
     * is zero or less no row has one.
     */
    protected readonly rows = computed(() => {
        const { labels = [], datasets } = this.chart().data;
        const values = datasets[0].data as number[];
        return values.map((value, at) => ({
            name: labels[at] as string,
            part: values[0] > 0 ? Math.max(0, (100 * value) / values[0]) : 0,
            figure: this.figure()(value),
        }));
    });
}
