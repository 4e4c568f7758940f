/*
 * Puts a ProductsReport on paper, using the same report object that the screen fills. Nothing is
 * loaded or sorted here; the class just turns prices and amounts into text for the template.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { UiChart } from '../../../common/ui-chart/ui-chart';
import { timeText } from '../../../common/date-texts';
import { printedMoney } from '../../../common/money-texts';
import { GraphProduct, ProductsReport, priceRange } from '../products-report';

/** The products report on paper, with everything that was sold. */
@Component({
    selector: 'print-products-report',
    imports: [UiChart],
    templateUrl: './ui-products-print.html',
    styles: 'ui-chart { height: 440px; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductsPrint extends languageSupport {
    @Input({ required: true }) report!: ProductsReport;

    protected readonly timeText = timeText;

    protected price(product: GraphProduct): string {
        // Several prices give a range such as "2.50€ - 3.00€". The dots stay on paper, while the
        // table on the screen swaps them for commas.
        return priceRange(product, this.tr('@currency'));
    }

    protected money(amount: number): string {
        return printedMoney(amount) + this.tr('@currency');
    }
}
