import { Injectable, inject } from '@angular/core';
import { alertService } from '../../../modules/common/alert-service';
import { languageService } from '../../../modules/common/language-service';
import { priceParts } from '../../../modules/model/values/price-parts';
import type { PaymentCode, Ticket } from '../../../modules/model/ticket';
import { pay, unpay } from '../../../modules/model/orders/ticket-actions';
import { cashAsking } from './cash-asking';

/** Takes the money for an order that was sent, from whichever screen shows it. */
@Injectable({ providedIn: 'root' })
export class ticketPaying {
    private readonly _alert = inject(alertService);
    private readonly _cash = inject(cashAsking);
    private readonly _lang = inject(languageService);

    /** What came of it: the money was taken, the ticket waits for its invoice, or nothing has changed. */
    async Pay(ticket: Ticket, method: PaymentCode): Promise<'paid' | 'invoice' | null> {
        const cash = method === 'PAYCASH' ? await this._cash.Ask(ticket) : {};
        if (!cash) return null;
        if (!pay(ticket, method, cash.amount)) {
            const [title, message] = ['@ticket_paid_meanwhile_title', '@ticket_paid_elsewhere'];
            if (ticket.IsPaid) await this._alert.Tell(this._lang.tr(title), this._lang.tr(message));
            else await this.TellChanged(ticket.price);
            return null;
        }
        if (ticket.pendpay) return 'invoice';
        if (await this.Send(ticket)) return 'paid';
        unpay(ticket);
        return null;
    }

    /** Somebody has taken the money for an order that was paid or changed meanwhile. */
    TellMissed({ IsPaid, OrderNo, price }: Ticket): Promise<void> {
        if (!IsPaid) return this.TellChanged(price);
        const message = this._lang.tr('@ticket_paid_twice', [OrderNo ?? '']);
        return this._alert.Tell(this._lang.tr('@ticket_paid_meanwhile_title'), message);
    }

    /** Others have changed the order while somebody was taking the money for it. */
    TellChanged(price: number | null): Promise<void> {
        const amount = [priceParts(price).Str, this._lang.tr('@currency')];
        return this._alert.Tell(
            this._lang.tr('@ticket_changed_title'),
            this._lang.tr('@ticket_changed_message', amount),
        );
    }

    /** The change is safe on this device before it has reached the server. */
    async Send(ticket: Ticket): Promise<boolean> {
        const isSent = await ticket.DoCommit(false);
        if (isSent) ticket.place?.DoRefresh('TICKET', true);
        return isSent;
    }
}
