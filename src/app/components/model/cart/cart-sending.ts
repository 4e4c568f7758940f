import { Injectable, inject, signal } from '@angular/core';
import { alertService } from '../../../modules/common/alert-service';
import { languageService } from '../../../modules/common/language-service';
import { toastService } from '../../../modules/common/toast-service';
import { commitChanged } from '../../../modules/model/orders/changed-tickets';
import type { PaymentCode, Ticket } from '../../../modules/model/ticket';
import { dropOrder, pay, placeOrder, unpay, unplaceOrder } from '../../../modules/model/orders/ticket-actions';
import { othersOf } from '../../../modules/model/orders/ticket-copy';
import { viewService, type PanelRequest } from '../../../modules/view-service';
import { cashAsking } from '../ticket/cash-asking';
import { paymentText } from '../ticket/payment-icon';
import { ticketPaying } from '../ticket/ticket-paying';

const TOAST_MS = 2_000;
type Leave = (request: PanelRequest) => void;

/** What happens with an order that is sent: it is paid, its bill is printed, or neither. */
type Wish = PaymentCode | 'PRINT' | null;

/** Sends, takes the money for, and gives up what is in the cart, from whichever screen shows it. */
@Injectable({ providedIn: 'root' })
export class cartSending {
    private readonly _alert = inject(alertService);
    private readonly _cash = inject(cashAsking);
    private readonly _lang = inject(languageService);
    private readonly _paying = inject(ticketPaying);
    private readonly _toast = inject(toastService);
    private readonly _view = inject(viewService);

    /** The order that is about to leave the cart: whoever taps again meanwhile wants the same. */
    readonly Leaving = signal<Ticket | null>(null);

    /** `leave` takes the request for the next panel, and is not called when the person has changed their mind. */
    Send(cart: Ticket, wish: Wish, leave: Leave): Promise<void> {
        return this._once(cart, () => this._send(cart, wish, leave));
    }

    /** Gives up what is in the cart. With a copy goes the order that was sent. */
    Drop(cart: Ticket, leave: Leave): Promise<void> {
        return this._once(cart, () => this._drop(cart, leave));
    }

    /** The money is asked for first: until the order has left, nothing may change. */
    private async _send(cart: Ticket, wish: Wish, leave: Leave): Promise<void> {
        const isPrinted = wish === 'PRINT';
        const payment = isPrinted ? null : wish;
        // The dialog names the sum of this moment. Where none opens, what the screen shows was asked for already.
        if (payment === 'PAYCASH' && cart.place?.CashModal) cart.DoUpdate();
        cart.isagreed = true;
        const cash = payment === 'PAYCASH' ? await this._cash.Ask(cart) : {};
        if (!cash) return;
        const asked = cart.price;
        const ticket = placeOrder(cart);
        const isSettled = ticket.IsPaid;
        const isPaying = payment !== null && pay(ticket, payment, cash.amount);
        // No paper may name an order, or a sum, that no book knows.
        if (isPrinted) ticket.DoPrint(false, false, true);
        const { price } = ticket;
        // Nobody leaves before the order is safe on this device: the page may be closed then.
        const others = commitChanged(othersOf(cart), false);
        if (!(await ticket.DoCommit(false)) || !(await others)) {
            if (isPaying) unpay(ticket);
            unplaceOrder(cart);
            return;
        }
        leave({ main: 'view', scnd: null, args: ticket.pendpay || isPrinted ? { ticket } : null });
        if (isSettled) await this._tell('@ticket_paid_meanwhile_title', '@ticket_paid_meanwhile_message');
        else if (payment && price !== asked) await this._paying.TellChanged(price);
        else {
            const sent = this._view.IsOnline ? '@place_ticket_sent_toast' : '@place_ticket_waiting_toast';
            // The buttons that take the money stand beside the one that only sends.
            this._say(sent, ...(payment && ticket.IsPaid ? [paymentText(payment)] : []));
        }
    }

    private async _drop(cart: Ticket, leave: Leave): Promise<void> {
        const isSent = cart.CopyOf !== null;
        // Whoever only wants to leave the changes would lose the bill of a table.
        const message = isSent ? '@ticket_cancel_sent_message' : '@ticket_cancel_confirm_message';
        const ask = () => this._alert.Ask(this._lang.tr('@ticket_cancel_confirm_tittle'), this._lang.tr(message));
        if ((isSent || !cart.IsEmpty) && !(await ask())) return;
        const ticket = dropOrder(cart);
        const others = commitChanged(othersOf(cart), false);
        const isDropped = (!ticket || (await ticket.DoCommit(false))) && (await others);
        leave({ main: 'view', scnd: null, args: null });
        if (isDropped) this._say('@place_ticket_cancelled_toast');
    }

    private async _once(cart: Ticket, work: () => Promise<void>): Promise<void> {
        if (this.Leaving() === cart) return;
        this.Leaving.set(cart);
        try {
            await work();
        } finally {
            cart.isagreed = false;
            // What is still in the cart can be sent after all.
            if (cart.place?.cart.includes(cart)) this.Leaving.set(null);
        }
    }

    private _say(...texts: string[]): void {
        this._toast.ShowAlert('primary', texts.map(text => this._lang.tr(text)).join(' · '), TOAST_MS);
    }

    private _tell(title: string, message: string): Promise<void> {
        return this._alert.Tell(this._lang.tr(title), this._lang.tr(message));
    }
}
