/*
 * Shows one ticket in a dialog, from where it can be printed again, its invoice opened in a
 * further dialog, or the writing of an invoice begun. HasOptions decides from the ticket's state
 * whether the invoice choices are offered at all, and both invoice actions close the menu by
 * resetting ShowOptions. Once OnInvoice is set the choices are gone, as nothing in the class sets
 * it back.
 */
import { ChangeDetectionStrategy, Component, Input, inject, signal } from '@angular/core';
import { DialogScreen } from '../../../../modules/common/dialog-screen';
import { OneAtATime } from '../../../../modules/common/one-at-a-time';
import { overlayService } from '../../../../modules/common/overlay-service';
import type { Ticket } from '../../../../modules/model/ticket';
import { IonIcon } from '../../../common/staff-icons';
import { UiMenu } from '../../../common/ui-menu/ui-menu';
import { UiTitleBar } from '../../../common/ui-title-bar/ui-title-bar';
import { UiTicketInvoice } from '../../ticket/ui-ticket-invoice/ui-ticket-invoice';
import { UiTicketPrint } from '../../ticket/ui-ticket-print/ui-ticket-print';
import { openSummary } from '../saved-modals';

/** The receipt of a ticket of the past, to print again or to write to a client. */
@Component({
    selector: 'modal-ticket',
    imports: [IonIcon, UiMenu, UiTicketInvoice, UiTicketPrint, UiTitleBar],
    templateUrl: './modal-ticket.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketModal extends DialogScreen {
    @Input({ required: true }) ticket!: Ticket;

    private readonly _overlays = inject(overlayService);
    readonly ShowOptions = signal(false);
    readonly OnInvoice = signal(false);
    protected readonly isPrinting = signal(false);
    private readonly _dialogs = new OneAtATime();

    constructor() {
        super();
        // The ticket is changed in place, which an OnPush view does not notice by itself, so its
        // own refresh signal is followed. It is read through a function because inputs are not set
        // yet while the constructor runs.
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
        );
    }

    get CanEditInvoice(): boolean {
        return this.ticket.account === null;
    }

    /** An account that was not settled yet has no invoice to show. */
    get CanViewInvoice(): boolean {
        return this.ticket.invceac !== null && !this.ticket.invoice;
    }

    /** Nothing is left of a cancelled order that an invoice could be written for. */
    get HasOptions(): boolean {
        // One of the two invoice actions must be possible as well, or the menu would open empty.
        const { IsPaid, IsCancelled, ToCancel } = this.ticket;
        if (this.OnInvoice() || !IsPaid || IsCancelled || ToCancel) return false;
        return this.CanViewInvoice || this.CanEditInvoice;
    }

    protected EditInvoice(): void {
        this.ShowOptions.set(false);
        this.OnInvoice.set(true);
    }

    protected async ViewInvoice(): Promise<void> {
        const { invceac } = this.ticket;
        this.ShowOptions.set(false);
        // The local constant keeps its non-null type inside the callback, which a property of the
        // ticket would not.
        if (invceac) await this._dialogs.Do(() => openSummary(this._overlays, invceac));
    }

    protected PrintTicket(): void {
        // Set before DoPrint, so that the flag is already up while the ticket is being printed and
        // the dialog closes.
        this.isPrinting.set(true);
        this.ticket.DoPrint();
        this.Cancel();
    }
}
