/*
 * Lets a guest pick products from the menu, see the cart, send the order and pay it where the
 * venue asks for that first. The menu and its levels come from ProductMenu; this class decides
 * what guests see there and lays the product, the cart and the payment over it. Every way out of
 * the cart or the payment goes through OnClose, which either stays here or emits onClose. The
 * ticket is also followed from outside, since it may be paid on another page.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { fromEvent } from 'rxjs';
import { backCloses } from '../../../modules/common/back-service';
import { GenericUtils } from '../../../modules/common/generic-utils';
import { OneAtATime } from '../../../modules/common/one-at-a-time';
import { toastService } from '../../../modules/common/toast-service';
import { guestService } from '../../../modules/guest/guest-service';
import { leavePaidOrder, resumeGuestOrder } from '../../../modules/model/orders/guest-actions';
import { canOrder } from '../../../modules/model/orders/guest-order';
import type { Product } from '../../../modules/model/product';
import type { QrCode } from '../../../modules/model/qr-code';
import type { Ticket } from '../../../modules/model/ticket';
import { viewService } from '../../../modules/view-service';
import { IonIcon } from '../../common/icons';
import { UiAmount } from '../../common/ui-amount/ui-amount';
import { UiHeard } from '../../common/ui-heard/ui-heard';
import { UiHidden } from '../../common/ui-hidden/ui-hidden';
import { UiSearch } from '../../common/ui-search/ui-search';
import { UiSearchNote } from '../../common/ui-search/ui-search-note';
import { UiSoon } from '../../common/ui-soon/ui-soon';
import { orderTeller } from '../../model/cart/heard-order';
import { ProductMenu } from '../../model/product/menu/product-menu';
import { UiWayBack } from '../../model/product/menu/ui-way-back';
import { orderableIn } from '../../model/product/ui-product-thumbnail/card-counts';
import { UiProductThumbnail } from '../../model/product/ui-product-thumbnail/ui-product-thumbnail';
import { UiProductView } from '../../model/product/ui-product-view/ui-product-view';
import { UiTicketCart } from '../../model/ticket/ui-ticket-cart/ui-ticket-cart';
import { UiPayment } from '../panel-payment/ui-payment';

/** Why the cart or the payment gives the place back to the menu. */
export type CloseReason = 'hide' | 'cancel' | 'empty' | 'commit' | 'paid';

const TOAST_MS = 2000;

