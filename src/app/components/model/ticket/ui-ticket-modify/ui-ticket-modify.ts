/*
 * Shows an order that is being taken, or a copy of a sent one, and hands what the buttons want to
 * others. Sending, printing, paying and dropping go to the sending service, together with a
 * callback through which it can ask for the next panel. The panel never switches screens itself:
 * it emits requests, and the host has to act on them, including their `sync`. It redraws on
 * refreshes of its own ticket and of the place's tickets, because the list of the table's open
 * orders is worked out anew from those at each reading.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { INVOICE_MAX_PRICE } from '@wire/taxes';
import { alertService } from '../../../../modules/common/alert-service';
import { languageSupport } from '../../../../modules/common/language-support';
import { IonMenuButton } from '../../../../modules/common/toolkit';
import type { Place } from '../../../../modules/model/place';
import type { PaymentCode, Ticket } from '../../../../modules/model/ticket';
import { isEdited } from '../../../../modules/model/orders/ticket-copy';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { askToLose } from '../../../common/ask-to-lose';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiHeard } from '../../../common/ui-heard/ui-heard';
import { KbTextArea } from '../../../common/ui-keyboard/kb-text-area';
import { cartSending } from '../../cart/cart-sending';
import { nameOfOrder, orderTeller } from '../../cart/heard-order';
import { isLong } from '../../cart/is-long';
import { UiCartProduct } from '../../product/ui-cart-product/ui-cart-product';
import { UiCartExtra } from '../ui-cart-extra/ui-cart-extra';
import { UiCartOffer } from '../ui-cart-offer/ui-cart-offer';
import { UiTicketThumbnail } from '../ui-ticket-thumbnail/ui-ticket-thumbnail';

/** The order that staff are taking, or a copy of one that they change: its lines, and what becomes of it. */
@Component({
    selector: 'ui-ticket-modify',
    imports: [
        FormsModule,
        IonIcon,
        IonMenuButton,
        KbTextArea,
        UiAmount,
        UiCartExtra,
        UiCartOffer,
        UiCartProduct,
        UiHeard,
        UiTicketThumbnail,
    ],
    templateUrl: './ui-ticket-modify.html',
    styleUrls: ['../order-panel.css', './ui-ticket-modify.css'],
    host: { '[class.bare]': '!view.Scrollbar', '[class.mobile]': 'view.Mobile' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketModify extends languageSupport {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) ticket!: Ticket;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    private readonly _alert = inject(alertService);
    private readonly _sending = inject(cartSending);
    /**
     * A template sees only members of its component, so imported values and functions are passed
     * on as fields.
     */
    protected readonly MaxPrice = INVOICE_MAX_PRICE;
    protected readonly isLong = isLong;
    protected readonly nameOfOrder = nameOfOrder;

    constructor() {
        super();
        const tell = orderTeller(this);
        // Ticket and place are given as functions, because inputs have no value yet while the
        // constructor runs.
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
            ticket => {
                // What is sent moves out of the copy: its sum is nobody's bill then.
                if (!this.isLeaving) tell(ticket);
            },
        );
        // The table list shows other orders than `ticket`; with OnPush their changes would not be
        // drawn without this.
        this.FollowHeld(
            () => this.place,
            place => place.OnTargetRefresh('TICKET'),
        );
    }

    /** The open orders of the table, the newest first, and apart from them what guests of earlier days still owe. */
    protected get TableTickets(): readonly { readonly title: string; readonly tickets: readonly Ticket[] }[] {
        // An order without a table gives an empty list here, and in the end no group at all.
        const tickets = this.ticket.qrcode?.tickets ?? [];
        const open = tickets.filter(ticket => {
            // Done means paid and also ready, or still to pay but put on an account. An order that
            // is paid and not yet ready therefore stays listed.
            const isDone = (ticket.IsPaid && ticket.IsReady) || (ticket.IsToPay && ticket.account !== null);
            return ticket.IsValid && ticket.IsCurrent && !isDone;
        });
        // Sorts the new array that `filter` made, not the table's own. An order without a creation
        // time counts as 0 and goes last.
        open.sort((one, other) => (other.created?.getTime() ?? 0) - (one.created?.getTime() ?? 0));
        const lists = [
            { title: '@ticket_table_list_tickets', tickets: open.filter(({ IsRecent }) => IsRecent) },
            { title: '@place_tickets_old_tickets', tickets: open.filter(({ IsRecent }) => !IsRecent) },
        ];
        // A group without orders goes together with its title; if both are empty, the result is an
        // empty array.
        return lists.filter(({ tickets }) => tickets.length);
    }

    /**
     * Compares by identity: true only while the service is sending this very object, not another
     * copy of the same order.
     */
    protected get isLeaving(): boolean {
        return this._sending.Leaving() === this.ticket;
    }

    /** The bill of an order that is sent with it. */
    protected OnPrint(): Promise<void> {
        // 'PRINT' goes where a payment code would otherwise stand, so printing takes the same way
        // as sending.
        return this._sending.Send(this.ticket, 'PRINT', request => this.onPanel.emit(request));
    }

    /**
     * With null the order is sent without naming a payment.
     */
    protected OnCommit(payment: PaymentCode | null): Promise<void> {
        return this._sending.Send(this.ticket, payment, request => this.onPanel.emit(request));
    }

    /**
     * The service asks first. If the person refuses, no panel is requested and the order stays in
     * the cart.
     */
    protected OnCancelOrder(): Promise<void> {
        return this._sending.Drop(this.ticket, request => this.onPanel.emit(request));
    }

    /**
     * Takes out the lines only: the order stays in the cart and the panel stays open, as no
     * request is emitted.
     */
    protected async OnClearOrder(): Promise<void> {
        const [title, message] = ['@ticket_remove_all_confirm_tittle', '@ticket_remove_all_confirm_message'];
        if (await this._alert.Ask(this.tr(title), this.tr(message))) this.ticket.CartClear();
    }

    /** On a phone the menu lies behind; elsewhere the order is left. The venue asks before it drops a changed copy. */
    protected async OnClose(): Promise<void> {
        // Taken before the question, as the inputs may change while the dialog is open, and the
        // order to drop is the one that was asked about.
        const { ticket, place } = this;
        if (this.view.Mobile) return this.onPanel.emit({ main: 'cart', scnd: null, args: null });
        // Only a new order with something on it is asked about here; an untouched one is closed at
        // once.
        const isLost = !ticket.CopyOf && isEdited(ticket);
        if (isLost && !(await askToLose(this._alert, this))) return;
        // The order is not removed here but when the receiver of the request runs `sync`.
        this.onPanel.emit({ main: 'view', scnd: null, args: null, sync: () => place.DelCart(ticket) });
    }

    /**
     * Needs an order with a table: the `!` checks nothing at run time. `main` is left out, so only
     * the second panel is named.
     */
    protected OnViewTable(): void {
        this.onPanel.emit({ scnd: 'opts', args: { qrcode: this.ticket.qrcode! } });
    }

    protected SelectTicket(ticket: Ticket): void {
        this.onPanel.emit({ main: 'view', scnd: null, args: { ticket } });
    }
}
