/*
 * Draws a Chart.js configuration onto a canvas and keeps it current as new configurations come in.
 * The drawing code loads after the first render, so configurations can come from the data input or
 * the update stream before anything can be drawn; the latest one from the stream waits until then.
 * First drawing and later changes both go through _try, which logs failures and, in print mode,
 * turns the canvas into a PNG. The configuration last drawn with success feeds the spoken table
 * and is drawn again when the theme changes.
 */
import {
    ChangeDetectionStrategy,
    Component,
    DestroyRef,
    ElementRef,
    EventEmitter,
    Input,
    OnChanges,
    OnDestroy,
    OnInit,
    Output,
    SimpleChanges,
    ViewChild,
    afterNextRender,
    booleanAttribute,
    inject,
    signal,
} from '@angular/core';
import type { Chart, ChartConfiguration } from 'chart.js';
import { Observable, Subscription } from 'rxjs';
import { insist } from '../../../modules/common/insist';
import { platformService } from '../../../modules/common/platform-service';

/**
 * A type alone: it vanishes when compiled, so the drawing code still loads only through the
 * import() in _start.
 */
type Platform = typeof import('./chart-platform');

/**
 * One chart on the screen, with its figures as a table for those who can't see it; or as a picture where it shall be
 * printed: a canvas would arrive blank on paper.
 */
@Component({
    selector: 'ui-chart',
    template: `
        @if (print && DataUrl) {
            <img data-id="chart-image" alt="" [src]="DataUrl" />
        }
        <div aria-hidden="true" [class.unseen]="print" [class.light]="print">
            <canvas #canvas [attr.data-id]="print ? 'chart-print' : 'chart-screen'"></canvas>
        </div>
        @if (!print && _shown(); as shown) {
            <section class="zb-spoken">
                <table>
                    <caption [textContent]="name"></caption>
                    @if (shown.data.datasets.length > 1) {
                        <tr>
                            <td></td>
                            @for (series of shown.data.datasets; track $index) {
                                <th scope="col">{{ series.label }}</th>
                            }
                        </tr>
                    }
                    @for (row of rows(shown); track $index) {
                        <tr>
                            <th scope="row">{{ row.label }}</th>
                            @for (value of row.values; track $index) {
                                <td>{{ figure(value) }}</td>
                            }
                        </tr>
                    }
                </table>
            </section>
        }
    `,
    styleUrl: './ui-chart.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiChart implements OnInit, OnChanges, OnDestroy {
    @Input() data: ChartConfiguration | null = null;
    /** What the chart is about, and how its figures are written. */
    @Input() name = '';
    /**
     * Writes the numbers in the chart and in the table's cells alike, so that both say the same.
     */
    @Input() figure: (value: number) => string = String;
    @Input({ transform: booleanAttribute }) print = false;
    /**
     * Subscribed to once, in ngOnInit; another observable bound later is not followed.
     */
    @Input() update: Observable<ChartConfiguration> | null = null;

    /**
     * Fires in print mode only, after the picture has been taken.
     */
    @Output() readonly ready = new EventEmitter<void>();

    @ViewChild('canvas', { static: true }) private readonly _canvas!: ElementRef<HTMLCanvasElement>;
    private readonly _picture = signal<string | null>(null);
    /**
     * Set after a drawing has succeeded, so a configuration that throws leaves the former table in
     * place.
     */
    protected readonly _shown = signal<ChartConfiguration | null>(null);
    private _platform: Platform | null = null;
    private _chart: Chart | null = null;
    /** What arrived before there was a chart to change. */
    private _waiting: ChartConfiguration | null = null;
    private _followed: Subscription | undefined;
    private _announcing?: ReturnType<typeof setTimeout>;
    /**
     * The import in _start can finish after the component is gone; _draw checks this so that no
     * chart is made that nobody would destroy.
     */
    private _ended = false;

    constructor() {
        afterNextRender(() => void this._start());
        const themes = inject(platformService).OnThemeChanged.subscribe(() => this._recolour());
        inject(DestroyRef).onDestroy(() => themes.unsubscribe());
    }

    get DataUrl(): string | null {
        return this._picture();
    }

    /** Without the hours and days on which there was nothing. */
    protected rows({ data: { labels = [], datasets } }: ChartConfiguration) {
        // A row is dropped when its values are all zero or missing. With the labels 9 and 10 and
        // the series [0, 3] and [0, 0], only 10 stays, with 3 and 0.
        const rows = labels.map((label, at) => ({ label, values: datasets.map(({ data }) => data[at] as number) }));
        return rows.filter(({ values }) => values.some(Boolean));
    }

    ngOnInit(): void {
        this._followed = this.update?.subscribe(configuration => this._update(configuration));
    }

    ngOnChanges({ data }: SimpleChanges): void {
        // A chart on the screen is changed, not made anew. When data becomes null the chart stays
        // as it is, since _draw does nothing once there is one.
        if (data && this.data && this._chart) this._update(this.data);
        else this._draw();
    }

    ngOnDestroy(): void {
        this._ended = true;
        this._followed?.unsubscribe();
        clearTimeout(this._announcing);
        this._chart?.destroy();
    }

    private async _start(): Promise<void> {
        this._platform = await insist(() => import('./chart-platform'));
        this._draw();
    }

    private _draw(): void {
        const configuration = this.data ?? this._waiting;
        // Called whenever one of the conditions may have come true; it draws at the first call at
        // which all of them hold.
        if (!this._platform || !configuration || this._chart || this._ended) return;
        const waiting = this._waiting;
        this._waiting = null;
        this._try(platform => {
            const drawn = this.print ? platform.forPaper(configuration) : configuration;
            this._chart = platform.drawChart(this._canvas.nativeElement, drawn, this.figure);
            this._shown.set(configuration);
        });
        // With A in data and B waiting, A is drawn first and then changed to B, so B is what
        // stays. When B came alone it was drawn above and needs no second pass.
        if (this._chart && waiting && waiting !== configuration) this._update(waiting);
    }

    private _update(configuration: ChartConfiguration): void {
        const chart = this._chart;
        if (!chart) {
            this._waiting = configuration;
            this._draw();
            return;
        }
        this._try(platform => {
            platform.updateChart(chart, this.print ? platform.forPaper(configuration) : configuration);
            // The table keeps the configuration as it came, not the variant for paper.
            this._shown.set(configuration);
        });
    }

    /** Paper keeps its colours. */
    private _recolour(): void {
        const shown = this._shown();
        if (this._chart && shown && !this.print) this._platform?.updateChart(this._chart, shown, 'none');
    }

    private _try(draw: (platform: Platform) => void): void {
        try {
            // The platform is there by now: _draw checks it, and a chart to update can exist only
            // after it has loaded.
            draw(this._platform!);
            if (this.print) this._photograph();
        } catch (error) {
            console.error('[CHART] exception!', error);
        }
    }

    private _photograph(): void {
        this._picture.set(this._canvas.nativeElement.toDataURL('image/png'));
        // Drawing A and then B in one go restarts the timer, so ready is emitted once, for the
        // last picture, and not before the running code has finished.
        clearTimeout(this._announcing);
        this._announcing = setTimeout(() => this.ready.emit());
    }
}
