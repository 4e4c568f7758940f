/*
 * Shows a payment made by an account and prints it on the main printer of its place. The page
 * inside loads and draws the content; the dialog asks it through IsReady whether it can be
 * printed, calls its DoPrint and closes afterwards. The button is off while the page isn't ready
 * or a print is running.
 */
import { ChangeDetectionStrategy, Component, Input, inject, signal, viewChild } from '@angular/core';
import { DialogScreen } from '../../../../modules/common/dialog-screen';
import type { AccountInvoice } from '../../../../modules/model/account-invoice';
import { viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/icons';
import { UiTitleBar } from '../../../common/ui-title-bar/ui-title-bar';
import { UiSummaryPrint } from '../../payacc/ui-summary-print/ui-summary-print';

/** What an account has paid at once, to read and to print. */
@Component({
    selector: 'modal-summary-invoice',
    imports: [IonIcon, UiSummaryPrint, UiTitleBar],
    template: `
        <div class="zb-dialog paper">
            <ui-title-bar
                close="modalsummary-close-button"
                [title]="tr('@place_account_invoice_title')"
                (onClose)="Cancel()"
            />
            <div class="zb-printout" tabindex="0">
                <ui-summary-print #page data-id="modalsummary-print-summary" [payment]="payment" />
            </div>
            <footer>
                <button
                    type="button"
                    class="zb-button main wide"
                    data-id="modalsummary-print-button"
                    [disabled]="!page.IsReady || isPrinting()"
                    (click)="PrintPayment()"
                >
                    {{ tr(payment.invoice ? '@place_account_print_invoice' : '@place_account_print_ticket') }}
                    <ion-icon class="zb-icon" name="print-outline" aria-hidden="true" />
                </button>
            </footer>
        </div>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiSummaryModal extends DialogScreen {
    @Input({ required: true }) payment!: AccountInvoice;

    protected readonly isPrinting = signal(false);
    /**
     * A required query throws when it is read before the view exists, so it is read on a tap and
     * not in the constructor.
     */
    private readonly _page = viewChild.required(UiSummaryPrint);

    constructor() {
        super();
        // The button depends on the child's IsReady, which can change once the network is back, so
        // this dialog must be redrawn and not just the page.
        this.Follow(inject(viewService).OnOnline);
    }

    async PrintPayment(): Promise<void> {
        // Needs an account with a place; a missing one throws here, before the button is locked.
        const place = this.payment.account!.place!;
        this.isPrinting.set(true);
        try {
            // Without a print service or main printer the page still gets the call, with null as
            // its printer.
            await this._page().DoPrint(place, place.printsvc?.MainPrinter ?? null);
        } finally {
            // Also runs when printing fails. The error then passes on and Cancel is skipped, so
            // the dialog stays open with its button usable again.
            this.isPrinting.set(false);
        }
        this.Cancel();
    }
}