/** The menu from which a guest orders, and the order that comes of it. */
@Component({
    selector: 'ui-order',
    imports: [
        FormsModule,
        IonIcon,
        UiAmount,
        UiHeard,
        UiHidden,
        UiPayment,
        UiProductThumbnail,
        UiProductView,
        UiSearch,
        UiSearchNote,
        UiSoon,
        UiTicketCart,
        UiWayBack,
    ],
    templateUrl: './ui-order.html',
    styleUrl: './ui-order.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiOrder extends ProductMenu {
    @Input({ required: true }) table: QrCode | null = null;
    /**
     * May be null, in which case the menu is there but nothing can be sent.
     */
    @Input() ticket: Ticket | null = null;
    /** True when the order was sent, false when the guest gave it up. */
    @Output() readonly onClose = new EventEmitter<boolean>();

    protected readonly view = inject(viewService);
    private readonly _guest = inject(guestService);
    private readonly _toast = inject(toastService);

    protected readonly normalize = GenericUtils.Normalize;
    protected readonly product = signal<Product | null>(null);
    protected readonly ShowTicket = signal(false);
    protected readonly ShowPayment = signal(false);
    private readonly _narrow = matchMedia('(max-width: 599px)');
    /**
     * A second press while an order is being sent starts no second one, and _leavePaid reads the
     * same state.
     */
    private readonly _sends = new OneAtATime();
    protected readonly sending = this._sends.isBusy;
    /**
     * The paid ticket that was already dealt with, kept so that its further refreshes do not close
     * the panel again.
     */
    private _left: Ticket | null = null;

    constructor() {
        super();
        // No step is given here, unlike for the ticket below.
        this.FollowHeld(
            () => this.place,
            place => place.OnRefresh,
        );
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
            orderTeller(this),
        );
        // Follows the ticket a second time, apart from orderTeller, to notice a payment that was
        // made elsewhere.
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
            ticket => this._leavePaid(ticket),
        );
        // Crossing the width limit changes isSingle, which is a plain getter and tells nobody by
        // itself.
        this.Follow(fromEvent(this._narrow, 'change'));
        backCloses(this.ShowTicket, () => this.ShowTicket.set(false));
        backCloses(
            () => this.product() !== null,
            () => this.product.set(null),
        );
        // Going back from the payment has to run OnPayment and not just hide it, so that the order
        // is opened again for the menu or closed as paid.
        backCloses(this.ShowPayment, () => this.OnPayment());
    }

    /** Phones and narrow windows show either the menu or the order. */
    protected get isSingle(): boolean {
        return this.view.Mobile || this._narrow.matches;
    }

    // The menu

    get CanSend(): boolean {
        return (this.ticket?.Length ?? 0) > 0;
    }

    CanAdd(product: Product): boolean {
        return canOrder(product);
    }

    /** A group is there as long as something in it is sold, also when all of that has run out. */
    protected IsShown(product: Product): boolean {
        // Groups are judged by what they hold, single products just by the search.
        return this.IsFound(product) && (!product.isgroup || orderableIn(product, 'GUEST') > 0);
    }

    protected override _isOffered(product: Product): boolean {
        // Generic products and those hidden from the app are left out for guests.
        return !product.HideApp && !product.IsGeneric;
    }

    protected override _refresh(): void {
        super._refresh();
        // The level a guest stands in may lose its last product with an update. This climbs until
        // a level has something to show, and stops at the top one, which has no parent, even if
        // that is empty.
        while (this.level.parent && !this.level.products.length) this.MoveBack();
    }

    protected OnSelect(product: Product): void {
        if (product.isgroup) this._enter(product);
        else this.product.set(product);
    }

    // The order

    protected OnSendTicket(): Promise<void> {
        return this._sends.Do(async () => {
            // If SendOrder does not succeed, the cart stays open with the order as it was.
            if (this.ticket && (await this._guest.SendOrder(this.ticket))) this.OnClose('commit');
        });
    }

    /** The payment was asked for, or the guest is back at the menu with the same order. */
    protected OnPayment(): void {
        this.ShowPayment.set(false);
        if (!this.ticket) return;
        // A ticket that is to be paid or is paid ends the order. Any other is resumed, so the
        // guest can go on adding to it.
        if (this.ticket.IsToPay || this.ticket.IsPaid) this.OnClose('paid');
        else resumeGuestOrder(this.ticket);
    }

    /** Who scans the code again has two pages of one order, and pays it on one of them. */
    private _leavePaid(ticket: Ticket): void {
        // Leaves tickets alone that are unpaid, already handled, or just being sent from this
        // page, where OnSendTicket does the closing.
        if (!ticket.IsPaid || this.sending() || ticket === this._left) return;
        // Noted before anything else, since the steps below may lead to another refresh of the
        // same ticket.
        this._left = ticket;
        this.ShowPayment.set(false);
        // Comes before OnClose, so that what was chosen after the payment has left the paid ticket
        // by the time the panel reports back.
        leavePaidOrder(ticket);
        this._toast.ShowAlert('success', this.tr('@place_ticket_payment_done'));
        this.OnClose('paid');
    }

    /**
     * Decides what follows from the reason. 'hide' just uncovers the menu, 'commit' goes on to the
     * payment where the venue wants it first, and 'cancel' and 'empty' give the order up. Whatever
     * gets past the first checks ends at the top of the menu with onClose, which carries true for
     * 'commit' and 'paid'.
     */
    OnClose(reason: CloseReason): void {
        this.ShowTicket.set(false);
        if (reason === 'hide') return;
        // Returns before onClose is emitted: the order is sent but not paid, and OnPayment or
        // _leavePaid finishes it.
        if (reason === 'commit' && this.place.IsPrepay) return this.ShowPayment.set(true);
        const isDone = reason === 'commit' || reason === 'paid';
        // Not waited for, so the panel closes at once.
        if (!isDone && this.ticket) void this._guest.DropOrder(this.ticket);
        if (reason === 'empty') this._toast.ShowAlert('primary', this.tr('@place_ticket_cancelled_toast'), TOAST_MS);
        this.MoveHome();
        this.onClose.emit(isDone);
    }
}
