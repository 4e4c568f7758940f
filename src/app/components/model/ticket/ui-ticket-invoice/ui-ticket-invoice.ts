import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    Output,
    SimpleChanges,
    inject,
    signal,
} from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { toastService } from '../../../../modules/common/toast-service';
import { dataService } from '../../../../modules/data-service';
import { Business } from '../../../../modules/model/business';
import { clientOf } from '../../../../modules/model/invoice-client';
import type { Ticket } from '../../../../modules/model/ticket';
import { makeInvoice } from '../../../../modules/model/ticket-actions';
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
export class UiTicketInvoice extends languageSupport implements OnChanges {
    @Input({ required: true }) ticket!: Ticket;
    /** Whether there is an invoice now. */
    @Output() readonly onCompleted = new EventEmitter<boolean>();

    private readonly _data = inject(dataService);
    private readonly _toast = inject(toastService);
    protected readonly CanTicketInvoice = signal(false);
    protected readonly busy = signal(false);
    protected business!: Business;

    ngOnChanges({ ticket }: SimpleChanges): void {
        if (!ticket) return;
        this.CanTicketInvoice.set(false);
        this.business = new Business(null, this._data);
        const client = this.ticket.invoice?.client;
        if (!client) return;
        const { name, taxid, address, postalcode, region } = client;
        Object.assign(this.business, { name, taxid, address, postalcode, region });
    }

    protected async OnTicketInvoice(): Promise<void> {
        const { ticket, business } = this;
        const isPaying = ticket.pendpay !== null;
        this.busy.set(true);
        try {
            const isSent = await this._data.InTransaction(transaction => {
                const { client, changed } = clientOf(ticket.place!, business);
                makeInvoice(ticket, client);
                for (const item of changed) transaction.SendCommit(item);
                // A ticket of the past becomes a living one, or its new number would stay behind.
                if (ticket.IsVolatile) transaction.ForceCommit(ticket);
                else transaction.SendCommit(ticket);
            });
            if (!isSent) return;
            if (isPaying) this._toast.ShowAlert('primary', this.tr('@place_ticket_sent_toast'), TOAST_MS);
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
