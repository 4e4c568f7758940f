/*
 * Lets a guest choose among the open bills of a table, or takes the one ticket it is given, and
 * asks staff to collect the money. The choice lives in a set outside the component; the price and
 * the ways to pay are worked out from it at each reading. A payment passes the nearness check and
 * the cash question, and since both take time, the bills are checked again before staff are asked.
 * A refresh of the table drops the cached list and closes the panel when no open bill is left.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject, signal } from '@angular/core';
import { elapsed } from '../../../modules/common/elapsed';
import { languageSupport } from '../../../modules/common/language-support';
import { OneAtATime } from '../../../modules/common/one-at-a-time';
import { toastService } from '../../../modules/common/toast-service';
import { guestService } from '../../../modules/guest/guest-service';
import { nearByControl } from '../../../modules/guest/near-by-control';
import { WaiterPayment, openBills, shareCash } from '../../../modules/model/orders/guest-actions';
import type { Place } from '../../../modules/model/place';
import { sumCents } from '../../../modules/model/values/price-parts';
import type { QrCode } from '../../../modules/model/qr-code';
import type { Ticket } from '../../../modules/model/ticket';
import { IonIcon } from '../../common/icons';
import { UiAmount } from '../../common/ui-amount/ui-amount';
import { UiPaypalTicket } from '../../common/ui-paypal/ui-paypal';
import { UiTitleBar } from '../../common/ui-title-bar/ui-title-bar';
import { SidePanel } from '../../common/side-panel';
import { cashAsking } from '../../model/ticket/cash-asking';
import { GuestReceipt } from '../guest-receipt/guest-receipt';

/** The bills that the guest has ticked stay so while the panel is closed. */
const chosen = new WeakSet<Ticket>();

