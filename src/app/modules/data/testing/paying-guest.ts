import { isReadyNews, resumeGuestOrder, shareCash } from '../../model/orders/guest-actions';
import { sumCents, toCents } from '../../model/values/price-parts';
import type { Ticket } from '../../model/ticket';
import type { TicketProduct } from '../../model/ticket-product';
import { ONLINE } from './evening';
import { Guest } from './guest';
import { OnlinePayment } from './online-payment';

/** Also pays with the phone. Where payment comes first, the order waits for it. */
export class PayingGuest extends Guest {
    override async Step(): Promise<void> {
        await this._hear();
        if (this._dice.Chance(0.4)) await this._payOnline(this._chosen());
        else await super.Step();
    }

    /** The phone tells once that an order is ready. */
    private async _hear(): Promise<void> {
        const { qrcode, session } = this.data;
        const ready = qrcode!.tickets.filter(ticket => isReadyNews(ticket, session!));
        if (ready.length) await this._service.Acknowledge(ready);
    }

    protected override async _order(): Promise<Ticket | null> {
        const ticket = await super._order();
        if (ticket?.status !== 'PR') return ticket;
        if (this._dice.Chance(0.4)) await this._payOnline([ticket]);
        else if (this._dice.Chance(0.7)) await this._ask([ticket]);
        else resumeGuestOrder(ticket);
        return ticket;
    }

    /** Some say what they hand over, so that the waiter brings the change. */
    protected override async _ask(tickets: readonly Ticket[]): Promise<void> {
        const open = tickets.filter(({ IsPaid }) => !IsPaid);
        if (!open.length || this._dice.Chance(0.5)) return super._ask(open);
        const note = Math.ceil(sumCents(open, ({ price }) => price) / 50) * 50;
        shareCash(open, this._dice.Chance(0.5) ? note : null);
        await this._service.AskPayment(open, 'PAYCASH');
    }

    private async _payOnline(open: readonly Ticket[]): Promise<void> {
        const { name, evening } = this;
        const tickets = open.filter(ticket => ticket.objid && evening.IsCashier(name, ticket));
        if (!tickets.length) return;
        for (const ticket of tickets) evening.Hand(name, ticket);
        const page = await this._service.Checkout(tickets, {});
        console.log(
            `[EVENING] ${name}: ${page ? 'pays' : 'cannot pay'} online ${tickets.map(({ objref }) => objref).join(', ')}`,
        );
        let amount = 0;
        if (page) {
            const payment = new OnlinePayment(page);
            // The browser leaves the application for the page of the payment.
            await this.Idle();
            this.Crash();
            await payment.End(this.network.Transport, this._dice);
            amount = await payment.Taken(this._server);
            await this.Open();
        }
        // They were paid as the server knew them.
        const others = sumCents(tickets.slice(1), ({ price }) => price);
        for (const [at, ticket] of tickets.entries()) {
            if (amount) evening.Take(ONLINE, ticket, at ? (ticket.price ?? 0) : toCents(amount - others));
            else evening.Hand(null, ticket);
        }
        if (amount) evening.Join(tickets);
        // What was still in the cart, since it was sent back before, is not ordered by that.
        const isSold = ({ status, objid }: TicketProduct) => status === 'AC' && objid !== null;
        if (amount) evening.Confirm(tickets.flatMap(({ products }) => products.filter(isSold)));
    }
}
