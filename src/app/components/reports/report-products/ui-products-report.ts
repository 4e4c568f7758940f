/*
 * Loads the sales of a period, groups them by name and shows them as rankings and a sortable
 * table. _load builds the graph, and _show passes it to the one Report object that the screen and
 * the printed page share. Selecting a product fetches its units and opens a dialog with them.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { ReportScreen } from '../common/report-screen';
import { UiPrintHost } from '../common/ui-print-host/ui-print-host';
import { UiRanking } from '../common/ui-ranking/ui-ranking';
import { UiReportState } from '../../common/ui-report-state/ui-report-state';
import { SheetColumn, byNumber } from '../common/ui-sheet/sheet-column';
import { UiSheet } from '../common/ui-sheet/ui-sheet';
import { UiTool } from '../common/ui-tool/ui-tool';
import { UiProductsPrint } from './print-report/ui-products-print';
import { GraphProduct, ProductsGraph, ProductsReport, groupProducts, priceRange } from './products-report';

/** Which products were sold in a period, how many of them, and for how much. */
@Component({
    selector: 'ui-products-report',
    imports: [UiPrintHost, UiProductsPrint, UiRanking, UiReportState, UiSheet, UiTool],
    templateUrl: './ui-products-report.html',
    styleUrls: ['../common/report.css', './ui-products-report.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductsReport extends ReportScreen<ProductsGraph> {
    readonly Report = new ProductsReport(this._lang);
    protected readonly ColumnDefs = this._columns();
    /**
     * Names can identify rows because groupProducts leaves one row for each name.
     */
    protected readonly rowId = ({ name }: GraphProduct) => name;

    OnProductSelected(product: GraphProduct): Promise<void> {
        // The dynamic import keeps the dialog's code out of this module until it is needed.
        const load = () => import('./modal-product/ui-product-modal').then(file => file.UiProductModal);
        return this._dialogs.Do(async () => {
            // All ids of the row are asked for, so units sold under the same name at another price
            // are included. If no units come back, no dialog opens.
            const request = await this._Fetched(this._reports.ProductObjects(product.objid));
            if (request.length) await this._overlays.Ask(load, { product, request }, { cssClass: 'ticket-modal wide' });
        });
    }

    protected async _load(): Promise<ProductsGraph | null> {
        // The period is read before the wait, so the graph keeps the dates that were set when
        // loading began, even if another period is chosen meanwhile.
        const { ini, end } = this._reports.Period!;
        const sales = await this._reports.LoadProducts(this.place);
        // A null result is passed on as null, whereas an empty list of sales still gives a graph,
        // with no products.
        return sales && { ini, end, products: groupProducts(sales) };
    }

    protected _show(graph: ProductsGraph): void {
        this.Report.OnRefresh(graph);
    }

    private _columns(): SheetColumn<GraphProduct>[] {
        const column = (field: string, text: (product: GraphProduct) => string) => ({
            field,
            title: `@place_reports_products_field_${field}`,
            text,
        });
        // Comparing the numbers matters because the cells hold text, and as text '10' would come
        // before '2'.
        const count = (field: string, valueOf: (product: GraphProduct) => number) => ({
            ...column(field, product => String(valueOf(product))),
            compare: byNumber(valueOf),
            isFigure: true,
        });
        // A price range is ordered by its low end, so "2,50€ - 3,00€" counts as 2.5. Price and
        // income also compare the underlying numbers, not the formatted text.
        return [
            count('amount', ({ amount }) => amount),
            column('name', ({ name }) => name),
            {
                ...column('price', product => priceRange(product, this.tr('@currency')).replaceAll('.', ',')),
                compare: byNumber(({ range: [lowest] }) => lowest),
                isFigure: true,
            },
            count('offer', ({ inoffer }) => inoffer),
            {
                ...column('income', ({ income }) => this.money(income)),
                compare: byNumber(({ income }) => income),
                isSum: true,
            },
        ];
    }
}
