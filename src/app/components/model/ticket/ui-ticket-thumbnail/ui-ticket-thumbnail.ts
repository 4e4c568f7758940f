import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { RECENT_MS } from '@wire/time';
import { elapsed } from '../../../../modules/common/elapsed';
import { languageSupport } from '../../../../modules/common/language-support';
import { dataService } from '../../../../modules/data-service';
import type { Place } from '../../../../modules/model/place';
import { sharedTime } from '../../../../modules/model/values/shared-clock';
import type { PaymentCode, Ticket } from '../../../../modules/model/ticket';
import { momentText } from '../../../common/date-texts';
import { UiDrawnIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { paymentIcon } from '../payment-icon';
import { ticketPaying } from '../ticket-paying';

let cards = 0;

/** An order in a list, with what is done most: serve it, take its money, and, pushed aside, print it. */
@Component({
    selector: 'ui-ticket-thumbnail',
    imports: [UiAmount, UiDrawnIcon],
    templateUrl: './ui-ticket-thumbnail.html',
    styleUrl: './ui-ticket-thumbnail.css',
    host: { '[class.moved]': '_isMoved' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketThumbnail extends languageSupport {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) ticket!: Ticket;
    /** Elsewhere than in "view" the card is only to be chosen. */
    @Input() action = 'view';
    /** Its place in the list. */
    @Input() at = 0;

    /** The payment waits for an invoice. */
    @Output() readonly onInvoice = new EventEmitter<void>();

    private readonly _paying = inject(ticketPaying);
    protected readonly paymentIcon = paymentIcon;
    /** By it the buttons say whose they are. */
    protected readonly id = `ticket-card-${cards++}`;
    /** Turns with each move of the card or its buttons, so that taps have to wait again. */
    protected _isMoved = false;
    private _layout = '';

    constructor() {
        super();
        this.Follow(inject(dataService).Clock.OnOneMinuteTick);
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
        );
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('PLACE'),
        );
    }

    override ngDoCheck(): void {
        super.ngDoCheck();
        const { ToPrepare, ToPayment } = this.ticket;
        const layout = [this.at, ToPrepare, ToPayment].join();
        if (layout === this._layout) return;
        this._layout = layout;
        this._isMoved = !this._isMoved;
    }

    get ElapsedTime(): string {
        const { created } = this.ticket;
        if (created && created.getTime() < sharedTime() - RECENT_MS) return momentText(created);
        return this.tr(...elapsed('@elapsed_time_', created));
    }

    get PaidTime(): string {
        const { paidon, payment, account } = this.ticket;
        if (paidon) return momentText(paidon);
        return payment === 'PAYACCOUNT' ? (account?.name?.toUpperCase() ?? '') : '';
    }

    async PrepareTicket(event: Event): Promise<void> {
        event.stopPropagation();
        this.ticket.status = 'RD';
        await this._paying.Send(this.ticket);
    }

    async PayTicket(event: Event, payment: PaymentCode): Promise<void> {
        event.stopPropagation();
        if ((await this._paying.Pay(this.ticket, payment)) === 'invoice') this.onInvoice.emit();
    }

    PrintTicket(event: Event): void {
        event.stopPropagation();
        this.ticket.DoPrint();
    }
}
