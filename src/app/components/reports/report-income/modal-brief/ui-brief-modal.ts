/*
 * Shows a brief that was worked out beforehand and prints what is on the screen. Nothing is summed
 * here: the caller hands in the figures and the venue, and the venue decides which methods are
 * listed and which printer is used. Printing copies the shown element, passes the copy on and
 * closes the dialog.
 */
import { ChangeDetectionStrategy, Component, ElementRef, Input, inject, viewChild } from '@angular/core';
import { DialogScreen } from '../../../../modules/common/dialog-screen';
import type { Place } from '../../../../modules/model/place';
import { printService } from '../../../../modules/print-service';
import { IonIcon } from '../../../common/icons';
import { UiTitleBar } from '../../../common/ui-title-bar/ui-title-bar';
import { timeText } from '../../../common/date-texts';
import { briefMoney } from '../../../common/money-texts';
import { PrintedHouse } from '../../../model/place/printed-house';
import { taxText } from '../../common/taxes';
import type { BriefTicket } from '../income-report';

/** The takings of a period as they will stand on a receipt. */
@Component({
    selector: 'modal-brief',
    imports: [IonIcon, PrintedHouse, UiTitleBar],
    templateUrl: './ui-brief-modal.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiBriefModal extends DialogScreen {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) brief!: BriefTicket;

    private readonly _printService = inject(printService);
    /**
     * Required, so the template must mark an element as printable; it can be read once the view
     * exists.
     */
    private readonly _printable = viewChild.required<ElementRef<HTMLElement>>('printable');
    protected readonly timeText = timeText;
    protected readonly taxText = taxText;

    /** By method; one that the venue does not take shows only when something was paid by it. */
    get Takings(): readonly { readonly name: string; readonly amount: number }[] {
        const { cash, card, paypal, account, topay } = this.brief;
        const { AcceptCard, AcceptPayPal, AcceptAccount } = this.place;
        // Where PayPal is not accepted, an amount of 0 drops its line and 8.80 keeps it. Cash and
        // what is still to pay stay even at 0.
        return [
            { name: '@place_cash_audit_cash', amount: cash, isShown: true },
            { name: '@place_cash_audit_card', amount: card, isShown: AcceptCard },
            { name: '@place_cash_audit_paypal', amount: paypal, isShown: AcceptPayPal },
            { name: '@place_cash_audit_account', amount: account, isShown: AcceptAccount },
            { name: '@place_cash_audit_topay', amount: topay, isShown: true },
        ].filter(({ amount, isShown }) => isShown || amount > 0);
    }

    PrintBrief(): void {
        // A copy, because the dialog is closed below without waiting for the printer.
        const page = this._printable().nativeElement.cloneNode(true) as HTMLElement;
        // The printer is null where the venue has no print service or no main printer.
        void this._printService.PrintAudit(this.place, this.place.printsvc?.MainPrinter ?? null, page);
        this.Cancel();
    }

    protected money(amount: number): string {
        return briefMoney(amount) + this.tr('@currency');
    }
}
