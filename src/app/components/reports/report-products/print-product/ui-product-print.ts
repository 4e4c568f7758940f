/*
 * Puts a finished ProductReport on paper. The class works out no figures: it takes the report as a
 * required input and lends the template helpers for times, options and money.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { UiChart } from '../../../common/ui-chart/ui-chart';
import { timeText } from '../../../common/date-texts';
import { printedMoney } from '../../../common/money-texts';
import { ProductReport, RequestedOptions } from '../modal-product/product-report';

/** The sales of one product on paper, every unit among them. */
@Component({
    selector: 'print-product-report',
    imports: [UiChart],
    templateUrl: './ui-product-print.html',
    styles: '.box { height: 270px; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductPrint extends languageSupport {
    @Input({ required: true }) report!: ProductReport;

    protected readonly timeText = timeText;
    protected readonly RequestedOptions = RequestedOptions;

    protected money(amount: number): string {
        // The dialog writes its amounts with moneyText, the paper with printedMoney; the currency
        // follows without a space.
        return printedMoney(amount) + this.tr('@currency');
    }
}
