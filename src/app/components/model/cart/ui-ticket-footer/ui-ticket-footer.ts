/*
 * Sums up the current order below the menu and hands its sending and cancelling to the shared
 * `cartSending`. The component keeps no order state of its own: the getters read the ticket and
 * place when the template is drawn. Panels that the sending code asks for leave through `onPanel`,
 * the same output that opens the cart.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { languageSupport } from '../../../../modules/common/language-support';
import { canHaveAnother } from '../../../../modules/model/catalogue/product-links';
import { optionsOf } from '../../../../modules/model/orders/cart-products';
import type { Place } from '../../../../modules/model/place';
import type { PaymentCode, Ticket } from '../../../../modules/model/ticket';
import type { PanelRequest } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { cartSending } from '../cart-sending';
import { isLong } from '../is-long';

/** The order under the menu of a phone: how much it holds and costs, and its way to the kitchen. */
@Component({
    selector: 'ui-ticket-footer',
    imports: [IonIcon, UiAmount],
    templateUrl: './ui-ticket-footer.html',
    styleUrl: './ui-ticket-footer.css',
    host: { class: 'zb-footer', 'data-id': 'tabselect-ticket-footer' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketFooter extends languageSupport {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) ticket!: Ticket;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    private readonly _sending = inject(cartSending);
    protected readonly isLong = isLong;

    constructor() {
        super();
        // With OnPush, changes inside the same ticket object do not redraw the footer by
        // themselves, so it follows the refreshes of the ticket and of the place's products.
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
        );
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('PRODUCT'),
        );
    }

    protected get isLeaving(): boolean {
        // Compared by identity, so an order that is leaving does not mark another one shown here.
        return this._sending.Leaving() === this.ticket;
    }

    /** Something has run out since it was chosen, and whoever sends from here does not see the order itself. */
    protected get isMissing(): boolean {
        // Units that are copies of earlier ones, and deleted ones, are left out. The rest are
        // checked with their chosen options, so an option that has run out counts as well.
        const added = this.ticket.products.filter(({ CopyOf, status }) => !CopyOf && status !== 'DE');
        return added.some(item => item.product && !canHaveAnother(item.product, optionsOf(item)));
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
        return this._sending.Send(this.ticket, payment, request => this.onPanel.emit(request));
    }

    protected CancelTicket(): Promise<void> {
        return this._sending.Drop(this.ticket, request => this.onPanel.emit(request));
    }
}
