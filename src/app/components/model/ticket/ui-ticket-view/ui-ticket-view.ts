/*
 * Shows one placed ticket and turns what staff tap into a change of the model, which is then sent.
 * `Action` holds the current mode, and `_show` is the one way to change it, because it also drops
 * what was half chosen in the mode before. The rules of the changes lie in `ticket-actions` and
 * `ticketPaying`; the methods here call them, send the result through `_commit` and emit an action
 * once that has succeeded. The `ticket` input can be replaced during a wait, so methods that go on
 * afterwards hold the ticket they began with in a local constant. Changes from other panels and
 * devices arrive through `_follow`.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Input,
    OnChanges,
    Output,
    SimpleChanges,
    inject,
    signal,
    viewChild,
} from '@angular/core';
import { INVOICE_MAX_PRICE } from '@wire/taxes';
import { alertService } from '../../../../modules/common/alert-service';
import { toastService } from '../../../../modules/common/toast-service';
import { languageSupport } from '../../../../modules/common/language-support';
import { OneAtATime } from '../../../../modules/common/one-at-a-time';
import { IonMenuButton } from '../../../../modules/common/toolkit';
import { dataService } from '../../../../modules/data-service';
import type { PayAccount } from '../../../../modules/model/pay-account';
import type { Place } from '../../../../modules/model/place';
import type { QrCode } from '../../../../modules/model/qr-code';
import type { PaymentCode, Ticket } from '../../../../modules/model/ticket';
import * as staff from '../../../../modules/model/orders/ticket-actions';
import type { TicketProduct } from '../../../../modules/model/ticket-product';
import { PanelRequest, viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/staff-icons';
import { moneyText } from '../../../common/money-texts';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiHeard } from '../../../common/ui-heard/ui-heard';
import { UiMenu } from '../../../common/ui-menu/ui-menu';
import { nameOfOrder } from '../../cart/heard-order';
import { UiTicketProduct } from '../../product/ui-ticket-product/ui-ticket-product';
import { paymentIcon, paymentText } from '../payment-icon';
import { ticketPaying } from '../ticket-paying';
import { UiTicketExtra } from '../ui-ticket-extra/ui-ticket-extra';
import { UiTicketInvoice } from '../ui-ticket-invoice/ui-ticket-invoice';
import { UiTicketOffer } from '../ui-ticket-offer/ui-ticket-offer';
import { UiTicketThumbnail } from '../ui-ticket-thumbnail/ui-ticket-thumbnail';
import { Choice, accountChoices, tableChoices } from './choices';
import { OptionName, optionsOf } from './ticket-options';

/**
 * 'merge' and 'split' have the same name as their option and are passed straight on by `OnOption`,
 * while 'retrn' and 'invce' differ from the options 'return' and 'invoice' and are mapped there.
 */
type Mode = 'view' | 'merge' | 'split' | 'retrn' | 'account' | 'table' | 'invce';

/** What was done to the ticket, once that is safe. */
export type TicketAction =
    'ACCOUNT' | 'CANCEL' | 'PAYMENT' | 'RETURN' | 'REFUND' | 'MERGE' | 'SPLIT' | 'TABLE' | 'REOPEN';

