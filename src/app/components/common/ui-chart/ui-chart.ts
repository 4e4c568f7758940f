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

type Platform = typeof import('./chart-platform');

/** A copy, as fine as paper: the chart on the screen may be drawn from the same record. */
function forPaper({ data, options, ...rest }: ChartConfiguration): ChartConfiguration {
    return { ...rest, data: structuredClone(data), options: { ...options, animation: false, devicePixelRatio: 2 } };
}

/** One chart on the screen, or as a picture where it shall be printed: a canvas would arrive blank on paper. */
@Component({
    selector: 'ui-chart',
    template: `
        @if (print && DataUrl) {
            <img data-id="chart-image" alt="" [src]="DataUrl" />
        }
        <div [class.unseen]="print" [class.light]="print">
            <canvas #canvas [attr.data-id]="print ? 'chart-print' : 'chart-screen'"></canvas>
        </div>
    `,
    styleUrl: './ui-chart.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiChart implements OnInit, OnChanges, OnDestroy {
    @Input() data: ChartConfiguration | null = null;
    @Input({ transform: booleanAttribute }) print = false;
    @Input() update: Observable<ChartConfiguration> | null = null;

    @Output() readonly ready = new EventEmitter<void>();

    @ViewChild('canvas', { static: true }) private readonly _canvas!: ElementRef<HTMLCanvasElement>;
    private readonly _picture = signal<string | null>(null);
    private _platform: Platform | null = null;
    private _chart: Chart | null = null;
    /** What arrived before there was a chart to change. */
    private _waiting: ChartConfiguration | null = null;
    private _followed: Subscription | undefined;
    private _announcing?: ReturnType<typeof setTimeout>;
    private _ended = false;

    constructor() {
        afterNextRender(() => void this._start());
        const themes = inject(platformService).OnThemeChanged.subscribe(() => this._recolour());
        inject(DestroyRef).onDestroy(() => themes.unsubscribe());
    }

    get DataUrl(): string | null {
        return this._picture();
    }

    ngOnInit(): void {
        this._followed = this.update?.subscribe(configuration => this._update(configuration));
    }

    ngOnChanges({ data }: SimpleChanges): void {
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
        if (!this._platform || !configuration || this._chart || this._ended) return;
        const waiting = this._waiting;
        this._waiting = null;
        this._try(platform => {
            const drawn = this.print ? forPaper(configuration) : configuration;
            this._chart = platform.drawChart(this._canvas.nativeElement, drawn);
            if (waiting && waiting !== configuration) platform.updateChart(this._chart, waiting);
        });
    }

    private _update(configuration: ChartConfiguration): void {
        const chart = this._chart;
        if (chart) this._try(platform => platform.updateChart(chart, configuration));
        else {
            this._waiting = configuration;
            this._draw();
        }
    }

    /** Paper keeps its colours. */
    private _recolour(): void {
        if (this._chart && !this.print) this._platform?.recolourChart(this._chart);
    }

    private _try(draw: (platform: Platform) => void): void {
        try {
            draw(this._platform!);
            if (this.print) this._photograph();
        } catch (error) {
            console.error('[CHART] exception!', error);
        }
    }

    private _photograph(): void {
        this._picture.set(this._canvas.nativeElement.toDataURL('image/png'));
        clearTimeout(this._announcing);
        this._announcing = setTimeout(() => this.ready.emit());
    }
}
