/*
 * Shows the receipts of the guest's table and hands a chosen one to the print service as a PDF.
 * The base class builds and caches the list, for which this class only decides what belongs in it.
 * The receipt on display follows from that list: a sole one is shown directly, otherwise the one
 * the guest picked.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Output, inject, viewChild } from '@angular/core';
import { elapsed } from '../../../modules/common/elapsed';
import { hasReceipt } from '../../../modules/model/orders/guest-actions';
import type { Session } from '../../../modules/model/session';
import type { Ticket } from '../../../modules/model/ticket';
import { printService } from '../../../modules/print-service';
import { IonIcon } from '../../common/icons';
import { UiAmount } from '../../common/ui-amount/ui-amount';
import { UiTitleBar } from '../../common/ui-title-bar/ui-title-bar';
import { GuestReceipt } from '../guest-receipt/guest-receipt';
import { TicketsPanel } from '../tickets-panel';

/** The receipts of what this guest has paid, to keep. */
@Component({
    selector: 'ui-receipt',
    imports: [GuestReceipt, IonIcon, UiAmount, UiTitleBar],
    templateUrl: './ui-receipt.html',
    styleUrls: ['../guest-panel.css', '../guest-bill.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiReceipt extends TicketsPanel {
    @Output() readonly onClose = new EventEmitter<boolean>();

    private readonly _print = inject(printService);
    /**
     * Undefined while no receipt is on the screen.
     */
    private readonly _receipt = viewChild(GuestReceipt);
    private _chosen: Ticket | null = null;

    /**
     * With a sole receipt the pick is ignored, so it is shown even after null was selected.
     */
    get Selected(): Ticket | null {
        const { Tickets } = this;
        return Tickets.length === 1 ? Tickets[0] : this._chosen;
    }

    /**
     * A ticket without a time of payment falls back to its creation.
     */
    TicketElapsed({ paidon, created }: Ticket): string {
        return this.tr(...elapsed('@paid_time_', paidon ?? created));
    }

    /**
     * Null means going back to the list. With a sole receipt there is no list to go back to, so
     * the panel closes instead.
     */
    OnSelectTicket(ticket: Ticket | null): void {
        this._chosen = ticket;
        if (!ticket && this.Tickets.length === 1) this.OnClose();
    }

    async OnDownloadPDF(ticket: Ticket): Promise<void> {
        // The PDF is made with the receipt element on display, or with null when none is rendered.
        const paper = this._receipt()?.PrintableElem ?? null;
        // The print service has told what went wrong.
        await this._print.TicketToPdf(ticket, paper).catch(() => undefined);
    }

    OnClose(): void {
        this.onClose.emit(false);
    }

    protected _isListed(ticket: Ticket, session: Session): boolean {
        return hasReceipt(ticket, session);
    }
}
