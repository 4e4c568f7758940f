/*
 * Takes one signed amount of cash, typed or counted coin by coin, and books it on the place with
 * an optional concept. The amount signal is what gets booked; the counter, which belongs to the
 * parent, only feeds it. Typing and counting must therefore agree, and a typed amount that differs
 * drops the count. The form ends either by accepting or by a granted close, and both ways lead
 * through the same leaving step that tells the parent.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { alertService } from '../../../../modules/common/alert-service';
import { languageSupport } from '../../../../modules/common/language-support';
import { OneAtATime } from '../../../../modules/common/one-at-a-time';
import { COINS, type CashCounter, type Coin } from '../../../../modules/model/till/cash-counter';
import type { Place } from '../../../../modules/model/place';
import { conceptHints, moveCash } from '../../../../modules/model/till/till';
import { viewService } from '../../../../modules/view-service';
import { askToLose } from '../../../common/ask-to-lose';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiInput } from '../../../common/ui-input/ui-input';
import { UiPanelBar } from '../../../common/ui-panel-bar/ui-panel-bar';

/** Cash that is put into the till or taken out by hand: typed, or counted by notes and coins. */
@Component({
    selector: 'ui-cash-inflow',
    imports: [FormsModule, UiAmount, UiInput, UiPanelBar],
    templateUrl: './ui-cash-inflow.html',
    styleUrl: './ui-cash-inflow.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCashInflow extends languageSupport {
    @Input({ required: true }) place!: Place;
    /** The cash that is in the till now. */
    @Input({ required: true }) total!: number;
    @Input({ required: true }) counter!: CashCounter;

    @Output() readonly onDone = new EventEmitter<void>();

    private readonly _alert = inject(alertService);
    protected readonly coins = COINS;
    /**
     * Positive for cash put in, negative for cash taken out; 0 means that there is nothing to book
     * or to lose.
     */
    protected readonly amount = signal(0);
    protected readonly concept = signal('');
    protected readonly hints = signal<readonly string[]>([]);
    /**
     * Shared by both questions of the form, so that accepting can tell when one is still open.
     */
    private readonly _questions = new OneAtATime();

    constructor() {
        super();
        const view = inject(viewService);
        // The view service waits for this answer before it changes the view; false keeps the form
        // open.
        this.Follow(view.OnCloseRequest, async () => view.OnCloseResponse(await this.MayClose()));
    }

    protected OnConcept(typed: string | null): void {
        this.concept.set(typed ?? '');
        this.hints.set(conceptHints(this.place, this.concept()));
    }

    protected OnSelectConcept(concept: string): void {
        // The hints are emptied because the choice is made; only typing brings them back.
        this.concept.set(concept);
        this.hints.set([]);
    }

    /** The field also reports what was counted. */
    protected OnAmount(typed: string | number | null): void {
        // An emptied field counts as 0. Text that is no number becomes NaN, which AcceptInflow
        // refuses just like 0.
        this.amount.set(Number(typed ?? 0));
        // After 50 was counted, the field's own report of 50 keeps the count, but a typed 60
        // clears it, as the coins no longer add up to the amount.
        if (this.amount() !== this.counter.Amount) this.counter.Clear();
    }

    protected SetCoinAmount(coin: Coin, step: number): void {
        // The counter changes first, so that the amount is its new sum: two steps of -1 on the 50
        // note give -100.
        this.counter.Add(coin, step);
        this.amount.set(this.counter.Amount);
    }

    /** Asks before an amount is lost. */
    async MayClose(): Promise<boolean> {
        if (this.amount()) {
            console.log('[TAB CASH] confirm changes lost');
            if (!(await this._questions.Do(() => askToLose(this._alert, this)))) return false;
        }
        // Reached without a question when the amount is 0, otherwise only after the loss was
        // agreed to.
        this._leave();
        return true;
    }

    async AcceptInflow(): Promise<void> {
        // An open question blocks a second press, which could otherwise book the same amount
        // twice.
        if (!this.amount() || this._questions.isBusy()) return;
        if (!this.concept() && !(await this._questions.Do(() => this._askUnnamed()))) return;
        // The movement has to be on the place before the commit that sends it. An empty concept is
        // stored as null.
        moveCash(this.place, this.amount(), this.concept() || null);
        // Not awaited: the form closes at once and doesn't wait for the server.
        void this.place.DoCommit();
        this._leave();
    }

    private _askUnnamed(): Promise<boolean> {
        const [title, message] = ['@place_cash_audit_add_empty_confirm', '@place_cash_audit_add_empty_message'];
        return this._alert.Ask(this.tr(title), this.tr(message));
    }

    private _leave(): void {
        // The counter outlives this form, so a count left in it would turn up again at the next
        // opening.
        if (this.amount()) this.counter.Clear();
        this.onDone.emit();
    }
}
