/*
 * Shows the summary invoice of one account payment and sends it to a printer. OnReload builds the
 * invoice through the report service at the start and again on online events until it is there;
 * the loading, failure and ready states follow from that one signal and the loading flag. Printing
 * copies the rendered page, so it needs the invoice to be on the screen first.
 */
import type { Issuer } from '@wire/issuer';
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    Input,
    OnInit,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { type SummaryInvoice, summaryInvoice } from '../../../../modules/jobs/summary-invoice';
import type { AccountInvoice } from '../../../../modules/model/account-invoice';
import { addressOf } from '../../../../modules/model/tax/invoice-client';
import type { Place } from '../../../../modules/model/place';
import type { Printer } from '../../../../modules/model/paper/printed-page';
import { printService } from '../../../../modules/print-service';
import { reportService } from '../../../../modules/report-service';
import { viewService } from '../../../../modules/view-service';
import { timeText, yearlessText } from '../../../common/date-texts';
import { printedMoney } from '../../../common/money-texts';
import { UiReportState } from '../../../common/ui-report-state/ui-report-state';

/** The invoice over the tickets that an account has settled at once. */
@Component({
    selector: 'ui-summary-print',
    imports: [UiReportState],
    templateUrl: './ui-summary-print.html',
    // One look for both: the same sheet goes with the markup to the printers.
    styleUrls: ['../../../../../../public/assets/styles/ticket-print.css', './ui-summary-print.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiSummaryPrint extends languageSupport implements OnInit {
    @Input({ required: true }) payment!: AccountInvoice;

    private readonly _print = inject(printService);
    private readonly _reports = inject(reportService);
    private readonly _view = inject(viewService);
    /**
     * Undefined as long as the template has not rendered an element with this reference.
     */
    private readonly _page = viewChild<ElementRef<HTMLElement>>('page');
    protected readonly invoice = signal<SummaryInvoice | null>(null);
    private readonly _isLoading = signal(false);

    ngOnInit(): void {
        this.Follow(this._view.OnOnline, () => void this.OnReload());
        void this.OnReload();
    }

    get IsLoading(): boolean {
        return this._isLoading();
    }

    get IsOnline(): boolean {
        return this._view.IsOnline;
    }

    /**
     * Also true when the device was offline at the first try: what counts is that no invoice is
     * here and none is on its way.
     */
    get HasFailed(): boolean {
        return !this.invoice() && !this.IsLoading;
    }

    /** There is a page to print. */
    get IsReady(): boolean {
        return this.invoice() !== null;
    }

    async OnReload(): Promise<void> {
        // The start and an online event may come close together; this keeps them from fetching
        // twice and keeps an invoice that is already shown.
        if (this.IsReady || this.IsLoading) return;
        this._isLoading.set(true);
        try {
            // If this throws, the invoice stays null, so that a later reload can try again.
            this.invoice.set(await summaryInvoice(this._reports, this.payment));
        } finally {
            this._isLoading.set(false);
        }
    }

    protected readonly addressOf = addressOf;
    protected readonly time = timeText;
    protected readonly dayTime = yearlessText;

    /**
     * Asks for the issuer on the day of the payment, not today's. The payment must be linked to an
     * account, and that account to a place.
     */
    protected get issuer(): Issuer {
        return this.payment.account!.place!.IssuerOn(this.payment.created);
    }

    /**
     * A missing amount is printed as zero.
     */
    protected money(amount: number | null): string {
        return printedMoney(amount ?? 0) + this.tr('@currency');
    }

    async DoPrint(place: Place, device: Printer | null): Promise<void> {
        // A deep copy goes to the print service, so whatever is done to it there leaves the page
        // on the screen alone. Without a rendered page nothing is printed.
        const page = this._page()?.nativeElement.cloneNode(true) as HTMLElement | undefined;
        if (page) await this._print.PrintPayment(place, device, page);
    }
}