/** An order that was sent, with all that staff do with it. */
@Component({
    selector: 'ui-ticket-view',
    imports: [
        IonIcon,
        IonMenuButton,
        NgTemplateOutlet,
        UiAmount,
        UiHeard,
        UiMenu,
        UiTicketExtra,
        UiTicketInvoice,
        UiTicketOffer,
        UiTicketProduct,
        UiTicketThumbnail,
    ],
    templateUrl: './ui-ticket-view.html',
    styleUrls: ['../order-panel.css', './ui-ticket-view.css'],
    host: { '[class.bare]': '!view.Scrollbar', '[class.mobile]': 'view.Mobile' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiTicketView extends languageSupport implements OnChanges {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) ticket!: Ticket;

    /**
     * Emitted once the ticket is paid, when it turns out to be cancelled, or when a cancellation
     * or a return that was sent leaves it no longer valid.
     */
    @Output() readonly onClose = new EventEmitter<void>();
    /**
     * Carries the new ticket and comes before the split is sent, so a listener hears of the part
     * before it hears 'SPLIT'.
     */
    @Output() readonly onSplit = new EventEmitter<Ticket>();
    @Output() readonly onAction = new EventEmitter<TicketAction>();
    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    protected readonly view = inject(viewService);
    private readonly _alert = inject(alertService);
    private readonly _data = inject(dataService);
    private readonly _paying = inject(ticketPaying);
    private readonly _toast = inject(toastService);
    protected readonly MaxPrice = INVOICE_MAX_PRICE;
    protected readonly paymentIcon = paymentIcon;
    protected readonly nameOfOrder = nameOfOrder;

    protected readonly Action = signal<Mode>('view');
    protected readonly ShowOptions = signal(false);
    /** The accounts, or the tables, as they were when they were asked for. */
    protected readonly choices = signal<readonly Choice[]>([]);
    protected readonly account = signal<PayAccount | null>(null);
    protected readonly other = signal<Ticket | null>(null);
    /** How the ticket would look with the other one merged into it. */
    private readonly _preview = signal<Ticket | null>(null);
    /**
     * One instance serves preparing, paying, giving back, merging and splitting, so they share a
     * single busy state.
     */
    private readonly _actions = new OneAtATime();
    protected readonly busy = this._actions.isBusy;
    /**
     * The state at the last look. It lets a cancellation close the panel just once, and lets a
     * ticket that was already cancelled when it was opened stay in view.
     */
    private _wasCancelled = false;
    private _part = { choice: '', price: 0 };
    private readonly _scroll = viewChild<ElementRef<HTMLElement>>('scroll');

    constructor() {
        super();
        this.Follow(this.view.OnTheme);
        // The ticket is read through a function because inputs aren't set yet while the
        // constructor runs.
        this.FollowHeld(
            () => this.ticket,
            ticket => ticket.OnRefresh,
            ticket => this._follow(ticket),
        );
    }

    /** What was being done belongs to the ticket that was shown before. */
    ngOnChanges({ ticket }: SimpleChanges): void {
        // A change of `place` alone also leads here, and it must not throw away what is being done
        // to the same ticket.
        if (!ticket) return;
        this._unselect(ticket.previousValue as Ticket | undefined);
        this._wasCancelled = this.ticket.IsCancelled;
        this._show(this.ticket.pendpay ? 'invce' : 'view');
    }

    /**
     * The units belong to the model and outlive the panel, so marks that were left on them would
     * show up when the ticket is opened again.
     */
    override OnDestroy(): void {
        super.OnDestroy();
        this._unselect(this.ticket);
    }

    protected get shown(): Ticket {
        return this._preview() ?? this.ticket;
    }

    protected get state(): 'cancelled' | 'paid' | null {
        if (this.ticket.IsCancelled) return 'cancelled';
        return this.ticket.IsPaid ? 'paid' : null;
    }

    protected get options() {
        return this.ShowOptions() ? optionsOf(this.ticket) : [];
    }

    protected get paid(): string {
        return paymentText(this.ticket.payment);
    }

    protected get CanDone(): boolean {
        return !this.place.IsDirect && this.ticket.ProductsToPrepare.length > 0;
    }

    /** What comes next for an open order. A guest may wait for somebody with the card reader. */
    protected get NextStep(): 'prepare' | 'cash' | 'card' {
        // With dishes still to prepare, a place that is paid afterwards gets 'prepare', while a
        // prepaid one goes straight to the money. There a request for 'PAYCARD' gives 'card', and
        // no request or another one gives 'cash'.
        if (this.CanDone && !this.place.IsPrepay) return 'prepare';
        return this.ticket.request?.reason === 'PAYCARD' ? 'card' : 'cash';
    }

    protected get MergeTickets(): readonly Ticket[] {
        return staff.mergeable(this.ticket);
    }

    private get _selected(): TicketProduct[] {
        return this.ticket.products.filter(({ isSelected }) => isSelected);
    }

    /**
     * A single marked unit with status 'AC' is enough, since `OnTicketReturn` leaves out the
     * marked ones with another status.
     */
    protected get CanReturn(): boolean {
        return this._selected.some(({ status }) => status === 'AC');
    }

    /** Something has to stay. */
    protected get CanSplit(): boolean {
        const chosen = this._selected.length;
        // Units with status 'DE' don't count as staying. Of three units with one 'DE', ticking
        // both others gives false, ticking one gives true.
        return chosen > 0 && this.ticket.products.some(({ status, isSelected }) => status !== 'DE' && !isSelected);
    }

    /** Reckoned once for each choice, however often it is drawn. */
    protected get SplitPrice(): number {
        const units = this._selected;
        // The price is part of the key, so a ticket whose price changes under the same marks is
        // reckoned again. Units of the same product still differ by their `objref`.
        const choice = [this.ticket.price, ...units.map(({ objref }) => objref)].join();
        if (this._part.choice !== choice) this._part = { choice, price: staff.previewSplit(this.ticket, units) };
        return this._part.price;
    }

    // Panels

    protected OnViewTable(): void {
        this.onPanel.emit({ scnd: 'table', args: { qrcode: this.ticket.qrcode! } });
    }

    protected TicketModify(): void {
        // The cart gets a copy to work on, and the same copy goes to the panel, so that both mean
        // one object.
        const ticket = this.ticket.Copy();
        this.place.AddCart(ticket);
        this.onPanel.emit({ main: 'cart', scnd: null, args: { ticket } });
    }

    protected CancelAction(): void {
        this._show('view');
    }

    /**
     * The result is a promise for some options and nothing for others, hence `unknown`.
     */
    protected OnOption(option: OptionName): unknown {
        switch (option) {
            case 'print':
                return this.ticket.DoPrint();
            case 'modify':
                return this.TicketModify();
            case 'account':
                this.choices.set(accountChoices(this.place, this.tr('@place_account_no_name')));
                return this._show('account');
            case 'table':
                this.choices.set(tableChoices(this.place, (key, args) => this.tr(key, args)));
                return this._show('table');
            case 'return':
                return this._show('retrn');
            case 'invoice':
                return this._show('invce');
            case 'merge':
            case 'split':
                return this._show(option);
            case 'paycash':
                return this.OnChangePayment('PAYCASH');
            case 'paycard':
                return this.OnChangePayment('PAYCARD');
            case 'reopen':
                return this.OpenTicket();
            case 'cancel':
                return this.TicketCancel();
        }
    }

    // Serving and money

    protected OnPrepare(): Promise<void> {
        return this._actions.Do(async () => {
            this.ticket.status = 'RD';
            await this._paying.Send(this.ticket);
        });
    }

    protected OnCommit(payment: PaymentCode): Promise<void> {
        const { ticket } = this;
        return this._actions.Do(async () => {
            const result = await this._paying.Pay(ticket, payment);
            // If the shell has moved on to another ticket during the payment, neither the mode nor
            // the closing may touch that one. Any result besides 'invoice' and 'paid' leaves the
            // panel as it is.
            if (ticket !== this.ticket) return;
            if (result === 'invoice') this._show('invce');
            if (result === 'paid') this.onClose.emit();
        });
    }

    protected OnPayAccount(): Promise<void> {
        const { ticket } = this;
        return this._actions.Do(async () => {
            // False means that the account can't be charged any more, for example because it was
            // blocked after the list was drawn. Nothing is sent then, and staff start again from
            // the plain view.
            if (!staff.payOnAccount(ticket, this.account()!)) {
                this._toast.ShowAlert('danger', this.tr('@changed_elsewhere_error'));
                return this._show('view');
            }
            // The ticket is marked as paid before it is sent. If sending fails, `unpay` takes that
            // back, and the panel stays open on an unpaid ticket.
            if (await this._commit('ACCOUNT', ticket)) this.onClose.emit();
            else staff.unpay(ticket);
        });
    }

    protected async OnChangePayment(payment: PaymentCode): Promise<void> {
        staff.changePayment(this.ticket, payment);
        await this._commit('PAYMENT', this.ticket);
    }

    protected async TicketCancel(): Promise<void> {
        const { ticket } = this;
        // The ticket was fixed before the question, so the answer applies to the one that staff
        // were asked about even if another is shown by then.
        if (!(await this._ask('@place_cancel_ticket_confirm_tittle', '@place_cancel_ticket_confirm_message'))) return;
        staff.reject(ticket);
        if ((await this._commit('CANCEL', ticket)) && !ticket.IsValid) this.onClose.emit();
    }

    protected async OpenTicket(): Promise<void> {
        const { ticket } = this;
        const message = [this.tr('@place_ticket_open_message')];
        // Their money stays there until somebody returns it.
        const price = moneyText(ticket.price) + this.tr('@currency');
        if (ticket.payment === 'PAYPAL') message.push(`${this.tr('@place_refund_paypal')}: ${price}`);
        if (!(await this._alert.Ask(this.tr('@place_ticket_open_confirm'), message.join('<br>')))) return;
        staff.reopen(ticket);
        await this._commit('REOPEN', ticket);
    }

    protected OnTicketReturn(): Promise<void> {
        // The units are picked out at the tap, before the work waits for its turn and before
        // `_show` clears the marks.
        const units = this._selected.filter(({ status }) => status === 'AC');
        return this._giveBack('RETURN', ticket => staff.takeBack(ticket, ...units));
    }

    protected OnTicketRefund(): Promise<void> {
        return this._giveBack('REFUND', staff.refund);
    }

    /**
     * The change is made first, then the view goes back to normal, and only then is it sent. The
     * panel closes if the ticket was sent and is no longer valid, and otherwise stays open.
     */
    private _giveBack(action: TicketAction, work: (ticket: Ticket) => void): Promise<void> {
        const { ticket } = this;
        return this._actions.Do(async () => {
            work(ticket);
            this._show('view');
            const isSent = await this._commit(action, ticket);
            if (isSent && !ticket.IsValid) this.onClose.emit();
        });
    }

    // Moving

    protected OnTicketMerge(other: Ticket): void {
        this.other.set(other);
        this._preview.set(staff.previewMerge(this.ticket, other));
    }

    protected OnMergeCommit(): Promise<void> {
        // Both tickets are read up front, because `_show` sets `other` to null before the merge is
        // tried.
        const [ticket, other] = [this.ticket, this.other()!];
        return this._actions.Do(async () => {
            this._show('view');
            // A refused merge is explained by the first reason that fits: this ticket is paid, the
            // other one is paid or about to be, or else the general message, as when the other has
            // moved to another table.
            if (staff.merge(ticket, other)) await this._commit('MERGE', ticket, other);
            else if (ticket.IsPaid) await this._tellPaid();
            else if (other.IsPaid || other.IsToPay) await this._tellPaid('@ticket_other_paid');
            else await this._alert.Tell(this.tr('@place_ticket_merge_ticket'), this.tr('@ticket_merge_impossible'));
        });
    }

    protected OnTicketSplit(): Promise<void> {
        const { ticket } = this;
        return this._actions.Do(async () => {
            // The split has to read the marked units before `_show` clears their marks; the other
            // way round it would get an empty choice.
            const part = staff.split(ticket, ...this._selected);
            this._show('view');
            if (!part) return this._tellPaid();
            this.onSplit.emit(part);
            await this._commit('SPLIT', ticket, part);
        });
    }

    protected async OnTicketTable(table: QrCode | null): Promise<void> {
        const { ticket } = this;
        // Null stands for no table. Choosing the present one changes nothing and leaves the list
        // of tables open.
        if (table === ticket.qrcode) return;
        staff.moveTo(ticket, table);
        this._show('view');
        await this._commit('TABLE', ticket);
    }

    private _show(mode: Mode): void {
        // Units are ticked in these two modes, so entering them leaves the marks and the scroll
        // position alone. Every other mode starts unmarked and at the top.
        if (mode !== 'split' && mode !== 'retrn') {
            this._unselect(this.ticket);
            // What to tap next stands above the dishes.
            const list = this._scroll()?.nativeElement;
            // The first call comes from `ngOnChanges` before the template is drawn, when there is
            // no list yet.
            if (list) list.scrollTop = 0;
        }
        this._preview.set(null);
        this.other.set(null);
        this.account.set(null);
        this.ShowOptions.set(false);
        this.Action.set(mode);
    }

    /** The marks stand on the units, and would join the next choice. */
    private _unselect(ticket: Ticket | undefined): void {
        for (const unit of ticket?.products ?? []) unit.isSelected = false;
    }

    /** Several tickets go out in one piece. */
    private async _commit(action: TicketAction, ...tickets: Ticket[]): Promise<boolean> {
        const isSent =
            tickets.length === 1
                ? await this._paying.Send(tickets[0])
                : await this._data.InTransaction(transaction => {
                      for (const ticket of tickets) transaction.SendCommit(ticket);
                  });
        if (isSent) this.onAction.emit(action);
        return isSent;
    }

    private _follow({ IsCancelled, pendpay }: Ticket): void {
        // Only the step from not cancelled to cancelled closes the panel, so later refreshes of
        // the same ticket don't emit it again.
        if (IsCancelled && !this._wasCancelled) this.onClose.emit();
        this._wasCancelled = IsCancelled;
        // Its money may have been taken in another panel, and waits for the invoice.
        if (pendpay && this.Action() === 'view') this._show('invce');
    }

    private _tellPaid(message = '@ticket_paid_elsewhere'): Promise<void> {
        return this._alert.Tell(this.tr('@ticket_paid_meanwhile_title'), this.tr(message));
    }

    private _ask(title: string, message: string): Promise<boolean> {
        return this._alert.Ask(this.tr(title), this.tr(message));
    }
}
