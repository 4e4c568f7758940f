/*
 * Shows an account's tickets in two lists, those still owed and those paid, and takes the money
 * that settles the first. What is owed is read from the account through owedBy, while the paid
 * tickets are combined with a report fetched by OnReload. The derived lists are cached in plain
 * fields, and _forget clears them and redraws whenever a refresh, a finished load or a settlement
 * may have changed them. Settling asks for a payment method and repeats the question as long as
 * settleAccount says the debt was overtaken.
 */
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Injector,
    Input,
    OnInit,
    Output,
    afterNextRender,
    inject,
    signal,
} from '@angular/core';
import { merge } from 'rxjs';
import { alertService } from '../../../../modules/common/alert-service';
import { languageSupport } from '../../../../modules/common/language-support';
import { OneAtATime } from '../../../../modules/common/one-at-a-time';
import { overlayService } from '../../../../modules/common/overlay-service';
import { toastService } from '../../../../modules/common/toast-service';
import { dataService } from '../../../../modules/data-service';
import { debtOf, settleAccount } from '../../../../modules/jobs/settle-account';
import type { AccountInvoice } from '../../../../modules/model/account-invoice';
import {
    type PaidRow,
    amountOf,
    owedBy,
    paidBy,
    paidRows,
    yearAgo,
} from '../../../../modules/model/till/account-tickets';
import type { PayAccount } from '../../../../modules/model/pay-account';
import { sumCents } from '../../../../modules/model/values/price-parts';
import type { PaymentCode, Ticket } from '../../../../modules/model/ticket';
import { reportService } from '../../../../modules/report-service';
import { syncService } from '../../../../modules/sync-service';
import { viewService } from '../../../../modules/view-service';
import { timeText, yearlessText } from '../../../common/date-texts';
import { briefMoney, moneyText, printedMoney } from '../../../common/money-texts';
import { IonIcon } from '../../../common/staff-icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiMore } from '../../../common/ui-more/ui-more';
import { openSummary, openTicket } from '../../modal/saved-modals';
import { UiReportState } from '../../../common/ui-report-state/ui-report-state';

/**
 * Both the number of rows a list starts with and the step by which ShowMore raises it: 50, then
 * 100, then 150.
 */
const ROWS = 50;

/**
 * The two names serve as keys of open and shown, and as part of the data-id that Toggle looks for
 * in the markup.
 */
type List = 'pending' | 'paid';

