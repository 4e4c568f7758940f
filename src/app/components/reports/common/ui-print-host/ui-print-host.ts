import { NgTemplateOutlet } from '@angular/common';
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    OnDestroy,
    TemplateRef,
    contentChild,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { toastService } from '../../../../modules/common/toast-service';
import { TimeSlice } from '../../../../modules/store/time-slice';

/** For the charts, once all rows are there. */
const LONGEST_MS = 10_000;
const WAIT_MS = 120_000;
const LOOK_MS = 50;

/** Draws a printed page as wide as its paper, behind the screen, for as long as it takes to copy it. */
@Component({
    selector: 'ui-print-host',
    imports: [NgTemplateOutlet],
    template: `
        <div #printable class="print-view">
            @if (_printing()) {
                <ng-container [ngTemplateOutlet]="layout()" />
            }
        </div>
    `,
    styleUrl: './ui-print-host.css',
    host: { 'aria-hidden': 'true', inert: '' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPrintHost implements OnDestroy {
    protected readonly layout = contentChild.required(TemplateRef);
    protected readonly _printing = signal(false);
    private readonly _printable = viewChild.required<ElementRef<HTMLElement>>('printable');
    private readonly _toast = inject(toastService);
    private _run: Promise<HTMLElement> | null = null;
    private readonly _slice = new TimeSlice();
    /** The rows of all tables on the page, and how many of them stand there. */
    private _rows = { all: 0, drawn: 0 };

    /** A copy, because the page changes with its report while somebody still prints it. */
    Print(): Promise<HTMLElement> {
        return (this._run ??= this._print().finally(() => (this._run = null)));
    }

    /** Draws the rows of a table in steps, between which the page stays free. */
    async Draw<Row>(rows: readonly Row[], draw: (row: Row) => void): Promise<void> {
        const page = this._rows;
        page.all += rows.length;
        for (const row of rows) {
            // The page may have been left meanwhile.
            if (page !== this._rows) return;
            draw(row);
            page.drawn++;
            // Awaiting after each row would let the page be checked after each row, until Angular gives up.
            if (this._slice.IsOver) await this._slice.Rest();
        }
    }

    ngOnDestroy(): void {
        this._rows = { all: 0, drawn: 0 };
    }

    private async _print(): Promise<HTMLElement> {
        this._toast.ShowWait('@loading_wait', WAIT_MS);
        this._rows = { all: 0, drawn: 0 };
        this._printing.set(true);
        let end = Date.now() + LONGEST_MS;
        do {
            await new Promise(resolve => setTimeout(resolve, LOOK_MS));
            const { all, drawn } = this._rows;
            if (drawn === all) continue;
            this._toast.ShowProgress(drawn / all);
            end = Date.now() + LONGEST_MS;
        } while (!this._isDrawn && Date.now() < end);
        const copy = this._printable().nativeElement.cloneNode(true) as HTMLElement;
        // Of a drawn chart only its picture can be printed.
        for (const canvas of copy.querySelectorAll('canvas')) canvas.parentElement!.remove();
        this._printing.set(false);
        this._toast.HideWait();
        return copy;
    }

    /** There is a page with all its rows, and every chart on it has become a picture. */
    private get _isDrawn(): boolean {
        const page = this._printable().nativeElement;
        const charts = [...page.querySelectorAll('ui-chart')];
        const { all, drawn } = this._rows;
        return (
            page.childElementCount > 0 && drawn === all && charts.every(chart => chart.querySelector('img')?.complete)
        );
    }
}
