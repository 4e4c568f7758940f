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
import type { Place } from '../../../../modules/model/place';
import type { PaymentCode, Ticket } from '../../../../modules/model/ticket';
import type { PanelRequest } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { cartSending } from '../cart-sending';

/** The order under the menu of a phone: how much it holds and costs, and its way to the kitchen. */
@Component({
    selector: 'ui-ticket-footer',
    imports: [IonIcon, UiAmount],
    templateUrl: './ui-ticket-footer.html',
    styleUrl: './ui-ticket-footer.css',
    host: { class: 'zb-footer', 'data-id': 'tabselect-ticket-footer' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketFooter extends languageSupport implements OnChanges {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) ticket!: Ticket;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    private readonly _sending = inject(cartSending);
    /** From the first tap until the order has left the cart, or stays after all. */
    protected readonly busy = signal(false);

    constructor() {
        super();
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
        );
    }

    ngOnChanges({ ticket }: SimpleChanges): void {
        if (ticket) this.busy.set(false);
    }

    protected get CanSend(): boolean {
        return !this.place.IsPrepay;
    }

    protected get CanCard(): boolean {
        return this.place.AcceptCard;
    }

    protected ShowTicket(): void {
        this.onPanel.emit({ scnd: 'cart', args: { ticket: this.ticket } });
    }

    protected OnCommit(payment: PaymentCode | null): Promise<void> {
        return this._once(leave => this._sending.Send(this.ticket, payment, leave));
    }

    protected CancelTicket(): Promise<void> {
        return this._once(leave => this._sending.Drop(this.ticket, leave));
    }

    private async _once(work: (leave: (request: PanelRequest) => void) => Promise<void>): Promise<void> {
        if (this.busy()) return;
        this.busy.set(true);
        let isLeaving = false;
        try {
            await work(request => {
                isLeaving = true;
                this.onPanel.emit(request);
            });
        } finally {
            if (!isLeaving) this.busy.set(false);
        }
    }
}
