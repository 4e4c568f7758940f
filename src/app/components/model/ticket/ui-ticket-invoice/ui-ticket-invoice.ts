import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    Output,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { toastService } from '../../../../modules/common/toast-service';
import { dataService } from '../../../../modules/data-service';
import { Business } from '../../../../modules/model/business';
import { clientOf, writtenOf } from '../../../../modules/model/tax/invoice-client';
import type { Ticket } from '../../../../modules/model/ticket';
import { makeInvoice, unpay } from '../../../../modules/model/orders/ticket-actions';
import { viewService } from '../../../../modules/view-service';
import { UiBusinessEdit } from '../../client/ui-business-edit/ui-business-edit';

const TOAST_MS = 2_000;

/** Makes the invoice of a ticket, and takes the payment that waited for it. */
@Component({
    selector: 'ui-ticket-invoice',
    imports: [UiBusinessEdit],
    templateUrl: './ui-ticket-invoice.html',
    styleUrl: './ui-ticket-invoice.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketInvoice extends languageSupport {
    @Input({ required: true }) ticket!: Ticket;
    /** Whether there is an invoice now. */
    @Output() readonly onCompleted = new EventEmitter<boolean>();

    private readonly _data = inject(dataService);
    private readonly _toast = inject(toastService);
    private readonly _view = inject(viewService);
    protected readonly CanTicketInvoice = signal(false);
    protected readonly busy = signal(false);
    /** Never the client of the ticket's invoice itself: what is typed may be given up. */
    protected readonly business = signal<Business | null>(null);
    private readonly _form = viewChild(UiBusinessEdit);
    /** Whose data the form was filled with. */
    private _source: { ticket: Ticket; client: Business | null } | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
            ticket => this._fill(ticket),
        );
    }

    /** Another device may write the invoice meanwhile. What somebody has typed for this ticket stays. */
    private _fill(ticket: Ticket): void {
        const client = ticket.invoice?.client ?? null;
        const isSame = client === this._source?.client || this.busy() || this._form()?.BusinessForm.dirty;
        if (ticket === this._source?.ticket && isSame) return;
        this._source = { ticket, client };
        this.CanTicketInvoice.set(false);
        this.business.set(Object.assign(new Business(null, this._data), client && writtenOf(client)));
    }

    protected async OnTicketInvoice(): Promise<void> {
        const { ticket } = this;
        const { pendpay } = ticket;
        let undo = (): void => undefined;
        this.busy.set(true);
        try {
            const isSent = await this._data.InTransaction(transaction => {
                const chosen = clientOf(ticket.place!, this.business()!);
                undo = chosen.undo;
                makeInvoice(ticket, chosen.client);
                for (const item of chosen.changed) transaction.SendCommit(item);
                // A ticket of the past becomes a living one, or its new number would stay behind.
                if (ticket.IsVolatile) transaction.ForceCommit(ticket);
                else transaction.SendCommit(ticket);
            });
            if (!isSent) {
                undo();
                // The money still waits for the invoice.
                if (pendpay) unpay(ticket);
                ticket.pendpay = pendpay;
                return;
            }
            const sent = this._view.IsOnline ? '@place_ticket_sent_toast' : '@place_ticket_waiting_toast';
            if (pendpay) this._toast.ShowAlert('primary', this.tr(sent), TOAST_MS);
            this.onCompleted.emit(true);
        } finally {
            this.busy.set(false);
        }
    }

    protected OnTicketCancel(): void {
        this.ticket.pendpay = null;
        this.onCompleted.emit(false);
    }
}
