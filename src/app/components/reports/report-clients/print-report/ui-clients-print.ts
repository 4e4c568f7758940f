/*
 * Lays out the clients report for paper from what the report screen already holds: its clients,
 * chart and column definitions. It loads nothing itself.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Ticket } from '../../../../modules/model/ticket';
import { UiChart } from '../../../common/ui-chart/ui-chart';
import { PriceParts, priceParts } from '../../../../modules/model/values/price-parts';
import { PrintTable } from '../../common/print-table/print-table';
import type { SheetColumn } from '../../common/ui-sheet/sheet-column';
import type { UiClientsReport } from '../ui-clients-report';

/** The clients report on paper: each client with all its tickets. */
@Component({
    selector: 'print-clients-report',
    imports: [PrintTable, UiChart],
    templateUrl: './ui-clients-print.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiClientsPrint extends languageSupport {
    @Input({ required: true }) report!: Pick<UiClientsReport, 'Clients' | 'ClientsChart' | 'Columns'>;

    /**
     * A template reaches only members of its class, so the imported function is held here.
     */
    protected readonly Price: (amount: number) => PriceParts = priceParts;

    get Columns(): readonly SheetColumn<Ticket>[] {
        // Both tax marks are printed whatever the venue sends, unlike on screen, where they depend
        // on its settings. The ticket number also comes before them here.
        const { orderno, ticktno, sii, bai, paidon, payment, price } = this.report.Columns;
        return [orderno, ticktno, sii, bai, paidon, payment, price];
    }
}
