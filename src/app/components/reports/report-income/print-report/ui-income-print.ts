import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Ticket } from '../../../../modules/model/ticket';
import { UiChart } from '../../../common/ui-chart/ui-chart';
import { timeText } from '../../../common/date-texts';
import { printedMoney } from '../../../common/money-texts';
import { taxText } from '../../common/taxes';
import { originText, statusText } from '../../common/ticket-texts';
import { PrintRow } from '../../common/ui-print-host/print-row';
import type { IncomeReport } from '../income-report';

/** The income report on paper, with every ticket of the period. */
@Component({
    selector: 'print-income-report',
    imports: [PrintRow, UiChart],
    templateUrl: './ui-income-print.html',
    // The list is laid out in the frame that is printed.
    styles: '.grid { display: grid; grid-template-columns: 50% 50%; } .tickets { content-visibility: hidden; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiIncomePrint extends languageSupport {
    @Input({ required: true }) report!: IncomeReport;

    protected readonly timeText = timeText;
    protected readonly taxText = taxText;

    get TicketList(): readonly Ticket[] {
        return this.report.TicketList;
    }

    money(amount: number | null): string {
        return (amount === null ? '' : printedMoney(amount)) + this.tr('@currency');
    }

    /** The invoice is the ticket's own, not one of an account. */
    isOwnInvoice({ client, invceac }: Ticket): boolean {
        return client !== null && invceac === null;
    }

    origin(ticket: Ticket): string {
        return originText(this, ticket);
    }

    status({ status }: Ticket): string {
        return statusText(this, status);
    }
}