/** What an account owes and what it has paid; here it is settled. */
@Component({
    selector: 'ui-account-tickets',
    imports: [IonIcon, UiAmount, UiMore, UiReportState],
    templateUrl: './ui-account-tickets.html',
    styleUrl: './ui-account-tickets.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAccountTickets extends languageSupport implements OnInit {
    @Input({ required: true }) account!: PayAccount;

    /** A ticket that waits for its money, to be worked on. */
    @Output() readonly onSelect = new EventEmitter<Ticket>();

    protected readonly view = inject(viewService);
    private readonly _alert = inject(alertService);
    private readonly _data = inject(dataService);
    private readonly _overlays = inject(overlayService);
    private readonly _reports = inject(reportService);
    private readonly _sync = inject(syncService);
    private readonly _toast = inject(toastService);
    private readonly _injector = inject(Injector);
    private readonly _host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    /**
     * An update puts a new object in place of the old one, since a signal does not notice a change
     * inside the object it holds.
     */
    protected readonly open = signal<Readonly<Record<List, boolean>>>({ pending: false, paid: false });
    protected readonly shown = signal<Readonly<Record<List, number>>>({ pending: ROWS, paid: ROWS });
    /** The tickets of the last year; none until they have come. */
    private readonly _loaded = signal<readonly Ticket[] | null>(null);
    private readonly _isLoading = signal(false);
    /** A settlement is being asked for, or made. */
    private readonly _settling = new OneAtATime();
    protected readonly isPaying = this._settling.isBusy;
    /**
     * Kept apart from _settling, so that opening a ticket or a summary does not make isPaying
     * true.
     */
    private readonly _dialogs = new OneAtATime();
    /**
     * Null means that the list has to be worked out at the next read; an empty list is a result
     * and stays cached. The three are cleared together because the rows are built from the paid
     * tickets.
     */
    private _pending: readonly Ticket[] | null = null;
    private _paid: readonly Ticket[] | null = null;
    private _rows: readonly PaidRow[] | null = null;

    constructor() {
        super();
        this.FollowHeld(
            () => this.account.place,
            place => merge(place.OnTargetRefresh('TICKET'), place.OnTargetRefresh('CLIENT')),
            () => this._forget(),
        );
        // IsDebtKnown reads the load percentage, which is no signal of this component, so a change
        // of it has to ask for the redraw.
        this.Follow(this._sync.OnRefreshPercent, () => this._forget());
        // A report that failed to come is asked for again here; when it is already present or on
        // its way, OnReload returns at once.
        this.Follow(this.view.OnOnline, () => void this.OnReload());
    }

    ngOnInit(): void {
        void this.OnReload();
    }

    // What came before this device's own tickets

    /** The tickets that wait for their money are here once the venue is loaded: fewer would show too small a debt. */
    protected get IsDebtKnown(): boolean {
        return this._sync.LoadPercent.pst === 1;
    }

    /**
     * Online, this stays true until both the venue and the report are here: at 90 percent it is
     * still loading even if the report has come. Offline it is false, which lets HasFailed show
     * instead.
     */
    get IsLoading(): boolean {
        return this.IsOnline && (!this.IsDebtKnown || this._isLoading());
    }

    get IsOnline(): boolean {
        return this.view.IsOnline;
    }

    /**
     * Tests for null, not for emptiness: a report without any tickets is an empty array, which is
     * truthy and so counts as loaded.
     */
    get HasFailed(): boolean {
        return !this.IsLoading && !this._loaded();
    }

    async OnReload(): Promise<void> {
        if (this._loaded() || this._isLoading()) return;
        this._isLoading.set(true);
        try {
            // When the request fails nothing is set, so _loaded stays null and a later call may
            // try again.
            this._loaded.set(await this._reports.AccountTickets(this.account));
        } finally {
            this._isLoading.set(false);
            // The paid list may have been read and cached while the report was missing, so it must
            // be worked out again now.
            this._forget();
        }
    }

    // Figures

    get Pending(): readonly Ticket[] {
        return (this._pending ??= owedBy(this.account));
    }

    get Paid(): readonly Ticket[] {
        // Before the report has come, this is worked out with an empty list in its place.
        return (this._paid ??= paidBy(this.account, this._loaded() ?? []));
    }

    get PaidRows(): readonly PaidRow[] {
        return (this._rows ??= paidRows(this.account, this.Paid));
    }

    protected readonly amountOf = amountOf;

    protected amount(tickets: readonly Ticket[]): number {
        return sumCents(tickets, ({ price }) => price);
    }

    /**
     * Needs at least one ticket, as the total is divided by their number: 10.00 and 20.20 make
     * 30.20, which gives 15.10.
     */
    protected average(tickets: readonly Ticket[]): string {
        return moneyText(this.amount(tickets) / tickets.length);
    }

    /**
     * Takes the first pending ticket as the oldest. Without one, the day comes from the latest end
     * among the account's invoices, and without invoices it is today. The length is checked
     * because Math.max of nothing is -Infinity, which makes no valid date.
     */
    protected get SincePending(): string {
        const [oldest] = this.Pending;
        const settled = this.account.invoices.map(({ until }) => Number(until));
        return this.day(oldest?.created ?? (settled.length ? new Date(Math.max(...settled)) : new Date()));
    }

    /**
     * Here the oldest paid ticket is the last of its list, whereas the oldest pending one is the
     * first. The day is held to at most a year back: a ticket of fourteen months ago yields the
     * day of yearAgo.
     */
    protected get SincePaid(): string {
        const oldest = this.Paid.at(-1) ?? this.Pending[0];
        return this.day(new Date(Math.max(Number(oldest?.created ?? new Date()), Number(yearAgo()))));
    }

    /**
     * Keeps ten characters, so the text of a moment has to begin with its full date.
     */
    protected day(moment: Date): string {
        return timeText(moment).slice(0, 10);
    }

    protected readonly time = timeText;
    protected readonly dayTime = yearlessText;

    protected money(amount: number | null): string {
        return printedMoney(amount ?? 0) + this.tr('@currency');
    }

    // Lists

    protected Toggle(list: List): void {
        this.open.update(open => ({ ...open, [list]: !open[list] }));
        // It unfolds below the edge of the panel.
        const show = () =>
            this._host.querySelector(`[data-id=payaccount-${list}-list]`)?.scrollIntoView({ block: 'nearest' });
        // The list is looked up only after the render, as the change of the signal has not reached
        // the page yet. The injector is handed over because a click runs outside an injection
        // context. If no such element is there, nothing scrolls.
        afterNextRender(show, { injector: this._injector });
    }

    protected ShowMore(list: List): void {
        this.shown.update(shown => ({ ...shown, [list]: shown[list] + ROWS }));
    }

    /**
     * The ticket is fetched anew by its id, and the fetched one decides what happens: one that is
     * to be paid goes to the parent, any other opens in a dialog. A ticket without an id, or one
     * that is not found, ends it silently.
     */
    protected SelectTicket({ objid }: Ticket): Promise<void> {
        return this._dialogs.Do(async () => {
            if (!objid) return;
            this._toast.ShowWait();
            const [ticket] = await this._reports.TicketObjects([objid]).finally(() => this._toast.HideWait());
            if (!ticket) return;
            if (ticket.IsToPay) this.onSelect.emit(ticket);
            else await openTicket(this._overlays, ticket);
        });
    }

    protected OnPaymentSelected(payment: AccountInvoice): Promise<void> {
        return this._dialogs.Do(() => openSummary(this._overlays, payment));
    }

    // Settlement

    async OnPayAccount(): Promise<void> {
        // The lists are dropped however the settlement ends, also when it throws.
        await this._settling
            .Do(async () => {
                // The work is done in the condition: each turn asks one question and tries one
                // settlement.
                while (await this._isAskedAgain());
            })
            .finally(() => this._forget());
    }

    /** What the customer pays is what the question said: after a change meanwhile it is asked anew. */
    private async _isAskedAgain(): Promise<boolean> {
        const tickets = owedBy(this.account);
        if (!tickets.length) return false;
        // Taken from the same tickets as the amount in the question, and before the question
        // opens. That lets settleAccount notice what changed while the customer was deciding.
        const debt = debtOf(tickets);
        const method = await this._askMethod(this.amount(tickets));
        if (!method) return false;
        const settled = await settleAccount(this._data, this.account, debt, method);
        if (settled === 'refused') this._toast.ShowAlert('danger', this.tr('@place_account_dopay_refused'));
        // Only this outcome leads to another question; a refusal shows its alert and ends the
        // loop, as does a settlement that went through.
        return settled === 'overtaken';
    }

    private _askMethod(amount: number): Promise<PaymentCode | null> {
        const choice = { type: 'radiobutton', name: 'payment' };
        const options = {
            header: this.tr('@place_account_dopay_confirm_title'),
            message: this.tr('@place_account_dopay_confirm_message', [briefMoney(amount), this.tr('@currency')]),
            inputs: [
                { type: 'radiogroup', name: 'payment' },
                { ...choice, value: 'PAYCASH', label: this.tr('@place_account_dopay_confirm_paycash') },
                { ...choice, value: 'PAYCARD', label: this.tr('@place_account_dopay_confirm_paycard') },
            ],
            backdropDismiss: false,
        };
        return this._alert.Choose(options, [
            {
                text: this.tr('@yes'),
                // Without a chosen button the payment is empty, and a yes alone does not say how
                // the customer pays.
                check: ({ payment }) => Boolean(payment),
                // The cast holds because the radio buttons above offer just PAYCASH and PAYCARD.
                answer: ({ payment }) => payment as PaymentCode,
            },
            { text: this.tr('@no'), answer: () => null },
        ]);
    }

    private _forget(): void {
        this._pending = this._paid = this._rows = null;
        this.Redraw();
    }
}
