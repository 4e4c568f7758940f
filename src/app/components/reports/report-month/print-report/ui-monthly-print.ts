/*
 * Hands the monthly screen to the print template and chooses the ticket columns for paper. It sums
 * nothing itself, so the paper shows the figures that the screen holds.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Ticket } from '../../../../modules/model/ticket';
import { UiChart } from '../../../common/ui-chart/ui-chart';
import { PrintTable } from '../../common/print-table/print-table';
import type { SheetColumn } from '../../common/ui-sheet/sheet-column';
import type { UiMonthlyReport } from '../ui-monthly-report';

/** The monthly report on paper, with every day unfolded. */
@Component({
    selector: 'print-monthly-report',
    imports: [PrintTable, UiChart],
    templateUrl: './ui-monthly-print.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiMonthlyPrint extends languageSupport {
    @Input({ required: true }) report!: UiMonthlyReport;

    /**
     * Picked by name, so any further column of OrderColumns stays off the paper. Here sii stands
     * before bai, while the download has them the other way round.
     */
    get Columns(): readonly SheetColumn<Ticket>[] {
        const { orderno, invoice, ticktno, sii, bai, paidon, payment, price } = this.report.OrderColumns;
        return [orderno, invoice, ticktno, sii, bai, paidon, payment, price];
    }
}
