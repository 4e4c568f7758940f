import { NgTemplateOutlet } from '@angular/common';
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    TemplateRef,
    contentChild,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { toastService } from '../../../../modules/common/toast-service';

const LONGEST_MS = 10_000;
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
export class UiPrintHost {
    protected readonly layout = contentChild.required(TemplateRef);
    protected readonly _printing = signal(false);
    private readonly _printable = viewChild.required<ElementRef<HTMLElement>>('printable');
    private readonly _toast = inject(toastService);
    private _run: Promise<HTMLElement> | null = null;

    /** A copy, because the page changes with its report while somebody still prints it. */
    Print(): Promise<HTMLElement> {
        return (this._run ??= this._print().finally(() => (this._run = null)));
    }

    private async _print(): Promise<HTMLElement> {
        this._toast.ShowWait('@loading_wait', LONGEST_MS);
        this._printing.set(true);
        const end = Date.now() + LONGEST_MS;
        do await new Promise(resolve => setTimeout(resolve, LOOK_MS));
        while (!this._isDrawn && Date.now() < end);
        const copy = this._printable().nativeElement.cloneNode(true) as HTMLElement;
        // Of a drawn chart only its picture can be printed.
        for (const canvas of copy.querySelectorAll('canvas')) canvas.parentElement!.remove();
        this._printing.set(false);
        this._toast.HideWait();
        return copy;
    }

    /** There is a page, and every chart on it has become a picture. */
    private get _isDrawn(): boolean {
        const page = this._printable().nativeElement;
        const charts = [...page.querySelectorAll('ui-chart')];
        return page.childElementCount > 0 && charts.every(chart => chart.querySelector('img')?.complete);
    }
}
