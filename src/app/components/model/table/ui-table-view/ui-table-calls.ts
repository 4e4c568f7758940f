/*
 * Shows what the guests of a table wait for: their requests, the sum these come to, and the
 * tickets still open. _read takes all three from the model together whenever the table or the
 * venue's tickets refresh, and they are kept until the next reading. Nothing is settled here; the
 * outputs hand the shown requests or a ticket to the host, which acts on them.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { merge } from 'rxjs';
import { elapsed } from '../../../../modules/common/elapsed';
import { languageSupport } from '../../../../modules/common/language-support';
import { dataService } from '../../../../modules/data-service';
import type { AskWaiter } from '../../../../modules/model/ask-waiter';
import type { Place } from '../../../../modules/model/place';
import type { QrCode } from '../../../../modules/model/qr-code';
import { Brief, ShownRequest, briefOf, requestsOf } from '../../../../modules/model/orders/table-requests';
import type { Ticket } from '../../../../modules/model/ticket';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiTicketThumbnail } from '../../ticket/ui-ticket-thumbnail/ui-ticket-thumbnail';

/**
 * Icon and text by the reason of a request; CALL is also the fallback in asked, so it has to stay.
 */
const ASKED: Readonly<Record<string, { readonly icon: string; readonly text: string }>> = {
    CALL: { icon: 'hand-right-outline', text: '@waiter_request_client_actions' },
    REFUND: { icon: 'arrow-undo-circle-outline', text: '@waiter_request_reason_refund' },
    PAYCARD: { icon: 'card-outline', text: '@waiter_request_reason_paycard' },
    PAYCASH: { icon: 'cash-outline', text: '@waiter_request_reason_paycash' },
};

/** The work sheet of a table whose guests wait: what they ask for, their tickets, and the money it comes to. */
@Component({
    selector: 'ui-table-calls',
    imports: [IonIcon, UiAmount, UiTicketThumbnail],
    templateUrl: './ui-table-calls.html',
    styleUrl: './ui-table-calls.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTableCalls extends languageSupport {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) table!: QrCode;

    @Output() readonly onOrder = new EventEmitter<void>();
    @Output() readonly onTicket = new EventEmitter<Ticket>();
    @Output() readonly onDone = new EventEmitter<readonly ShownRequest[]>();
    @Output() readonly onLater = new EventEmitter<void>();

    protected requests: readonly ShownRequest[] = [];
    protected pending: readonly Ticket[] = [];
    protected brief!: Brief;

    constructor() {
        super();
        // The ages grow without any change to the data, so the view follows the clock too.
        this.Follow(inject(dataService).Clock.OnOneMinuteTick);
        this.FollowHeld(
            () => this.table,
            table => merge(table.OnRefresh, this.place.OnTargetRefresh('TICKET')),
            table => this._read(table),
        );
    }

    private _read(table: QrCode): void {
        const { IsDirect, tickets } = this.place;
        this.requests = requestsOf(table);
        // The sum is taken from the list just read, so both describe the same requests.
        this.brief = briefOf(this.requests);
        this.pending = tickets.filter(ticket => {
            // An unpaid ticket is open. A paid one stays open until it is ready, unless the venue
            // is direct: there payment alone takes it off the list.
            const isOpen = !ticket.IsPaid || (!IsDirect && !ticket.IsReady);
            return ticket.qrcode === table && ticket.IsValid && ticket.IsCurrent && isOpen;
        });
    }

    protected asked({ reason }: ShownRequest): { readonly icon: string; readonly text: string } {
        // No reason counts as CALL, and so does a reason the map doesn't know.
        return ASKED[reason ?? 'CALL'] ?? ASKED['CALL'];
    }

    protected age({ created }: AskWaiter | Ticket): string {
        return this.tr(...elapsed('@elapsed_time_', created));
    }
}