/** Which of the table's bills a guest pays, and how. */
@Component({
    selector: 'ui-payment',
    imports: [GuestReceipt, IonIcon, SidePanel, UiAmount, UiPaypalTicket, UiTitleBar],
    templateUrl: './ui-payment.html',
    styleUrls: ['../guest-panel.css', '../guest-bill.css', './ui-payment.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPayment extends languageSupport {
    @Input() table: QrCode | null = null;
    /** The one ticket to pay, whatever its state; without it all that are open at the table. */
    @Input() ticket: Ticket | null = null;
    /** True when somebody was asked to take the money. */
    @Output() readonly onClose = new EventEmitter<boolean>();

    protected readonly ShowPayment = signal(false);
    private readonly _payments = new OneAtATime();
    /**
     * The refresh reads this too, and leaves the ending to a payment that is still running.
     */
    protected readonly busy = this._payments.isBusy;
    protected ShowTicket: Ticket | null = null;
    private readonly _guest = inject(guestService);
    private readonly _near = inject(nearByControl);
    private readonly _cash = inject(cashAsking);
    private readonly _toast = inject(toastService);
    /**
     * The open bills of the table, kept between two refreshes; null means that they must be worked
     * out anew. It stays unused while a single ticket is given.
     */
    private _tickets: readonly Ticket[] | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this._qrcode,
            table => table.OnRefresh,
            () => this._refresh(),
        );
        // A change of the place leaves the list of bills as it is, so there is nothing to drop
        // here. What depends on it are the minimums and the accepted ways to pay.
        this.FollowHeld(
            () => this._qrcode?.place,
            place => place.OnRefresh,
        );
    }

    /**
     * A given ticket brings its own table, which goes before the table input.
     */
    private get _qrcode(): QrCode | null {
        return this.ticket?.qrcode ?? this.table;
    }

    /**
     * Needs a ticket or a table that has its place: the exclamation marks check nothing at run
     * time.
     */
    get place(): Place {
        return this._qrcode!.place!;
    }

    get Tickets(): readonly Ticket[] {
        if (this.ticket) return [this.ticket];
        return (this._tickets ??= this.table ? openBills(this.table) : []);
    }

    /**
     * A sole bill counts as chosen without a tick. With two bills and no tick the choice is empty.
     */
    get Selected(): readonly Ticket[] {
        const { Tickets } = this;
        return Tickets.length === 1 ? Tickets : Tickets.filter(ticket => chosen.has(ticket));
    }

    /**
     * Summed by cents, so 12.50 and 7.30 give 19.8.
     */
    get price(): number {
        return sumCents(this.Selected, ({ price }) => price);
    }

    /**
     * One bill that needs an invoice is enough to rule out PayPal for the whole choice.
     */
    get NeedsInvoice(): boolean {
        return this.Selected.some(({ ToInvoice }) => ToInvoice);
    }

    /** Somebody comes to the table for the money. */
    get CanCash(): boolean {
        return this.place.TableService;
    }

    /**
     * The minimum applies to the sum and not to each bill: with a minimum of 10, a bill of 7.30 is
     * too little alone but passes together with one of 12.50. Exactly 10 is enough.
     */
    get CanCard(): boolean {
        return this.place.AcceptCard && this.price >= this.place.CardMinimum;
    }

    get CanPaypal(): boolean {
        return !this.NeedsInvoice && this.place.AcceptPayPal && this.price >= this.place.PaypalMinimum;
    }

    TicketElapsed({ created }: Ticket): string {
        return this.tr(...elapsed('@created_time_', created));
    }

    OnToggle(ticket: Ticket): void {
        // The deletion returns true when the bill was ticked, and then nothing more is done;
        // otherwise it is added.
        if (!chosen.delete(ticket)) chosen.add(ticket);
    }

    OnShowTicket(ticket: Ticket): void {
        this.ShowTicket = ticket;
    }

    OnHideTicket(): void {
        this.ShowTicket = null;
    }

    /**
     * Unlike the toggle this never takes a tick away, so confirming a bill that is already ticked
     * keeps it chosen.
     */
    OnCheckTicket(ticket: Ticket): void {
        chosen.add(ticket);
        this.OnHideTicket();
    }

    OnShowPayment(): void {
        this.ShowPayment.update(shown => !shown);
    }

    OnHidePayment(): void {
        this.ShowPayment.set(false);
    }

    OnClose(): void {
        this.onClose.emit(false);
    }

    /** One payment at a time: staff would be sent twice for the same money. */
    OnPay(payment: WaiterPayment): Promise<void> {
        // The panel reports true only when staff were really asked. After a false it is either
        // still open for another try or has been closed by the ending of settled bills.
        return this._payments.Do(async () => {
            if (await this._pay(payment)) this.onClose.emit(true);
        });
    }

    private async _pay(payment: WaiterPayment): Promise<boolean> {
        // Taken before the first wait, so that ticks changed meanwhile don't alter what is being
        // paid.
        const wanted = this.Selected;
        // Nearness matters only where somebody comes to the table; without table service the check
        // is left out.
        if (this.CanCash && !(await this._near.Check(this.place))) return false;
        const cash = payment === 'PAYCASH' ? await this.OnPaycash(wanted) : null;
        // Only undefined stops here. Null goes on: it stands for a payment without cash or for an
        // amount left open.
        if (cash === undefined) return false;
        // Staff may have settled some meanwhile.
        const tickets = wanted.filter(ticket => this.Tickets.includes(ticket) && !ticket.IsPaid);
        // The list was read again after the waits. A single given ticket is always in it, so for
        // that one only its paid state decides.
        if (!tickets.length) {
            this._endSettled(wanted);
            return false;
        }
        // Must come before the request, as it writes on each bill what is handed over: 50 for
        // bills of 12.50 and 7.30 becomes 42.70 and 7.30.
        if (payment === 'PAYCASH') shareCash(tickets, cash);
        return this._guest.AskPayment(tickets, payment);
    }

    /** A friend at the table may pay the last bill while this guest still reads it. */
    private _refresh(): void {
        // The old list is kept because reading the getter below builds a new one. Only a change
        // from some bills to none ends the panel, so one that opens on a table without bills stays
        // open.
        const before = this._tickets;
        this._tickets = null;
        if (before?.length && !this.Tickets.length && !this.busy()) this._endSettled(before);
    }

    /**
     * The success message needs every bill to be paid; one that is still to be paid turns it into
     * the pending message. In other cases the panel closes without a word.
     */
    private _endSettled(tickets: readonly Ticket[]): void {
        if (tickets.every(({ IsPaid }) => IsPaid)) {
            this._toast.ShowAlert('success', this.tr('@place_ticket_payment_done'));
        } else if (tickets.some(({ IsToPay }) => IsToPay)) {
            this._toast.ShowAlert('primary', this.tr('@place_ticket_payment_pending'));
        }
        this.OnClose();
    }

    /** What the guest hands over: null when that was left open, and undefined when the guest thought better of it. */
    async OnPaycash(tickets: readonly Ticket[]): Promise<number | null | undefined> {
        // A missing answer passes through as undefined, an answer without an amount becomes null,
        // and an amount of 0 stays 0.
        const answer = await this._cash.AskGuest(tickets);
        return answer && (answer.amount ?? null);
    }
}
