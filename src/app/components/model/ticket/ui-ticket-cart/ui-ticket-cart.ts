/*
 * Shows an order that is still being put together and turns each button into a CartEnd event for
 * the host; the cart itself neither closes nor empties anything. While it holds a ticket it keeps
 * that ticket's isopen set, and hands the mark on when another ticket comes in. It redraws on
 * changes of the ticket, of its place and of what is on sale.
 */
import { LONGEST_TEXT } from '@wire/records';
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    Output,
    SimpleChanges,
    inject,
} from '@angular/core';
import { FormsModule } from '@angular/forms';
import { merge } from 'rxjs';
import { alertService } from '../../../../modules/common/alert-service';
import { languageSupport } from '../../../../modules/common/language-support';
import { OneAtATime } from '../../../../modules/common/one-at-a-time';
import { dataService } from '../../../../modules/data-service';
import { guestService } from '../../../../modules/guest/guest-service';
import { followMenu } from '../../../../modules/model/orders/guest-actions';
import type { Ticket } from '../../../../modules/model/ticket';
import { viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiHeard } from '../../../common/ui-heard/ui-heard';
import { KbTextArea } from '../../../common/ui-keyboard/kb-text-area';
import { UiCartProduct } from '../../product/ui-cart-product/ui-cart-product';
import { newMinutes } from '../../cart/new-minutes';
import { UiCartExtra } from '../ui-cart-extra/ui-cart-extra';
import { UiCartOffer } from '../ui-cart-offer/ui-cart-offer';

/** What is sold, and for how much. */
const PRICED = ['PRODUCT', 'OFFER', 'EXTRA'] as const;

/** What the host does next: it alone shows, hides and drops orders. */
export type CartEnd = 'hide' | 'cancel' | 'empty' | 'commit';

/** The order of a guest or a delivery customer, before it is sent. */
@Component({
    selector: 'ui-cart-modify',
    imports: [FormsModule, IonIcon, KbTextArea, UiAmount, UiCartExtra, UiCartOffer, UiCartProduct, UiHeard],
    templateUrl: './ui-ticket-cart.html',
    styleUrl: './ui-ticket-cart.css',
    host: { '[class.bare]': '!view.Scrollbar' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketCart extends languageSupport implements OnChanges {
    @Input({ required: true }) ticket!: Ticket;
    /** The menu is behind the cart, which leads back to it. */
    @Input() covers = false;
    @Output() readonly onClose = new EventEmitter<CartEnd>();

    protected readonly view = inject(viewService);
    protected readonly longest = LONGEST_TEXT;
    /**
     * Shared by the sending and by IsSending, so what the screen shows as busy is the very run
     * that OnCommit started.
     */
    private readonly _sends = new OneAtATime();
    protected readonly IsSending = this._sends.isBusy;
    private readonly _alert = inject(alertService);
    private readonly _guest = inject(guestService);

    constructor() {
        super();
        const minutes = newMinutes(inject(dataService).Clock);
        // Prices can change with the clock as well as with the menu, so newMinutes is merged with
        // the refreshes of all three priced targets. followMenu goes along as the action, which
        // the two calls below do without. The ticket must have a place by then.
        this.FollowHeld(
            () => this.ticket,
            ({ place }) => merge(minutes, ...PRICED.map(target => place!.OnTargetRefresh(target))),
            followMenu,
        );
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
        );
        this.FollowHeld(
            () => this.ticket.place,
            place => place.OnTargetRefresh('TICKET'),
        );
    }

    /** Offers and supplements are worked out on an order that somebody works on. */
    ngOnChanges({ ticket }: SimpleChanges): void {
        // The entry is missing when only covers has changed, and has no previous value the first
        // time; in both cases there is no former ticket to release.
        const before = ticket?.previousValue as Ticket | undefined;
        // The old ticket is released before the new one is marked, so the cart never leaves two of
        // them open.
        if (before) before.isopen = false;
        this.ticket.isopen = true;
    }

    override OnDestroy(): void {
        super.OnDestroy();
        // Without this the ticket would stay marked as open after the cart is gone.
        this.ticket.isopen = false;
    }

    get IsPrepay(): boolean {
        // Under DEVRY this is false even where the place wants payment first.
        return this.ticket.place!.IsPrepay && this.view.Access !== 'DEVRY';
    }

    OnHide(): void {
        this.onClose.emit('hide');
    }

    /** Beside the menu there is nothing to go back to. */
    async OnClose(): Promise<void> {
        // Over the menu, closing only hides the cart and the order stays. Otherwise it means
        // cancelling, with a question first if there are products.
        if (this.covers) this.OnHide();
        else await this._end('cancel', this.ticket.products.length > 0);
    }

    async OnCancel(): Promise<void> {
        await this._end('cancel', !this.ticket.IsEmpty);
    }

    async OnClear(): Promise<void> {
        await this._end('empty', !this.ticket.IsEmpty);
    }

    OnCommit(): Promise<void> {
        return this._sends.Do(async () => {
            // Under DEVRY nothing is sent from here and the host is told at once. For others the
            // order has to be sent first; if SendOrder answers false, no event goes out and the
            // cart stays as it is.
            const isDone = this.view.Access === 'DEVRY' || (await this._guest.SendOrder(this.ticket));
            if (isDone) this.onClose.emit('commit');
        });
    }

    private async _end(reason: 'cancel' | 'empty', isAsked: boolean): Promise<void> {
        const [title, message] =
            reason === 'cancel'
                ? ['@ticket_cancel_confirm_tittle', '@ticket_cancel_confirm_message']
                : ['@ticket_remove_all_confirm_tittle', '@ticket_remove_all_confirm_message'];
        // An order with nothing to lose ends without a question. If the question is answered with
        // no, nothing is emitted and the order remains.
        if (!isAsked || (await this._alert.Ask(this.tr(title), this.tr(message)))) this.onClose.emit(reason);
    }
}
